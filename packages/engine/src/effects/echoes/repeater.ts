import { DryWet } from '../../dsp/DryWet.ts'
import type { Stock } from '../../dsp/Stock.ts'
import type { Clock } from '../../time/Clock.ts'
import { RunningBeat } from '../../time/RunningBeat.ts'
import { controlledEffect, type Processor } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'
import { longestEcho, secondsOf } from './echoTime.ts'

/** Beats at the first choice; each further one is twice as long. */
const shortestRepeat = 1 / 8
const shortestCapture = 1 / 2

/** In place of a slice while the sound goes through as it is. Any larger number would leave waste with each sample. */
const endless = 2 ** 30 - 1
/** Frames since a capture whose fade is over, however long fades become. */
const longAgo = 2 ** 29

/** At each capture a slice of the sound is kept, and repeated until the next one. */
class SliceLoop implements Processor {
  readonly longestPause = longestEcho
  repeatBeats = 0
  captureBeats = 0
  attack = 0
  release = 0
  private readonly clock: Clock
  private readonly left: Float32Array
  private readonly right: Float32Array
  private readonly runningBeat: RunningBeat
  /** Of the block at hand. */
  private beat = 0
  private sliceFrames = endless
  /** Since the latest capture. */
  private frame = longAgo

  constructor(clock: Clock, stock: Stock) {
    this.clock = clock
    this.runningBeat = new RunningBeat(clock)
    this.left = stock.memory(Math.ceil(longestEcho * clock.sampleRate) + 1)
    this.right = stock.memory(this.left.length)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { clock } = this
    this.beat = this.runningBeat.next(frames)
    const next = this.nextSlice()
    const free = this.sliceFrames === endless && next === endless
    const untilCapture = free ? endless : this.framesUntilCapture()
    if (free && this.frame >= this.attack * clock.sampleRate) {
      this.frame = longAgo
      return
    }
    for (let i = 0; i < frames; i++) {
      if (i === untilCapture) {
        this.frame = 0
        this.sliceFrames = next
      }
      this.repeat(left, right, i, i < untilCapture ? untilCapture - i : endless)
    }
  }

  reset(): void {
    this.sliceFrames = endless
    this.frame = longAgo
  }

  private framesUntilCapture(): number {
    const { beat, clock, captureBeats } = this
    const framesPerBeat = clock.sampleRate / clock.beatsPerSecond
    const past = ((beat % captureBeats) + captureBeats) % captureBeats
    // Half a frame late is still in time.
    return past * framesPerBeat <= 0.5 ? 0 : Math.round((captureBeats - past) * framesPerBeat)
  }

  private nextSlice(): number {
    const { clock, repeatBeats, captureBeats } = this
    // One as long as the time between two captures would never come to a repeat.
    if (repeatBeats >= captureBeats) return endless
    return Math.round(secondsOf(repeatBeats, true, clock) * clock.sampleRate)
  }

  /** Each slice fades in and out, so that its ends don't click. `rest` is how many frames are left for the last. */
  private repeat(left: Float32Array, right: Float32Array, at: number, rest: number): void {
    const { sliceFrames, attack, release } = this
    const { sampleRate } = this.clock
    const place = this.frame % sliceFrames
    if (sliceFrames < endless) {
      if (this.frame < sliceFrames) {
        this.left[place] = left[at] as number
        this.right[place] = right[at] as number
      }
      left[at] = this.left[place] as number
      right[at] = this.right[place] as number
    }
    this.frame++
    const end = Math.min(rest, sliceFrames - place)
    const gain = Math.min(1, place / (attack * sampleRate), end / (release * sampleRate))
    left[at] = (left[at] as number) * gain
    right[at] = (right[at] as number) * gain
  }
}

export const repeater = controlledEffect(
  'repeaterfx',
  {
    repeat_size: [0, 5, 2],
    capture_interval: [0, 5, 2],
    attack: [0.0001, 0.1, 0.005],
    release: [0.0001, 0.1, 0.01],
    mix: [0, 1, 1],
  },
  ({ repeat_size, capture_interval, attack, release, mix }, clock, stock) => {
    const slices = new SliceLoop(clock, stock)
    const blend = new DryWet()
    return withDry(blend, [slices], () => {
      slices.repeatBeats = shortestRepeat * 2 ** Math.floor(repeat_size.goal)
      slices.captureBeats = shortestCapture * 2 ** Math.floor(capture_interval.goal)
      slices.attack = attack.value
      slices.release = release.value
      blend.setMix(mix.value)
    })
  },
)
