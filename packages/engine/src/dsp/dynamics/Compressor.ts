import { findPeaks, ride, steps } from '../../kernels/kernels.ts'
import { decibelsToGain, gainToDecibels } from '../decibels.ts'
import { GainRider, PeakHold, stepFrames } from './GainRider.ts'

/** Levels and the knee are decibels, times seconds. */
interface Compression {
  readonly threshold: number
  readonly ratio: number
  readonly knee: number
  readonly attack: number
  readonly release: number
  /** Gain behind the compression. */
  readonly makeup?: number
  /** The share of compressed sound. */
  readonly mix?: number
  /** The most that it takes away. */
  readonly range?: number
}

/** Both channels get the same gain, so that the picture stands still. */
export class Compressor {
  private readonly peaks: PeakHold
  private readonly rider: GainRider
  private threshold = 0
  private knee = 0
  private slope = 0
  private range = 0
  private quietest = 1
  private dry = 0
  private wet = 1
  /** The latest peak, which mostly counts for several steps, and what it takes away. */
  private peak = Number.NaN
  private reduction = 0
  private gain = Number.NaN
  private formerDry = 0
  private formerWet = 0

  /** `hold` is how many seconds a peak counts: half a wave of the lowest tone that is to keep its shape. */
  constructor(sampleRate: number, hold?: number) {
    this.peaks = new PeakHold(sampleRate, hold)
    this.rider = new GainRider(sampleRate)
  }

  tune({ threshold, ratio, knee, attack, release, makeup = 0, mix = 1, range = 200 }: Compression): void {
    this.threshold = threshold
    this.knee = knee
    this.slope = 1 - 1 / ratio
    this.range = range
    this.quietest = decibelsToGain(threshold - knee / 2)
    this.dry = 1 - mix
    this.wet = mix * decibelsToGain(makeup)
    this.rider.tune(attack, release)
    this.peak = Number.NaN
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { peaks, rider } = this
    if (Number.isNaN(this.gain)) {
      this.gain = this.dry + this.wet
      this.formerDry = this.dry
      this.formerWet = this.wet
    }
    const dryStep = (this.dry - this.formerDry) / frames
    const wetStep = (this.wet - this.formerWet) / frames
    findPeaks(left, right, frames)
    let changes = this.gain !== 1
    let step = 0
    for (let from = 0; from < frames; from += stepFrames) {
      const to = Math.min(frames, from + stepFrames)
      const peak = peaks.hold(steps[step] as number, to - from)
      if (peak !== this.peak) this.reduction = this.reductionAt(peak)
      this.peak = peak
      const dry = this.formerDry + dryStep * to
      const gain = dry + (this.formerWet + wetStep * to) * rider.next(this.reduction, to - from)
      if (gain !== 1) changes = true
      steps[step++] = this.gain
      this.gain = gain
    }
    steps[step] = this.gain
    if (changes) ride(left, right, frames)
    this.formerDry = this.dry
    this.formerWet = this.wet
  }

  reset(): void {
    this.peaks.reset()
    this.rider.reset()
    this.gain = Number.NaN
  }

  private reductionAt(peak: number): number {
    if (peak <= this.quietest) return 0
    const { knee } = this
    const above = gainToDecibels(peak) - this.threshold
    const bent = above < knee / 2 ? (above + knee / 2) ** 2 / (2 * knee) : above
    return Math.min(this.range, bent * this.slope)
  }
}
