/*
 * Turns a command into a value, a new root state and a record of what ran. `transitionState` makes
 * one `ProgramRun` per call, and this holds the changing state, commands and effects that handlers
 * work on. `advance` runs steps in a loop until the program ends or a step gives a promise;
 * `finish` waits for that promise and calls `advance` again with the same stack of continuations.
 * A failed attempt puts the shared state and records back before its fallback runs.
 */
import { Bind, type Command, Program, Pure } from './Command.ts'
import { CommandResult, type SideEffect } from './CommandResult.ts'
import type { CommandType, Context, Handler, Interpretation, SomeInterpreter } from './Interpreter.ts'
import { AttemptCommand, Raise } from './meta_commands.ts'
import type { RootState } from './RootState.ts'
import { toError } from './toError.ts'

type Handlers = ReadonlyMap<unknown, Handler>
type Continuation = (value: unknown) => Command<unknown>

interface Transition<Value> {
  readonly result: CommandResult
  readonly state: RootState
  readonly value: Value
}

/** Runs programs with the handlers of all slices. */
export class CombinedInterpreter {
  private readonly handlers: Handlers

  constructor(interpreters: readonly SomeInterpreter[]) {
    const handlers = new Map<CommandType<unknown>, Handler>()
    // The keys are command constructors, so a clash is found here, at construction, and not when
    // the command is first performed.
    for (const [type, handler] of interpreters.flatMap((interpreter) => [...interpreter.handlers])) {
      if (handlers.has(type)) {
        throw new Error(`Trying to register a second interpreter for the command ${type.name}`)
      }
      handlers.set(type, handler)
    }
    this.handlers = handlers
  }

  /** Fails with whatever a step throws; then nothing of the program remains. */
  async transitionState<Value>(
    command: Command<Value>,
    state: RootState,
    context: Context,
  ): Promise<Transition<Value>> {
    const run = new ProgramRun(this.handlers, state, context)
    const value = await run.perform(command)
    // Read only after the program has ended, since handlers replace `run.rootState` as they go.
    return { result: CommandResult.of(run.commands, run.effects), state: run.rootState, value }
  }
}

/**
 * Handlers receive this object itself as their `Interpretation`, so what one handler writes to
 * `rootState` is what the next one reads.
 */
class ProgramRun implements Interpretation {
  readonly commands: Command<unknown>[] = []
  readonly effects: SideEffect[] = []
  rootState: RootState
  readonly context: Context
  private readonly handlers: Handlers

  constructor(handlers: Handlers, rootState: RootState, context: Context) {
    this.handlers = handlers
    this.rootState = rootState
    this.context = context
  }

  /** Gives a promise only when something has to be waited for: songs open with programs of a thousand steps. */
  perform<Value>(command: Command<Value>): Value | Promise<Value> {
    // Each `perform` has a stack of its own, so a nested one, as in an attempt, cannot take
    // continuations of the program around it.
    const continuations: Continuation[] = []
    const outcome = this.advance(command, continuations)
    return (outcome instanceof Promise ? this.finish(outcome, continuations) : outcome) as Value
  }

  private async finish(pending: Promise<unknown>, continuations: Continuation[]): Promise<unknown> {
    let outcome: unknown = pending
    for (;;) {
      // A rejection leaves the loop here, and the continuations still on the stack are never run.
      const value = await outcome
      const next = continuations.pop()
      // Also the way out when `advance` gives a plain value: it does so only with an empty stack.
      if (!next) return value
      outcome = this.advance(next(value), continuations)
    }
  }

  /**
   * Goes on to the program's value, or to what has to be waited for before the next continuation. One loop with its own
   * stack of continuations, so that a program's length costs no call stack.
   */
  private advance(command: Command<unknown>, continuations: Continuation[]): unknown {
    let current = command
    for (;;) {
      if (current instanceof Bind) {
        // For `Bind(Bind(a, f), g)` this pushes `g`, then `f`, and runs `a`. Its value goes to
        // `f`, and the value of what `f` returns goes to `g`.
        continuations.push(current.next)
        current = current.first
      } else if (current instanceof Program) {
        current = current.program
      } else {
        const value = current instanceof Pure ? current.value : this.interpret(current)
        // Leaves the stack untouched, so that `finish` can pop the continuation that takes the
        // awaited value.
        if (value instanceof Promise) return value
        const next = continuations.pop()
        if (!next) return value
        current = next(value)
      }
    }
  }

  private interpret(command: Command<unknown>): unknown {
    // Recorded before the handler is called, so a command that fails is on the list as well.
    this.commands.push(command)
    const handler = this.handlers.get(command.constructor)
    // Registered handlers come first; attempts and raises get their built-in meaning only when no
    // handler claims them.
    if (handler) return handler(command as never, this)
    if (command instanceof AttemptCommand) return this.attempt(command)
    if (command instanceof Raise) throw command.error
    throw new Error(`Unknown command: ${command}`)
  }

  private attempt<Value>({ command, onError }: AttemptCommand<Value>): unknown {
    const before = this.rootState
    // Taken after `interpret` has recorded the `AttemptCommand`, so that record survives a
    // rollback.
    const [commands, effects] = [this.commands.length, this.effects.length]
    // Restoring the reference is enough for the state, as steps replace it. The two lists are
    // shared and grow in place, so they are cut back to their old lengths.
    const recover = (thrown: unknown) => {
      this.rootState = before
      this.commands.length = commands
      this.effects.length = effects
      return this.perform(onError(toError(thrown)))
    }
    try {
      const value = this.perform(command)
      // The `try` sees only what is thrown before the first wait; later failures arrive as a
      // rejection and need `catch`. An error from the fallback itself is not caught again and
      // fails the program.
      return value instanceof Promise ? value.catch(recover) : value
    } catch (thrown) {
      return recover(thrown)
    }
  }
}
