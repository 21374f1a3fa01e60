/*
 * Keeps one flag in the store, off at first, which the export switches on and off by performing a
 * command with the new value.
 */
import { ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'

/** Whether a song is on its way to another app. */
export class ExportState extends data<{ isExporting: boolean }>(SubState) {
  static readonly empty = new ExportState({ isExporting: false })
}

export class SetIsExporting extends ValueCommand<boolean> {}

export class ExportSlice extends Slice {
  override readonly subStates = [ExportState.empty]
  /**
   * The substate is replaced as a whole, which suffices for a single field; a further one would
   * have to be carried over here.
   */
  override readonly interpreters = [
    new Interpreter(RootState.lens(ExportState)).on(SetIsExporting, ({ value: isExporting }, run) =>
      run.setSlice(new ExportState({ isExporting })),
    ),
  ]
}
