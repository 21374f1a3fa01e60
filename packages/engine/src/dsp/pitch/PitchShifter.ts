import { DelayLine } from '../delays/DelayLine.ts'
import type { Stock } from '../Stock.ts'
import { areAlike, blend, copy } from '../sound.ts'
import { PitchBender } from './PitchBender.ts'
import type { PitchDetector } from './PitchDetector.ts'
import { VoiceGrains } from './VoiceGrains.ts'

const longestSeconds = 0.07
const crossfadeSeconds = 0.012

/** Changes the pitch of a sound without delaying it further and further. */
export class PitchShifter {
  /** The delay around which it works, in frames. */
  readonly latency: number
  /** Whether it takes the sound apart at the beats of its voice, which keeps the formants. */
  beatByBeat = false
  /** How much higher the formants become then. */
  formants = 1
  private readonly sides: readonly [DelayLine, DelayLine]
  private readonly whole: PitchBender
  private readonly beats: VoiceGrains
  private readonly left = new Float32Array(128)
  private readonly right = new Float32Array(128)
  private readonly crossfadeFrames: number
  /** The share of the beats. */
  private share = 0
  /** How long both channels have been the same. Once all that is remembered is, one is work enough. */
  private alikeFrames = Number.POSITIVE_INFINITY

  /** The detector has to have heard each block before. */
  constructor(stock: Stock, sampleRate: number, latencySeconds: number, detector: PitchDetector) {
    const longest = longestSeconds * sampleRate
    this.latency = Math.round(latencySeconds * sampleRate)
    this.sides = [new DelayLine(stock, longest), new DelayLine(stock, longest)]
    this.whole = new PitchBender(this.sides, sampleRate, this.latency, detector)
    this.beats = new VoiceGrains(this.sides, sampleRate, this.latency, detector)
    this.crossfadeFrames = crossfadeSeconds * sampleRate
  }

  /** `ratios` holds for each sample how much higher it becomes. */
  process(left: Float32Array, right: Float32Array, ratios: Float32Array, frames: number): void {
    const { whole, beats, beatByBeat, sides } = this
    const ratio = ratios[0] as number
    const before = this.share
    const step = frames / this.crossfadeFrames
    sides[0].write(left, 0, frames)
    sides[1].write(right, 0, frames)
    this.alikeFrames = areAlike(left, right, frames) ? this.alikeFrames + frames : 0
    const second = this.alikeFrames < sides[0].maxFrames + frames ? right : undefined
    this.share = beatByBeat ? Math.min(1, before + step) : Math.max(0, before - step)
    if (before === 0 && beatByBeat) beats.start(whole.delay, ratio, frames)
    if (before === 1 && !beatByBeat) whole.delay = beats.delayFor(ratio)
    if (before < 1 || this.share < 1) whole.play(left, second, ratios, frames)
    if (before > 0 || this.share > 0) {
      beats.play(this.left, second && this.right, ratio, this.formants, frames)
      blend(this.left, left, frames, before, this.share)
      if (second) blend(this.right, second, frames, before, this.share)
    }
    if (!second) copy(left, right, frames)
  }

  reset(): void {
    for (const side of this.sides) side.clear()
    this.whole.reset()
    this.share = 0
    this.alikeFrames = Number.POSITIVE_INFINITY
  }
}
