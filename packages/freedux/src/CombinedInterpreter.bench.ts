/*
 * Measures what running a program of `Step` commands costs for 10,000 and 1,000,000 steps. The
 * same count is run as a plain loop, as nested `andThen` calls and as a generator, and the last
 * two go through one shared interpreter.
 */
import { test } from 'vitest'
import { CombinedInterpreter } from './CombinedInterpreter.ts'
import { Command, program } from './Command.ts'
import { Interpreter, rootLens } from './Interpreter.ts'
import { RootState } from './RootState.ts'

class Step extends Command<number> {}

/**
 * Shared by every run and never reset. Its growing value is also what the handler yields, so each
 * step does a little real work.
 */
let steps = 0
const interpreter = new CombinedInterpreter([new Interpreter(rootLens).on(Step, () => ++steps)])
const state = RootState.of([])
const run = (command: Command<unknown>) => interpreter.transitionState(command, state, {})

/**
 * Nests to the left: three steps give a `Bind` whose `first` is the `Bind` of the first two, so
 * the interpreter has to go down the whole chain before the first step runs.
 */
const chain = (length: number) => {
  let all: Command<number> = new Step()
  for (let step = 1; step < length; step++) all = all.andThen(new Step())
  return all
}
const generated = (length: number) =>
  program(function* () {
    for (let step = 0; step < length; step++) yield* new Step()
  })
/** What the same steps cost without programs: a command made and its handler called. */
const loop = (length: number) => {
  const commands: Command<unknown>[] = []
  for (let step = 0; step < length; step++) {
    commands.push(new Step())
    steps++
  }
  return commands
}

test.for([10_000, 1_000_000])('%i steps', { timeout: 60_000 }, async (length, { bench }) => {
  // Built once, outside the measured functions, so that case times only the run. The generator
  // makes its steps while it runs.
  const chained = chain(length)
  await bench.compare(
    bench('plain loop', () => void loop(length)),
    bench('chain of andThen', async () => void (await run(chained))),
    bench('generator', async () => void (await run(generated(length)))),
    { time: 500, iterations: 10 },
  )
})
