import type { Command } from './Command.ts'

/** A value that a command's handler emits and that is acted on after the commit. */
export abstract class SideEffect {
  toString(): string {
    return this.constructor.name
  }
}

/** What interpreting a program leaves besides the new state. */
export class CommandResult {
  /** The shared result of a program that ran no primitive command. */
  static readonly EMPTY = new CommandResult([], [])

  /** The primitive commands whose interpretation began, queries included, in that order. */
  readonly commands: readonly Command<unknown>[]
  readonly effects: readonly SideEffect[]

  private constructor(commands: readonly Command<unknown>[], effects: readonly SideEffect[]) {
    this.commands = commands
    this.effects = effects
  }

  static of(commands: readonly Command<unknown>[], effects: readonly SideEffect[]): CommandResult {
    return commands.length + effects.length === 0 ? CommandResult.EMPTY : new CommandResult(commands, effects)
  }
}
