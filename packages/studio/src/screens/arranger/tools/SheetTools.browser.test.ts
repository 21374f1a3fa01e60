/*
 * Runs the sheet tools against a store, a timeline and an audio controller, the way a person would
 * use them: scroll, open a sheet, scroll on, then confirm, cancel or leave. `openTools` builds
 * that setting and returns helpers for it. Previews arrive some time after a scroll, so the tests
 * poll for regions and sheets, and they tell lasting edits from previews by the level `persist`.
 * Several tests also let somebody else edit the song through `edit` while a tool is open.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { Undo } from '@quavella/acp/history/historyCommands'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { SetRegionStartBeat } from '@quavella/acp/project_management/commands/regionCommands'
import { RemoveTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { INumRange } from '@quavella/qparam/INumRange'
import { expect, onTestFinished, test, vi } from 'vitest'
import { addRegionByExample } from '../../../song/edit/region_editing.ts'
import { SetViewportInPixels } from '../../../song/workspace/CompositionAreaState.ts'
import { setSelectedTrackAndRegion } from '../../../song/workspace/composition_area_commands.ts'
import { SetStudioSheet, StudioState } from '../../../song/workspace/StudioState.ts'
import type { StudioSheet } from '../../../song/workspace/sheets.ts'
import { clearStudio } from '../../../song/workspace/studio_commands.ts'
import { connectForTest } from '../../../testing/listening.ts'
import { notes, openSong, recording } from '../../../testing/studioStore.ts'
import { contentOf } from '../timeline/contentOf.ts'
import { Timeline } from '../timeline/Timeline.ts'
import { SheetTools } from './SheetTools.ts'

/** 400 px wide for 10 seconds: the tools snap to whole beats, each 20 px wide. */
async function openTools() {
  // On `keys`, `a` lies at 0 to 4 and `next` at 8 to 12, which leaves a gap to move and stretch
  // into. The region on `voice` is half a beat long, shorter than one step of the grid.
  const song = await openSong({
    keys: { a: notes(), next: notes({ startBeat: 8 }) },
    voice: { r: recording({ startBeat: 4, length: 0.5, dataEnd: 0.25 }) },
  })
  const { store, audioController } = song
  await audioController.resume()
  await store.perform(new SetViewportInPixels(400))
  const timeline = new Timeline(contentOf(store.rootStateStream.value))
  timeline.resize(400, 400)
  const told: string[] = []
  const showSnackBar = async (message: string) => {
    told.push(message)
    return () => {}
  }
  const tools = new SheetTools({ store, timeline, audioController, snackBarService: { showSnackBar } })
  // Feeds each new state to the timeline, so that it shows what the tools preview.
  const shown = store.rootStateStream.subscribe((root) => timeline.show(contentOf(root)))
  onTestFinished(() => shown.unsubscribe())
  const disconnect = connectForTest(tools)
  // The spy still lets the commands through. It begins after the setup, whose commands therefore
  // don't count.
  const committed = vi.spyOn(store, 'perform')
  /** The names of the edits that stay. */
  const edits = () => committed.mock.calls.flatMap(([, level, name]) => (level === 'persist' ? name : []))
  const sheet = () => store.get(StudioState).studioSheet
  const open = async (tool: StudioSheet, trackId: string, regionId: string, beat: number) => {
    // Scrolls before the sheet opens, so that the tool finds the playhead at this beat from its
    // first moment.
    timeline.horizontal.jumpTo(beat * 20)
    await store.perform(setSelectedTrackAndRegion(trackId, regionId).andThen(new SetStudioSheet(tool)))
  }
  const scrollTo = (beat: number) => timeline.horizontal.jumpTo(beat * 20)
  return { ...song, tools, open, scrollTo, edits, sheet, disconnect, told }
}

test('a region follows the playhead by the grid, and takes its place when the tool ends', async () => {
  const { tools, open, scrollTo, region, spans, edits, sheet } = await openTools()
  await open('moveTool', 'keys', 'a', 1)
  await expect.poll(() => region('a')?.startBeat).toBe(1)
  // Beat 5.8 rounds to 6, so `a` now reaches from 6 to 10 and lies over the first half of `next`.
  // The preview leaves `next` whole; the edit at the end clears the space and cuts it to 10 to 12.
  scrollTo(5.8)
  await expect.poll(() => region('a')?.startBeat).toBe(6)
  expect(region('next')).toMatchObject({ startBeat: 8, length: 4 })
  expect(edits()).toEqual([])
  await tools.confirm()
  await expect.poll(edits).toEqual(['Move region'])
  await expect
    .poll(() => spans('keys'))
    .toEqual([
      [6, 10],
      [10, 12],
    ])
  expect(sheet()).toBe('regionInspector')
})

test('what is cancelled glides back, and leaves no edit', async () => {
  const { tools, open, scrollTo, region, edits } = await openTools()
  for (const tool of ['moveTool', 'trimEndTool', 'repeatTool'] as const) {
    await open(tool, 'keys', 'a', 4)
    scrollTo(6)
    // At first `a` ends at 4 for each of the tools, so another end proves that a preview has come,
    // and that there is something to take back.
    await expect.poll(() => region('a')?.endBeat, { message: tool }).not.toBe(4)
    await tools.cancel()
    await expect.poll(() => region('a'), { message: tool }).toMatchObject({ startBeat: 0, length: 4 })
  }
  expect(edits()).toEqual([])
})

test('one tool after another keeps what each has done', async () => {
  const { tools, open, scrollTo, region, edits } = await openTools()
  await open('trimStartTool', 'keys', 'a', 0)
  scrollTo(1)
  await expect.poll(() => region('a')?.startBeat).toBe(1)
  // As the timeline does before it takes the playhead to the other edge.
  await tools.end()
  await open('trimEndTool', 'keys', 'a', 4)
  scrollTo(3)
  await expect.poll(() => region('a')?.endBeat).toBe(3)
  await tools.confirm()
  await expect.poll(edits).toEqual(['Trim region', 'Trim region'])
  // One beat is cut from each side of 0 to 4. The data starts at 1 as well, so the notes stay in
  // their place and don't move along with the edge.
  await expect.poll(() => region('a')).toMatchObject({ startBeat: 1, length: 2, dataStartBeat: 1 })
})

/**
 * The name of the person is left open, but it must be a single word.
 */
const changed = expect.stringMatching(/^\S+ changed this part of the track meanwhile\.$/)

// The beats are where the edge of each tool already lies, so opening it changes nothing.
test.each([
  ['trimStartTool', 0],
  ['trimEndTool', 4],
  ['repeatTool', 4],
  ['moveTool', 0],
] as const)('%s leaves a region alone that somebody else has moved meanwhile', async (tool, beat) => {
  const { tools, open, scrollTo, spans, edit, sheet, store, told } = await openTools()
  const moveAway = () => edit(new SetRegionStartBeat({ trackId: 'keys', regionId: 'a', startBeat: 40 }))
  const moved = [
    [8, 12],
    [40, 44],
  ]
  await open(tool, 'keys', 'a', beat)
  scrollTo(beat + 2)
  // The first round: the region goes away before the confirm, which must then neither edit it nor
  // bring it back, but tell who did it.
  await moveAway()
  await tools.confirm()
  // Takes its turn behind the commands already given to the store, so that the checks below see
  // what they have done.
  await store.perform(new GetProject())
  expect(spans('keys')).toEqual(moved)
  expect(told).toEqual([changed])

  await edit(new SetRegionStartBeat({ trackId: 'keys', regionId: 'a', startBeat: 0 }))
  await open(tool, 'keys', 'a', beat)
  // The second round, with the region back at 0: it goes away first, and the next scroll finds
  // out. The preview fails, and the tool closes by itself.
  await moveAway()
  scrollTo(beat + 2)
  // There is nothing left to confirm.
  await expect.poll(sheet).toBe('regionInspector')
  expect(spans('keys')).toEqual(moved)
  await expect.poll(() => told).toEqual([changed, changed])
})

test.each([
  ['repeatTool', 4, 6],
  ['moveTool', 0, 4],
] as const)('%s covers nothing that somebody else has added meanwhile', async (tool, beat, end) => {
  const { tools, open, scrollTo, spans, edit, store, told } = await openTools()
  await open(tool, 'keys', 'a', beat)
  scrollTo(end)
  // The new region lies at 5 to 6, in the way of both tools: repeating up to 6 would stretch `a`
  // to 0 to 6, and moving to 4 would lay it on 4 to 8.
  await edit(addRegionByExample(notes({ startBeat: 5, length: 1 }), 'keys', 'new'))
  await tools.confirm()
  await store.perform(new GetProject())
  expect(spans('keys')).toContainEqual([5, 6])
  expect(told).toEqual([changed])
})

test.each([
  ['trimStartTool', 0],
  ['trimEndTool', 4],
  ['repeatTool', 4],
  ['moveTool', 0],
] as const)('%s without a change leaves nothing to undo, and what can be redone', async (tool, beat) => {
  const { tools, open, scrollTo, store, region, told } = await openTools()
  await store.perform(new RemoveTrack({ trackId: 'voice' }), 'persist', 'Delete track')
  // Undoing the deletion leaves one step to redo. A lasting edit by the tool would alter the
  // stacks, so they show that none was made.
  await store.perform(new Undo(), 'persist', 'Undo')
  const { undoStack, redoStack } = store.get(HistoryState)
  expect(redoStack).toHaveLength(1)
  await open(tool, 'keys', 'a', beat)
  scrollTo(beat + 3)
  // Back to where it began: a preview may have come and gone, but the confirm finds nothing to
  // change, and says nothing.
  scrollTo(beat)
  await tools.confirm()
  await store.perform(new GetProject())
  expect(store.get(HistoryState)).toMatchObject({ undoStack, redoStack })
  expect(region('a')).toMatchObject({ startBeat: 0, length: 4 })
  expect(told).toEqual([])
})

test('a region that is shorter than the grid stays as it is until the timeline scrolls', async () => {
  const { open, region, tools } = await openTools()
  // The step is a whole beat, but the least length is capped by the region's own data. Without
  // that cap, opening the tool would stretch the region.
  await open('trimStartTool', 'voice', 'r', 4)
  await tools.confirm()
  await expect.poll(() => region('r')).toMatchObject({ startBeat: 4, length: 0.5 })
})

test('a region repeats its notes up to the playhead', async () => {
  const { open, region } = await openTools()
  await open('repeatTool', 'keys', 'a', 8)
  // The region is twice as long while its data still ends at 4, so the second half repeats the
  // first.
  await expect.poll(() => region('a')).toMatchObject({ length: 8, dataEndBeat: 4 })
})

test.each([
  ['fadeInTool', 'regionInspector'],
  ['renameTrackTool', undefined],
] as const)('%s gives way to %s', async (tool, next) => {
  const { tools, open, sheet } = await openTools()
  // Both ways out must lead to the same sheet.
  for (const close of [() => tools.confirm(), () => tools.cancel()]) {
    await open(tool, 'keys', 'a', 0)
    await close()
    expect(sheet()).toBe(next)
  }
})

test('a tool that is left open with the studio keeps what it has done, and does not begin again', async () => {
  const { open, scrollTo, region, edits, sheet, disconnect } = await openTools()
  await open('moveTool', 'keys', 'a', 0)
  scrollTo(2)
  // Neither confirmed nor cancelled: leaving counts as keeping. The sheet changes too, or the tool
  // would open again on the next visit.
  disconnect()
  await expect.poll(sheet).toBe('regionInspector')
  expect(region('a')?.startBeat).toBe(2)
  expect(edits()).toEqual(['Move region'])
})

test.each(['changeVolumeTool', 'renameTrackTool', 'fadeInTool', 'moveTool'] as const)(
  '%s ends in peace when somebody else has removed the track',
  async (tool) => {
    const { tools, open, store, sheet, edit, project } = await openTools()
    await open(tool, 'keys', 'a', 0)
    // Renaming takes a text, the others a number. The change is made before the track goes, so the
    // tool still holds something unsaved when it ends.
    tools.change(tool === 'renameTrackTool' ? 'Organ' : 1)
    await edit(new RemoveTrack({ trackId: 'keys' }))
    await tools.end()
    await store.perform(clearStudio)
    expect(sheet()).toBe(undefined)
    // Ending the tool must not bring the track back.
    expect(project().getTrack('keys')).toBe(undefined)
  },
)

test('the ends of the cycle move at once, and go back when cancelled', async () => {
  const { store, tools, scrollTo, audioController, edits } = await openTools()
  const range = () => {
    const { start, end } = store.get(AudioState).cycleState.rangeBeats
    return [start, end]
  }
  await audioController.setCycleState(new CycleState({ enabled: true, rangeBeats: new INumRange(4, 8) }))
  // The playhead goes to the present end first, so that opening the tool leaves the range at 4 to
  // 8.
  scrollTo(8)
  await store.perform(new SetStudioSheet('cycleEndTool'))
  scrollTo(12)
  await expect.poll(range).toEqual([4, 12])
  scrollTo(2)
  // The playhead is now before the start of the cycle. The end stops at 5, one beat after the
  // start, and doesn't pass it.
  await expect.poll(range).toEqual([4, 5])
  await tools.cancel()
  await expect.poll(range).toEqual([4, 8])
  expect(edits()).toEqual([])
})
