/*
 * Sends tones and noise through the movement and stereo effects and compares a few measured
 * numbers with expected ones. The helpers turn an output into levels over time or into cents of
 * pitch, and the tables hold effect, controls and expectation.
 */
import { expect, test } from 'vitest'
import { Noise } from '../../dsp/Noise.ts'
import { EffectRun } from '../../testing/EffectRun.ts'
import { levelAt, sampleRate, sine } from '../../testing/EngineRun.ts'
import { periodsOf } from '../../testing/singing.ts'

type Numbers = Readonly<Record<string, number>>

/** Levels of a tone in steps of five milliseconds. */
const levelsOf = (samples: Float32Array) =>
  Array.from({ length: Math.floor(samples.length / 240) }, (_, i) =>
    levelAt(1000, samples.subarray(i * 240, (i + 1) * 240)),
  )

// The last two columns are the lowest and highest gain expected of the left side for a tone of
// level 1.
test.each([
  ['tremolofx', { rate: 5, depth: 0.5 }, 0.5, 1],
  ['tremolofx', { rate: 5, depth: 1 }, 0, 1],
  ['tremolofx', { rate: 5, depth: 1, shape: 1 }, 0, 1],
  ['autopanfx', { rate: 5, depth: 1 }, 0, Math.SQRT2],
  ['autopanfx', { rate: 5, depth: 0 }, 1, 1],
])('%s %o moves between two levels, five times a second', (name, controls, lowest, highest) => {
  const [left, right] = new EffectRun(name, controls).hear(sine(1000, sampleRate, 1))
  const levels = levelsOf(left)
  // Each level is taken over five milliseconds, so a dip that touches 0 for a moment reads
  // slightly higher.
  expect(Math.abs(Math.min(...levels) - lowest)).toBeLessThan(0.08)
  expect(Math.max(...levels)).toBeCloseTo(highest, 1)
  // Five swings a second last 200 ms each, which is 40 steps of 5 ms, so every level has to return
  // 40 steps later. The last 40 have no partner.
  levels.slice(0, -40).forEach((level, i) => void expect(level).toBeCloseTo(levels[i + 40] as number, 1))
  if (name === 'autopanfx')
    levelsOf(right).forEach(
      (level, i) => void expect(Math.hypot(level, levels[i] as number)).toBeCloseTo(Math.SQRT2, 1),
    )
})

/** By how many cents the pitch strays to either side. */
const strayOf = (name: string, controls: Numbers) => {
  // The longest period belongs to the lowest pitch and the shortest to the highest, so their ratio
  // spans both sides and is halved. Periods of 1.02 and 0.98 give 69 cents, or about 35 to either
  // side.
  const [output] = new EffectRun(name, controls).hear(sine(440, 3 * sampleRate))
  const heard = periodsOf(output).slice(50)
  return (1200 * Math.log2(Math.max(...heard) / Math.min(...heard))) / 2
}

// A vibrato depth of 4 ms is 2 ms to either side; twice a second, the delay then changes by up to
// 2π · 2 · 0.002 = 0.025 seconds per second, or 43 cents. A wow depth of 0.02 is 34 cents at
// either rate.
test.each([
  ['vibratofx', { rate: 2, depth: 0.004 }, 43],
  ['tapefx', { wowrate: 1, wowdepth: 0.02, flutterdepth: 0 }, 34],
  ['tapefx', { wowrate: 2, wowdepth: 0.02, flutterdepth: 0 }, 34],
  ['tapefx', { wowdepth: 0, flutterdepth: 0 }, 0],
])('%s %o bends the pitch by %i cents', (name, controls, cents) => {
  expect(Math.abs(strayOf(name, controls) - cents)).toBeLessThan(2.5)
})

// A treblebassmix of 50 gives both parts of the rotary speaker their full level, so the mix itself
// favours neither.
test.each([
  ['vibratofx', {}],
  ['tapefx', {}],
  ['rotaryprofx', { treblebassmix: 50 }],
])('%s keeps the treble while it bends the pitch', (name, controls) => {
  const power = (frequency: number) => {
    const [output] = new EffectRun(name, controls).hear(sine(frequency, 2 * sampleRate))
    // Only the second half counts, when the effect has settled.
    return output.subarray(sampleRate).reduce((sum, sample) => sum + sample * sample, 0)
  }
  expect(Math.abs(10 * Math.log10(power(18_000) / power(3000)))).toBeLessThan(0.5)
})

test('choruses, flangers and phasers make notches that wander', () => {
  const noise = new Noise(4)
  const sound = Float32Array.from({ length: 2 * sampleRate }, () => noise.next())
  for (const name of ['chorusfx', 'stereochorusfx', 'organchorusfx', 'flangerfx', 'phaserfx']) {
    const [left, right] = new EffectRun(name).hear(sound)
    // Follows the gain at 700 Hz through 20 windows of 100 ms; a notch that wanders past makes it
    // fall and rise again.
    const gains = Array.from({ length: 20 }, (_, i) => {
      const part = (samples: Float32Array) => levelAt(700, samples.subarray(i * 4800, i * 4800 + 4800))
      return part(left) / part(sound)
    })
    expect(Math.max(...gains) / Math.min(...gains), name).toBeGreaterThan(1.5)
    expect(left, name).not.toEqual(right)
  }
})

// The pairs are the gains going in and coming out. Mono makes (1 + 0.25) / 2 = 0.625 of the sides,
// or 0.375 with the right one inverted. At 5000 Hz the karaoke effect returns next to nothing of
// the middle.
test.each<[string, Numbers, readonly [number, number], readonly [number, number]]>([
  ['stereoutilityfx', {}, [1, 0.25], [1, 0.25]],
  ['stereoutilityfx', { swaplr: 1 }, [1, 0.25], [0.25, 1]],
  ['stereoutilityfx', { mono: 1 }, [1, 0.25], [0.625, 0.625]],
  ['stereoutilityfx', { mono: 1, invertphaser: 1 }, [1, 0.25], [0.375, 0.375]],
  ['stereoutilityfx', { invertphasel: 1 }, [1, 0.25], [-1, 0.25]],
  ['balancefx', { pan: 0.75 }, [1, 1], [0.5, 1]],
  ['balancefx', { pan: 0 }, [1, 1], [1, 0]],
  ['karaokefx', {}, [1, 1], [0, 0]],
  ['karaokefx', {}, [1, -0.5], [0.75, -0.75]],
])('%s %o makes of the sides %o', (name, controls, [left, right], expected) => {
  const tone = sine(5000, 9600, 1)
  const output = new EffectRun(name, controls).hear(
    tone.map((sample) => sample * left),
    tone.map((sample) => sample * right),
  )
  output.forEach((samples, side) => {
    // Multiplying by the tone keeps the sign, so an inverted side reads -1. The square of a sine
    // is 0.5 on average, so the 4800 samples counted add up to 2400 at a gain of 1.
    const gain =
      samples.reduce((sum, sample, i) => sum + (i < 4800 ? 0 : sample * (tone[i] as number)), 0) / 2400
    expect(gain).toBeCloseTo(expected[side] as number, 1)
  })
})

test('what the spreader adds to the sides is gone in mono', () => {
  const tone = sine(900, 9600, 0.5)
  const [left, right] = new EffectRun('stereospreaderfx', { width: 1 }).hear(tone)
  expect(left).not.toEqual(right)
  left.forEach(
    (sample, i) => void expect((sample + (right[i] as number)) / 2).toBeCloseTo(tone[i] as number, 5),
  )
})

test('a sound beside the head reaches the near ear sooner, louder and brighter', () => {
  const noise = new Noise(8)
  const sound = Float32Array.from({ length: sampleRate }, () => noise.next())
  const energy = (samples: Float32Array) => samples.reduce((sum, sample) => sum + sample * sample, 0)
  const sides = (position: number) => {
    const [left, right] = new EffectRun('threedeefx', { position }).hear(sound)
    return 10 * Math.log10(energy(left) / energy(right))
  }
  // At 90 degrees the left ear is the near one, at 270 the right one.
  expect(sides(90)).toBeGreaterThan(5)
  expect(sides(270)).toBeLessThan(-5)
  expect(sides(180)).toBeCloseTo(0, 0)
})
