import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import { undoLastEdit } from '../song/edit/undoing.ts'
import { StudioState, studioEditors } from '../song/workspace/StudioState.ts'
import { hasLostSelection } from '../song/workspace/selection.ts'
import type { SnackBarStudio } from '../ui/snack_bar/SnackBarService.tsx'

/** Editors of what is no longer there, as after an undo, are about to close. */
const stayingEditors = (root: RootState) =>
  hasLostSelection(root) ? [] : root.get(StudioState).studioEditors

/** The studio as snack bars see it. */
export const openSnackBarStudio = (store: BaseStore): SnackBarStudio => ({
  studioEditors: stayingEditors(store.rootStateStream.value).map((editor) => studioEditors[editor]),
  undo: () => undoLastEdit(store),
})
