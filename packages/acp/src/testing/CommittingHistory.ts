import { CommandResult } from '@quavella/freedux/CommandResult'
import type { RootState } from '@quavella/freedux/RootState'
import type {
  PerformedCommand,
  ProcessedCommand,
  StoreHistoryManager,
} from '@quavella/freedux/StoreHistoryManager'
import { UndoableSubState } from '@quavella/freedux/SubState'
import { equals } from '@quavella/qutils/equals'

/** Commits and keeps no journal: the history of stores that need neither undo nor sharing. */
export class CommittingHistory implements StoreHistoryManager {
  private committed: readonly UndoableSubState[] = []

  getLastCommittedState(root: RootState): RootState {
    return root.setAll(this.committed)
  }

  storeFrozen(): boolean {
    return false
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
