/*
 * Works out the playhead from a snapshot of transport, cycle and tempo, without changing any
 * state. Seconds are the base; beats are converted through the tempo.
 */
import type { RootState } from '@quavella/freedux/RootState'
import type { ITempo } from '@quavella/qtime/ITempo'
import { valueData } from '@quavella/qutils/data'
import { ProjectState } from '../../project_management/ProjectState.ts'
import { AudioState } from './AudioState.ts'
import type { CycleState } from './CycleState.ts'
import type { TransportState } from './TransportState.ts'

/** Where the playhead is at any moment: the transport's last report, carried on by the clock. */
export class ComposedPlayheadPositionState extends valueData<{
  transport: TransportState
  cycle: CycleState
  tempo: ITempo
}>() {
  static of(root: RootState): ComposedPlayheadPositionState {
    const { transportState: transport, cycleState: cycle } = root.get(AudioState)
    return new ComposedPlayheadPositionState({
      transport,
      cycle,
      tempo: root.get(ProjectState).project.tempo,
    })
  }

  /** In seconds; `now` in milliseconds since the epoch. */
  getCurrentPosition(now = Date.now()): number {
    const { lastKnownPosition, playing, buffering, positionTimestamp } = this.transport
    // While buffering, the clock runs on but the playhead does not.
    if (!playing || buffering) return lastKnownPosition
    // A time before the report gives an earlier position, which RecorderService needs for keys
    // pressed just before a take.
    const position = lastKnownPosition + (now - positionTimestamp) / 1000
    const { start, end } = this.cycleSeconds
    // A playhead behind the cycle plays on.
    const wraps = this.cycle.enabled && lastKnownPosition < end && position >= end
    // With a cycle from 0 to 2 s, a report at 1 s and 2.5 s elapsed, 3.5 wraps to 1.5.
    return wraps ? start + ((position - end) % (end - start)) : position
  }

  getCurrentPositionBeats(now?: number): number {
    // An undefined time falls back to the present through the default parameter.
    return this.tempo.positionToBeat(this.getCurrentPosition(now))
  }

  get cycleSeconds(): { start: number; end: number } {
    const { start, end } = this.cycle.rangeBeats
    return { start: this.tempo.beatToPosition(start), end: this.tempo.beatToPosition(end) }
  }
}
