import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { answerFrom } from '@quavella/qapirequest/testing/answerFrom'
import { BufferAudioBlob, FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainAudioRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { expect, onTestFinished, test } from 'vitest'
import { AddTrack } from '../project_management/commands/AddTrack.ts'
import { LoadProject } from '../project_management/commands/projectCommands.ts'
import { AddAudioRegion } from '../project_management/commands/regionCommands.ts'
import { ContentClients } from '../resources/ContentClients.ts'
import { ResourceSlice } from '../resources/ResourceSlice.ts'
import { createHistoryStore } from '../testing/historyStore.ts'
import { MemoryStorage } from '../testing/MemoryStorage.ts'
import { projectOf } from '../testing/projectStore.ts'
import { keepWithProject } from './audioFiles.ts'
import { UserAudio } from './UserAudio.ts'
import { UserAudioDataSlice } from './UserAudioDataSlice.ts'

test('audio that nobody has any more is marked, and reported once unless it may come back', async () => {
  Origins.web = await answerFrom(async (_, response) => {
    response.writeHead(404).end('{"name":"NotFoundException","message":""}')
  })
  const reports: object[] = []
  const tracker = {
    event: (_category: string, action: string, data: object) => reports.push({ action, ...data }),
    warning: () => {},
  }
  // Finding no file here is what makes the loader turn to the service.
  const storage = { readPlatformAudioBlob: async () => undefined }
  const resources = new ResourceSlice(
    { getProjectStorageManager: () => storage as never },
    new MemoryStorage(),
  )
  const clients = new ContentClients(new HttpClient(), tracker)
  const audio = new UserAudioDataSlice(clients, resources.loader, async () => undefined)
  const { store } = await createHistoryStore(resources, audio)
  // Registered before the assertions, so the slice is disposed of even if one of them fails.
  onTestFinished(() => resources.dispose())
  await store.perform(new LoadProject('song'), 'persist')
  await store.perform(new AddTrack('Takes', Preset.empty, TrackType.vocals, { trackId: 'v' }), 'persist')

  // The first has no server id, so a 404 for it counts as a permanent loss. The second has `s1`,
  // for which `UserAudio` merely logs a warning.
  const [gone, elsewhere] = [AudioData.unloaded(createUuid()), AudioData.unloaded(createUuid(), 's1')]
  const window = { dataStart: 0, dataEnd: 1, startBeat: 0, length: 2 }
  // `gone` is added twice under one id: three regions, but two resources. This is where the
  // `region_count` of 2 comes from.
  for (const data of [gone, gone, elsewhere]) {
    await store.perform(
      new AddAudioRegion({ trackId: 'v', regionId: createUuid(), data, ...plainAudioRegion, ...window }),
      'persist',
    )
  }
  const areLost = () => projectOf(store).audioRegions.map(({ audioData }) => audioData.failedLoading)
  // Performing the commands doesn't wait for the downloads, hence the polling. A first 404 is
  // taken as not yet available, and only the same answer again as final.
  await expect.poll(areLost).toEqual([true, true, true])
  // Comparing the whole list also shows that `elsewhere` was not reported, and that repeated
  // attempts for `gone` made no second entry.
  expect(reports).toEqual([
    {
      action: 'Audio permanently lost',
      resource_id: gone.id,
      region_count: 2,
      data_loss: 'permanent',
      qv_project_id: 'song',
    },
  ])
})

test('audio goes to the storage once, however often its project refuses it; again when it is no longer there', async () => {
  // One refusal for each failing attempt, in this order. The third, a conflict, is the one after
  // which the samples have to be sent again.
  const refusals = ['AccessDeniedException', 'QuotaException', 'ConflictException', 'AccessDeniedException']
  let uploads = 0
  Origins.web = Origins.storage = await answerFrom(async (request, response) => {
    // Only requests to the session carry samples, so `uploads` counts how often they were sent.
    // Each time gets its own name, `take 1` and then `take 2`.
    if (request.url === '/session') response.end(`{"name":"take ${++uploads}"}`)
    else if (request.url?.startsWith('/upload'))
      response.setHeader('Location', `${Origins.web}/session`).end()
    else if (refusals.length === 0) response.end('{"blob_id":"s1"}')
    else response.writeHead(400).end(`{"name":"${refusals.shift()}"}`)
  })
  const storage = {
    // No metadata is ever given back, so what prevents a second sending can't have been read from
    // here.
    getMetadata: async () => ({}),
    setMetadata: async () => {},
    readPlatformAudioBlob: async () => undefined,
    readAudioBytes: async () => new Blob(['samples'], { type: 'audio/wav' }),
  }
  // All attempts share this transfer, and with it the id of the audio.
  const transfer = {
    resource: new AudioData({ id: createUuid(), blob: BufferAudioBlob.create(9, 1, 48000) }),
    projectId: 'song',
    storage: storage as never,
    signal: new AbortController().signal,
    onProgress: () => {},
  }
  const audio = new UserAudio(
    new ContentClients(new HttpClient()),
    async () => undefined,
    () => 1,
  )
  const sent: number[] = []
  // The server takes one refusal off the list per attempt, which is what ends the loop.
  while (refusals.length > 0) {
    await expect(audio.upload(transfer)).rejects.toThrow()
    sent.push(uploads)
  }
  expect((await audio.upload(transfer)).serverId).toBe('s1')
  // The first three attempts share one sending. The fourth follows the conflict and sends again,
  // making 2; the last, which succeeds, reuses that one, so the total stays at 2.
  expect(sent).toEqual([1, 1, 1, 2])
  expect(uploads).toBe(2)
})

/** Keeps one file, and what is known about it. */
class OneFile {
  /**
   * The format last asked for in `readAudioBytes`, which tells how the audio was to be sent.
   */
  format: string | undefined
  private metadata = {}
  private blob: FileAudioBlob | undefined

  getMetadata = async () => this.metadata
  setMetadata = async (_: unknown, changes: object) => {
    // Merged, so that a later note leaves earlier ones in place.
    this.metadata = { ...this.metadata, ...changes }
  }
  readPlatformAudioBlob = async () => this.blob
  async readAudioBytes(_: unknown, format: string) {
    this.format = format
    return new Blob(['samples'], { type: 'audio/wav' })
  }
  async storeAudioBytes() {
    const shape = { frames: 9, duration: 9 / 48000, sampleRate: 48000, numberOfChannels: 1 }
    this.blob = new FileAudioBlob({ filePath: 'take.wav', ...shape })
    return this.blob
  }
}

test('a recording goes to the service as it is, also from a file; an imported one in the format of the service', async () => {
  Origins.web = Origins.storage = await answerFrom((request, response) => {
    if (request.method === 'POST') response.setHeader('Location', `${Origins.web}/session`)
    response.end('{"name":"take","blob_id":"s1"}')
  })
  const recording = new AudioData({ id: createUuid(), blob: BufferAudioBlob.create(9, 1, 48000) })
  // One storage per resource, so that neither metadata nor formats mix.
  const files = [new OneFile(), new OneFile(), new OneFile()] as const
  const [, kept, imported] = files
  const resources = [
    recording,
    await keepWithProject(recording, kept as never),
    recording.copy({ id: createUuid(), blob: await imported.storeAudioBytes() }),
  ]
  // Makes sure that the cases differ: the first has its nine frames in memory, the others lie in
  // files.
  expect(resources.map(({ blob }) => blob.memorySize)).toEqual([9, 0, 0])
  const clients = new ContentClients(new HttpClient())
  for (const [index, resource] of resources.entries()) {
    // A new instance each round remembers no recordings, so the second resource can be known as
    // one only through its storage.
    const audio = new UserAudio(
      clients,
      async () => undefined,
      () => 1,
    )
    const travel = { projectId: 'song', signal: new AbortController().signal, onProgress: () => {} }
    const transfer = { ...travel, resource, storage: files[index] as never }
    // Has to come before the upload, as it notes whether the audio is a recording, and `upload`
    // picks `wav` or the preferred format by that.
    await audio.writeToStorage(transfer)
    await audio.upload(transfer)
  }
  expect(files.map(({ format }) => format)).toEqual(['wav', 'wav', 'ogg'])
})
