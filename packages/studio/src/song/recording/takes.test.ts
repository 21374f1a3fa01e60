import { AcknowledgeEntries } from '@quavella/acp/history/AcknowledgeEntries'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { RemoveTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { compareRegions } from '@quavella/qproject/regions/Region'
import { TrackType } from '@quavella/qproject/TrackType'
import { expect, test, vi } from 'vitest'
import { notes, openSong, recording } from '../../testing/studioStore.ts'
import { redoLastEdit, undoLastEdit } from '../edit/undoing.ts'
import { PeakDataState } from '../peaks/PeakDataState.ts'
import { commitTake } from './commitTake.ts'
import { placeTake } from './placeTake.ts'
import { recoverTakes } from './recoverTakes.ts'
import { followRedoneTakes } from './settleTake.ts'
import { TakeKeeper, type TakeWriter } from './TakeKeeper.ts'

const place = { trackId: 'voice', startPosition: 1, latency: 0 }

test('a take that fails keeps no other from its song', async () => {
  const keeper = new TakeKeeper({ storageManagerFactory: new MemoryFiles() })
  const ids: string[] = []
  for (const level of [0.1, 0.2, 0.3]) {
    const writer = keeper.begin('sung', place, 48_000)
    writer.add([new Float32Array(48_000).fill(level)])
    await writer.leave()
    ids.push(writer.takeId)
  }
  const placed: string[] = []
  const recover = (broken?: string) =>
    keeper.recover('sung', async ({ id }) => {
      if (id === broken) throw new Error('No room')
      placed.push(id)
      return true
    })
  const [first, ...others] = ids.toSorted()
  await expect(recover(first)).rejects.toThrow('No room')
  expect(placed.toSorted()).toEqual(others)
  await recover()
  expect(placed.at(-1)).toBe(first)
})

test('a take that its page lets go of a moment later comes into its song, and holds up no other', async () => {
  const keeper = new TakeKeeper({ storageManagerFactory: new MemoryFiles() })
  const [late, ready] = [0, 1].map(() => {
    const writer = keeper.begin('sung', place, 48_000)
    writer.add([new Float32Array(48_000)])
    return writer
  }) as [TakeWriter, TakeWriter]
  await ready.leave()
  const placed: string[] = []
  const recovery = keeper.recover('sung', async ({ id }) => placed.push(id) > 0)
  await expect.poll(() => placed).toEqual([ready.takeId])
  await late.leave()
  await recovery
  expect(placed).toEqual([ready.takeId, late.takeId])
})

test('a device that writes more slowly than somebody sings has no backlog when the page dies', async () => {
  const storageManagerFactory = new MemoryFiles()
  const files = storageManagerFactory.getProjectStorageManager('sung').getFileStorage('project')
  const write = vi.spyOn(files, 'write')
  const free = Promise.withResolvers<void>()
  // Also of what the take is the device knows only late.
  for (let file = 0; file < 4; file++) write.mockImplementationOnce(() => free.promise)
  const writer = new TakeKeeper({ storageManagerFactory }).begin('sung', place, 48_000)
  const sing = () => writer.add([new Float32Array(48_000)])
  for (let second = 0; second < 9; second++) sing()
  free.resolve()
  await expect.poll(() => write.mock.calls.length).toBe(4)
  sing()
  await expect.poll(() => write.mock.calls.at(-1)?.[1].size).toBe(7 * 48_000 * 4)
})

test('a take of which the page has written a later second before an earlier one keeps its time', async () => {
  const storageManagerFactory = new MemoryFiles()
  const files = storageManagerFactory.getProjectStorageManager('sung').getFileStorage('project')
  const keeper = new TakeKeeper({ storageManagerFactory })
  const writer = keeper.begin('sung', place, 48_000)
  for (const level of [0.25, 0.5, 0.75]) {
    if (level === 0.5) vi.spyOn(files, 'write').mockRejectedValueOnce(new Error('The page is gone'))
    writer.add([new Float32Array(48_000).fill(level)])
  }
  await writer.leave()
  const heard: (number | undefined)[] = []
  await keeper.recover('sung', async ({ blob: { channels } }) => {
    heard.push(...[0, 1, 2].map((second) => channels[0]?.at((second + 0.5) * 48_000)))
    return true
  })
  expect(heard).toEqual([0.25, 0, 0.75])
})

test('a take whose singer has opened another song waits for its own, whole', async () => {
  const { store, project, spans } = await openSong({ voice: { earlier: recording({ startBeat: 20 }) } })
  const storageManagerFactory = new MemoryFiles()
  const keeper = new TakeKeeper({ storageManagerFactory })
  const open = (song: ReturnType<typeof project>) => store.perform(new SetProject(song), 'local')
  const [sung, other] = [project().copy({ id: 'sung' }), project().copy({ id: 'other' })]

  const samples = new Float32Array(72_000).fill(0.5)
  const writer = keeper.begin('sung', place, 48_000)
  writer.add([samples.subarray(0, 48_000)])
  writer.add([samples.subarray(48_000)])
  await open(other)
  const take = { ...place, id: writer.takeId, blob: new BufferAudioBlob([samples], 48_000) }
  expect(await commitTake(take, 'sung', { store, storageManagerFactory })).toBe(false)
  await writer.leave()
  expect(project().audioRegions).toHaveLength(1)

  await open(sung)
  const showSnackBar = vi.fn()
  const parts = { store, storageManagerFactory, takeKeeper: keeper, snackBarService: { showSnackBar } }
  for (let time = 0; time < 2; time++) await recoverTakes(parts)
  expect(showSnackBar.mock.calls.map(([message]) => message)).toEqual([
    'Your last recording was interrupted. What there is of it is in the song now.',
  ])
  expect(spans('voice')).toEqual([
    [2, 5],
    [20, 24],
  ])
  const [{ audioData } = {}] = project().audioRegions.filter(({ startBeat }) => startBeat === 2)
  expect(audioData).toMatchObject({ id: take.id, blob: { frames: 72_000, memorySize: 0 } })
  expect(store.rootStateStream.value.get(PeakDataState).getByDataId(take.id)).toBeDefined()
})

test('a take goes over what was there, and not over what somebody else has sung meanwhile', async () => {
  const { edit, spans, project } = await openSong({
    voice: { old: recording({ startBeat: 2, length: 2 }), sung: recording({ startBeat: 3, length: 4 }) },
  })
  const data = new AudioData({ id: 'take', blob: BufferAudioBlob.create(96_000, 1, 48_000) })
  await edit(placeTake(data, { ...place, before: ['old'] }, PresetsState.empty))
  expect(spans('voice')).toHaveLength(2)
  expect(project().tracks.size).toBe(2)
  await edit(placeTake(data, { ...place, before: ['old', 'sung'] }, PresetsState.empty))
  expect(project().tracks.size).toBe(2)
  expect(spans('voice')[0]).toEqual([2, 6])
})

test('a take whose track has gone gets one of its own, also before the catalogue of sounds is here', async () => {
  const { edit, project } = await openSong({ keys: { riff: notes() } })
  const data = new AudioData({ id: 'take', blob: BufferAudioBlob.create(48_000, 1, 48_000) })
  await edit(placeTake(data, place, PresetsState.empty))
  const track = project().tracks.values.find(({ audioRegions }) => audioRegions.size > 0)
  expect(track).toMatchObject({ name: 'Vocals ', type: TrackType.vocals })
})

/** Two people sing on one track, and neither hears of the other before the service has both takes. */
async function singApart(first: number, second: number) {
  const song = { voice: { old: recording({ length: 16, seconds: 8 }) } }
  const [ada, ben] = [await openSong(song), await openSong(song)]
  const sing = async ({ store }: typeof ada, id: string, startBeat: number) => {
    const blob = BufferAudioBlob.create(4 * 48_000, 1, 48_000)
    const take = { ...place, startBeat, before: ['old'], id, blob }
    const storageManagerFactory = new MemoryFiles()
    const commit = (isPlaced = false) =>
      commitTake({ ...take, isPlaced }, '', { store, storageManagerFactory })
    await commit()
    return () => commit(true)
  }
  await sing(ben, 'his', first)
  const his = ben.store.rootStateStream.value.get(HistoryState).entries.at(-1) as JournalEntry
  const settle = await sing(ada, 'hers', second)
  const hear = async (...entries: readonly JournalEntry[]) => {
    const { lastSequenceNumber: last, unacknowledged: own } =
      ada.store.rootStateStream.value.get(HistoryState)
    const numbered = [...own.slice(0, -1), ...entries, ...own.slice(-1)]
    const arrived = numbered.map((entry, index) => entry.copy({ sequenceNumber: last + index + 1 }))
    await ada.store.perform(new AcknowledgeEntries('', arrived))
  }
  const lanes = () =>
    ada
      .project()
      .tracks.values.toSorted((a, b) => a.index - b.index)
      .map(({ regions }) =>
        regions
          .toSorted(compareRegions)
          .map(({ data, startBeat, endBeat }) => [data.id.replace(/.*-audio/, 'old'), startBeat, endBeat]),
      )
  return { ada, his, hear, settle, lanes }
}

test('of two takes that were sung apart on one track, the one that comes later gets a track of its own', async () => {
  const { his, hear, settle, lanes } = await singApart(4, 0)
  for (const others of [[his], []]) {
    await hear(...others)
    expect(await settle()).toBe(true)
    expect(lanes()).toEqual([
      [
        ['old', 0, 4],
        ['his', 4, 12],
        ['old', 12, 16],
      ],
      [['hers', 0, 8]],
    ])
  }
})

test.each([
  ['gets one of its own', false, [[['hers', 0, 8]]]],
  ['stays away when its singer has taken it back', true, []],
])('a take whose track somebody removed before the service had it %s', async (_, isUndone, expected) => {
  const { ada, his, hear, settle, lanes } = await singApart(4, 0)
  if (isUndone) await ada.store.perform(new Undo(), 'persist', 'Undo')
  await hear(his.copy({ ops: [new RemoveTrack({ trackId: 'voice' })] }))
  expect(lanes()).toEqual([])
  expect(await settle()).toBe(true)
  expect(lanes()).toEqual(expected)
})

test('a take that was undone comes back on a track of its own when somebody has sung there since', async () => {
  const { ada, his, hear, lanes } = await singApart(4, 0)
  await hear()
  await ada.store.perform(new Undo(), 'persist', 'Undo')
  await hear()
  const stop = followRedoneTakes(ada.store)
  await ada.store.perform(new Redo(), 'persist', 'Redo')
  await hear(his)
  await expect.poll(() => lanes().length).toBe(2)
  expect(lanes()[1]).toEqual([['hers', 0, 8]])
  expect(lanes()[0]).toContainEqual(['his', 4, 12])
  stop()
})

test('a take that was undone comes back, as the user is told, when somebody has removed its track since', async () => {
  const { ada, his, hear, lanes } = await singApart(4, 0)
  await hear()
  await undoLastEdit(ada.store)
  await hear(his.copy({ ops: [new RemoveTrack({ trackId: 'voice' })] }))
  const stop = followRedoneTakes(ada.store)
  expect(await redoLastEdit(ada.store)).toBe('Redo: Add recording')
  expect(lanes()).toEqual([])
  await hear()
  await expect.poll(lanes).toEqual([[['hers', 0, 8]]])
  stop()
})
