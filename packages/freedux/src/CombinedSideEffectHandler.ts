/*
 * Calls the functions that slices register for side effects and for the end of a command. Both
 * kinds are gathered into flat lists at construction, started in order without waiting for each
 * other, and awaited together. Each call goes through `logFailure`, so one that fails neither
 * stops the others nor reaches the caller.
 */
import { Logger } from '@quavella/qlogger/Logger'
import type { CommandResult, SideEffect } from './CommandResult.ts'
import type { RootState } from './RootState.ts'
import type { SideEffectHandler } from './SideEffectHandler.ts'
import type { BaseStore } from './Store.ts'
import type { PersistLevel } from './StoreHistoryManager.ts'

const logger = new Logger('CombinedSideEffectHandler')

/** Runs what all slices do after a commit, all at once. Failures are logged: what is published stays published. */
export class CombinedSideEffectHandler {
  private readonly effectFunctions: SideEffectHandler['effectFunctions']
  private readonly actions: SideEffectHandler['postCommandActions']

  constructor(handlers: readonly SideEffectHandler[]) {
    this.effectFunctions = handlers.flatMap((handler) => handler.effectFunctions)
    this.actions = handlers.flatMap((handler) => handler.postCommandActions)
  }

  async handleEffects(
    effects: readonly SideEffect[],
    rootState: RootState,
    store: BaseStore,
    persistLevel: PersistLevel,
  ): Promise<void> {
    // Pairs each effect with every function registered for its exact class. Two effects with two
    // functions each give four runs; an effect that nobody registered for gives none and is passed
    // over silently.
    const runs = effects.flatMap((effect) =>
      this.effectFunctions
        .filter(({ type }) => type === effect.constructor)
        .map(({ run }) =>
          logFailure(
            () => run(effect as never, rootState, store, persistLevel),
            () => `Exception while handling ${effect} in ${run.name || 'a handler without name'}`,
          ),
        ),
    )
    // Resolves when the slowest run has ended, failed ones included.
    await Promise.all(runs)
  }

  async postCommandActions(
    result: CommandResult,
    after: RootState,
    before: RootState,
    isHistoryOperation: boolean,
  ): Promise<void> {
    // Every action is called once per command result, whatever commands it holds; choosing what
    // matters is left to the action.
    const runs = this.actions.map((action) =>
      logFailure(
        () => action(result, after, before, isHistoryOperation),
        () => `Exception while handling post-command action ${action.name} for ${result.commands.join(', ')}`,
      ),
    )
    await Promise.all(runs)
  }
}

/**
 * Takes functions and not promises, so that an exception thrown before a handler's first `await`
 * is caught as well. The description is built only on failure, which spares writing out effects
 * and commands for runs that succeed.
 */
async function logFailure(run: () => Promise<void> | void, describe: () => string): Promise<void> {
  try {
    // Without this `await` a rejected promise would slip past the `catch`.
    await run()
  } catch (error) {
    logger.error(describe(), error)
  }
}
