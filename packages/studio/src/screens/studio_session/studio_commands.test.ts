/*
 * Runs the commands that select tracks and regions, size the timeline and open editors and sheets
 * against a store with a small song. Each test opens a studio of its own, performs commands and
 * reads the workspace states back. The last one also connects `closeWithSelection`, so that a
 * removal in the song closes the editors that were open on it.
 */
import { RemoveNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { RemoveTrack, SetTrackName } from '@quavella/acp/project_management/commands/trackCommands'
import type { Command } from '@quavella/freedux/Command'
import { expect, test } from 'vitest'
import {
  CompositionAreaState,
  SetJamRegionId,
  SetSelectedRegion,
  SetSelectedTrack,
  SetViewportInPixels,
  SetViewportInSeconds,
} from '../../song/workspace/CompositionAreaState.ts'
import {
  cleanupJamGhostRegion,
  setSelectedTrackAndRegion,
} from '../../song/workspace/composition_area_commands.ts'
import {
  PopStudioEditor,
  PushStudioEditor,
  SetStudioSheet,
  StudioState,
} from '../../song/workspace/StudioState.ts'
import {
  restoreInspectorForSelection,
  setStudioSheetIfNoEditor,
} from '../../song/workspace/studio_commands.ts'
import { notes, openSong } from '../../testing/studioStore.ts'
import { closeWithSelection } from './closeWithSelection.ts'
import { EditorAnimations } from './EditorAnimations.ts'

/** Two tracks with a region each: `a1` on `a`, `b1` on `b`. */
async function openStudio() {
  const { store, project } = await openSong({ a: { a1: notes() }, b: { b1: notes() } })
  // The states are read through functions, as a value taken once would not show what later
  // commands do.
  const read = () => store.rootStateStream.value
  return {
    store,
    project,
    area: () => read().get(CompositionAreaState),
    studio: () => read().get(StudioState),
  }
}

test('a region is only selected with its track', async () => {
  const { store, area } = await openStudio()
  // No track is selected yet, so the region is refused.
  await expect(store.perform(new SetSelectedRegion('a1'))).rejects.toThrow(
    "can't select a region without a selected track",
  )
  await store.perform(setSelectedTrackAndRegion('a', 'a1'))
  // While `a1` is selected, the track can't be changed on its own.
  await expect(store.perform(new SetSelectedTrack('b'))).rejects.toThrow(
    "can't change track selection when a region is selected",
  )
  await expect(store.perform(new SetSelectedRegion('b1'))).rejects.toThrow(
    "can't select a region that's not part of the selected track",
  )
  // The refused commands have left the selection as it was.
  expect(area()).toMatchObject({ selectedTrackId: 'a', selectedRegionId: 'a1' })
  // Moves track and region together, which neither single command could do from here.
  await store.perform(setSelectedTrackAndRegion('b', 'b1'))
  expect(area()).toMatchObject({ selectedTrackId: 'b', selectedRegionId: 'b1' })
})

test('the timeline keeps a size', async () => {
  const { store, area } = await openStudio()
  // NaN and infinity are tried as well, since a plain check for `size <= 0` would let both
  // through.
  for (const size of [0, -1, Number.NaN, Number.POSITIVE_INFINITY]) {
    await expect(store.perform(new SetViewportInSeconds(size))).rejects.toThrow('must be positive')
    await expect(store.perform(new SetViewportInPixels(size))).rejects.toThrow('must be positive')
  }
  await store.perform(new SetViewportInSeconds(0.1))
  // No size in pixels was accepted above, so 100 is still the one from before.
  expect(area()).toMatchObject({ viewportInSeconds: 0.1, viewportInPixels: 100 })
})

test('a jam is forgotten even when its region has gone', async () => {
  const { store, area, project } = await openStudio()
  // `b1` is in the song, 'gone' never was; the jam has to be forgotten either way.
  for (const regionId of ['b1', 'gone']) {
    await store.perform(new SetJamRegionId(regionId))
    await store.perform(cleanupJamGhostRegion(regionId))
    expect(area().jamRegionId).toBeUndefined()
  }
  // The region `b1` was removed along with the jam, while its track is still there.
  expect(project().getTrack('b')?.regions).toEqual([])
})

test('editors are a stack, and a sheet stays as it is while one is open', async () => {
  const { store, studio } = await openStudio()
  // An empty stack answers undefined and doesn't fail.
  expect(await store.perform(new PopStudioEditor())).toBeUndefined()
  await store.perform(new SetStudioSheet('trackInspector'))
  // The same editor may be on the stack twice: three pushes less one pop leave two, with the
  // newest in front.
  for (const editor of ['jam', 'loopBrowser', 'loopBrowser'] as const) {
    await store.perform(new PushStudioEditor(editor))
  }
  // Has no effect while editors are open, so the track inspector is still set at the end.
  await store.perform(setStudioSheetIfNoEditor(undefined))
  expect(await store.perform(new PopStudioEditor())).toBe('loopBrowser')
  expect(studio()).toMatchObject({ studioEditors: ['loopBrowser', 'jam'], studioSheet: 'trackInspector' })
})

test('the inspector that fits the selection comes back, but never over a tool', async () => {
  const { store, studio } = await openStudio()
  // Performs the command and answers which sheet is set afterwards.
  const restored = async () => {
    await store.perform(restoreInspectorForSelection)
    return studio().studioSheet
  }
  await store.perform(setSelectedTrackAndRegion('a', 'a1'))
  expect(await restored()).toBe('regionInspector')
  // The region goes first, as the track can't be let go while a region is selected.
  await store.perform(new SetSelectedRegion(undefined))
  expect(await restored()).toBe('trackInspector')
  await store.perform(new SetSelectedTrack(undefined))
  expect(await restored()).toBeUndefined()
  // With nothing selected the sheet was just cleared, yet a tool in the same place is kept.
  await store.perform(new SetStudioSheet('moveTool'))
  expect(await restored()).toBe('moveTool')
})

test.each<[string, Command<unknown>]>([
  ['track', new RemoveTrack({ trackId: 'a' })],
  ['region', new RemoveNoteRegion({ regionId: 'a1' })],
])('a selected %s that somebody removes takes its editors along', async (_, removal) => {
  const { store, area, studio } = await openStudio()
  // Has to listen before the removal, because a loss is found by comparing one state with the
  // next.
  closeWithSelection(store, new EditorAnimations())
  await store.perform(setSelectedTrackAndRegion('a', 'a1'))
  await store.perform(new PushStudioEditor('sequencer'))
  // An edit to another track must not close anything.
  await store.perform(new SetTrackName({ trackId: 'b', name: 'Bass' }), 'persist')
  expect(studio().studioEditors).toEqual(['sequencer'])
  await store.perform(removal, 'persist')
  // Closing waits for the editors to collapse, so the result is polled for.
  await expect.poll(() => studio()).toMatchObject({ studioEditors: [], studioSheet: undefined })
  // Holds for the region too, although its track was not what was removed.
  expect(area().selectedTrackId).toBeUndefined()
})
