import { findDisabled } from '@quavella/acp/history/fates'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import {
  GetFirstRedoableJournalEntry,
  GetLastUndoableJournalEntry,
  Redo,
  Undo,
} from '@quavella/acp/history/historyCommands'
import { committedProject } from '@quavella/acp/history/projectsOfHistory'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { writeProject } from '@quavella/acp/project_management/stored/writeProject'
import type { BaseStore } from '@quavella/freedux/Store'
import { encodeJson } from '@quavella/qutils/json'
import { t } from '../../i18n/strings.ts'

/** Answers what to tell the user; nothing when there was no edit to undo. */
export async function undoLastEdit(store: BaseStore): Promise<string | undefined> {
  const edit = await store.perform(new GetLastUndoableJournalEntry())
  if (!edit) return undefined
  const name = edit.name ?? ''
  if (await changesSong(store, new Undo(), t.studio.undoName({ name }))) return t.studio.undoAction({ name })
  const isUndone = findDisabled(store.get(HistoryState).entries).has(edit.id)
  return isUndone ? t.studio.withoutEffect({ name }) : t.studio.undoKept({ name })
}

/** Answers what to tell the user; nothing when there was no edit to bring back. */
export async function redoLastEdit(store: BaseStore): Promise<string | undefined> {
  const edit = await store.perform(new GetFirstRedoableJournalEntry())
  if (!edit) return undefined
  const name = edit.name ?? ''
  const isChanged = await changesSong(store, new Redo(), t.studio.redoName({ name }))
  // Where others have removed its track, a recording soon gets one of its own.
  const { tracks } = committedProject(store.rootStateStream.value)
  const comesBack =
    isChanged || edit.ops.some((op) => op instanceof AddAudioRegion && !tracks.has(op.trackId))
  return comesBack ? t.studio.redoAction({ name }) : t.studio.withoutEffect({ name })
}

/** Others may have done away with all that an edit was about. */
async function changesSong(store: BaseStore, command: Undo | Redo, undoName: string): Promise<boolean> {
  const before = committedProject(store.rootStateStream.value)
  await store.perform(command, 'persist', undoName)
  // Asked for by a command, which waits for what follows from an undo: notes are taken out of later edits too.
  const after = await store.perform(new GetProject())
  const [old, news] = [before, after].map((project) => encodeJson(writeProject(project)))
  return old !== news
}
