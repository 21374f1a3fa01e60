/*
 * Checks that useSubStates reads several sub-states as one consistent set, and that a sub-state
 * absent from the store is named in the error. The tests share a store with three sub-states and
 * one command, which replaces whichever of them it is given. The first test keeps a log of what
 * each render saw, so that both surplus renders and mixed states would show up as extra entries.
 */
import { CommittingHistory } from '@quavella/acp/testing/CommittingHistory'
import { Command } from '@quavella/freedux/Command'
import { Interpreter, rootLens } from '@quavella/freedux/Interpreter'
import { Slice } from '@quavella/freedux/Slice'
import { Store } from '@quavella/freedux/Store'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { StoreContext } from './useSubState.ts'
import { useSubStates } from './useSubStates.ts'

class Selection extends data<{ track: string }>(SubState) {}
class Tracks extends data<{ names: readonly string[] }>(SubState) {}
class View extends data<{ zoom: number }>(SubState) {}

/** Replaces any sub-states. */
class Put extends Command {
  /**
   * The interpreter hands the whole list to one `setAll`, so sub-states put together also change
   * together.
   */
  readonly states: readonly object[]
  constructor(...states: readonly object[]) {
    super()
    this.states = states
  }
}

class TrackSlice extends Slice {
  override readonly subStates = [
    new Selection({ track: 'a' }),
    new Tracks({ names: ['a'] }),
    new View({ zoom: 1 }),
  ]
  /**
   * Works on the root state, not on the lens of one sub-state, because a single Put may span
   * several of them.
   */
  override readonly interpreters = [
    new Interpreter(rootLens).on(Put, ({ states }, run) => run.modifySlice((root) => root.setAll(states))),
  ]
}

/**
 * Makes a new store for each call, so no test sees the state another one left. A screen that
 * throws while it renders makes the returned promise reject, which the last test relies on.
 */
async function setUp(Screen: () => ReactNode) {
  const store = await Store.fromSlices([new TrackSlice()], {}, () => new CommittingHistory())
  const screen = await render(
    <StoreContext value={store}>
      <Screen />
    </StoreContext>,
  )
  return { store, screen }
}

test('renders once for new values of its sub-states, always of one state, and for nothing else', async () => {
  const renders: string[] = []
  const { store } = await setUp(() => {
    const [{ track }, { names }] = useSubStates(Selection, Tracks)
    renders.push(`${track} of ${names.join()}`)
    return null
  })
  // The screen doesn't read View, so this must add no entry to the log.
  await store.perform(new Put(new View({ zoom: 2 })))
  // A new object with equal content: the names are ['a'] as before, so this must add none either.
  await store.perform(new Put(new Tracks({ names: ['a'] })))
  // Both values change in one step. Were they read one after the other, the log could hold 'a of
  // a,b' between its two entries.
  await store.perform(new Put(new Tracks({ names: ['a', 'b'] }), new Selection({ track: 'b' })))
  await expect.poll(() => renders).toEqual(['a of a', 'b of a,b'])
})

test('names the sub-state that a store lacks', async () => {
  // The class name matters, as the expected message ends with it. View is in the store, so the
  // error has to single out the second type.
  class Missing extends data<{ any: number }>(SubState) {}
  const Broken = () => useSubStates(View, Missing).length
  await expect(setUp(Broken)).rejects.toThrow('RootState does not contain a state slice of type Missing')
})
