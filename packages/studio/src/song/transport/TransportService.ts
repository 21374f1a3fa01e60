import type { ITempo } from '@quavella/qtime/ITempo'
import { BehaviorSubject } from 'rxjs'

/** Where the playhead of the studio is, in seconds, for all that moves with it. */
export class TransportService {
  private readonly positions = new BehaviorSubject(0)

  get transportPositionStream(): BehaviorSubject<number> {
    return this.positions
  }

  /** Tells all listeners, also of the same position again. */
  updatePosition(seconds: number): void {
    this.positions.next(seconds)
  }

  currentBeat(tempo: ITempo): number {
    return tempo.positionToBeat(this.positions.value)
  }

  /** The first beat of the bar that the playhead is in. */
  currentWholeBarInBeats(tempo: ITempo): number {
    const { beatsPerBar } = tempo.timeSignature
    return Math.trunc(this.currentBeat(tempo) / beatsPerBar) * beatsPerBar + 0
  }
}
