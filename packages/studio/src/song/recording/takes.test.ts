import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { TrackType } from '@quavella/qproject/TrackType'
import { expect, test, vi } from 'vitest'
import { notes, openSong, recording } from '../../testing/studioStore.ts'
import { PeakDataState } from '../peaks/PeakDataState.ts'
import { commitTake } from './commitTake.ts'
import { placeTake } from './placeTake.ts'
import { TakeKeeper } from './TakeKeeper.ts'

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

test('a device that writes more slowly than somebody sings has no backlog when the page dies', async () => {
  const storageManagerFactory = new MemoryFiles()
  const files = storageManagerFactory.getProjectStorageManager('sung').getFileStorage('project')
  const write = vi.spyOn(files, 'write')
  const free = Promise.withResolvers<void>()
  write.mockImplementationOnce(() => free.promise)
  const writer = new TakeKeeper({ storageManagerFactory }).begin('sung', place, 48_000)
  const sing = () => writer.add([new Float32Array(48_000)])
  for (let second = 0; second < 9; second++) sing()
  free.resolve()
  await expect.poll(() => write.mock.calls.length).toBe(1)
  sing()
  await expect.poll(() => write.mock.calls.at(-1)?.[1].size).toBe(10 * 48_000 * 4)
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
  for (let time = 0; time < 2; time++) {
    await keeper.recover('sung', (found) => commitTake(found, 'sung', { store, storageManagerFactory }))
  }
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
