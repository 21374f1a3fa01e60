import { HistoryState } from '@quavella/acp/history/HistoryState'
import { ForgetUndone, Undo } from '@quavella/acp/history/historyCommands'
import { AddTrackRaw } from '@quavella/acp/project_management/commands/trackCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import { t } from '../../i18n/strings.ts'

/** Whether the track came with the user's last edit, and nothing has come of it. */
export function isUnusedTrack(root: RootState, trackId: string): boolean {
  const track = root.get(ProjectState).project.getTrack(trackId)
  const { undoStack, redoStack } = root.get(HistoryState)
  const hasAdded =
    undoStack[0]?.ops.some((op) => op instanceof AddTrackRaw && op.trackId === trackId) ?? false
  // What was undone since then can still come back.
  return track?.regions.length === 0 && hasAdded && redoStack.length === 0
}

/** As if it had never been made. */
export async function takeBackLastEdit(store: BaseStore): Promise<void> {
  const [lastEdit] = store.get(HistoryState).undoStack
  await store.perform(new Undo(), 'persist', t.studio.undoName({ name: lastEdit?.name ?? '' }))
  await store.perform(new ForgetUndone())
}
