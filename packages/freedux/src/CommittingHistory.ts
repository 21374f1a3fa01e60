import { equals } from '@quavella/qutils/equals'
import type { Command } from './Command.ts'
import { CommandResult } from './CommandResult.ts'
import type { RootState } from './RootState.ts'
import type {
  PerformedCommand,
  PersistLevel,
  ProcessedCommand,
  StoreHistoryManager,
} from './StoreHistoryManager.ts'
import { UndoableSubState } from './SubState.ts'

/** Commits and keeps no journal: the history of stores that need neither undo nor sharing. */
export class CommittingHistory implements StoreHistoryManager {
  isFrozen = false
  private committed: readonly UndoableSubState[] = []

  getLastCommittedState(root: RootState): RootState {
    return root.setAll(this.committed)
  }

  storeFrozen(
    _root: RootState,
    _commands: readonly Command<unknown>[],
    hasMarshallable: boolean,
    persistLevel: PersistLevel,
  ): boolean {
    return this.isFrozen && hasMarshallable && persistLevel === 'persist'
  }

  async processCommands({ current, after, persistLevel }: PerformedCommand): Promise<ProcessedCommand> {
    const before = this.getLastCommittedState(current).getSubStates(UndoableSubState)
    const undoable = after.getSubStates(UndoableSubState)
    const isChanged = !equals(before, undoable)
    if (isChanged && persistLevel !== 'transient') this.committed = undoable
    // An edit that is only previewed stays visible until a command changes the same state.
    const state = isChanged ? after : after.setAll(current.getSubStates(UndoableSubState))
    return { state, result: CommandResult.EMPTY, isHistoryOperation: false }
  }
}
