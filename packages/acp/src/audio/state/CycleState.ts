import { INumRange } from '@quavella/qparam/INumRange'
import { valueData } from '@quavella/qutils/data'
import { clamp } from '@quavella/qutils/numbers'

/** The range over which the transport loops. */
export class CycleState extends valueData<{ enabled: boolean; rangeBeats: INumRange }>() {
  static readonly empty = new CycleState({ enabled: false, rangeBeats: new INumRange(0, 4) })

  get lengthBeats(): number {
    return this.rangeBeats.length
  }

  /** Keeps a beat between start and end; a shorter range starts at 0. */
  setStartBeat(beat: number): CycleState {
    const { start, end } = this.rangeBeats
    if (beat === start) return this
    return this.copy({ rangeBeats: new INumRange(clamp(beat, 0, end - 1), end) })
  }

  /** Keeps a beat between start and end. */
  setEndBeat(beat: number): CycleState {
    const { start } = this.rangeBeats
    return this.copy({ rangeBeats: new INumRange(start, Math.max(start + 1, beat)) })
  }

  setEnabled(enabled: boolean): CycleState {
    return enabled === this.enabled ? this : this.copy({ enabled })
  }
}
