/*
 * Holds the peaks in an immutable map in the store, which changes only by commands. A performed
 * command reaches the interpreter of the slice, which puts a changed copy in place of the old
 * state, so a state that somebody has already read stays as it was.
 */
import { Command, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import { SortedMap } from '@quavella/qutils/SortedMap'
import type { PeakData } from './PeakData.ts'

/** What is known of how the audio of the open project looks, by the id of the audio. */
export class PeakDataState extends data<{ peaks: SortedMap<PeakData> }>(SubState) {
  static readonly empty = new PeakDataState({ peaks: SortedMap.empty })

  /**
   * Undefined means that nothing was stored for this id. Audio that could not be read has an entry
   * of length 0 instead.
   */
  getByDataId(dataId: string): PeakData | undefined {
    return this.peaks.get(dataId)
  }
}

/**
 * Replaces what the id had before, so a later successful read takes the place of a silent entry.
 */
export class SetPeakData extends Command {
  readonly dataId: string
  readonly peakData: PeakData

  constructor(dataId: string, peakData: PeakData) {
    super()
    this.dataId = dataId
    this.peakData = peakData
  }
}
export class RemovePeakData extends ValueCommand<string> {}
export class ClearPeakData extends Command {}

export class PeakDataSlice extends Slice {
  override readonly subStates = [PeakDataState.empty]
  /**
   * The lens ties the handlers to PeakDataState, so modifySlice and setSlice touch no other part
   * of the root state.
   */
  override readonly interpreters = [
    new Interpreter(RootState.lens(PeakDataState))
      .on(SetPeakData, ({ dataId, peakData }, run) =>
        run.modifySlice((state) => state.copy({ peaks: state.peaks.set(dataId, peakData) })),
      )
      .on(RemovePeakData, ({ value: dataId }, run) =>
        run.modifySlice((state) => state.copy({ peaks: state.peaks.delete(dataId) })),
      )
      .on(ClearPeakData, (_, run) => run.setSlice(PeakDataState.empty)),
  ]
}
