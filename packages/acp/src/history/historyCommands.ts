import { Command, carrying, Program, program, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter, rootLens } from '@quavella/freedux/Interpreter'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { journaled } from '@quavella/freedux/journaled'
import { CommitState } from '@quavella/freedux/meta_commands'
import type { RootState } from '@quavella/freedux/RootState'
import { UndoableSubState } from '@quavella/freedux/SubState'
import { flag, text } from '@quavella/qutils/codecs'
import { HistorySnapshots, HistoryState, LastCommittedUndoableState } from './HistoryState.ts'

/** Undoes an entry, or brings it back: the history is then played again without it, or with it. */
export class SetJournalEntryEnabled extends journaled('SetJournalEntryEnabled', {
  journalEntryId: text,
  enabled: flag,
}) {}

/** What the entries undo and bring back, in order. */
export const findSwitches = (entries: readonly JournalEntry[]): SetJournalEntryEnabled[] =>
  entries.flatMap(({ ops }) => ops.filter((op) => op instanceof SetJournalEntryEnabled))

export class GetLastUndoableJournalEntry extends Command<JournalEntry | undefined> {}
export class GetFirstRedoableJournalEntry extends Command<JournalEntry | undefined> {}

const setEnabled = (find: Command<JournalEntry | undefined>, enabled: boolean) =>
  program(function* () {
    const entry = yield* find
    if (entry) yield* new SetJournalEntryEnabled({ journalEntryId: entry.id, enabled })
    return entry?.name
  })

/** Yields the name of what was undone, none when there was nothing to undo. */
export class Undo extends Program<string | undefined> {
  constructor() {
    super(setEnabled(new GetLastUndoableJournalEntry(), false))
  }
}

export class Redo extends Program<string | undefined> {
  constructor() {
    super(setEnabled(new GetFirstRedoableJournalEntry(), true))
  }
}

/** What was undone can't be brought back any more. */
export class ForgetUndone extends Command {}

/** @public For whoever ends a song's history and stays in it. */
export class ClearHistory extends Command {}

export class SetHistoryFreeze extends ValueCommand<number | undefined> {}

export class SetHistory extends carrying<{ history: HistoryState; snapshots: HistorySnapshots }>() {}

/** Puts the undoable part of the state back to what it was. */
export class RestoreUndoableStates extends ValueCommand<readonly UndoableSubState[]> {}

export const commit = (root: RootState): RootState =>
  root.set(
    LastCommittedUndoableState,
    new LastCommittedUndoableState({ states: root.getSubStates(UndoableSubState) }),
  )

export const historyInterpreter = new Interpreter(rootLens)
  .on(CommitState, (_, run) => run.modifySlice(commit))
  // The history itself acts on it, once the command has run.
  .on(SetJournalEntryEnabled, () => {})
  .on(GetLastUndoableJournalEntry, (_, run) => run.getSlice().get(HistoryState).undoStack[0])
  .on(GetFirstRedoableJournalEntry, (_, run) => run.getSlice().get(HistoryState).redoStack[0])
  .on(ForgetUndone, (_, run) =>
    run.modifySlice((root) => root.set(HistoryState, root.get(HistoryState).copy({ redoStack: [] }))),
  )
  .on(ClearHistory, (_, run) =>
    run.modifySlice((root) => root.setAll([HistoryState.empty, HistorySnapshots.empty])),
  )
  .on(SetHistoryFreeze, ({ value: freezePoint }, run) =>
    run.modifySlice((root) => root.set(HistoryState, root.get(HistoryState).copy({ freezePoint }))),
  )
  .on(SetHistory, ({ history, snapshots }, run) =>
    run.modifySlice((root) => root.setAll([history, snapshots])),
  )
  .on(RestoreUndoableStates, ({ value: states }, run) => run.modifySlice((root) => root.setAll(states)))
