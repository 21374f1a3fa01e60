import { Command, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import type { StudioSheet } from './sheets.ts'

/** The editors that open below the timeline, with the height of the controls at their foot. */
export const studioEditors = {
  loopBrowser: { footerHeight: 0 },
  sequencer: { footerHeight: 0 },
  presetBrowser: { footerHeight: 0 },
  effectBrowser: { footerHeight: 0 },
  jam: { footerHeight: 80 },
  vocalEditor: { footerHeight: 0 },
}
export type StudioEditor = keyof typeof studioEditors

/** The editor that a new instrument track opens with. */
export type InstrumentEditor = Extract<StudioEditor, 'sequencer' | 'jam'>

/** What the studio screen shows beside the timeline. Undo leaves it alone, and collaborators never see it. */
export class StudioState extends data<{
  /** The open editors, the last opened first. */
  studioEditors: readonly StudioEditor[]
  studioSheet: StudioSheet | undefined
  /** Whether tools and the timeline's scrolling stop at the grid. */
  sheetSnapToGrid: boolean
}>(SubState) {
  static readonly empty = new StudioState({
    studioEditors: [],
    studioSheet: undefined,
    sheetSnapToGrid: true,
  })
}

export class PushStudioEditor extends ValueCommand<StudioEditor> {}
/** Yields the editor that was on top. */
export class PopStudioEditor extends Command<StudioEditor | undefined> {}
export class ClearStudioEditors extends Command {}
export class SetStudioSheet extends ValueCommand<StudioSheet | undefined> {}
export class SetSheetSnapToGrid extends ValueCommand<boolean> {}

export class StudioSlice extends Slice {
  override readonly subStates = [StudioState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(StudioState))
      .on(PushStudioEditor, ({ value }, run) =>
        run.modifySlice((studio) => studio.copy({ studioEditors: [value, ...studio.studioEditors] })),
      )
      .on(PopStudioEditor, (_, run) => {
        const [top, ...studioEditors] = run.getSlice().studioEditors
        run.modifySlice((studio) => studio.copy({ studioEditors }))
        return top
      })
      .on(ClearStudioEditors, (_, run) => run.modifySlice((studio) => studio.copy({ studioEditors: [] })))
      .on(SetStudioSheet, ({ value }, run) =>
        run.modifySlice((studio) => studio.copy({ studioSheet: value })),
      )
      .on(SetSheetSnapToGrid, ({ value }, run) =>
        run.modifySlice((studio) => studio.copy({ sheetSnapToGrid: value })),
      ),
  ]
}
