import type { Clock } from './Clock.ts'
import { Timeline } from './Timeline.ts'

/** The clock that a runtime sets before each stretch of a block. */
export class RuntimeClock implements Clock {
  readonly sampleRate: number
  timeline: Timeline
  beat = 0
  /** Project beat at the end of the stretch: where automations are heading. */
  nextBeat = 0
  playing = false

  constructor(sampleRate: number) {
    this.sampleRate = sampleRate
    this.timeline = new Timeline(sampleRate, 120, 0)
  }

  /** `frames` is 0 while the transport stands. */
  set(position: number, frames: number): void {
    this.beat = this.timeline.beatAt(position)
    this.nextBeat = this.timeline.beatAt(position + frames)
    this.playing = frames > 0
  }

  get beatsPerSecond(): number {
    return this.timeline.bpm / 60
  }
}
