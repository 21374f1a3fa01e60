import { expect, test } from 'vitest'
import { takeNetwork } from './networks.ts'

const lines = Array.from({ length: 16 }, (_, i) => ({
  level: i % 3 ? 0.2 : -0.1,
  gain: 0.2 + i / 100,
  pole: 0.3 - i / 100,
  turn: 0.0001 * (i + 1),
  pointer: i % 2 ? Math.sin(i - 1) : Math.cos(i),
}))
const delays = [211, 160, 57, 40, 230, 175, 63, 44]
const sizes = [
  lines.map((_, i) => [500 + 31 * i, 900 + 211 * i] as const),
  lines.map((_, i) => [300 + 17 * i, 600 + 130 * i] as const),
]

/** The same network, one sample after the other. */
class PlainNetwork {
  private readonly past = lines.map(() => new Float64Array(20_000))
  private readonly allpasses = delays.map((frames) => new Float64Array(frames))
  private readonly damped = lines.map(() => 0)
  private pointers = lines.map(({ pointer }) => pointer)
  private now = 5000

  process(left: number[], right: number[], before: number, after: number): void {
    const frames = left.length
    const steps = this.turn(frames)
    for (let i = 0; i < frames; i++, this.now++) {
      const former = before + ((after - before) * (i + 1)) / frames
      const heard = (which: 0 | 1, line: number) => {
        const ago = (size: number) => this.past[line]?.[this.now - (sizes[size]?.[line]?.[which] ?? 0)] ?? 0
        return former * ago(0) + (1 - former) * ago(1)
      }
      const fresh = [this.diffuse(left[i] ?? 0, 0), this.diffuse(right[i] ?? 0, 4)]
      for (const [side, samples] of [left, right].entries())
        samples[i] = lines.reduce((sum, { level }, l) => sum + (l % 2 === side ? level * heard(0, l) : 0), 0)
      lines.forEach(({ gain, pole }, l) => {
        this.damped[l] = heard(1, l) * gain + (this.damped[l] ?? 0) * pole
      })
      const pointers = this.pointers.map((at, l) => at + ((i + 1) * (steps[l] ?? 0)) / frames)
      const ends = this.damped.map((sound, l) => {
        const other = this.damped[l ^ 1] ?? 0
        const [x = 0, y = 0] = pointers.slice(l & ~1)
        return l % 2 === 0 ? sound * x - other * y : other * y + sound * x
      })
      this.scatter(ends, fresh)
    }
    this.pointers = this.pointers.map((at, l) => at + (steps[l] ?? 0))
  }

  private turn(frames: number): readonly number[] {
    return this.pointers.map((at, l) => {
      const turn = (lines[l & ~1]?.turn ?? 0) * frames
      const other = this.pointers[l ^ 1] ?? 0
      return (at + (l % 2 === 0 ? -other : other) * turn) / Math.hypot(1, turn) - at
    })
  }

  private diffuse(sample: number, first: number): number {
    return this.allpasses.slice(first, first + 4).reduce((sound, past) => {
      const place = this.now % past.length
      const before = past[place] ?? 0
      past[place] = sound + 0.6 * before
      return before - 0.6 * (past[place] ?? 0)
    }, sample)
  }

  private scatter(ends: readonly number[], fresh: readonly number[]): void {
    const isOdd = (bits: number) => [0, 1, 2].filter((bit) => (bits >> bit) & 1).length % 2 === 1
    this.past.forEach((past, l) => {
      const row = l >> 1
      const side = (l % 2) ^ (row % 4 === 1 || row % 4 === 2 ? 1 : 0)
      past[this.now] = ends.reduce(
        (sum, end, e) => (e % 2 === l % 2 ? sum + (isOdd(row & (e >> 1)) ? -end : end) : sum),
        fresh[side] ?? 0,
      )
    })
  }
}

test('a network does what it does one sample after the other, also while its size changes', () => {
  const { networks, index, left, right } = takeNetwork(48_000)
  delays.forEach((frames, allpass) => void networks.setDelay(allpass, frames))
  networks.reset(index)
  lines.forEach(({ level, gain, pole, turn, pointer }, line) => {
    networks.begin(index, line, level, turn, pointer)
    networks.tune(index, line, gain, pole)
    for (const size of sizes) networks.move(index, line, ...(size[line] ?? [0, 0]))
  })
  const plain = new PlainNetwork()
  let loudest = 0
  let worst = 0
  for (let block = 0; block < 100; block++) {
    const frames = block % 3 === 0 ? 77 : 128
    const share = (at: number) => Math.max(0, 1 - at / 60)
    const sides = [left, right].map((samples) => {
      const fresh = Array.from({ length: frames }, () => (block < 20 ? Math.random() - 0.5 : 0))
      samples.set(fresh)
      return fresh
    })
    networks.process(index, frames, share(block), share(block + 1))
    plain.process(sides[0] ?? [], sides[1] ?? [], share(block), share(block + 1))
    for (const [side, samples] of [left, right].entries())
      sides[side]?.forEach((expected, i) => {
        loudest = Math.max(loudest, Math.abs(expected))
        worst = Math.max(worst, Math.abs(expected - (samples[i] ?? 0)))
      })
  }
  expect(20 * Math.log10(worst / loudest)).toBeLessThan(-120)
})
