import { type Command, empty, program } from '@quavella/freedux/Command'
import { AttemptCommand, CommitState, GetRootState } from '@quavella/freedux/meta_commands'
import { UndoableSubState } from '@quavella/freedux/SubState'
import { GetProject, SetProject } from '../project_management/commands/projectCommands.ts'
import { RemoveTrack, withoutKnown } from '../project_management/commands/trackCommands.ts'
import { addsRegion } from './additions.ts'
import { findFates } from './fates.ts'
import { HistorySnapshots, type HistoryState } from './HistoryState.ts'
import { RestoreUndoableStates, SetHistory } from './historyCommands.ts'

/**
 * Plays a history from its entry number `from` on and commits the outcome. Entries that have been played
 * before are played again from the state that was before them.
 */
export const replay = (history: HistoryState, snapshots: HistorySnapshots, from: number): Command<void> =>
  program(function* () {
    const { id: projectId, version } = yield* new GetProject()
    const { disabled, spared } = findFates(history.entries)
    const start = snapshots.before.get(from)
    if (start) yield* new RestoreUndoableStates(start)
    const before: (readonly UndoableSubState[])[] = []
    for (const { id, ops } of history.entries.slice(from)) {
      before.push((yield* new GetRootState()).getSubStates(UndoableSubState))
      if (disabled.has(id)) continue
      for (const op of ops) {
        yield* attempt(op instanceof RemoveTrack ? removeAsMeant(op, history, spared.has(op)) : op)
      }
    }
    const project = yield* new GetProject()
    // Other clients write these into journals too, but what is open stays open.
    if (project.id !== projectId || project.version !== version) {
      yield* new SetProject(project.copy({ id: projectId, version }))
    }
    // What had to stay, or has come back since, can't be redone.
    const redoStack = history.redoStack.filter(({ id }) => disabled.has(id))
    yield* new SetHistory({
      history: history.copy({ redoStack }),
      snapshots: new HistorySnapshots({ before: snapshots.before.endWith(before, from) }),
    })
    yield* new CommitState()
  })

/** Whoever has removed a track couldn't know what others have on it. */
function removeAsMeant(op: RemoveTrack, history: HistoryState, isSpared: boolean): Command<unknown> {
  if (isSpared) return clearTrack(op)
  return op.known
    ? new RemoveTrack({ ...op, known: new Set([...op.known, ...findLocalRegions(history)]) })
    : op
}

/** What is left of a removal when the track has to stay all the same. */
const clearTrack = (op: RemoveTrack): Command =>
  program(function* () {
    const project = yield* new GetProject()
    const track = project.tracks.get(op.trackId)
    if (track) yield* new SetProject(project.modifyTrack(withoutKnown(track, op)))
  })

/** The regions that lie on this device alone: they go with their track. */
function findLocalRegions({ entries, unacknowledged }: HistoryState): readonly string[] {
  const unsent = new Set(unacknowledged.map(({ id }) => id))
  return entries
    .slice()
    .filter(({ id, sequenceNumber }) => sequenceNumber === undefined && !unsent.has(id))
    .flatMap(({ ops }) => ops.filter(addsRegion).map(({ regionId }) => regionId))
}

/** What an entry changed may be gone by now: then the command is passed over. */
const attempt = (command: Command<unknown>): Command<unknown> => new AttemptCommand(command, () => empty)
