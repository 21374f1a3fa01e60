import type { BlockTransform } from './BlockTransform.ts'
import { blockTransform, type ImpulseStage, type SpectrumPair } from './ImpulseSpectrum.ts'
import type { Stock } from './Stock.ts'

/**
 * Answers sound as the space of an impulse response does, without delay and with its work spread evenly. What comes
 * early tells where the sound is; late echoes have been everywhere, so both sides answer the same sound then.
 */
export class Convolver {
  private readonly early: Stage
  private readonly late: readonly Stage[]
  /** Frames after which there is new work. */
  private readonly unit: number
  private readonly answer: Pair<Float32Array>
  private place = 0

  constructor(stock: Stock, [first, ...others]: readonly ImpulseStage[]) {
    this.unit = first?.blockFrames ?? 128
    this.early = new Stage(stock, first as ImpulseStage, this.unit, 2)
    this.late = others.map((stage) => new Stage(stock, stage, this.unit, 1))
    this.answer = [new Float32Array(this.unit), new Float32Array(this.unit)]
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    for (let done = 0; done < frames; ) {
      const count = Math.min(frames - done, this.unit - this.place)
      exchange(left, done, this.early.next[0] as Float32Array, this.answer[0], this.place, count)
      exchange(right, done, this.early.next[1] as Float32Array, this.answer[1], this.place, count)
      done += count
      this.place += count
      if (this.place === this.unit) this.finishUnit()
    }
  }

  reset(): void {
    this.early.reset()
    for (const stage of this.late) stage.reset()
    for (const samples of this.answer) samples.fill(0)
    this.place = 0
  }

  private finishUnit(): void {
    const { early, late, answer } = this
    this.place = 0
    answer[0].fill(0)
    answer[1].fill(0)
    for (let i = 0; i < late.length; i++) late[i]?.advance(early.next, answer)
    early.respond(answer)
  }
}

/** Keeps the samples and puts the answer in their place. */
function exchange(
  samples: Float32Array,
  at: number,
  kept: Float32Array,
  answer: Float32Array,
  place: number,
  count: number,
): void {
  for (let i = 0; i < count; i++) {
    kept[place + i] = samples[at + i] as number
    samples[at + i] = answer[place + i] as number
  }
}

type Pair<Values> = readonly [left: Values, right: Values]

/** Convolution in blocks of one length. */
class Stage {
  /** The block that is being gathered. */
  readonly next: readonly Float32Array[]
  private readonly unit: number
  private readonly transform: BlockTransform
  private readonly pairs: readonly SpectrumPair[]
  /** The block that is worked on. */
  private readonly current: readonly Float32Array[]
  /** The spectra of the latest blocks, a ring. */
  private readonly past: readonly (readonly Float32Array[])[]
  private readonly sum: Pair<Float64Array>
  private readonly answer: Pair<Float32Array>
  /** What an answer leaves for the time of the next one. */
  private readonly rest: Pair<Float32Array>
  private readonly heard: Pair<Float32Array>
  private latest = 0
  /** Blocks that have come since the latest reset; what older ones hold counts for nothing. */
  private known = 0
  /** The work on a block: two transforms there, the products, two transforms back. */
  private readonly parts: number
  private readonly steps: number
  private step = 0

  /** With two `inputs` each side answers what comes from there, with one both answer what comes from anywhere. */
  constructor(stock: Stock, { blockFrames, pairs }: ImpulseStage, unit: number, inputs: 1 | 2) {
    const memory = (count: number, length = blockFrames) =>
      Array.from({ length: count }, () => stock.memory(length))
    const pair = () => [stock.memory(blockFrames), stock.memory(blockFrames)] as const
    this.unit = unit
    this.transform = blockTransform(blockFrames)
    this.pairs = pairs
    this.next = memory(inputs)
    this.current = memory(inputs)
    this.past = Array.from({ length: 2 * pairs.length }, () => memory(inputs, 2 * blockFrames))
    this.sum = [new Float64Array(2 * blockFrames), new Float64Array(2 * blockFrames)]
    this.answer = pair()
    this.rest = pair()
    this.heard = pair()
    this.steps = blockFrames / unit
    this.parts = Math.max(8, this.steps)
  }

  /** Works on the block that has just been gathered, and adds its answer to the next one. */
  respond(to: Pair<Float32Array>): void {
    this.begin()
    this.work(0, this.parts)
    this.finish()
    add(this.heard[0], 0, to[0])
    add(this.heard[1], 0, to[1])
  }

  /** Gathers a unit, works on the block before, and adds a piece of the answer to the one before that. */
  advance(from: readonly Float32Array[], to: Pair<Float32Array>): void {
    const { unit, steps, parts } = this
    average(from[0] as Float32Array, from[1] as Float32Array, this.next[0] as Float32Array, this.step * unit)
    this.work((this.step * parts) / steps, ((this.step + 1) * parts) / steps)
    this.step = (this.step + 1) % steps
    if (this.step === 0) {
      this.finish()
      this.begin()
    }
    add(this.heard[0], this.step * unit, to[0])
    add(this.heard[1], this.step * unit, to[1])
  }

  reset(): void {
    for (const samples of [...this.next, ...this.current, ...this.answer, ...this.rest, ...this.heard])
      samples.fill(0)
    this.known = 0
    this.step = 0
  }

  private begin(): void {
    for (let i = 0; i < this.current.length; i++) this.current[i]?.set(this.next[i] as Float32Array)
  }

  private finish(): void {
    const { answer, heard } = this
    heard[0].set(answer[0])
    heard[1].set(answer[1])
  }

  private work(from: number, to: number): void {
    for (let part = from; part < to; part++) {
      if (part === 0) this.remember()
      else if (part === 1) this.listen(1)
      else if (part === this.parts - 2) this.answerSide(0)
      else if (part === this.parts - 1) this.answerSide(1)
      else this.multiply(part - 2, this.parts - 4)
    }
  }

  private remember(): void {
    this.latest = (this.latest + 1) % this.past.length
    this.known = Math.min(this.known + 1, this.past.length)
    // They are taken by twos.
    if (this.known % 2 === 1) for (const spectrum of this.ago(this.known)) spectrum.fill(0)
    for (const spectrum of this.sum) spectrum.fill(0)
    this.listen(0)
  }

  private listen(input: number): void {
    const samples = this.current[input]
    if (samples) this.transform.forward(samples, this.ago(0)[input] as Float32Array)
  }

  /** Does one of so many shares of the products. */
  private multiply(share: number, shares: number): void {
    const { pairs, sum } = this
    const end = Math.min(Math.ceil(this.known / 2), Math.round(((share + 1) * pairs.length) / shares))
    for (let i = Math.round((share * pairs.length) / shares); i < end; i++) {
      const { bins, spectra } = pairs[i] as SpectrumPair
      const one = this.ago(2 * i)
      const other = this.ago(2 * i + 1)
      for (let side = 0; side < 2; side++)
        addProducts(
          sum[side] as Float64Array,
          (one[side] ?? one[0]) as Float32Array,
          spectra[side] as Float32Array,
          (other[side] ?? other[0]) as Float32Array,
          spectra[side + 2] as Float32Array,
          bins,
        )
    }
  }

  private answerSide(side: 0 | 1): void {
    this.transform.inverse(this.sum[side], this.answer[side], this.rest[side])
  }

  private ago(blocks: number): readonly Float32Array[] {
    const { past, latest } = this
    return past[(latest - blocks + past.length) % past.length] as readonly Float32Array[]
  }
}

function average(left: Float32Array, right: Float32Array, into: Float32Array, at: number): void {
  for (let i = 0; i < left.length; i++) into[at + i] = ((left[i] as number) + (right[i] as number)) / 2
}

/** Adds so many samples as `sum` has, from index `start` on. */
function add(samples: Float32Array, start: number, sum: Float32Array): void {
  for (let i = 0; i < sum.length; i++) sum[i] = (sum[i] as number) + (samples[start + i] as number)
}

/** Adds the sounds `a` and `b` as the spaces `inA` and `inB` answer them: two at once take little longer than one. */
function addProducts(
  sum: Float64Array,
  a: Float32Array,
  inA: Float32Array,
  b: Float32Array,
  inB: Float32Array,
  bins: number,
): void {
  for (let i = 0; i < 2 * bins; i += 2) {
    const reA = a[i] as number
    const imA = a[i + 1] as number
    const reInA = inA[i] as number
    const imInA = inA[i + 1] as number
    const reB = b[i] as number
    const imB = b[i + 1] as number
    const reInB = inB[i] as number
    const imInB = inB[i + 1] as number
    sum[i] = (sum[i] as number) + (reA * reInA - imA * imInA + (reB * reInB - imB * imInB))
    sum[i + 1] = (sum[i + 1] as number) + (reA * imInA + imA * reInA + (reB * imInB + imB * reInB))
  }
}
