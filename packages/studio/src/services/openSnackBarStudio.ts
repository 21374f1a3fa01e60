import { GetLastUndoableJournalEntry, Undo } from '@quavella/acp/history/historyCommands'
import type { BaseStore } from '@quavella/freedux/Store'
import { StudioState, studioEditors } from '../song/workspace/StudioState.ts'
import type { SnackBarStudio } from '../ui/snack_bar/SnackBarService.tsx'

/** The studio as snack bars see it. */
export const openSnackBarStudio = (store: BaseStore): SnackBarStudio => ({
  studioEditors: store.rootStateStream.value
    .get(StudioState)
    .studioEditors.map((editor) => studioEditors[editor]),
  getLastUndoable: () => store.perform(new GetLastUndoableJournalEntry()),
  undo: (undoName) => store.perform(new Undo(), 'persist', undoName),
})
