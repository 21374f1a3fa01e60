/*
 * Checks the edits of single regions and of regions on their tracks, each test in a song of its
 * own from openSong. An edit runs through the returned edit function, and the result is read back
 * as spans of start and end beats or as fields of a region. The examples start at beat 0 and last
 * 4 beats unless a test says otherwise, and two beats take one second, which is how the seconds
 * given to trimRegion and repeatRegion relate to the expected beats.
 */
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { ClearHistory, SetJournalEntryEnabled } from '@quavella/acp/history/historyCommands'
import {
  SetRegionDataEnd,
  SetRegionLength,
  SetRegionStartBeat,
} from '@quavella/acp/project_management/commands/regionCommands'
import { empty } from '@quavella/freedux/Command'
import { minute } from '@quavella/qutils/durations'
import { expect, onTestFinished, test, vi } from 'vitest'
import { notes, openSong, recording } from '../../testing/studioStore.ts'
import { modifyAudioRegion, repeatRegion, setFadeBeatsPushing, trimRegion } from './region_util.ts'
import {
  buildPasteRegionCommand,
  clearTrackSpace,
  copyRegions,
  removeRegion,
  splitRegions,
} from './track_util.ts'

test.each([
  { what: 'only touches the start', startBeat: 0, length: 4, left: [[0, 4]] },
  { what: 'only touches the end', startBeat: 8, length: 4, left: [[8, 12]] },
  { what: 'is just as long', startBeat: 4, length: 4, left: [] },
  { what: 'lies inside', startBeat: 5, length: 2, left: [] },
  { what: 'reaches in from before', startBeat: 2, length: 4, left: [[2, 4]] },
  { what: 'reaches out of it', startBeat: 6, length: 4, left: [[8, 10]] },
  {
    what: 'covers it',
    startBeat: 0,
    length: 16,
    left: [
      [0, 4],
      [8, 16],
    ],
  },
])('room between beat 4 and 8: a region that $what', async ({ startBeat, length, left }) => {
  // Notes and recordings are added and removed by different commands, so every case runs for both.
  for (const region of [notes({ startBeat, length }), recording({ startBeat, length })]) {
    const { edit, spans } = await openSong({ track: { old: region } })
    // The end of the span comes before its start in these arguments.
    await edit(clearTrackSpace(new Set(), 'track', 8, 4))
    expect(spans('track')).toEqual(left)
  }
})

test('room is made for the new region alone, and on a track that exists', async () => {
  const { edit, spans } = await openSong({ track: { kept: notes(), other: notes({ startBeat: 2 }) } })
  // Both regions reach into the span from 0 to 8. The one in the set of exceptions stays whole,
  // and the other, from 2 to 6, goes.
  await edit(clearTrackSpace(new Set(['kept']), 'track', 8, 0))
  expect(spans('track')).toEqual([[0, 4]])
  await expect(edit(clearTrackSpace(new Set(), 'gone', 8, 0))).rejects.toThrow('No track with id')
})

test('regions are split, copied, pasted and removed', async () => {
  const { edit, region, spans } = await openSong({ track: { b: recording() }, keys: { c: notes() } })
  // Beat 9 lies outside the region, so nothing is cut and the region stays as it was.
  expect(await edit(splitRegions(['c'], 9))).toEqual([])
  const pieces = await edit(splitRegions(['c'], 1))
  expect(pieces.map(({ startBeat, length }) => [startBeat, length])).toEqual([
    [0, 1],
    [1, 3],
  ])
  // The second piece runs from 1 to 4, so its copy lands 3 beats on, from 4 to 7.
  await edit(copyRegions([pieces[1]?.id as string], 3))
  expect(spans('keys')).toEqual([
    [0, 1],
    [1, 4],
    [4, 7],
  ])
  // The pasted piece is one beat long. Room is made from 2 to 3, which cuts the region from 1 to 4
  // into 1 to 2 and 3 to 4.
  await edit(buildPasteRegionCommand(pieces[0] as never, 'keys', 2))
  expect(spans('keys')).toEqual([
    [0, 1],
    [1, 2],
    [2, 3],
    [3, 4],
    [4, 7],
  ])
  await edit(removeRegion('b'))
  // Removing what is already gone does nothing, whereas copying it fails.
  await edit(removeRegion('b'))
  expect(region('b')).toBeUndefined()
  await expect(edit(copyRegions(['gone'], 3))).rejects.toThrow('No region gone')
})

test('a region can be copied to the same place again once the first copy has moved on', async () => {
  const { edit, spans } = await openSong({ keys: { c: notes() } })
  const [copy] = await edit(copyRegions(['c'], 4))
  await edit(new SetRegionStartBeat({ trackId: 'keys', regionId: copy?.id as string, startBeat: 8 }))
  // Source, beat and usually the minute are the same as before, so the first id tried is that of
  // the copy now at beat 8. createIds sees that it is taken and counts on to the next.
  await edit(copyRegions(['c'], 4))
  expect(spans('keys')).toEqual([
    [0, 4],
    [4, 8],
    [8, 12],
  ])
})

test('a copy gets the id that others give to theirs at the same moment, and no later one has it', async () => {
  // Only the date is faked, so that timers which opening a song may rely on keep running. The real
  // clock comes back even when the test fails.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const song = { keys: { c: notes() } }
  const copyAt = async (time: number) => {
    vi.setSystemTime(time)
    const { edit } = await openSong(song)
    const [copy] = await edit(copyRegions(['c'], 4))
    return copy?.id
  }
  // The calls share one clock and therefore run one after another. Times 0 and 500 both fall in
  // minute 0, while the third is the start of minute 1 and gives another id.
  const [first, same, later] = [await copyAt(0), await copyAt(500), await copyAt(minute)]
  expect([same === first, later === first]).toEqual([true, false])
})

test.each([
  ['made since the song was opened', empty],
  ['that the song was opened with', new ClearHistory()],
])('a copy %s comes back beside a later one', async (_, open) => {
  const { edit, spans, store } = await openSong({ keys: { c: notes() } })
  const [copy] = await edit(copyRegions(['c'], 4))
  const regionId = copy?.id as string
  await edit(new SetRegionStartBeat({ trackId: 'keys', regionId, startBeat: 20 }))
  // Clearing the history here, after the copy was made and moved, leaves only its removal to be
  // found in the journal.
  await edit(open)
  await edit(removeRegion(regionId))
  // Taken before the next copy is made, while the removal is still the last entry.
  const removal = store.get(HistoryState).entries.last?.id as string
  await edit(copyRegions(['c'], 4))
  // Switching the removal off brings the first copy back at beat 20. This works only if the later
  // copy did not take over its id.
  await edit(new SetJournalEntryEnabled({ journalEntryId: removal, enabled: false }))
  expect(spans('keys')).toEqual([
    [0, 4],
    [4, 8],
    [20, 24],
  ])
})

test('a fade pushes the other one away', async () => {
  const { edit, region } = await openSong({ track: { r: notes({ fadeInBeats: 1, fadeOutBeats: 2 }) } })
  const fades = async (fadeIn?: number, fadeOut?: number) => {
    await edit(setFadeBeatsPushing(fadeIn, fadeOut, 'r', 'track'))
    return [region('r')?.fadeInBeats, region('r')?.fadeOutBeats]
  }
  // In 4 beats a fade-in of 3 leaves 1 for the fade-out, which was 2. A fade-in of 9 is held to
  // the length of 4 and leaves nothing.
  expect(await fades(3)).toEqual([3, 1])
  expect(await fades(undefined, 3.5)).toEqual([0.5, 3.5])
  expect(await fades(9)).toEqual([4, 0])
  expect(await fades(1, 2)).toEqual([1, 2])
})

test('a region repeats its window at least once', async () => {
  const { edit, region, spans } = await openSong({ track: { r: notes(), next: notes({ startBeat: 6 }) } })
  const lengthAt = async (seconds: number, clears = false) => {
    await edit(repeatRegion('r', clears, 'track', seconds))
    return region('r')?.length
  }
  // Second 3.5 is beat 7. Second 0.5 would be beat 1, which is less than one pass of the window,
  // so the length stays at 4.
  expect(await lengthAt(3.5)).toBe(7)
  expect(await lengthAt(0.5)).toBe(4)
  // With clearing on, the neighbour from 6 to 10 loses its first beat and begins at 7.
  expect(await lengthAt(3.5, true)).toBe(7)
  expect(spans('track')).toEqual([
    [0, 7],
    [7, 10],
  ])
  // A region that is gone is passed over without an error.
  await edit(repeatRegion('gone', true, 'track', 1))
})

test('trimming moves the window with the edge, as far as the content goes', async () => {
  const { edit, region } = await openSong({
    audio: { r: recording({ startBeat: 4, dataStart: 1, dataEnd: 3, seconds: 4 }) },
    keys: { n: notes({ startBeat: 4 }) },
  })
  // Second 2.5 is beat 5, one beat later than the start, so the window begins half a second later.
  await edit(trimRegion(true, 'r', 'audio', 2.5))
  expect(region('r')).toMatchObject({ startBeat: 5, length: 3, dataStart: 1.5, dataEnd: 3 })
  // Beat 0 is asked for, but only 1.5 seconds of audio lie before the window. That is 3 beats, so
  // the start stops at beat 2.
  await edit(trimRegion(true, 'r', 'audio', 0))
  expect(region('r')).toMatchObject({ startBeat: 2, length: 6, dataStart: 0, dataEnd: 3 })
  await edit(trimRegion(false, 'r', 'audio', 60))
  expect(region('r')).toMatchObject({ startBeat: 2, length: 8, dataStart: 0, dataEnd: 4 })
  // The shortest length allowed here is 2 beats, so the window ends one second after its start.
  await edit(trimRegion(false, 'r', 'audio', 0, { minLengthBeats: 2 }))
  expect(region('r')).toMatchObject({ startBeat: 2, length: 2, dataEnd: 1 })
  // Notes have no such limit at the start: their window may begin before beat 0 of the content.
  await edit(trimRegion(true, 'n', 'keys', 1))
  expect(region('n')).toMatchObject({ startBeat: 2, length: 6, dataStartBeat: -2, dataEndBeat: 4 })
})

test('a loop that is longer than its region is trimmed at the end of that', async () => {
  const { edit, region } = await openSong({ loops: { r: recording({ length: 4 }) } })
  const place = { trackId: 'loops', regionId: 'r' }
  for (const [beat, length] of [
    [3, 3],
    [4, 4],
    [6, 6],
  ] as const) {
    // Each round starts again from a region of 4 beats with a window of 8 seconds, which would be
    // 16 beats.
    await edit(new SetRegionLength({ ...place, length: 4 }))
    await edit(new SetRegionDataEnd({ ...place, dataEnd: 8 }))
    // The first pass ends with the region and not with its longer window, so trimming has to count
    // from beat 4.
    expect(region('r')?.firstPassEnd).toBe(4)
    await edit(trimRegion(false, 'r', 'loops', beat / 2))
    expect(region('r')).toMatchObject({ startBeat: 0, length, dataStart: 0, dataEnd: length / 2 })
  }
})

test('new values of a recording keep its limits', async () => {
  const { edit, region } = await openSong({ track: { r: recording() } })
  // The length is raised to the least one, 1/64 of a beat, and the fade-in is then held to that
  // length.
  await edit(modifyAudioRegion('r', 'track', { dataStart: -1, dataEnd: 9, length: 0, fadeInBeats: 3 }))
  expect(region('r')).toMatchObject({ length: 1 / 64, dataStart: 0, fadeInBeats: 1 / 64 })
})
