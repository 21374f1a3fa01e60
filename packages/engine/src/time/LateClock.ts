import type { Clock } from './Clock.ts'

/** Time as the sound has it that comes late to an effect, since others before it take some. */
export class LateClock implements Clock {
  readonly sampleRate: number
  /** In frames. */
  lateness = 0
  private clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
    this.sampleRate = clock.sampleRate
  }

  /** Goes by another clock from now on. */
  follow(clock: Clock): void {
    this.clock = clock
    this.lateness = 0
  }

  get beat(): number {
    return this.clock.beat - (this.lateness / this.sampleRate) * this.beatsPerSecond
  }

  get beatsPerSecond(): number {
    return this.clock.beatsPerSecond
  }

  get playing(): boolean {
    return this.clock.playing
  }
}
