import { Reduction } from './Reduction.ts'
import { findTruePeak, peakReach } from './truePeak.ts'

/** The gain is found once for so many frames, and goes straight in between. */
const stepFrames = 16
/** Steps over which the gain is evened out, and then again. */
const firstWindow = 3
const secondWindow = 4
const stepsAhead = firstWindow + secondWindow
/** Frames by which every limiter delays its sound. */
export const limiterLatency = stepsAhead * stepFrames + peakReach
/** A common multiple of all windows. */
const lap = stepsAhead * firstWindow * secondWindow

/**
 * Lets nothing above its ceiling, not even between the samples, and leaves what stays below as it is. It sees each peak
 * ahead and turns the gain down on a smooth curve.
 */
export class PeakLimiter {
  readonly latency = limiterLatency
  ceiling = 1
  /** What waits for its turn, then the block at hand. */
  private readonly left = new Float32Array(limiterLatency + 128)
  private readonly right = new Float32Array(limiterLatency + 128)
  private framesUntilStep = stepFrames
  private step = 0
  /** Of the latest step. */
  private readonly peak = new Float64Array(1)
  /** Decibels by which the latest steps have to be turned down. */
  private readonly needs = new Float64Array(stepsAhead)
  private readonly gains = new Float64Array(firstWindow).fill(1)
  private readonly evenGains = new Float64Array(secondWindow).fill(1)
  private readonly reduction: Reduction
  private gain = 1
  private slope = 0

  constructor(sampleRate: number) {
    this.reduction = new Reduction(sampleRate / stepFrames)
  }

  release(seconds: number): void {
    this.reduction.release(seconds)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { left: allLeft, right: allRight } = this
    for (let i = 0, j = limiterLatency; i < frames; i++, j++) {
      allLeft[j] = left[i] as number
      allRight[j] = right[i] as number
    }
    for (let from = 0; from < frames; ) {
      const to = Math.min(frames, from + this.framesUntilStep)
      this.turnDown(left, right, from, to)
      this.framesUntilStep -= to - from
      if (this.framesUntilStep === 0) this.finishStep(limiterLatency + to - peakReach)
      from = to
    }
    allLeft.copyWithin(0, frames, frames + limiterLatency)
    allRight.copyWithin(0, frames, frames + limiterLatency)
  }

  reset(): void {
    for (const past of [this.left, this.right, this.needs]) past.fill(0)
    this.gains.fill(1)
    this.evenGains.fill(1)
    this.reduction.reset()
    this.framesUntilStep = stepFrames
    this.step = 0
    this.gain = 1
    this.slope = 0
  }

  private turnDown(left: Float32Array, right: Float32Array, from: number, to: number): void {
    const { left: allLeft, right: allRight, slope } = this
    let { gain } = this
    for (let i = from; i < to; i++) {
      gain += slope
      left[i] = (allLeft[i] as number) * gain
      right[i] = (allRight[i] as number) * gain
    }
    this.gain = gain
  }

  /** Finds where the gain has to be at the end of the step that comes out next. The latest one ends at index `end`. */
  private finishStep(end: number): void {
    const { needs, gains, evenGains, ceiling, step } = this
    this.findPeak(end)
    const peak = this.peak[0] as number
    // To ask `gainToDecibels` would leave waste behind eight times a block.
    needs[step % stepsAhead] = peak > ceiling ? 20 * Math.log10(peak / ceiling) : 0
    gains[step % firstWindow] = this.reduction.next(highestOf(needs))
    evenGains[step % secondWindow] = meanOf(gains)
    this.slope = (meanOf(evenGains) - this.gain) / stepFrames
    this.step = (step + 1) % lap
    this.framesUntilStep = stepFrames
  }

  private findPeak(end: number): void {
    const { left, right, ceiling, peak } = this
    const from = end - stepFrames
    let loudest = 0
    for (let i = from; i <= end; i++) {
      const l = Math.abs(left[i] as number)
      const r = Math.abs(right[i] as number)
      if (l > loudest) loudest = l
      if (r > loudest) loudest = r
    }
    // No wave is twice as high between its samples.
    const isQuiet = loudest * 2 <= ceiling
    peak[0] = isQuiet ? loudest : ceiling
    if (isQuiet) return
    const middle = from + stepFrames / 2
    findTruePeak(left, from, middle, peak)
    findTruePeak(left, middle, end, peak)
    findTruePeak(right, from, middle, peak)
    findTruePeak(right, middle, end, peak)
  }
}

function highestOf(values: Float64Array): number {
  let highest = 0
  for (let i = 0; i < values.length; i++) highest = Math.max(highest, values[i] as number)
  return highest
}

function meanOf(values: Float64Array): number {
  let sum = 0
  for (let i = 0; i < values.length; i++) sum += values[i] as number
  return sum / values.length
}
