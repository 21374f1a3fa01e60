/*
 * Proves in a real browser that useSubState renders a component again only when its selected value
 * differs. A small store holds two sub-states, and three components read different parts of them
 * while counting their own renders. Each command changes one part, and the counts then tell who
 * took notice. Before each count the test waits for the new text, since a count taken earlier
 * could miss a render still to come.
 */
import { CommittingHistory } from '@quavella/acp/testing/CommittingHistory'
import { Command } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { Store } from '@quavella/freedux/Store'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { StoreContext, useStore, useSubState } from './useSubState.ts'

class Transport extends data<{ playing: boolean; volumes: readonly number[] }>(SubState) {}
class View extends data<{ zoom: number }>(SubState) {}

class Play extends Command {}
class ZoomIn extends Command {}

class PlayerSlice extends Slice {
  /**
   * Two volumes and two sub-states, so that a change can leave alone both a neighbour in the same
   * sub-state and a whole other one.
   */
  override readonly subStates = [new Transport({ playing: false, volumes: [1, 2] }), new View({ zoom: 1 })]
  override readonly interpreters = [
    new Interpreter(RootState.lens(Transport)).on(Play, (_, run) =>
      run.modifySlice((transport) => transport.copy({ playing: true })),
    ),
    new Interpreter(RootState.lens(View)).on(ZoomIn, (_, run) =>
      run.modifySlice((view) => view.copy({ zoom: view.zoom + 1 })),
    ),
  ]
}

test('a screen renders for changes of what it reads, and for no others', async () => {
  const renders = { play: 0, volumes: 0, zoom: 0 }

  // Takes the store only to send commands. The context value stays the same store, so a change of
  // state reaches the button through `playing` alone.
  function PlayButton() {
    renders.play++
    const store = useStore()
    const playing = useSubState(Transport, (transport) => transport.playing)
    return (
      <button type="button" onClick={() => store.perform(new Play())}>
        {playing ? 'Playing' : 'Play'}
      </button>
    )
  }
  // The selector makes a new array at each call. Compared by identity it would differ after every
  // change of Transport, so this component shows that useStream compares by content: [1, 2] gives
  // '10 %' and '20 %' each time.
  function Volumes() {
    renders.volumes++
    return <p>{useSubState(Transport, ({ volumes }) => volumes.map((volume) => `${volume}0 %`)).join()}</p>
  }
  function Zoom() {
    renders.zoom++
    return <output>{useSubState(View).zoom}</output>
  }

  const store = await Store.fromSlices([new PlayerSlice()], {}, () => new CommittingHistory())
  const screen = await render(
    <StoreContext value={store}>
      <PlayButton />
      <Volumes />
      <Zoom />
    </StoreContext>,
  )
  await expect.element(screen.getByText('10 %,20 %')).toBeVisible()
  // One render each: useStream clears its first value in a ref after mounting, which asks for no
  // second render.
  expect(renders).toEqual({ play: 1, volumes: 1, zoom: 1 })

  await screen.getByRole('button').click()
  await expect.element(screen.getByRole('button')).toHaveTextContent('Playing')
  // Play made a new Transport, yet its volumes are equal to the old ones, so only the button's
  // count went from 1 to 2.
  expect(renders).toEqual({ play: 2, volumes: 1, zoom: 1 })

  await store.perform(new ZoomIn())
  // An `output` element has the role "status" by itself.
  await expect.element(screen.getByRole('status')).toHaveTextContent('2')
  expect(renders).toEqual({ play: 2, volumes: 1, zoom: 2 })
})
