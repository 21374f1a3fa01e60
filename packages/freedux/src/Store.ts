/*
 * Runs commands one at a time and publishes the state each leaves. `perform` queues a command; at
 * its turn `execute` interprets it from the last committed state, lets the history process the
 * outcome, applies the invariants, publishes, and then starts the side effects without waiting for
 * them. `watch` surrounds that work with logging. Reads and streams all draw on the one subject
 * that holds the root state.
 */
import { Log } from '@quavella/qlogger/Log'
import { Alarms } from '@quavella/qutils/Alarms'
import { breathe, spell } from '@quavella/qutils/breathe'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { BehaviorSubject } from 'rxjs'
import { CombinedInterpreter } from './CombinedInterpreter.ts'
import { CombinedMarshaller } from './CombinedMarshaller.ts'
import { CombinedSideEffectHandler } from './CombinedSideEffectHandler.ts'
import { Bind, type Command, Program, Pure } from './Command.ts'
import { CommandResult } from './CommandResult.ts'
import type { Context } from './Interpreter.ts'
import { type Invariant, processInvariants } from './Invariant.ts'
import { RootState } from './RootState.ts'
import { forAll, type Slice } from './Slice.ts'
import { type LatestValueStream, type StateStream, StateStreamProvider } from './StateStream.ts'
import type { PersistLevel, StoreHistoryManager } from './StoreHistoryManager.ts'
import type { SubStateType } from './SubState.ts'

/**
 * In milliseconds, counted from a command's turn and not from the call of `perform`.
 */
const watchdogDelay = 30_000

/** The store as services, controllers, effects and screens see it. */
export interface BaseStore {
  readonly rootStateStream: LatestValueStream<RootState>
  /** One part of the present state. */
  get<State extends object>(type: SubStateType<State>): State
  /** Runs a command after all that were performed before it, and yields its value or fails with its error. */
  perform<Value>(command: Command<Value>, persistLevel?: PersistLevel, undoName?: string): Promise<Value>
  /** The same stream for every request of one type. */
  stateStream<State extends object>(type: SubStateType<State>): StateStream<State>
}

/** Holds the application state. Nothing but a performed command changes it. */
export class Store implements BaseStore {
  private readonly state: BehaviorSubject<RootState>
  private readonly streams: StateStreamProvider
  private readonly interpreter: CombinedInterpreter
  private readonly marshaller: CombinedMarshaller
  private readonly sideEffects: CombinedSideEffectHandler
  private readonly invariants: readonly Invariant[]
  private readonly context: Context
  private readonly history: StoreHistoryManager
  private readonly pause: () => Promise<void>
  private readonly sequencer = new Sequencer()
  private readonly alarms = new Alarms()

  private constructor(
    slices: readonly Slice[],
    context: Context,
    createHistoryManager: (interpreter: CombinedInterpreter) => StoreHistoryManager,
    pause: () => Promise<void>,
  ) {
    // The order of the slices is kept in all four combined lists.
    this.interpreter = new CombinedInterpreter(slices.flatMap((slice) => slice.interpreters))
    this.marshaller = new CombinedMarshaller(slices.flatMap((slice) => slice.marshallers))
    this.sideEffects = new CombinedSideEffectHandler(slices.flatMap((slice) => slice.sideEffectHandlers))
    this.invariants = slices.flatMap((slice) => slice.invariants)
    this.context = context
    this.pause = pause
    // The history is made from the combined interpreter, which must therefore exist first.
    this.history = createHistoryManager(this.interpreter)
    // When two sub-states have the same class, the later one wins.
    this.state = new BehaviorSubject(RootState.of(slices.flatMap((slice) => slice.subStates)))
    this.streams = new StateStreamProvider(this.state)
  }

  /**
   * Builds the store and initialises all slices, in whose order interpreters and invariants stand.
   * In a pause the page may draw, and answer touches.
   */
  static async fromSlices(
    slices: readonly Slice[],
    context: Context,
    createHistoryManager: (interpreter: CombinedInterpreter) => StoreHistoryManager,
    pause = breathe,
  ): Promise<Store> {
    const store = new Store(slices, context, createHistoryManager, pause)
    // Slices start together and not one after another, on a store that already holds all
    // sub-states. If one fails, the others still end first, and then no store is returned.
    await forAll(slices, async (slice) => {
      await pause()
      await slice.init(store)
    })
    return store
  }

  get rootStateStream(): LatestValueStream<RootState> {
    return this.state
  }

  perform<Value>(
    command: Command<Value>,
    persistLevel: PersistLevel = 'transient',
    undoName = '',
  ): Promise<Value> {
    // The work starts inside the sequencer, so it reads the state only after the command before it
    // has published. A command that awaits another `perform` on this store would wait for itself,
    // since the new one queues behind it.
    return this.sequencer.run(() =>
      this.watch(this.execute(command, persistLevel, undoName), () => describe(command, persistLevel)),
    )
  }

  get<State extends object>(type: SubStateType<State>): State {
    return this.state.value.get(type)
  }

  stateStream<State extends object>(type: SubStateType<State>): StateStream<State> {
    // `read` matters only at the first request for a type; later ones get the stream already made.
    return this.streams.getOrCreateStream(type, (root) => root.get(type))
  }

  private async execute<Value>(
    command: Command<Value>,
    persistLevel: PersistLevel,
    undoName: string,
  ): Promise<Value> {
    const { context, history } = this
    const current = this.state.value
    // Undoable sub-states go back to their last commit, which drops previews, while the others
    // keep their present value.
    const before = history.getLastCommittedState(current)
    // The time includes whatever the command waits for, not just computing.
    const start = performance.now()
    const { result, state: after, value } = await this.interpreter.transitionState(command, before, context)
    // To follow such a change, a song that was opened, may well take everybody as long again.
    if (performance.now() - start > spell) await this.pause()

    const marshallable = result.commands.filter((performed) => this.marshaller.isMarshallable(performed))
    // The command has run by now, so its caller gets the value, but nothing is published and no
    // effect starts.
    if (history.storeFrozen(current, result.commands, marshallable.length > 0, persistLevel)) return value

    const processed = await history.processCommands({
      context,
      marshallable,
      current,
      persistLevel,
      undoName,
      after,
    })
    const { isHistoryOperation } = processed
    // Invariants come after the history, so they also correct a state that it has replayed or put
    // together.
    const published = processInvariants(this.invariants, before, processed.state, isHistoryOperation)
    // Listeners are called within this line, before any side effect starts and before the caller
    // gets the value.
    this.state.next(published)

    // After a replay the effects are those of the replayed commands; `EMPTY` is recognised by
    // identity.
    const outcome = processed.result === CommandResult.EMPTY ? result : processed.result
    // Neither call is awaited, so a slow effect does not hold up the queue, and one that performs
    // a command can wait for it.
    void this.sideEffects.postCommandActions(outcome, published, before, isHistoryOperation)
    void this.sideEffects.handleEffects(outcome.effects, published, this, persistLevel)
    return value
  }

  /** Logs a command that fails or takes long; it never ends one, since half a command may be done. */
  private async watch<Value>(outcome: Promise<Value>, describeCommand: () => string): Promise<Value> {
    let isLate = false
    // The description is a function, so its text is built only for a command that is late.
    const alarm = this.alarms.set(watchdogDelay, () => {
      isLate = true
      Log.debug(`Potential deadlock for command ${describeCommand()}`)
    })
    try {
      return await outcome
    } catch (error) {
      if (!isLate) Log.error('Store error', error)
      throw error
    } finally {
      // Cancelled on success and failure alike, so a command that ends in time is never reported
      // as late.
      alarm.cancel()
      if (isLate) Log.debug(`No deadlock for ${describeCommand()} - completed.`)
    }
  }
}

/**
 * Programs put together from other commands are named by class and level only; a plain command
 * prints itself, such as `Wait(until: Promise)`.
 */
const describe = (command: Command<unknown>, persistLevel: PersistLevel): string =>
  command instanceof Bind || command instanceof Pure || command instanceof Program
    ? `${command.constructor.name} PersistLevel.${persistLevel}`
    : String(command)
