import { ramp, stepFrames } from '../dsp/GainRider.ts'
import type { Clock } from '../time/Clock.ts'
import type { Part } from './inSeries.ts'
import { RunningBeat } from './RunningBeat.ts'

/** Opens and closes in time with the beat. */
export class BeatGain implements Part {
  /** Seconds of the whole way up and of the whole way down, and by how many seconds it is ahead of the beat. */
  rise = 0.005
  fall = 0.005
  ahead = 0
  /** How much is gone when it is closed. */
  depth = 1
  private readonly clock: Clock
  private readonly beat: RunningBeat
  private readonly openAt: (beat: number) => number
  private open = Number.NaN
  private gain = 1

  /** `openAt` tells how far it is to be open at a beat: 0 for closed, 1 for open. */
  constructor(clock: Clock, openAt: (beat: number) => number) {
    this.clock = clock
    this.beat = new RunningBeat(clock)
    this.openAt = openAt
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { sampleRate, beatsPerSecond } = this.clock
    const start = this.beat.next(frames) + this.ahead * beatsPerSecond
    if (Number.isNaN(this.open)) this.begin(start)
    for (let from = 0; from < frames; from += stepFrames) {
      const to = Math.min(frames, from + stepFrames)
      const seconds = (to - from) / sampleRate
      const way = this.openAt(start + (to / sampleRate) * beatsPerSecond) - this.open
      this.open += Math.max(-seconds / this.fall, Math.min(seconds / this.rise, way))
      const before = this.gain
      this.gain = this.gainNow
      ramp(left, right, from, to, before, this.gain)
    }
  }

  reset(): void {
    this.open = Number.NaN
  }

  private begin(beat: number): void {
    this.open = this.openAt(beat)
    this.gain = this.gainNow
  }

  /** Rounds both ends of the way. */
  private get gainNow(): number {
    const { open } = this
    return 1 - this.depth * (1 - open * open * (3 - 2 * open))
  }
}
