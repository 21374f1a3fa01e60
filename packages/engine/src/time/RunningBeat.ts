import type { Clock } from './Clock.ts'

/** Follows the project's beat, and runs on while that stands still. */
export class RunningBeat {
  private readonly clock: Clock
  private beat = 0

  constructor(clock: Clock) {
    this.clock = clock
  }

  /** The beat at the first frame of the next block. */
  next(frames: number): number {
    const { clock } = this
    const beat = clock.playing ? clock.beat : this.beat
    this.beat = beat + (frames / clock.sampleRate) * clock.beatsPerSecond
    return beat
  }
}
