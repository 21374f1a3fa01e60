/*
 * Collects the functions that a slice registers for its side effects and for the moment after a
 * command, without running them. Both registering methods return the handler, so calls chain;
 * `Store` gathers the handlers of all its slices and starts their work after publishing.
 */
import type { CommandResult, SideEffect } from './CommandResult.ts'
import type { CommandType } from './Interpreter.ts'
import type { RootState } from './RootState.ts'
import type { BaseStore } from './Store.ts'
import type { PersistLevel } from './StoreHistoryManager.ts'

type EffectFunction<Effect> = (
  effect: Effect,
  rootState: RootState,
  store: BaseStore,
  persistLevel: PersistLevel,
) => Promise<void> | void

type PostCommandAction = (
  result: CommandResult,
  after: RootState,
  before: RootState,
  isHistoryOperation: boolean,
) => Promise<void> | void

/** What a slice does after a commit: for each effect of one type, and after every command. */
export class SideEffectHandler {
  readonly effectFunctions: {
    readonly type: CommandType<SideEffect>
    readonly run: EffectFunction<never>
  }[] = []
  readonly postCommandActions: PostCommandAction[] = []

  on<Effect extends SideEffect>(type: CommandType<Effect>, run: EffectFunction<Effect>): this {
    // Two functions for one type both stay, in the order of registration.
    this.effectFunctions.push({ type, run })
    return this
  }

  afterCommand(action: PostCommandAction): this {
    this.postCommandActions.push(action)
    return this
  }
}
