import { type Command, empty, program } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { AttemptCommand, CommitState, GetRootState } from '@quavella/freedux/meta_commands'
import { UndoableSubState } from '@quavella/freedux/SubState'
import { GetProject, SetProject } from '../project_management/commands/projectCommands.ts'
import { HistorySnapshots, type HistoryState } from './HistoryState.ts'
import { findSwitches, RestoreUndoableStates, SetHistory } from './historyCommands.ts'

/** The entries that the last word on them says are undone. */
export function findDisabled(entries: readonly JournalEntry[]): ReadonlySet<string> {
  const disabled = new Set<string>()
  for (const { enabled, journalEntryId } of findSwitches(entries)) {
    if (enabled) disabled.delete(journalEntryId)
    else disabled.add(journalEntryId)
  }
  return disabled
}

/**
 * Plays a history from its entry number `from` on and commits the outcome. Entries that have been played
 * before are played again from the state that was before them.
 */
export const replay = (history: HistoryState, snapshots: HistorySnapshots, from: number): Command<void> =>
  program(function* () {
    const { id: projectId, version } = yield* new GetProject()
    const entries = history.entries.slice(from)
    // Nothing is undone before it was done.
    const disabled = findDisabled(entries)
    const start = snapshots.before[from]
    if (start) yield* new RestoreUndoableStates(start)
    const before = snapshots.before.slice(0, from)
    for (const { id, ops } of entries) {
      before.push((yield* new GetRootState()).getSubStates(UndoableSubState))
      if (!disabled.has(id)) for (const op of ops) yield* attempt(op)
    }
    const project = yield* new GetProject()
    // Other clients write these into journals too, but what is open stays open.
    if (project.id !== projectId || project.version !== version) {
      yield* new SetProject(project.copy({ id: projectId, version }))
    }
    yield* new SetHistory({ history, snapshots: new HistorySnapshots({ before }) })
    yield* new CommitState()
  })

/** What an entry changed may be gone by now: then the command is passed over. */
const attempt = (command: Command<unknown>): Command<unknown> => new AttemptCommand(command, () => empty)
