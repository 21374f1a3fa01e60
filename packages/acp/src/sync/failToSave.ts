import { type Command, program } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { GetRootState } from '@quavella/freedux/meta_commands'
import { findChange } from '../history/fates.ts'
import { switchStacks } from '../history/HistoryManager.ts'
import { HistorySnapshots, HistoryState } from '../history/HistoryState.ts'
import { findSwitches, SetJournalEntryEnabled } from '../history/historyCommands.ts'
import { replay } from '../history/replay.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { failToOpen } from './openProject.ts'
import { EndSaveFailure, isLeft, type SaveFailure, SetSaveFailure } from './SyncState.ts'

/**
 * Says that edits are not saved, and keeps the open project what it is for all others: without a refused entry, and
 * closed when it is gone. Perform it at the level "transient".
 */
export const failToSave = (failure: SaveFailure, refused?: string): Command<void> =>
  program(function* () {
    const { projectId, error, edits } = failure
    const { project } = (yield* new GetRootState()).get(ProjectState)
    // Whoever has left a project knows it, and misses nothing unless they have it before them here.
    if (isLeft(failure) && project.id !== projectId) yield* new EndSaveFailure(projectId)
    else yield* new SetSaveFailure(failure)
    if (edits === 'dropped') yield* failToOpen(projectId, error)
    if (refused !== undefined) yield* withdraw(projectId, refused)
  })

/** Takes an entry out of the history as if it had never been made. Later ones lose what they need of it. */
const withdraw = (projectId: string, entryId: string): Command<void> =>
  program(function* () {
    const root = yield* new GetRootState()
    if (root.get(ProjectState).project.id !== projectId) return
    const history = root.get(HistoryState)
    const place = history.entries.findLastIndex(({ id }) => id === entryId)
    const entry = history.entries.get(place)
    if (!entry) return
    const others = (entries: readonly JournalEntry[]) => entries.filter(({ id }) => id !== entryId)
    const switchedBack = findSwitches([entry]).map(
      ({ journalEntryId, enabled }) => new SetJournalEntryEnabled({ journalEntryId, enabled: !enabled }),
    )
    const { undoStack, redoStack } = switchStacks(history, switchedBack)
    const rest = history.copy({
      entries: history.entries.endWith(history.entries.slice(place + 1), place),
      unacknowledged: others(history.unacknowledged),
      undoStack: others(undoStack),
      redoStack: others(redoStack),
      rewinds: history.rewinds + 1,
    })
    yield* replay(rest, root.get(HistorySnapshots), findChange(history.entries, rest.entries, place))
  })
