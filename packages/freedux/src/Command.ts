/**
 * One operation on the application state, or a program of operations. An immutable value: building
 * one changes nothing, and performing it twice runs it twice.
 */
export abstract class Command<Value = void> {
  declare protected readonly yields: Value

  map<Next>(change: (value: Value) => Next): Command<Next> {
    return new Bind(this, (value) => new Pure(change(value)))
  }

  /** Runs this command, then the one that `next` makes of its value. */
  bind<Next>(next: (value: Value) => Command<Next>): Command<Next> {
    return new Bind(this, next)
  }

  andThen<Next>(next: Command<Next>): Command<Next> {
    return new Bind(this, () => next)
  }

  /** Runs this command and yields `value` in place of its own. */
  replace<Next>(value: Next): Command<Next> {
    return this.andThen(new Pure(value))
  }

  /** Runs `then` when this command yields true. */
  ifCommand(this: Command<boolean>, then: Command): Command {
    return new Bind(this, (holds) => (holds ? then : empty))
  }

  *[Symbol.iterator](): Generator<Command<unknown>, Value, Value> {
    return yield this as Command<unknown>
  }

  toString(): string {
    const fields = Object.entries(this).map(([name, value]) => `${name}: ${describe(value)}`)
    return `${this.constructor.name}(${fields.join(', ')})`
  }
}

/** Commands can carry whole recordings, so only plain values and lists of them are written out. */
function describe(value: unknown): string {
  if (Array.isArray(value) && value.length <= 8) return `[${value.map(describe).join(', ')}]`
  return typeof value === 'object' && value !== null ? (value.constructor?.name ?? 'Object') : String(value)
}

/** The base of commands that carry one value and have no journal form. */
export abstract class ValueCommand<Carried> extends Command {
  readonly value: Carried

  constructor(value: Carried) {
    super()
    this.value = value
  }
}

/** A command whose fields are given as one object. */
export abstract class FieldsCommand<Value = void> extends Command<Value> {
  constructor(fields: object) {
    super()
    Object.assign(this, fields)
  }
}

/**
 * The base of commands that carry several values and have no journal form:
 * `class Move extends carrying<{ id: string; beats: number }>() {}`.
 */
export const carrying = <Fields extends object>() =>
  FieldsCommand as unknown as abstract new (
    fields: Fields,
  ) => Command & Readonly<Fields>

/** Interprets nothing and yields a value. */
export class Pure<Value> extends Command<Value> {
  readonly value: Value

  constructor(value: Value) {
    super()
    this.value = value
  }
}

/** Runs `first`, then the command that `next` makes of its value. */
export class Bind<Value, Next> extends Command<Next> {
  readonly first: Command<Value>
  readonly next: (value: Value) => Command<Next>

  constructor(first: Command<Value>, next: (value: Value) => Command<Next>) {
    super()
    this.first = first
    this.next = next
  }
}

/** The base of command classes that are made of other commands: performing one runs its program. */
export abstract class Program<Value = void> extends Command<Value> {
  readonly program: Command<Value>

  constructor(program: Command<Value>) {
    super()
    this.program = program
  }
}

export const pure = <Value>(value: Value): Command<Value> => new Pure(value)

/** The command that does nothing. */
export const empty: Command = pure(undefined)

/**
 * A program written as a generator: `const project = yield* new GetProject()`.
 * A step that fails ends it; `try` inside the generator does not see that, `AttemptCommand` does.
 */
export const program = <Value>(steps: () => Generator<Command<unknown>, Value, unknown>): Command<Value> =>
  empty.bind(() => {
    const run = steps()
    const advance = (value: unknown): Command<Value> => {
      const step = run.next(value)
      return step.done ? pure(step.value) : step.value.bind(advance)
    }
    return advance(undefined)
  })

/** Runs the command of each item, one after the other, and yields the list of their values. */
export function traverseCommand<Item, Value>(
  items: readonly Item[],
  command: (item: Item) => Command<Value>,
): Command<readonly Value[]> {
  const commands = items.map(command)
  return program(function* () {
    const values: Value[] = []
    for (const next of commands) values.push(yield* next)
    return values
  })
}
