import { type ImpulseSpectrum, longFrames, shortFrames } from './ImpulseSpectrum.ts'
import { RealFft } from './RealFft.ts'
import { StereoSpectrum } from './StereoSpectrum.ts'

const steps = longFrames / shortFrames

/** Answers sound as the space of an impulse response does, without delay and with its work spread evenly. */
export class Convolver {
  private readonly impulse: ImpulseSpectrum
  private readonly early: Stage
  private readonly late: Stage
  private place = 0
  private step = 0

  constructor(impulse: ImpulseSpectrum) {
    this.impulse = impulse
    this.early = new Stage(shortFrames, impulse.short)
    this.late = new Stage(longFrames, impulse.long)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { early, late } = this
    for (let i = 0; i < frames; i++) {
      const place = this.place++
      const latePlace = this.step * shortFrames + place
      early.nextLeft[place] = left[i] as number
      early.nextRight[place] = right[i] as number
      left[i] = (early.left[place] as number) + (late.left[latePlace] as number)
      right[i] = (early.right[place] as number) + (late.right[latePlace] as number)
      if (this.place === shortFrames) this.finishBlock()
    }
  }

  reset(): void {
    this.early.reset()
    this.late.reset()
    this.place = 0
    this.step = 0
  }

  private finishBlock(): void {
    const { early, late, step } = this
    this.place = 0
    this.impulse.advance()
    late.nextLeft.set(early.nextLeft, step * shortFrames)
    late.nextRight.set(early.nextRight, step * shortFrames)
    early.begin()
    for (let part = 0; part < steps; part++) early.work(part)
    early.finish()
    late.work(step)
    this.step = (step + 1) % steps
    if (this.step > 0) return
    late.finish()
    late.begin()
  }
}

/** Convolution in blocks of one length. */
class Stage {
  /** The sound of the block at hand. */
  readonly left: Float32Array
  readonly right: Float32Array
  /** The block that is being gathered. */
  readonly nextLeft: Float32Array
  readonly nextRight: Float32Array
  private readonly fft: RealFft
  private readonly answers: readonly StereoSpectrum[]
  private readonly past: readonly StereoSpectrum[]
  private readonly sum: StereoSpectrum
  private readonly gathered: readonly [Float32Array, Float32Array]
  private readonly worked: readonly [Float32Array, Float32Array]
  private readonly results: readonly [Float32Array, Float32Array]
  private latest = 0

  constructor(blockFrames: number, answers: readonly StereoSpectrum[]) {
    const pair = () => [new Float32Array(2 * blockFrames), new Float32Array(2 * blockFrames)] as const
    this.fft = new RealFft(2 * blockFrames)
    this.answers = answers
    this.past = answers.map(() => new StereoSpectrum(blockFrames + 1))
    this.sum = new StereoSpectrum(blockFrames + 1)
    this.gathered = pair()
    this.worked = pair()
    this.nextLeft = this.gathered[0].subarray(blockFrames)
    this.nextRight = this.gathered[1].subarray(blockFrames)
    this.results = [this.worked[0].subarray(blockFrames), this.worked[1].subarray(blockFrames)]
    this.left = new Float32Array(blockFrames)
    this.right = new Float32Array(blockFrames)
  }

  /** Takes the gathered block over; the next one may come. */
  begin(): void {
    this.worked[0].set(this.gathered[0])
    this.worked[1].set(this.gathered[1])
    this.gathered[0].set(this.nextLeft)
    this.gathered[1].set(this.nextRight)
  }

  /** One of `steps` parts of about the same length. */
  work(step: number): void {
    const { fft, answers, past, sum, worked } = this
    if (answers.length === 0) return
    if (step === 0) {
      this.latest = (this.latest + 1) % past.length
      past[this.latest]?.transformLeft(fft, worked[0])
    } else if (step === 1) {
      past[this.latest]?.transformRight(fft, worked[1])
      sum.clear()
    } else if (step === steps - 2) sum.restoreLeft(fft, worked[0])
    else if (step === steps - 1) sum.restoreRight(fft, worked[1])
    else {
      const share = answers.length / 2 / (steps - 4)
      for (let i = 2 * Math.round((step - 2) * share); i < 2 * Math.round((step - 1) * share); i += 2)
        sum.addProducts(
          this.ago(i),
          answers[i] as StereoSpectrum,
          this.ago(i + 1),
          answers[i + 1] as StereoSpectrum,
        )
    }
  }

  finish(): void {
    this.left.set(this.results[0])
    this.right.set(this.results[1])
  }

  reset(): void {
    for (const samples of [this.left, this.right, ...this.gathered, ...this.worked]) samples.fill(0)
    for (const spectrum of this.past) spectrum.clear()
  }

  private ago(blocks: number): StereoSpectrum {
    const { past, latest } = this
    return past[(latest - blocks + past.length) % past.length] as StereoSpectrum
  }
}
