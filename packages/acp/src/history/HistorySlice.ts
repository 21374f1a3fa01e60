/*
 * Registers the three history sub-states, each starting out empty, together with the interpreter
 * that carries out the history commands.
 */
import { Slice } from '@quavella/freedux/Slice'
import { HistorySnapshots, HistoryState, LastCommittedUndoableState } from './HistoryState.ts'
import { historyInterpreter } from './historyCommands.ts'

export class HistorySlice extends Slice {
  override readonly subStates = [HistoryState.empty, HistorySnapshots.empty, LastCommittedUndoableState.empty]
  override readonly interpreters = [historyInterpreter]
}
