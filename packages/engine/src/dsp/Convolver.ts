import type { BlockTransform } from './BlockTransform.ts'
import { blockTransform, type ImpulseStage, type SpectrumPair } from './ImpulseSpectrum.ts'
import type { Stock } from './Stock.ts'

/** Answers sound as the space of an impulse response does, without delay and with its work spread evenly. */
export class Convolver {
  private readonly early: Stage
  private readonly others: readonly Stage[]
  /** Frames after which there is new work. */
  private readonly unit: number
  private readonly answer: Pair<Float32Array>
  private place = 0

  constructor(stock: Stock, [first, ...others]: readonly ImpulseStage[]) {
    this.unit = first?.blockFrames ?? 128
    this.early = new Stage(stock, first as ImpulseStage, this.unit)
    this.others = others.map((stage) => new Stage(stock, stage, this.unit))
    this.answer = [new Float32Array(this.unit), new Float32Array(this.unit)]
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    for (let done = 0; done < frames; ) {
      const count = Math.min(frames - done, this.unit - this.place)
      exchange(left, done, this.early.next[0], this.answer[0], this.place, count)
      exchange(right, done, this.early.next[1], this.answer[1], this.place, count)
      done += count
      this.place += count
      if (this.place === this.unit) this.finishUnit()
    }
  }

  reset(): void {
    this.early.reset()
    for (const stage of this.others) stage.reset()
    for (const samples of this.answer) samples.fill(0)
    this.place = 0
  }

  private finishUnit(): void {
    const { early, others, answer } = this
    this.place = 0
    answer[0].fill(0)
    answer[1].fill(0)
    for (let i = 0; i < others.length; i++) others[i]?.advance(early.next, answer)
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
/** Left and right, each real and imaginary. */
type Spectrum = readonly Float32Array[]

/** Convolution in blocks of one length. */
class Stage {
  /** The block that is being gathered. */
  readonly next: Pair<Float32Array>
  private readonly unit: number
  private readonly transform: BlockTransform
  private readonly pairs: readonly SpectrumPair[]
  /** The block that is worked on. */
  private readonly current: Pair<Float32Array>
  /** The latest blocks, a ring. */
  private readonly past: readonly Spectrum[]
  private readonly sum: readonly Float64Array[]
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

  constructor(stock: Stock, { blockFrames, pairs }: ImpulseStage, unit: number) {
    const pair = () => [stock.memory(blockFrames), stock.memory(blockFrames)] as const
    const bins = pairs[0]?.bins ?? 0
    this.unit = unit
    this.transform = blockTransform(blockFrames)
    this.pairs = pairs
    this.next = pair()
    this.current = pair()
    this.past = Array.from({ length: 2 * pairs.length }, () =>
      Array.from({ length: 4 }, () => stock.memory(bins)),
    )
    this.sum = Array.from({ length: 4 }, () => new Float64Array(bins))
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
  advance([left, right]: Pair<Float32Array>, to: Pair<Float32Array>): void {
    const { unit, steps, parts } = this
    this.next[0].set(left, this.step * unit)
    this.next[1].set(right, this.step * unit)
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
    this.current[0].set(this.next[0])
    this.current[1].set(this.next[1])
  }

  private finish(): void {
    const { answer, heard } = this
    heard[0].set(answer[0])
    heard[1].set(answer[1])
  }

  private work(from: number, to: number): void {
    if (this.pairs.length === 0) return
    for (let part = from; part < to; part++) {
      if (part === 0) this.remember()
      else if (part === 1) this.transformRight()
      else if (part === this.parts - 2) this.answerSide(0)
      else if (part === this.parts - 1) this.answerSide(1)
      else this.multiply(part - 2, this.parts - 4)
    }
  }

  private remember(): void {
    this.latest = (this.latest + 1) % this.past.length
    this.known = Math.min(this.known + 1, this.past.length)
    // They are taken by twos.
    if (this.known % 2 === 1) for (const values of this.ago(this.known)) values.fill(0)
    for (const values of this.sum) values.fill(0)
    this.transformLeft()
  }

  private transformLeft(): void {
    const [real, imaginary] = this.ago(0)
    this.transform.forward(this.current[0], real as Float32Array, imaginary as Float32Array)
  }

  private transformRight(): void {
    const [leftReal, leftImaginary, real, imaginary] = this.ago(0)
    if (areSame(this.current[0], this.current[1])) {
      real?.set(leftReal as Float32Array)
      imaginary?.set(leftImaginary as Float32Array)
    } else this.transform.forward(this.current[1], real as Float32Array, imaginary as Float32Array)
  }

  /** Does one of so many shares of the products. */
  private multiply(share: number, shares: number): void {
    const { pairs, sum } = this
    const end = Math.min(Math.ceil(this.known / 2), Math.round(((share + 1) * pairs.length) / shares))
    for (let i = Math.round((share * pairs.length) / shares); i < end; i++) {
      const { bins, values } = pairs[i] as SpectrumPair
      const one = this.ago(2 * i)
      const other = this.ago(2 * i + 1)
      for (let part = 0; part < 4; part += 2)
        addProducts(
          sum[part] as Float64Array,
          sum[part + 1] as Float64Array,
          one[part] as Float32Array,
          one[part + 1] as Float32Array,
          values[part] as Float32Array,
          values[part + 1] as Float32Array,
          other[part] as Float32Array,
          other[part + 1] as Float32Array,
          values[part + 4] as Float32Array,
          values[part + 5] as Float32Array,
          bins,
        )
    }
  }

  private answerSide(side: 0 | 1): void {
    const { transform, sum, answer, rest } = this
    const real = sum[2 * side] as Float64Array
    const imaginary = sum[2 * side + 1] as Float64Array
    transform.inverse(real, imaginary, answer[side], rest[side])
  }

  private ago(blocks: number): Spectrum {
    const { past, latest } = this
    return past[(latest - blocks + past.length) % past.length] as Spectrum
  }
}

/** Costs nothing for stereo: its first samples tell. */
function areSame(one: Float32Array, other: Float32Array): boolean {
  for (let i = 0; i < one.length; i++) if (one[i] !== other[i]) return false
  return true
}

/** Adds so many samples as `sum` has, from index `start` on. */
function add(samples: Float32Array, start: number, sum: Float32Array): void {
  for (let i = 0; i < sum.length; i++) sum[i] = (sum[i] as number) + (samples[start + i] as number)
}

/** Adds the sounds `a` and `b` as the spaces `inA` and `inB` answer them: two at once take little longer than one. */
function addProducts(
  real: Float64Array,
  imaginary: Float64Array,
  aReal: Float32Array,
  aImaginary: Float32Array,
  inAReal: Float32Array,
  inAImaginary: Float32Array,
  bReal: Float32Array,
  bImaginary: Float32Array,
  inBReal: Float32Array,
  inBImaginary: Float32Array,
  bins: number,
): void {
  for (let i = 0; i < bins; i++) {
    const ar = aReal[i] as number
    const ai = aImaginary[i] as number
    const inAr = inAReal[i] as number
    const inAi = inAImaginary[i] as number
    const br = bReal[i] as number
    const bi = bImaginary[i] as number
    const inBr = inBReal[i] as number
    const inBi = inBImaginary[i] as number
    real[i] = (real[i] as number) + (ar * inAr - ai * inAi + (br * inBr - bi * inBi))
    imaginary[i] = (imaginary[i] as number) + (ar * inAi + ai * inAr + (br * inBi + bi * inBr))
  }
}
