import { type Command, empty, program } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { AttemptCommand, CommitState, GetRootState } from '@quavella/freedux/meta_commands'
import { UndoableSubState } from '@quavella/freedux/SubState'
import { GetProject, SetProject } from '../project_management/commands/projectCommands.ts'
import { RemoveTrack } from '../project_management/commands/trackCommands.ts'
import { addsRegion, addsTo, findMade } from './additions.ts'
import { HistorySnapshots, type HistoryState } from './HistoryState.ts'
import { findSwitches, RestoreUndoableStates, SetHistory } from './historyCommands.ts'

/**
 * The entries that the last word on them says are undone. One that has made a track or a region can't be undone any more
 * once somebody has put something into it: that would go too. It is the order of the entries that decides, so whoever
 * undoes it without knowing of that ends with the same project as all others.
 */
export function findDisabled(entries: readonly JournalEntry[]): ReadonlySet<string> {
  const disabled = new Set<string>()
  const places = new Map<string, number>()
  for (const [index, entry] of entries.entries()) {
    places.set(entry.id, index)
    for (const { enabled, journalEntryId } of findSwitches([entry])) {
      if (enabled) disabled.delete(journalEntryId)
      // Whoever undoes something has undone their own later edits before.
      else if (!isBuiltUpon(entries.slice(places.get(journalEntryId) ?? index, index), disabled)) {
        disabled.add(journalEntryId)
      }
    }
  }
  return disabled
}

function isBuiltUpon([entry, ...later]: readonly JournalEntry[], disabled: ReadonlySet<string>): boolean {
  const made = findMade(entry?.ops ?? [])
  // Without a name it is the app's own work.
  return made.size > 0 && later.some(({ id, name, ops }) => name && !disabled.has(id) && addsTo(made, ops))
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
      if (!disabled.has(id)) for (const op of ops) yield* attempt(asMeantHere(op, history))
    }
    const project = yield* new GetProject()
    // Other clients write these into journals too, but what is open stays open.
    if (project.id !== projectId || project.version !== version) {
      yield* new SetProject(project.copy({ id: projectId, version }))
    }
    yield* new SetHistory({ history, snapshots: new HistorySnapshots({ before }) })
    yield* new CommitState()
  })

/** What lies on this device alone goes with its track: whoever has removed that couldn't know it. */
function asMeantHere(op: Command<unknown>, { entries, unacknowledged }: HistoryState): Command<unknown> {
  if (!(op instanceof RemoveTrack && op.known)) return op
  const unsent = new Set(unacknowledged.map(({ id }) => id))
  const local = entries.filter(({ id, sequenceNumber }) => sequenceNumber === undefined && !unsent.has(id))
  const regionIds = local.flatMap(({ ops }) => ops.filter(addsRegion).map(({ regionId }) => regionId))
  return new RemoveTrack({ ...op, known: new Set([...op.known, ...regionIds]) })
}

/** What an entry changed may be gone by now: then the command is passed over. */
const attempt = (command: Command<unknown>): Command<unknown> => new AttemptCommand(command, () => empty)
