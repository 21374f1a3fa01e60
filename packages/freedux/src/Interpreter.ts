import type { Command } from './Command.ts'
import type { SideEffect } from './CommandResult.ts'
import type { Lens } from './Lens.ts'
import type { RootState } from './RootState.ts'
import { toError } from './toError.ts'

/** What the store hands to every handler besides the state: an object of the platform's own making. */
export type Context = object

/** The state of a running program, shared by all handlers that take part in it. */
export interface Interpretation {
  rootState: RootState
  readonly context: Context
  readonly effects: SideEffect[]
}

/** What one handler sees of the running program: its own slice of the state, through its lens. */
export class Run<Slice> {
  private readonly interpretation: Interpretation
  private readonly lens: Lens<RootState, Slice>

  constructor(interpretation: Interpretation, lens: Lens<RootState, Slice>) {
    this.interpretation = interpretation
    this.lens = lens
  }

  /** @public For handlers that need what the maker of the store hands in. */
  get context(): Context {
    return this.interpretation.context
  }

  get rootState(): RootState {
    return this.interpretation.rootState
  }

  getSlice(): Slice {
    return this.lens.get(this.rootState)
  }

  setSlice(slice: Slice): void {
    this.interpretation.rootState = this.lens.set(this.rootState, slice)
  }

  modifySlice(change: (slice: Slice) => Slice): void {
    this.setSlice(change(this.getSlice()))
  }

  /**
   * As `modifySlice`; whatever `change` throws fails the program as an `Error`.
   * @public For changes made by code that throws other things than errors.
   */
  tryModifySlice(change: (slice: Slice) => Slice): void {
    try {
      this.modifySlice(change)
    } catch (thrown) {
      throw toError(thrown)
    }
  }

  sideEffect(effect: SideEffect): void {
    this.interpretation.effects.push(effect)
  }
}

export type CommandType<Performed> = abstract new (...args: never[]) => Performed
type Yielded<Performed> = Performed extends Command<infer Value> ? Value : never
export type Handler = (command: never, interpretation: Interpretation) => unknown

export const rootLens: Lens<RootState, RootState> = { get: (root) => root, set: (_, root) => root }

/** An interpreter over whatever part of the state. */
export type SomeInterpreter = Pick<Interpreter<unknown>, 'handlers'>

/** The handlers of primitive commands, over the part of the state that the lens shows. */
export class Interpreter<Slice> {
  readonly handlers = new Map<CommandType<unknown>, Handler>()
  private readonly lens: Lens<RootState, Slice>

  constructor(lens: Lens<RootState, Slice>) {
    this.lens = lens
  }

  /** Handles exactly this type of command, not its subclasses; what the handler returns is the command's value. */
  on<Performed extends Command<unknown>>(
    type: CommandType<Performed>,
    handler: (command: Performed, run: Run<Slice>) => Yielded<Performed> | Promise<Yielded<Performed>>,
  ): this {
    if (this.handlers.has(type)) throw new Error(`Handler already registered for command ${type.name}`)
    this.handlers.set(type, (command: Performed, interpretation) =>
      handler(command, new Run(interpretation, this.lens)),
    )
    return this
  }
}
