import { AcknowledgeEntries } from '@quavella/acp/history/AcknowledgeEntries'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { SetRegionData } from '@quavella/acp/project_management/commands/regionCommands'
import { RemoveTrack, removeSeenTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { compareRegions } from '@quavella/qproject/regions/Region'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { breathe } from '@quavella/qutils/breathe'
import { expect, test, vi } from 'vitest'
import { notes, openSong, recording } from '../../testing/studioStore.ts'
import { redoLastEdit, undoLastEdit } from '../edit/undoing.ts'
import { PeakDataState } from '../peaks/PeakDataState.ts'
import { bringHome, recoverTakes } from './bringHome.ts'
import { KeptTake } from './KeptTake.ts'
import { placeTake } from './placeTake.ts'
import { followRedoneTakes } from './settleTake.ts'
import type { Take } from './Take.ts'
import { TakeKeeper } from './TakeKeeper.ts'
import type { TakeWriter } from './TakeWriter.ts'

const place = { trackId: 'voice', startPosition: 1, latency: 0 }

/** The takes that nobody looks after, on a device with these files. */
async function openKeeper(storageManagerFactory = new MemoryFiles()) {
  const audioEngineService = await openSong()
  return new TakeKeeper({ audioEngineService, storageManagerFactory })
}

test('a take that fails keeps no other from its song', async () => {
  const keeper = await openKeeper()
  const ids: string[] = []
  for (const level of [0.1, 0.2, 0.3]) {
    const writer = keeper.begin('sung', place, 48_000)
    writer.add([new Float32Array(48_000).fill(level)])
    await writer.leave()
    ids.push(writer.id)
  }
  const placed: string[] = []
  const recover = (broken?: string) =>
    keeper.recover('sung', async (_, kept) => {
      await (kept.id === broken ? kept.leave() : kept.forget())
      if (kept.id === broken) throw new Error('No room')
      placed.push(kept.id)
    })
  const [first, ...others] = ids.toSorted()
  await expect(recover(first)).rejects.toThrow('No room')
  expect(placed.toSorted()).toEqual(others)
  await recover()
  expect(placed.at(-1)).toBe(first)
})

test('a take that its page lets go of a moment later comes into its song, and holds up no other', async () => {
  const keeper = await openKeeper()
  const [late, ready] = [0, 1].map(() => {
    const writer = keeper.begin('sung', place, 48_000)
    writer.add([new Float32Array(48_000)])
    return writer
  }) as [TakeWriter, TakeWriter]
  await ready.leave()
  const placed: string[] = []
  const recovery = keeper.recover('sung', async (_, { id }) => placed.push(id))
  await expect.poll(() => placed).toEqual([ready.id])
  await late.leave()
  await recovery
  expect(placed).toEqual([ready.id, late.id])
})

test('a device that writes more slowly than somebody sings has no backlog when the page dies', async () => {
  const storageManagerFactory = new MemoryFiles()
  const keeper = await openKeeper(storageManagerFactory)
  const files = storageManagerFactory.getProjectStorageManager('ideas-undefined').getFileStorage('project')
  const write = vi.spyOn(files, 'write')
  const free = Promise.withResolvers<void>()
  // Also of what the take is the device knows only late.
  for (let file = 0; file < 5; file++) write.mockImplementationOnce(() => free.promise)
  const writer = keeper.begin('sung', place, 48_000)
  const sing = () => writer.add([new Float32Array(48_000)])
  for (let second = 0; second < 9; second++) sing()
  free.resolve()
  await expect.poll(() => write.mock.calls.length).toBe(5)
  sing()
  await expect.poll(() => write.mock.calls.at(-1)?.[1].size).toBe(7 * 48_000 * 4)
})

test('a take of which the page has written a later second before an earlier one keeps its time', async () => {
  const storageManagerFactory = new MemoryFiles()
  const files = storageManagerFactory.getProjectStorageManager('ideas-undefined').getFileStorage('project')
  const keeper = await openKeeper(storageManagerFactory)
  const writer = keeper.begin('sung', place, 48_000)
  for (const level of [0.25, 0.5, 0.75]) {
    if (level === 0.5) vi.spyOn(files, 'write').mockRejectedValueOnce(new Error('The page is gone'))
    writer.add([new Float32Array(48_000).fill(level)])
  }
  await writer.leave()
  const heard: (number | undefined)[] = []
  await keeper.recover('sung', async ({ blob: { channels } }) => {
    heard.push(...[0, 1, 2].map((second) => channels[0]?.at((second + 0.5) * 48_000)))
  })
  expect(heard).toEqual([0.25, 0, 0.75])
})

test('what is left of a take when the page dies as it removes it is no take, and goes too', async () => {
  const storageManagerFactory = new MemoryFiles()
  const files = storageManagerFactory.getProjectStorageManager('ideas-undefined').getFileStorage('project')
  const keeper = await openKeeper(storageManagerFactory)
  const writer = keeper.begin('sung', place, 48_000)
  for (let second = 0; second < 3; second++) writer.add([new Float32Array(48_000)])
  const remove = files.delete.bind(files)
  const removal = vi.spyOn(files, 'delete').mockImplementation(async (key) => {
    if (removal.mock.calls.length > 2) throw new Error('The page is gone')
    await remove(key)
  })
  await expect(writer.forget()).rejects.toThrow()
  removal.mockRestore()
  await writer.leave()
  const found: number[] = []
  await keeper.recover('sung', async ({ blob }) => found.push(blob.frames))
  expect(found).toEqual([])
  expect(await files.listKeys()).toEqual([])
})

test.each([
  ['in its song', 'sung', false],
  ['an idea when its song is gone', '', true],
])('a take that an earlier version has kept is %s', async (_, songId, isDeleted) => {
  const storageManagerFactory = new MemoryFiles()
  const keeper = await openKeeper(storageManagerFactory)
  const filesOf = (id: string) => storageManagerFactory.getProjectStorageManager(id).getFileStorage('project')
  const about = JSON.stringify({ ...place, sampleRate: 48_000, numberOfChannels: 2 })
  const piece = Float32Array.from({ length: 6 }, (_, index) => index)
  for (const [name, content] of Object.entries({ about, '000000000000': piece, placed: 'placed' }))
    await filesOf('sung').write(new StorageKey('takes', 'old', name), new Blob([content]))
  await filesOf('ideas-undefined').write(new StorageKey('songs', 'sung', 'old'), new Blob(['sung']))
  await keeper.adopt(async () => isDeleted)
  const found: Take[] = []
  const take = async (take: Take, kept: KeptTake) => {
    found.push(take)
    await kept.forget()
  }
  await keeper.recover(songId, take)
  expect(found).toMatchObject([{ ...place, blob: { channels: [piece.slice(0, 3), piece.slice(3)] } }])
  for (const song of ['sung', '']) expect(await keeper.hasTakes(song)).toBe(false)
  expect(await filesOf('ideas-undefined').listKeys()).toEqual([])
})

test('a take whose singer has opened another song waits for its own, whole', async () => {
  const { store, project, spans } = await openSong({ voice: { earlier: recording({ startBeat: 20 }) } })
  const storageManagerFactory = new MemoryFiles()
  const keeper = new TakeKeeper({ audioEngineService: { store }, storageManagerFactory })
  const open = (song: ReturnType<typeof project>) => store.perform(new SetProject(song), 'local')
  const [sung, other] = [project().copy({ id: 'sung' }), project().copy({ id: 'other' })]

  const samples = new Float32Array(72_000).fill(0.5)
  const writer = keeper.begin('sung', place, 48_000)
  writer.add([samples.subarray(0, 48_000)])
  writer.add([samples.subarray(48_000)])
  await open(other)
  const take = { ...place, blob: new BufferAudioBlob([samples], 48_000) }
  const showSnackBar = vi.fn()
  const snackBarService = { showSnackBar, showSnackBarAndReportError: vi.fn() }
  const parts = { store, storageManagerFactory, takeKeeper: keeper, snackBarService }
  expect(await bringHome(take, writer, parts)).toBe(false)
  expect(project().audioRegions).toHaveLength(1)

  await open(sung)
  await recoverTakes(parts)
  expect(showSnackBar.mock.calls.map(([message]) => message)).toEqual([
    'Your last recording was interrupted. What there is of it is in the song now.',
  ])
  expect(spans('voice')).toEqual([
    [2, 5],
    [20, 24],
  ])
  const [{ audioData } = {}] = project().audioRegions.filter(({ startBeat }) => startBeat === 2)
  expect(audioData).toMatchObject({ id: writer.id, blob: { frames: 72_000, memorySize: 0 } })
  expect(store.get(PeakDataState).getByDataId(writer.id)).toBeDefined()
})

test.each([
  ['that was sung, and not yet in its song', 'kept', false, 1],
  ['that was in its song, of which the service has not heard', 'placed', false, 1],
  ['that is in its song', 'placed', true, 1],
  ['that somebody has removed from its song since', 'known', false, 0],
] as const)(
  'a take %s when its page ended is there once, until it is safe',
  async (_, stage, isThere, count) => {
    const { store, project, edit } = await openSong({ voice: { earlier: recording({ startBeat: 20 }) } })
    await store.perform(new SetProject(project().copy({ id: 'sung' })), 'local')
    const storageManagerFactory = new MemoryFiles()
    const takeKeeper = new TakeKeeper({ audioEngineService: { store }, storageManagerFactory })
    const writer = takeKeeper.begin('sung', place, 48_000)
    writer.add([new Float32Array(48_000)])
    writer.end()
    await writer.reach(stage)
    await writer.leave()
    const data = AudioData.unloaded(writer.id).copy({ blob: BufferAudioBlob.create(48_000, 1, 48_000) })
    if (isThere) await edit(placeTake(data, place, PresetsState.empty))
    const snackBarService = { showSnackBar: vi.fn(), showSnackBarAndReportError: vi.fn() }
    await recoverTakes({ store, storageManagerFactory, takeKeeper, snackBarService })
    const found = project().audioRegions.filter(({ audioData }) => audioData.id === writer.id)
    expect(found).toHaveLength(count)

    const { entries, lastSequenceNumber: last } = store.get(HistoryState)
    const numbered = Array.from(entries, (entry, index) => entry.copy({ sequenceNumber: last + index + 1 }))
    await store.perform(new AcknowledgeEntries('sung', numbered))
    for (const { id: regionId } of found) {
      await new Promise((resolve) => setTimeout(resolve, 50))
      expect(await takeKeeper.hasTakes('sung')).toBe(true)
      const sent = data.setServerId('s1')
      await edit(
        new SetRegionData({ trackId: 'voice', regionId, data: sent, ignoreOnClientIdMismatch: true }),
      )
    }
    await expect.poll(() => takeKeeper.hasTakes('sung')).toBe(false)
  },
)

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
async function singApart(first: number, second: number, firstId = 'his') {
  const song = { voice: { old: recording({ length: 16, seconds: 8 }) } }
  const [ada, ben] = [await openSong(song), await openSong(song)]
  const sing = async ({ store }: typeof ada, id: string, startBeat: number) => {
    const take = { ...place, startBeat, before: ['old'], blob: BufferAudioBlob.create(4 * 48_000, 1, 48_000) }
    const storageManagerFactory = new MemoryFiles()
    const files = storageManagerFactory.getProjectStorageManager('').getFileStorage('project')
    const kept = new KeptTake(files, id, '')
    const snackBarService = { showSnackBar: vi.fn(), showSnackBarAndReportError: vi.fn() }
    await bringHome(take, kept, { store, storageManagerFactory, snackBarService })
    return () => expect.poll(() => kept.stage).toBe('known')
  }
  await sing(ben, firstId, first)
  const his = ben.store.get(HistoryState).entries.last as JournalEntry
  const settle = await sing(ada, 'hers', second)
  const hear = async (...entries: readonly JournalEntry[]) => {
    const { lastSequenceNumber: last, unacknowledged: own } = ada.store.get(HistoryState)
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
    await settle()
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

test('a take that two pages of its singer bring home at the same moment lies there once', async () => {
  const { his, hear, settle, lanes } = await singApart(0, 0, 'hers')
  await hear(his)
  await settle()
  expect(lanes()).toEqual([
    [
      ['hers', 0, 8],
      ['old', 8, 16],
    ],
  ])
})

test.each([
  ['gets one of its own', false, [[['hers', 0, 8]]]],
  ['stays away when its singer has taken it back', true, []],
])('a take whose track somebody removed before the service had it %s', async (_, isUndone, expected) => {
  const { ada, his, hear, settle, lanes } = await singApart(4, 0)
  if (isUndone) await ada.store.perform(new Undo(), 'persist', 'Undo')
  await hear(his.copy({ ops: [new RemoveTrack({ trackId: 'voice' })] }))
  await settle()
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

test('a take that got a track of its own, since somebody removed its first one, can be undone', async () => {
  const { ada, his, hear, settle, lanes } = await singApart(4, 0)
  await hear(his.copy({ ops: [new RemoveTrack({ trackId: 'voice' })] }))
  await settle()
  await hear()
  const stop = followRedoneTakes(ada.store)
  const [there, gone] = [[[['hers', 0, 8]]], []]
  expect(lanes()).toEqual(there)
  for (let undo = 0; undo < 2; undo++) {
    await undoLastEdit(ada.store)
    await hear()
    await breathe()
    expect(lanes()).toEqual(gone)
  }
  await redoLastEdit(ada.store)
  await hear()
  await expect.poll(lanes).toEqual(there)
  stop()
})

test('a deleted track stays away when somebody redoes its take and its end at once', async () => {
  const { ada, hear, lanes } = await singApart(4, 0)
  await hear()
  const track = ada.project().getTrack('voice') as Track
  await ada.store.perform(removeSeenTrack(track), 'persist', 'Delete track')
  await hear()
  const stop = followRedoneTakes(ada.store)
  for (const step of [undoLastEdit, undoLastEdit, redoLastEdit, redoLastEdit]) await step(ada.store)
  await hear()
  await breathe()
  await hear()
  expect(lanes()).toEqual([])
  stop()
})

test('a take that others fitted to another tempo stays so when it is undone and redone', async () => {
  const { ada, hear, lanes } = await singApart(4, 0)
  await hear()
  const { project, edit } = ada
  const hers = project().audioRegions.find(({ audioData }) => audioData.id === 'hers') as AudioRegion
  const place = { trackId: 'voice', regionId: hers.id, ignoreOnClientIdMismatch: false }
  await edit(new SetRegionData({ ...place, data: hers.audioData.copy({ id: 'fitted' }) }))
  await hear()
  const before = lanes()
  const stop = followRedoneTakes(ada.store)
  await undoLastEdit(ada.store)
  await hear()
  await redoLastEdit(ada.store)
  await hear()
  await breathe()
  expect(lanes()).toEqual(before)
  expect(await undoLastEdit(ada.store)).toBe('Undo: Add recording')
  expect(lanes().flat()).toEqual([['old', 0, 16]])
  stop()
})
