/*
 * Runs a whole `Store` with one slice, `SongSlice`, and a small in-memory history, `SongHistory`.
 * Each test gets a fresh store, performs commands at different levels and looks at what is
 * published, committed, logged or sent to listeners. The slice holds an undoable `Song` and a
 * plain `View`, so the tests can tell edits with a journal form from those without one.
 */
import { Log } from '@quavella/qlogger/Log'
import { integer, text } from '@quavella/qutils/codecs'
import { data } from '@quavella/qutils/data'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Command, pure } from './Command.ts'
import { CommandResult, SideEffect } from './CommandResult.ts'
import { Interpreter } from './Interpreter.ts'
import type { Invariant } from './Invariant.ts'
import { journaled, yields } from './journaled.ts'
import { Raise } from './meta_commands.ts'
import { RootState } from './RootState.ts'
import { SideEffectHandler } from './SideEffectHandler.ts'
import { Slice } from './Slice.ts'
import { Store } from './Store.ts'
import type { PerformedCommand, PersistLevel, StoreHistoryManager } from './StoreHistoryManager.ts'
import { SubState, UndoableSubState } from './SubState.ts'

class Song extends data<{ title: string; length: number }>(UndoableSubState) {}
class View extends data<{ zoom: number }>(SubState) {}

class SetTitle extends journaled('SetTitle', { title: text }) {}
class Lengthen extends journaled('Lengthen', { by: integer }, yields<number>()) {}
/**
 * Not made with `journaled`, so it has no journal form and does not count as an edit of the song.
 */
class Zoom extends Command {
  readonly zoom: number

  constructor(zoom: number) {
    super()
    this.zoom = zoom
  }
}
class Wait extends Command {
  readonly until: Promise<void>

  constructor(until: Promise<void>) {
    super()
    this.until = until
  }
}
class Announced extends SideEffect {}

/**
 * Hands back `after` itself when there is nothing to correct; a length of 104 becomes 10.
 */
const atMostTen: Invariant = {
  process: (_, after) => {
    const song = after.get(Song)
    return song.length > 10 ? after.set(Song, song.copy({ length: 10 })) : after
  },
}

class SongSlice extends Slice {
  readonly announced: [title: string, level: PersistLevel][] = []
  readonly operations: boolean[] = []
  override readonly subStates = [new Song({ title: 'First', length: 4 }), new View({ zoom: 1 })]
  override readonly invariants = [atMostTen]
  override readonly interpreters = [
    new Interpreter(RootState.lens(Song))
      .on(SetTitle, ({ title }, run) => {
        run.modifySlice((song) => song.copy({ title }))
        run.sideEffect(new Announced())
      })
      .on(Lengthen, ({ by }, run) => {
        run.modifySlice((song) => song.copy({ length: song.length + by }))
        // Read after the change, so the command yields the new length: 4 lengthened by 2 gives 6.
        return run.getSlice().length
      }),
    new Interpreter(RootState.lens(View))
      .on(Zoom, ({ zoom }, run) => run.setSlice(new View({ zoom })))
      .on(Wait, ({ until }) => until),
  ]
  /**
   * The first function for `Announced` rejects, and the second must still record its title.
   */
  override readonly sideEffectHandlers = [
    new SideEffectHandler()
      .on(Announced, () => Promise.reject(new Error('no bell')))
      .on(Announced, (_, root, _store, level) => {
        this.announced.push([root.get(Song).title, level])
      })
      .afterCommand((_result, _after, _before, isHistoryOperation) => {
        this.operations.push(isHistoryOperation)
      }),
  ]
}

/** Commits the song, and keeps no journal. */
class SongHistory implements StoreHistoryManager {
  isFrozen = false
  private committed: readonly Song[] = []

  /**
   * Until something is committed the list is empty, and the root comes back with its current song,
   * previews included.
   */
  getLastCommittedState(root: RootState): RootState {
    return root.setAll(this.committed)
  }

  /**
   * Refuses only a persisted command with a journal form; view changes and previews pass even
   * while frozen.
   */
  storeFrozen(_root: unknown, _commands: unknown, hasMarshallable: boolean, level: PersistLevel): boolean {
    return this.isFrozen && hasMarshallable && level === 'persist'
  }

  async processCommands({ after, marshallable, current, persistLevel }: PerformedCommand) {
    // A preview, or a command without a journal form, leaves the committed song as it was.
    if (persistLevel !== 'transient' && marshallable.length > 0) this.committed = [after.get(Song)]
    // A preview stays visible until the song changes.
    const state = marshallable.length > 0 ? after : after.set(Song, current.get(Song))
    return { state, result: CommandResult.EMPTY, isHistoryOperation: false }
  }
}

let slice: SongSlice
let history: SongHistory
let store: Store
const song = () => store.stateStream(Song).value
/**
 * `perform` does not wait for side effects, so one turn of the timer queue gives them time to
 * finish.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  slice = new SongSlice()
  history = new SongHistory()
  store = await Store.fromSlices([slice], {}, () => history)
})
afterEach(() => {
  // Done here so that a test that fails midway does not leave its fake timers to the next one.
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('commands run in call order, each from the state that the one before it published', async () => {
  const { promise, resolve } = Promise.withResolvers<void>()
  const waiting = store.perform(new Wait(promise), 'persist')
  const failing = store.perform(new Lengthen({ by: 1 }).andThen(new Raise(new Error('no'))), 'persist')
  const lengthened = store.perform(new Lengthen({ by: 2 }), 'persist')
  // Nothing is published yet: the open `Wait` holds back both commands behind it.
  expect(song().length).toBe(4)
  resolve()
  await waiting
  await expect(failing).rejects.toThrow('no')
  // 4 + 2 and not 5 + 2, since the failed program's first step was never published.
  await expect(lengthened).resolves.toBe(6)
  expect(song().length).toBe(6)
})

test('only local and persist commit, and a preview stays visible until the song changes', async () => {
  await store.perform(new SetTitle({ title: 'Committed' }), 'persist')
  await store.perform(new SetTitle({ title: 'Preview' }))
  // The program starts from the committed song, but `Zoom` has no journal form, so the history
  // puts the visible preview back.
  await store.perform(new Zoom(2), 'local')
  expect(song()).toEqual(new Song({ title: 'Preview', length: 4 }))
  expect(store.stateStream(View).value.zoom).toBe(2)
  // Starts from the committed title and length 4, so the preview title is gone and the length is
  // 5. This 5 is itself only a preview: the two local commands below lead from 4 to 6 and then to
  // 9.
  await store.perform(new Lengthen({ by: 1 }))
  expect(song()).toEqual(new Song({ title: 'Committed', length: 5 }))
  await store.perform(new Lengthen({ by: 2 }), 'local')
  await store.perform(new Lengthen({ by: 3 }), 'local')
  expect(song()).toEqual(new Song({ title: 'Committed', length: 9 }))
})

test('before the first commit previews add up', async () => {
  // With nothing committed, each preview starts from the published one: 4, 5, 6.
  await store.perform(new Lengthen({ by: 1 }))
  await store.perform(new Lengthen({ by: 1 }))
  expect(song().length).toBe(6)
})

test('invariants correct what is published, at every level', async () => {
  for (const level of ['transient', 'local', 'persist'] as const) {
    // The first round makes 4 + 100 = 104, which is published as 10.
    await store.perform(new Lengthen({ by: 100 }), level)
    expect(song().length).toBe(10)
  }
})

test('side effects follow the commit, and their failures are logged alone', async () => {
  await store.perform(new SetTitle({ title: 'Loud' }), 'persist')
  await store.perform(new Zoom(3))
  await settled()
  // `Zoom` raises no effect, so the one entry comes from `SetTitle`, with the level it was
  // performed at.
  expect(slice.announced).toEqual([['Loud', 'persist']])
  expect(slice.operations).toEqual([false, false])
  expect(Log.history.at(-1)).toContain('Exception while handling Announced in a handler without name')
})

test('a frozen history drops shared edits, without a word to listeners', async () => {
  history.isFrozen = true
  const published = vi.fn()
  store.rootStateStream.subscribe(published)
  // The caller still gets the value 1, though the new title is dropped.
  await expect(store.perform(new SetTitle({ title: 'Late' }).replace(1), 'persist')).resolves.toBe(1)
  // This one call is the current value that a new subscriber receives at once.
  expect(published).toHaveBeenCalledOnce()
  await store.perform(new Zoom(4), 'persist')
  await store.perform(new SetTitle({ title: 'Preview' }))
  // The zoom and the preview publish once each, which makes three calls with the first.
  expect(published).toHaveBeenCalledTimes(3)
  expect(song().title).toBe('Preview')
})

test('a stream of one sub-state is shared, starts with its value and repeats none', async () => {
  const seen: number[] = []
  expect(store.stateStream(View)).toBe(store.stateStream(View))
  store.stateStream(View).subscribe(({ zoom }) => seen.push(zoom))
  await store.perform(new Lengthen({ by: 1 }))
  // A new `View` with equal fields is no change, because the stream compares by content.
  await store.perform(new Zoom(1))
  await store.perform(new Zoom(5))
  expect(seen).toEqual([1, 5])
  expect(() => store.stateStream(class Missing extends SubState {})).toThrow(
    'RootState does not contain a state slice of type Missing',
  )
})

test('listeners find all sub-states of one moment', async () => {
  const seen: [number, number][] = []
  // The song stream subscribes to the root before the view stream exists, so this listener runs
  // before the view stream is told. The zoom is right all the same, because `value` reads the root
  // itself.
  store.stateStream(Song).subscribe(({ length }) => seen.push([length, store.stateStream(View).value.zoom]))
  await store.perform(new Lengthen({ by: 1 }).andThen(new Zoom(2)))
  expect(seen).toEqual([
    [4, 1],
    [5, 2],
  ])
})

test('a command that takes long is logged and not ended', async () => {
  vi.useFakeTimers()
  const late = store.perform(new Wait(new Promise((resolve) => setTimeout(resolve, 31_000))))
  const program = store.perform(
    pure(1).map((value) => value + 1),
    'local',
  )
  // The second program spends this time in the queue. Its own watch begins only at its turn, so
  // just the `Wait` is reported.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(Log.history.at(-1)).toContain('DEBUG  Potential deadlock for command Wait(until: Promise)')
  await vi.advanceTimersByTimeAsync(1_000)
  await expect(late).resolves.toBeUndefined()
  await expect(program).resolves.toBe(2)
  expect(Log.history.at(-1)).toContain('DEBUG  No deadlock for Wait(until: Promise) - completed.')
})
