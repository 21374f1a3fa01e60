import { ramp, stepFrames } from '../../dsp/dynamics/GainRider.ts'
import type { Clock } from '../../time/Clock.ts'
import { RunningBeat } from '../../time/RunningBeat.ts'
import type { Part } from '../inSeries.ts'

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
  private readonly open: (place: Float64Array) => void
  private readonly place = new Float64Array(1)
  private openness = Number.NaN
  private gain = 1

  /**
   * `open` finds a beat in `place`, and puts there how far it is to be open at it: 0 for closed, 1 for open. To hand numbers
   * over and back would leave waste behind with every block.
   */
  constructor(clock: Clock, open: (place: Float64Array) => void) {
    this.clock = clock
    this.beat = new RunningBeat(clock)
    this.open = open
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { sampleRate, beatsPerSecond } = this.clock
    const start = this.beat.next(frames) + this.ahead * beatsPerSecond
    if (Number.isNaN(this.openness)) this.begin(start)
    for (let from = 0; from < frames; from += stepFrames) {
      const to = Math.min(frames, from + stepFrames)
      const seconds = (to - from) / sampleRate
      this.place[0] = start + (to / sampleRate) * beatsPerSecond
      this.open(this.place)
      const way = (this.place[0] as number) - this.openness
      this.openness += Math.max(-seconds / this.fall, Math.min(seconds / this.rise, way))
      const before = this.gain
      this.gain = this.gainNow
      ramp(left, right, from, to, before, this.gain)
    }
  }

  reset(): void {
    this.openness = Number.NaN
  }

  private begin(beat: number): void {
    this.place[0] = beat
    this.open(this.place)
    this.openness = this.place[0]
    this.gain = this.gainNow
  }

  /** Rounds both ends of the way. */
  private get gainNow(): number {
    const { openness } = this
    return 1 - this.depth * (1 - openness * openness * (3 - 2 * openness))
  }
}
