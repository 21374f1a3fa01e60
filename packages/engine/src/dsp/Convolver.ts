import { type ImpulseSpectrum, longFrames, middleFrames, shortFrames } from './ImpulseSpectrum.ts'
import { type RealFft, realFft } from './RealFft.ts'
import { StereoSpectrum } from './StereoSpectrum.ts'
import type { Stock } from './Stock.ts'

/** Two transforms there, the products, two transforms back. */
const fewestSteps = 5

/** Answers sound as the space of an impulse response does, without delay and with its work spread evenly. */
export class Convolver {
  private readonly early: Stage
  private readonly middle: Stage
  private readonly late: Stage
  private readonly answerLeft = new Float32Array(shortFrames)
  private readonly answerRight = new Float32Array(shortFrames)
  private place = 0

  constructor(stock: Stock, { short, middle, long }: ImpulseSpectrum) {
    this.early = new Stage(stock, shortFrames, short)
    this.middle = new Stage(stock, middleFrames, middle)
    this.late = new Stage(stock, longFrames, long)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { early, answerLeft, answerRight } = this
    for (let i = 0; i < frames; i++) {
      const place = this.place++
      early.nextLeft[place] = left[i] as number
      early.nextRight[place] = right[i] as number
      left[i] = answerLeft[place] as number
      right[i] = answerRight[place] as number
      if (this.place === shortFrames) this.finishBlock()
    }
  }

  reset(): void {
    this.early.reset()
    this.middle.reset()
    this.late.reset()
    this.answerLeft.fill(0)
    this.answerRight.fill(0)
    this.place = 0
  }

  private finishBlock(): void {
    const { early, middle, late, answerLeft, answerRight } = this
    this.place = 0
    answerLeft.fill(0)
    answerRight.fill(0)
    middle.advance(early.nextLeft, early.nextRight, answerLeft, answerRight)
    late.advance(early.nextLeft, early.nextRight, answerLeft, answerRight)
    early.answer(answerLeft, answerRight)
  }
}

/** Convolution in blocks of one length. */
class Stage {
  /** The block that is being gathered. */
  readonly nextLeft: Float32Array
  readonly nextRight: Float32Array
  /** The sound of the block at hand. */
  private readonly left: Float32Array
  private readonly right: Float32Array
  private readonly fft: RealFft
  private readonly answers: readonly StereoSpectrum[]
  private readonly past: readonly StereoSpectrum[]
  private readonly sum: StereoSpectrum
  private readonly gathered: readonly [Float32Array, Float32Array]
  private readonly worked: readonly [Float32Array, Float32Array]
  private readonly results: readonly [Float32Array, Float32Array]
  private latest = 0
  /** Blocks of the past that have come since the latest reset; what older ones hold counts for nothing. */
  private known = 0
  /** The work on a block has as many parts of about the same length as there are short blocks in it. */
  private readonly steps: number
  private step = 0

  constructor(stock: Stock, blockFrames: number, answers: readonly StereoSpectrum[]) {
    const pair = () => [stock.memory(2 * blockFrames), stock.memory(2 * blockFrames)] as const
    const bins = blockFrames + 1
    const spectrum = () => new StereoSpectrum(bins, stock.memory(StereoSpectrum.sizeFor(bins)))
    this.fft = realFft(2 * blockFrames)
    this.answers = answers
    this.past = answers.map(spectrum)
    this.sum = spectrum()
    this.gathered = pair()
    this.worked = pair()
    this.nextLeft = this.gathered[0].subarray(blockFrames)
    this.nextRight = this.gathered[1].subarray(blockFrames)
    this.results = [this.worked[0].subarray(blockFrames), this.worked[1].subarray(blockFrames)]
    this.left = stock.memory(blockFrames)
    this.right = stock.memory(blockFrames)
    this.steps = blockFrames / shortFrames
  }

  /** Adds the answer to the block that is gathered now. */
  answer(toLeft: Float32Array, toRight: Float32Array): void {
    this.begin()
    for (let step = 0; step < fewestSteps; step++) this.work(step, fewestSteps)
    add(this.results[0], 0, toLeft)
    add(this.results[1], 0, toRight)
  }

  /** Gathers a short block, works on the block before, and adds a piece of the answer to the one before that. */
  advance(left: Float32Array, right: Float32Array, toLeft: Float32Array, toRight: Float32Array): void {
    this.nextLeft.set(left, this.step * shortFrames)
    this.nextRight.set(right, this.step * shortFrames)
    this.work(this.step, this.steps)
    this.step = (this.step + 1) % this.steps
    if (this.step === 0) {
      this.left.set(this.results[0])
      this.right.set(this.results[1])
      this.begin()
    }
    add(this.left, this.step * shortFrames, toLeft)
    add(this.right, this.step * shortFrames, toRight)
  }

  reset(): void {
    for (const samples of [this.left, this.right, ...this.gathered, ...this.worked]) samples.fill(0)
    this.known = 0
    this.step = 0
  }

  /** Takes the gathered block over; the next one may come. */
  private begin(): void {
    this.worked[0].set(this.gathered[0])
    this.worked[1].set(this.gathered[1])
    this.gathered[0].set(this.nextLeft)
    this.gathered[1].set(this.nextRight)
  }

  private work(step: number, steps: number): void {
    const { fft, answers, past, sum, worked } = this
    if (answers.length === 0) return
    if (step === 0) {
      this.latest = (this.latest + 1) % past.length
      this.known = Math.min(this.known + 1, past.length)
      // They are taken by twos.
      if (this.known % 2 === 1) this.ago(this.known).clear()
      past[this.latest]?.transformLeft(fft, worked[0])
    } else if (step === 1) {
      past[this.latest]?.transformRight(fft, worked[1])
      sum.clear()
    } else if (step === steps - 2) sum.restoreLeft(fft, worked[0])
    else if (step === steps - 1) sum.restoreRight(fft, worked[1])
    else {
      const share = answers.length / 2 / (steps - 4)
      const end = Math.min(this.known, 2 * Math.round((step - 1) * share))
      for (let i = 2 * Math.round((step - 2) * share); i < end; i += 2)
        sum.addProducts(
          this.ago(i),
          answers[i] as StereoSpectrum,
          this.ago(i + 1),
          answers[i + 1] as StereoSpectrum,
        )
    }
  }

  private ago(blocks: number): StereoSpectrum {
    const { past, latest } = this
    return past[(latest - blocks + past.length) % past.length] as StereoSpectrum
  }
}

/** Adds so many samples as `sum` has, from index `start` on. */
function add(samples: Float32Array, start: number, sum: Float32Array): void {
  for (let i = 0; i < sum.length; i++) sum[i] = (sum[i] as number) + (samples[start + i] as number)
}
