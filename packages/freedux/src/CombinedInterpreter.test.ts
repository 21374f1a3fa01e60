/*
 * Runs small programs through a `CombinedInterpreter` over two slices and checks the value, the
 * new state, the recorded commands and the collected side effects. Most tests begin from the same
 * immutable `start` state, so none depends on what another did. Commands that handle numbers,
 * wait, fail or emit an effect stand in for those of real slices.
 */
import { data } from '@quavella/qutils/data'
import { expect, test, vi } from 'vitest'
import { CombinedInterpreter } from './CombinedInterpreter.ts'
import { Command, empty, Program, program, pure, traverseCommand } from './Command.ts'
import { CommandResult, SideEffect } from './CommandResult.ts'
import { Interpreter, rootLens } from './Interpreter.ts'
import { AttemptCommand, GetRootState, GetState2, Raise } from './meta_commands.ts'
import { RootState } from './RootState.ts'
import { SubState } from './SubState.ts'

class Count extends data<{ value: number }>(SubState) {}
class Label extends data<{ text: string }>(SubState) {}

class Add extends Command<number> {
  readonly amount: number

  constructor(amount: number) {
    super()
    this.amount = amount
  }
}
/**
 * Needs a handler of its own although it extends `Add`, because handlers are found by the exact
 * constructor.
 */
class AddLater extends Add {}
/**
 * Has no handler: the interpreter unwraps its program, so results list two `Add` and no
 * `AddTwice`.
 */
class AddTwice extends Program<number> {
  constructor(amount: number) {
    super(new Add(amount).andThen(new Add(amount)))
  }
}
class Fail extends Command {
  readonly thrown: unknown

  constructor(thrown: unknown) {
    super()
    this.thrown = thrown
  }
}
class Ring extends Command {}
class Bell extends SideEffect {}
class Unheard extends Command {}

const counting = new Interpreter(RootState.lens(Count))
  .on(Add, ({ amount }, run) => {
    run.modifySlice((count) => count.copy({ value: count.value + amount }))
    return run.getSlice().value
  })
  .on(AddLater, async ({ amount }, run) => {
    // Makes the handler give a promise that is still pending, which takes the program through the
    // waiting path of the interpreter.
    await Promise.resolve()
    // Reads the slice after the wait, so the sum builds on the state as it is then.
    run.setSlice(new Count({ value: run.getSlice().value + amount }))
    return run.getSlice().value
  })
  .on(Fail, ({ thrown }, run) =>
    run.tryModifySlice(() => {
      throw thrown
    }),
  )
  .on(Ring, (_, run) => run.sideEffect(new Bell()))
const reading = new Interpreter(rootLens).on(GetRootState, (_, run) => run.rootState)

const interpreter = new CombinedInterpreter([counting, reading])
const start = RootState.of([new Count({ value: 0 }), new Label({ text: 'songs' })])
const transition = <Value>(command: Command<Value>) => interpreter.transitionState(command, start, {})
const namesOf = (result: CommandResult) => result.commands.map((command) => command.constructor.name)

test('programs thread the state from step to step and yield their last value', async () => {
  // Count goes 0, 1, 11, 111, 211. `AddTwice` yields the value of its second `Add`, hence 211 and
  // not 111.
  const steps = program(function* () {
    const first = yield* new Add(1)
    const later = yield* new AddLater(10)
    const twice = yield* new AddTwice(100)
    return [first, later, twice]
  })
  const { value, state, result } = await transition(steps)
  expect(value).toEqual([1, 11, 211])
  expect(state.get(Count).value).toBe(211)
  // The same object, not merely an equal one: a slice that no command touches is carried over.
  expect(state.get(Label)).toBe(start.get(Label))
  expect(namesOf(result)).toEqual(['Add', 'AddLater', 'Add', 'Add'])
  // Performing the same command again calls the generator function anew and begins at `start`, so
  // the numbers are the same.
  expect((await transition(steps)).value).toEqual(value)
})

test.each([
  ['map', pure(1).map((value) => value + 1), 2, []],
  ['bind', new Add(2).bind((value) => new Add(value)), 4, ['Add', 'Add']],
  ['andThen', new Add(2).andThen(pure('done')), 'done', ['Add']],
  ['replace', new Add(2).replace('two'), 'two', ['Add']],
  ['ifCommand that holds', pure(true).ifCommand(new Ring()), undefined, ['Ring']],
  ['ifCommand that does not', pure(false).ifCommand(new Ring()), undefined, []],
  ['a traversal', traverseCommand([1, 2, 3], (n) => new Add(n)), [1, 3, 6], ['Add', 'Add', 'Add']],
  ['a traversal of nothing', traverseCommand([], () => new Ring()), [], []],
  ['nothing', empty, undefined, []],
])('%s', async (_, command: Command<unknown>, expected, ran) => {
  const { value, result } = await transition(command)
  // In the `bind` row `Add(2)` yields 2, which becomes the amount of the second `Add`, giving 4.
  // The traversal yields the running sums 1, 1 + 2 and 3 + 3.
  expect(value).toEqual(expected)
  expect(namesOf(result)).toEqual(ran)
  // Programs made only of pure values share one result object, so callers can compare by identity.
  if (ran.length === 0) expect(result).toBe(CommandResult.EMPTY)
})

test('queries read the running state, side effects are collected', async () => {
  const { value, result } = await transition(
    new Add(5).andThen(new Ring()).andThen(new GetState2(Count, Label)),
  )
  expect(value).toEqual([new Count({ value: 5 }), start.get(Label)])
  expect(result.effects).toEqual([new Bell()])
  // `GetState2` shows up as the `GetRootState` it is made of, and queries are recorded like other
  // commands.
  expect(namesOf(result)).toEqual(['Add', 'Ring', 'GetRootState'])
})

test('a failed attempt leaves nothing but its own record, and its fallback starts afresh', async () => {
  // Yields the message of the error it receives, so the final value proves which error reached the
  // fallback.
  const onError = vi.fn((error: Error) => new Add(1).replace(error.message))
  const failure = new Error('no')
  const attempt = new AttemptCommand(
    new Add(100).andThen(new Ring()).andThen(new Raise(failure)).replace('never'),
    onError,
  )
  // Count is 10 before the attempt and 110 when `Raise` throws. It is put back to 10, and the
  // fallback adds 1 to give 11.
  const { value, state, result } = await transition(new Add(10).andThen(attempt))
  expect(onError).toHaveBeenCalledExactlyOnceWith(failure)
  expect(value).toBe('no')
  expect(state.get(Count).value).toBe(11)
  // The first `Add` came before the attempt and the last belongs to the fallback. The `Add`,
  // `Ring` and `Raise` inside the attempt are gone, as is the `Bell`.
  expect(namesOf(result)).toEqual(['Add', 'AttemptCommand', 'Add'])
  expect(result.effects).toEqual([])
})

test('failures end a program with what was thrown', async () => {
  const failure = new RangeError('too loud')
  await expect(transition(new Raise(failure).andThen(new Ring()))).rejects.toBe(failure)
  // An `Error` arrives as the same object, while a thrown text arrives wrapped in an
  // `UnknownError`.
  await expect(transition(new Fail(failure))).rejects.toBe(failure)
  await expect(transition(new Fail('a text'))).rejects.toThrow('a text')
  await expect(transition(new Fail('a text')).catch(String)).resolves.toBe('UnknownError: a text')
  await expect(transition(new Unheard())).rejects.toThrow('Unknown command: Unheard()')
  // Throws from inside a continuation and not from a handler; an attempt catches that too.
  const throwing = pure('').map((): string => {
    throw 7
  })
  const attempt = new AttemptCommand(throwing, (error) => pure(String(error)))
  await expect(transition(attempt)).resolves.toMatchObject({ value: 'UnknownError: 7' })
})

test('a command has one handler', () => {
  // The second `on` throws while the interpreter is being built. Two interpreters that claim the
  // same command are only found out when they are combined, as below.
  const twice = () => new Interpreter(rootLens).on(Ring, () => {}).on(Ring, () => {})
  expect(twice).toThrow('Handler already registered for command Ring')
  const rival = new Interpreter(rootLens).on(Add, () => 0)
  expect(() => new CombinedInterpreter([counting, rival])).toThrow(
    'Trying to register a second interpreter for the command Add',
  )
})

test('the length of a program costs no call stack', async () => {
  const length = 1_000_000
  let chain: Command<number> = new Add(1)
  // Leaves a million nested `Bind` objects, which would overflow the stack if the interpreter
  // called itself for each one.
  for (let step = 1; step < length; step++) chain = chain.andThen(new Add(1))
  expect((await transition(chain)).value).toBe(length)
  const generated = program(function* () {
    for (let step = 0; step < length; step++) yield* new Add(1)
  })
  // This generator returns nothing, so the count in the state is checked instead of the value.
  expect((await transition(generated)).state.get(Count).value).toBe(length)
})
