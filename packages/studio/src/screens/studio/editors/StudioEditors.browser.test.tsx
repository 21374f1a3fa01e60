/*
 * Renders the editors over a real store and real animations and checks focus, movement and the
 * order of opening and closing. Opening goes through the store, closing through a controller, and
 * the collapse callback joins the two by popping the state. Since both run over time, the tests
 * poll for an end state before they look at recorded values.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { PopStudioEditor, PushStudioEditor, StudioState } from '../../../song/workspace/StudioState.ts'
import { openSong } from '../../../testing/studioStore.ts'
import { StoreContext } from '../../../ui/store/useSubState.ts'
import { EditorAnimations, StudioEditorController } from '../../studio_session/EditorAnimations.ts'
import type { StudioSession } from '../../studio_session/StudioSession.ts'
import { StudioEditors } from './StudioEditors.tsx'

// Replaced by a component that draws nothing, so only the panel around it is under test.
vi.mock('../../loop_browser/LoopBrowserContainer.tsx', () => ({ LoopBrowserContainer: () => null }))

async function setUp() {
  const { store } = await openSong()
  const editors = new EditorAnimations()
  // Closing shrinks the list only here, once the collapse reports its end.
  editors.onCollapsed(() => void store.perform(new PopStudioEditor()))
  const needs = { trackingService: { logEvent() {} } }
  // Holds just what these tests need of a session; the cast hides the rest from the type checker.
  const session = { store, editors, needs } as unknown as StudioSession
  await render(
    <StoreContext value={store}>
      <StudioEditors session={session} />
    </StoreContext>,
  )
  // Made anew at each call, as the component does at each render, because a controller is given
  // the list of editors as it stands at that moment.
  const controller = () => new StudioEditorController(editors, store.get(StudioState).studioEditors)
  return { store, editors, controller }
}

test('an editor has the focus as soon as it is asked for, and can be closed before it shows', async () => {
  const { store, editors, controller } = await setUp()
  await store.perform(new PushStudioEditor('loopBrowser'))
  await expect.poll(() => document.activeElement?.getAttribute('aria-label')).toBe('Loops')
  await controller().collapseEditorView()
  await expect.poll(() => store.get(StudioState).studioEditors).toEqual([])
  // Longer than the 200 ms an opening may wait for its screen, so an expansion that was still
  // pending would have shown by now.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(editors.splitView.value).toBe(0)
})

test('each editor rises over those below it, which stay where they are when it goes', async () => {
  const { store, editors, controller } = await setUp()
  const places: number[] = []
  editors.stack.onTick((place) => places.push(place))
  await store.perform(new PushStudioEditor('jam'))
  await expect.poll(() => editors.splitView.value).toBe(1)
  // The first editor moves the split view alone; the stack moves from the second one on.
  expect(places).toEqual([])
  for (const editor of ['sequencer', 'presetBrowser'] as const) {
    places.length = 0
    await store.perform(new PushStudioEditor(editor))
    // More than two ticks show that the panel passed through places in between and did not jump.
    await expect.poll(() => places.length, { message: editor }).toBeGreaterThan(2)
    await expect.poll(() => editors.stack.value).toBe(1)
  }
  places.length = 0
  await controller().collapseEditorView()
  await expect.poll(() => controller().isTop('sequencer')).toBe(true)
  await expect.poll(() => editors.stack.status).toBe('completed')
  // Ticks such as 0.6, 0.2, 0, 1 are cut to 0, 1: once the top panel is down, the value is set
  // back to 1 in one step for the panel that is now on top, without a second slide.
  expect(places.slice(places.indexOf(0))).toEqual([0, 1])
  await controller().collapseEditorView()
  await expect.poll(() => controller().isTop('jam')).toBe(true)
  expect([editors.splitView.value, editors.stack.value]).toEqual([1, 0])
})

test.each(['loopBrowser', 'jam'] as const)(
  'who closes an editor and opens one at once sees that: %s',
  async (next) => {
    const { store, editors, controller } = await setUp()
    await store.perform(new PushStudioEditor('jam'))
    await expect.poll(() => editors.splitView.value).toBe(1)
    // Not awaited, so that the next editor is pushed while this one is still closing.
    const closed = controller().collapseEditorView()
    await store.perform(new PushStudioEditor(next))
    // False tells that the collapse was overtaken. The list then holds the new editor alone, also
    // where it is of the same kind as the one that was closing.
    expect(await closed).toBe(false)
    await expect.poll(() => editors.splitView.value).toBe(1)
    expect(store.get(StudioState).studioEditors).toEqual([next])
  },
)
