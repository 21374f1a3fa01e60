/*
 * Mounts the studio's sheet in a browser, on a store whose song has one track `a` with one region
 * `a1`. `setUp` selects both, opens a sheet and collects the close callbacks that the component
 * hands to `holdBack`. The children render nothing but the sheet's name, so finding that text
 * tells which sheet is on screen. The tests then change the store or press a key, and look at the
 * page and the state together.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { setSelectedTrackAndRegion } from '../../../song/workspace/composition_area_commands.ts'
import {
  PopStudioEditor,
  PushStudioEditor,
  SetStudioSheet,
  StudioState,
} from '../../../song/workspace/StudioState.ts'
import type { StudioSheet } from '../../../song/workspace/sheets.ts'
import { restoreInspectorForSelection } from '../../../song/workspace/studio_commands.ts'
import { notes, openSong } from '../../../testing/studioStore.ts'
import { RouterContext } from '../../../ui/router/useRouter.ts'
import { StoreContext } from '../../../ui/store/useSubState.ts'
import { StudioSheets } from './StudioSheets.tsx'

async function setUp(sheet: StudioSheet) {
  const { store, audioController } = await openSong({ a: { a1: notes() } })
  await store.perform(setSelectedTrackAndRegion('a', 'a1').andThen(new SetStudioSheet(sheet)))
  const holds = new Set<() => void>()
  // As with a router, the answer releases the hold again. The size of the set is thus the number
  // of holds in force.
  const holdBack = (close: () => void) => {
    holds.add(close)
    return () => void holds.delete(close)
  }
  const leave = vi.fn()
  const screen = await render(
    <RouterContext value={{ go: leave, push: leave, pop: leave, stay: leave, holdBack }}>
      <StoreContext value={store}>
        <StudioSheets audioController={audioController} trackingService={{ logEvent: vi.fn() }}>
          {(sheet) => <p>{sheet}</p>}
        </StudioSheets>
      </StoreContext>
    </RouterContext>,
  )
  const content = screen.getByText(sheet)
  await expect.element(content).toBeVisible()
  return { store, holds, content }
}

test('the back button closes an open tool, and leaves the studio only after that', async () => {
  const { store, holds, content } = await setUp('moveTool')
  expect(holds.size).toBe(1)
  // It asks for the same as the back button of Android.
  await userEvent.keyboard('{Escape}')
  await expect.element(content).not.toBeInTheDocument()
  const root = store.rootStateStream.value
  expect(root.get(StudioState).studioSheet).toBeUndefined()
  // No editor is open here, so closing the sheet also drops the selection that `setUp` made.
  expect(root.get(CompositionAreaState).selectedTrackId).toBeUndefined()
  expect(holds.size).toBe(0)
})

test('an inspector stands in its place when the editor above it goes', async () => {
  const { store, content } = await setUp('regionInspector')
  const place = () => content.element().getBoundingClientRect().top
  // The slide has to be over first, or `before` would be measured on the way up.
  await expect.poll(() => document.querySelector('section')?.style.translate).toBe('0px 0%')
  const before = place()
  await store.perform(new SetStudioSheet(undefined).andThen(new PushStudioEditor('sequencer')))
  await expect.element(content).not.toBeInTheDocument()
  await store.perform(new PopStudioEditor().andThen(restoreInspectorForSelection))
  await expect.element(content).toBeInTheDocument()
  // Read at once and without polling: a sheet that slid in again would still be lower at this
  // moment.
  expect(place()).toBe(before)
})
