/*
 * Closes an editor in a real page, where hit testing tells what a tap would land on. A timeline
 * fills the page beneath a bar; once the edited track is removed and the bar moves off, the test
 * follows that spot until the timeline can be hit again.
 */
import { RemoveTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { expect, onTestFinished, test } from 'vitest'
import { setSelectedTrackAndRegion } from '../../song/workspace/composition_area_commands.ts'
import { PushStudioEditor, StudioState } from '../../song/workspace/StudioState.ts'
import { notes, openSong } from '../../testing/studioStore.ts'
import { closeWithSelection } from './closeWithSelection.ts'
import { EditorAnimations } from './EditorAnimations.ts'

test('who has taken back the track of an editor touches nothing that comes where the button was', async () => {
  const { store } = await openSong({ a: { a1: notes() }, b: {} })
  const editors = new EditorAnimations()
  onTestFinished(closeWithSelection(store, editors))
  const show = (style: object) => {
    const element = document.body.appendChild(document.createElement('div'))
    onTestFinished(() => element.remove())
    Object.assign(element.style, { position: 'fixed', ...style })
    return element
  }
  const timeline = show({ inset: '0' })
  const bar = show({ inset: '80px 0 auto', height: '44px' })
  editors.transportBar.current = bar
  editors.splitView.reset(1)
  // The point lies within the bar, which spans 80 to 124 pixels from the top.
  const hit = () => document.elementFromPoint(50, 100)
  await store.perform(setSelectedTrackAndRegion('a', 'a1'))
  await store.perform(new PushStudioEditor('sequencer'))
  expect(hit()).toBe(bar)

  await store.perform(new RemoveTrack({ trackId: 'a' }), 'persist')
  // From here on the bar no longer shields the point, so something else has to.
  bar.style.top = '700px'
  expect(hit()).not.toBe(timeline)
  await expect.poll(() => store.get(StudioState).studioEditors).toEqual([])
  // The editors are gone from the state before the spot is released.
  expect(hit()).not.toBe(timeline)
  await expect.poll(hit).toBe(timeline)
})
