import { type Command, empty } from '@quavella/freedux/Command'
import { GetState, GetState2 } from '@quavella/freedux/meta_commands'
import { CompositionAreaState } from './CompositionAreaState.ts'
import { selectTrack } from './composition_area_commands.ts'
import { ClearStudioEditors, SetStudioSheet, StudioState } from './StudioState.ts'
import { inspectorForSelection } from './selection.ts'
import { isTool, type StudioSheet } from './sheets.ts'

/** While an editor is open the sheet stays as it is, also when it should close. */
export const setStudioSheetIfNoEditor = (sheet: StudioSheet | undefined): Command =>
  new GetState(StudioState)
    .map(({ studioEditors }) => studioEditors.length === 0)
    .ifCommand(new SetStudioSheet(sheet))

/** Brings back the inspector that fits the selection, unless a tool is at work. */
export const restoreInspectorForSelection: Command = new GetState2(CompositionAreaState, StudioState).bind(
  ([area, { studioSheet }]) =>
    isTool(studioSheet) ? empty : setStudioSheetIfNoEditor(inspectorForSelection(area)),
)

/** Leaves nothing selected and nothing open. */
export const clearStudio: Command = selectTrack()
  .andThen(new ClearStudioEditors())
  .andThen(new SetStudioSheet(undefined))
