import { type DelayLine, reach } from '../delays/DelayLine.ts'
import { blend } from '../sound.ts'
import type { PitchDetector } from './PitchDetector.ts'

const crossfadeSeconds = 0.007
/** What has no pitch may fall so far behind: the fewer slips, the smoother. */
const slackSeconds = 0.03
const shortestSlip = 0.004

/**
 * Reads what came faster or slower than it came. Whenever it has run too far ahead or fallen too far behind, it slips by
 * a length after which the sound repeats itself, which joins the wave to itself.
 */
export class PitchBender {
  /** How far behind it reads, in frames. */
  delay: number
  private readonly sides: readonly [DelayLine, DelayLine]
  private readonly sampleRate: number
  private readonly latency: number
  private readonly detector: PitchDetector
  private readonly delays = new Float32Array(128)
  private readonly formerDelays = new Float32Array(128)
  private readonly former = new Float32Array(128)
  private formerDelay = 0
  /** The share of the former place that is still heard. */
  private rest = 0

  constructor(
    sides: readonly [DelayLine, DelayLine],
    sampleRate: number,
    latency: number,
    detector: PitchDetector,
  ) {
    this.sides = sides
    this.sampleRate = sampleRate
    this.latency = latency
    this.delay = latency
    this.detector = detector
  }

  /** Fills one channel or two; `ratios` holds for each sample how much higher it becomes. */
  play(left: Float32Array, right: Float32Array | undefined, ratios: Float32Array, frames: number): void {
    const { delays, formerDelays } = this
    if (this.rest === 0) this.slip(ratios[0] as number, frames)
    const { delay, formerDelay } = this
    let drift = 0
    for (let i = 0; i < frames; i++) {
      drift += 1 - (ratios[i] as number)
      delays[i] = delay + drift
      formerDelays[i] = formerDelay + drift
    }
    this.delay = delay + drift
    this.formerDelay = formerDelay + drift
    const before = this.rest
    this.rest = Math.max(0, before - frames / (crossfadeSeconds * this.sampleRate))
    this.read(0, left, frames, before)
    if (right) this.read(1, right, frames, before)
  }

  reset(): void {
    this.delay = this.latency
    this.rest = 0
  }

  private read(side: 0 | 1, block: Float32Array, frames: number, before: number): void {
    const line = this.sides[side]
    line.read(block, this.delays, 0, frames, frames)
    if (before === 0) return
    line.read(this.former, this.formerDelays, 0, frames, frames)
    blend(this.former, block, frames, before, this.rest)
  }

  private slip(ratio: number, frames: number): void {
    const { sampleRate, latency, delay, detector } = this
    const { period } = detector
    // Until it is silent, the former place runs on, nearer and nearer to what has not come yet.
    const approach = frames * Math.max(0, ratio - 1)
    const crossfade = approach * Math.ceil((crossfadeSeconds * sampleRate) / frames)
    const nearest = reach + crossfade + approach
    const furthest = latency + (period > 0 ? period / 2 : slackSeconds * sampleRate)
    const early = ratio > 1 && delay < Math.max(nearest, period > 0 ? latency - period / 2 : 0)
    const late = ratio < 1 && delay > furthest
    if (!early && !late) return
    // The new place has to last for this crossfade and for the next one.
    const least = early ? reach + 2 * crossfade - delay : 0
    const shortest = Math.max(least, shortestSlip * sampleRate)
    const longest = early ? furthest - nearest : delay - reach - 1
    const length =
      period > 0
        ? period * Math.max(1, Math.ceil(least / period), Math.round(Math.abs(delay - latency) / period))
        : detector.repetition(shortest, longest)
    this.formerDelay = delay
    this.delay = early ? delay + length : delay - length
    this.rest = 1
  }
}
