import type { Command } from './Command.ts'
import type { CommandResult } from './CommandResult.ts'
import type { Context } from './Interpreter.ts'
import type { RootState } from './RootState.ts'

/**
 * How long the work of a command lasts. `transient`: published, and the next command starts again from
 * the committed state. `local`: committed on this device. `persist`: committed, journaled and shared.
 */
export type PersistLevel = 'transient' | 'local' | 'persist'

/** A command that has run and is about to be committed. */
export interface PerformedCommand {
  readonly context: Context
  /** The commands of its program that have a journal form. */
  readonly marshallable: readonly Command<unknown>[]
  readonly current: RootState
  readonly persistLevel: PersistLevel
  readonly undoName: string
  /** The root state that the program left. */
  readonly after: RootState
}

export interface ProcessedCommand {
  /** The root state to publish. */
  readonly state: RootState
  /** `CommandResult.EMPTY` unless history was replayed. */
  readonly result: CommandResult
  /** Whether the command was an undo or a redo. */
  readonly isHistoryOperation: boolean
}

/** What the store asks of the history. */
export interface StoreHistoryManager {
  /** The root state with its undoable sub-states replaced by the last committed ones. */
  getLastCommittedState(root: RootState): RootState
  /** Whether the work of a command must be dropped because the history is frozen. */
  storeFrozen(
    root: RootState,
    commands: readonly Command<unknown>[],
    hasMarshallable: boolean,
    persistLevel: PersistLevel,
  ): boolean
  processCommands(performed: PerformedCommand): Promise<ProcessedCommand>
}
