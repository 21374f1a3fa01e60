import type { FlatAutomation } from '@quavella/korvane_flat/FlatProject'
import type { RuntimeClock } from '../time/RuntimeClock.ts'

/** The value of one parameter over time. */
export class AutomationPlayer {
  readonly lane: FlatAutomation
  value = 0
  private index = 0
  private stale = true

  constructor(lane: FlatAutomation) {
    this.lane = lane
  }

  /** Somebody else has set the parameter: the next value counts as a new one. */
  insist(): void {
    this.stale = true
  }

  /** Whether `value` is a new one. Before the first point it is the first one's, behind the last the last one's. */
  move({ nextBeat: beat }: RuntimeClock): boolean {
    const { points } = this.lane
    const last = points.length / 2 - 1
    if (this.index > 0 && this.beat(this.index) > beat) this.index = 0
    while (this.index < last && this.beat(this.index + 1) <= beat) this.index++
    const from = this.beat(this.index)
    let value = points[this.index * 2 + 1] as number
    if (beat > from && this.index < last) {
      const next = points[this.index * 2 + 3] as number
      value += ((next - value) * (beat - from)) / (this.beat(this.index + 1) - from)
    }
    const isNew = this.stale || value !== this.value
    this.value = value
    this.stale = false
    return isNew
  }

  private beat(index: number): number {
    return this.lane.points[index * 2] as number
  }
}
