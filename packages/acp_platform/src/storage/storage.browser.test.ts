import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { BufferAudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { WavWriter } from '../audio_files/WavWriter.ts'
import { DecoderStreamService } from '../codecs/DecoderStreamService.ts'
import { KorvaneIoFileStorage, toName } from './KorvaneIoFileStorage.ts'
import { KorvaneStorageManagerFactory } from './KorvaneStorageManagerFactory.ts'
import { StoredResourceMetadataRegistry } from './StoredResourceMetadataRegistry.ts'

let projectId: string
let root: StorageKey
const take = new StorageKey('take')
const shape = { duration: 1, frames: 8000, sampleRate: 8000, numberOfChannels: 1 }
const audio = new BufferAudioBlob([new Float32Array(8000).fill(0.5)], 8000)
const wav = WavWriter.encode(audio)

/** What a page sees that has just been loaded. */
const openProject = () => new KorvaneStorageManagerFactory().getProjectStorageManager(projectId)

// Tests that run beside these have the same files.
beforeEach(() => {
  projectId = createUuid()
  root = new StorageKey('projects', projectId)
})

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each(['pages', 'workers alone'])(
  'files that %s can write are there for the next page, whatever their keys hold',
  async (who) => {
    const { prototype } = FileSystemFileHandle
    const { createWritable } = prototype
    if (who === 'workers alone') Reflect.deleteProperty(prototype, 'createWritable')
    onTestFinished(() => void Object.assign(prototype, { createWritable }))
    const storage = new KorvaneIoFileStorage(root)
    const texts = ['a', 'a/b', 'a/b.ogg', '%2F', '.crswap', 'Ünï/🎵 ?*"<|>:\0', 'x'.repeat(300)]
    const keys = texts.map((text) => new StorageKey(...text.split('/')))
    for (const key of keys) await storage.write(key, new Blob(['old, and longer', String(key)]))
    for (const key of keys) await storage.write(key, new Blob([String(key)]))
    const next = new KorvaneIoFileStorage(root)
    expect((await next.listKeys()).map(String).sort()).toEqual(texts.toSorted())
    for (const key of keys) expect(await (await next.read(key))?.text()).toBe(String(key))

    await next.delete(keys[0] as StorageKey)
    await next.delete(keys[0] as StorageKey)
    expect(await next.read(keys[0] as StorageKey)).toBeUndefined()
    expect(await next.listKeys()).toHaveLength(texts.length - 1)
    expect(await new KorvaneIoFileStorage(new StorageKey('projects')).listKeys()).toEqual([])
  },
)

test('a file that a page had only begun to write when it ended counts as missing', async () => {
  const storage = new KorvaneIoFileStorage(root)
  await storage.write(take, new Blob(['old']))
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle(toName(root))
  await folder.getFileHandle('new', { create: true })
  const next = new KorvaneIoFileStorage(root)
  expect(await next.read(new StorageKey('new'))).toBeUndefined()
  expect(await (await next.read(take))?.text()).toBe('old')
})

test('on a full disk the old file stays, and no new one begins', async () => {
  const storage = new KorvaneIoFileStorage(root)
  await storage.write(take, new Blob(['old']))
  const full = new DOMException('The quota is exceeded', 'QuotaExceededError')
  vi.spyOn(FileSystemWritableFileStream.prototype, 'close')
    .mockRejectedValueOnce(full)
    .mockRejectedValueOnce(full)
  await expect(storage.write(take, new Blob(['new']))).rejects.toBe(full)
  await expect(storage.write(new StorageKey('new'), new Blob(['new']))).rejects.toBe(full)
  const next = new KorvaneIoFileStorage(root)
  expect((await next.listKeys()).map(String)).toEqual(['take'])
  expect(await (await next.read(take))?.text()).toBe('old')
  await storage.write(take, new Blob(['new']))
  expect(await (await next.read(take))?.text()).toBe('new')
})

test('stored audio is found by its key and opens by its path', async () => {
  const stored = await openProject().storeAudioBytes(wav, 'wav', take)
  expect(stored).toMatchObject(shape)
  const found = await openProject().readPlatformAudioBlob(take, 'project')
  expect(found).toEqual(stored)
  expect(await openProject().readPlatformAudioBlob(take, 'instrument')).toBeUndefined()
  const { blocks, frames } = await DecoderStreamService.decodeAll(stored.filePath, 8000)
  expect(frames).toBe(8000)
  for await (const block of blocks) expect(block).toEqual(audio.channels)
  await openProject().getFileStorage('project').delete(take.addFileExtension('wav'))
  await expect(DecoderStreamService.decodeAll(stored.filePath, 8000)).rejects.toThrow('take.wav')
})

test('a file whose name only begins like the key is another one', async () => {
  const manager = openProject()
  const [kick, other] = ['kick', 'kick.1'].map((name) => new StorageKey(projectId, name)) as [
    StorageKey,
    StorageKey,
  ]
  await manager.storeAudioBytes(wav, 'wav', other, { scope: 'instrument' })
  expect(await manager.readPlatformAudioBlob(kick, 'instrument')).toBeUndefined()
  await manager.storeAudioBytes(wav, 'ogg', kick, { scope: 'instrument' })
  expect((await manager.readPlatformAudioBlob(kick, 'instrument'))?.filePath).toMatch(/kick\.ogg$/)
})

test('the shape of audio is the known one, else that of the file; what has neither is refused', async () => {
  const manager = openProject()
  const known = new NonLoadedAudioBlob({ ...shape, frames: 7999, failedLoading: false })
  const garbage = new TextEncoder().encode('garbage')
  const store = (bytes: Uint8Array<ArrayBuffer> | Blob, nonLoadedBlob: NonLoadedAudioBlob) =>
    manager.storeAudioBytes(bytes, 'sraw', take, { nonLoadedBlob })
  await expect(store(garbage, NonLoadedAudioBlob.unknown)).rejects.toThrow()
  expect(await manager.readPlatformAudioBlob(take, 'project')).toBeUndefined()
  expect((await store(wav, NonLoadedAudioBlob.unknown)).frames).toBe(8000)
  expect((await store(garbage, known)).frames).toBe(7999)
})

test('a download that is no audio, or too short, is refused; one that an earlier version has kept is fetched again', async () => {
  const manager = openProject()
  const [known, longer] = [1, 9].map(
    (duration) => new NonLoadedAudioBlob({ ...shape, duration, failedLoading: false }),
  ) as [NonLoadedAudioBlob, NonLoadedAudioBlob]
  const page = new Blob(['<html>Log in</html>'])
  const download = (bytes: Blob, nonLoadedBlob: NonLoadedAudioBlob) =>
    manager.storeAudioBytes(bytes, 'ogg', take, { nonLoadedBlob, isDownloaded: true })
  await expect(download(page, known)).rejects.toThrow('not take')
  await expect(download(wav, longer)).rejects.toThrow('not take')
  expect(await openProject().readPlatformAudioBlob(take, 'project')).toBeUndefined()
  await download(wav, known)
  expect(await openProject().readPlatformAudioBlob(take, 'project')).toMatchObject(shape)

  const find = async (id: string, metadata: object) => {
    const key = new StorageKey(id)
    await manager.storeAudioBytes(page, 'ogg', key, { nonLoadedBlob: known, metadata: { ...metadata } })
    return manager.readPlatformAudioBlob(key, 'project')
  }
  expect(await find('sent', { serverId: 's1' })).toBeUndefined()
  // Nobody else has it, whatever it is.
  expect(await find('unsent', {})).toMatchObject(shape)
})

test('what another page has written or deleted shows', async () => {
  const [one, other] = [openProject(), openProject()]
  expect(await other.readPlatformAudioBlob(take, 'project')).toBeUndefined()
  await one.storeAudioBytes(wav, 'wav', take)
  expect(await other.readPlatformAudioBlob(take, 'project')).toMatchObject(shape)
  await one.getFileStorage('project').delete(take.addFileExtension('wav'))
  expect(await other.readPlatformAudioBlob(take, 'project')).toBeUndefined()
})

test('audio for an upload says truly what it is', async () => {
  const manager = openProject()
  const read = (blob: Parameters<typeof manager.readAudioBytes>[0], format: 'ogg' | 'wav' | 'flac') =>
    manager.readAudioBytes(blob, format, take, 'project')
  expect((await read(audio, 'ogg'))?.type).toBe('audio/wav')
  expect(await read(NonLoadedAudioBlob.unknown, 'ogg')).toBeUndefined()

  // The service may have answered with what was uploaded.
  const mislabelled = await manager.storeAudioBytes(wav, 'ogg', take)
  expect(await read(mislabelled, 'wav')).toMatchObject({ type: 'audio/wav', size: wav.size })
  expect(await read(mislabelled, 'flac')).toMatchObject({ type: 'audio/wav', size: wav.size })
  const converted = await read(mislabelled, 'ogg')
  expect(converted?.type).toBe('audio/ogg')
  expect(converted?.size).toBeLessThan(wav.size / 2)

  const broken = await manager.storeAudioBytes(new Blob(['garbage']), 'wav', take, { nonLoadedBlob: audio })
  expect(await read(broken, 'ogg')).toMatchObject({ type: 'audio/wav', size: 7 })
  const elsewhere = broken.copy({ filePath: `projects%2F${projectId}/take.mp3` })
  expect(await read(elsewhere, 'ogg')).toBeUndefined()
})

test('temporary files go with their page', async () => {
  const abandoned = new KorvaneIoFileStorage(new StorageKey('sessions', 'gone'))
  await abandoned.write(take, new Blob(['old']))
  const manager = openProject()
  const { filePath } = await manager.storeAudioBytes(wav, 'wav', take, { scope: 'session' })
  await expect.poll(() => abandoned.read(take)).toBeUndefined()
  expect(await openProject().readPlatformAudioBlob(take, 'session')).toBeUndefined()
  expect((await DecoderStreamService.decodeAll(filePath, 1)).frames).toBe(8000)
})

test('a key map is kept with what is known about it', async () => {
  const key = new StorageKey(projectId, 'keymap_l.json')
  expect(await openProject().readJsonData(key)).toBeUndefined()
  await openProject().storeJsonData('{"tones":[]}', key, { persisted: true })
  expect(await openProject().readJsonData(key)).toEqual({ tones: [] })
  await openProject().storeJsonData('[]', key, {})
  await expect(openProject().readJsonData(key)).rejects.toThrow('Not an object')
})

test('metadata is written once for many changes, and again when it failed', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const storage = new KorvaneIoFileStorage(root)
  const write = vi.spyOn(storage, 'write')
  const [registry, same] = await Promise.all([
    StoredResourceMetadataRegistry.getOrCreate(storage),
    StoredResourceMetadataRegistry.getOrCreate(storage),
  ])
  expect(registry).toBe(same)
  registry.setMetadata(take, { serverId: 'ß→🎵' })
  registry.setMetadata(take, { startBeat: 2 })
  write.mockRejectedValueOnce(new Error('Full'))
  vi.advanceTimersByTime(5000)
  await expect.poll(() => write).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(5000)
  // It is just being written.
  registry.setMetadata(new StorageKey('later'), { serverId: 'b' })
  vi.advanceTimersByTime(5000)
  vi.useRealTimers()
  const readAnew = async () => {
    const next = await StoredResourceMetadataRegistry.getOrCreate(new KorvaneIoFileStorage(root))
    return [take, new StorageKey('later'), new StorageKey('other')].map((key) => next.getMetadata(key))
  }
  await expect.poll(readAnew).toEqual([{ serverId: 'ß→🎵', startBeat: 2 }, { serverId: 'b' }, {}])
  expect(write).toHaveBeenCalledTimes(3)
})

test('pages that have the same files open keep what each of them knows', async () => {
  const [one, other] = await Promise.all([
    StoredResourceMetadataRegistry.getOrCreate(new KorvaneIoFileStorage(root)),
    StoredResourceMetadataRegistry.getOrCreate(new KorvaneIoFileStorage(root)),
  ])
  one.setMetadata(take, { isRecording: true })
  other.setMetadata(take, { serverId: 'a' })
  other.setMetadata(new StorageKey('other'), { serverId: 'b' })
  StoredResourceMetadataRegistry.hurry()
  const readAnew = () => {
    const next = openProject()
    return Promise.all([take, new StorageKey('other')].map((key) => next.getMetadata(key, 'project')))
  }
  await expect.poll(readAnew).toEqual([{ isRecording: true, serverId: 'a' }, { serverId: 'b' }])
})

test('metadata is written at once when the page may go away', async () => {
  const registry = await StoredResourceMetadataRegistry.getOrCreate(new KorvaneIoFileStorage(root))
  registry.setMetadata(take, { serverId: 'a' })
  StoredResourceMetadataRegistry.hurry()
  await expect.poll(() => openProject().getMetadata(take, 'project')).toEqual({ serverId: 'a' })
})

test.each(['{"take":{"serverId":"a"},"b":3}', '{"take":', '[]', ''])(
  'metadata %j counts as none',
  async (text) => {
    const storage = new KorvaneIoFileStorage(root)
    await storage.write(new StorageKey('.storage_metadata.json'), new Blob([text]))
    expect(await openProject().getMetadata(take, 'project')).toEqual({})
  },
)

test('recordings of instruments come beside the page, and need no connection from then on', async () => {
  const [piano, drum] = [new StorageKey(createUuid(), 'c3'), new StorageKey(createUuid(), 'kick')]
  const address = URL.createObjectURL(wav)
  const at = (key: StorageKey) => ({
    key,
    format: 'wav' as const,
    addresses: [`${location.origin}/gone.wav`, address],
  })
  const storage = openProject()
  const blob = await storage.bringSample(at(piano))
  expect(blob).toMatchObject(shape)
  const { frames } = await DecoderStreamService.decodeAll(blob?.filePath ?? '', 1000)
  expect(frames).toBe(shape.frames)
  expect(await storage.readPlatformAudioBlob(drum, 'instrument')).toBeUndefined()
  await storage.bringSamplesLater([at(piano), at(drum)])
  // Nobody has to look into the files for that.
  for (const key of [piano, drum]) expect(await storage.getMetadata(key, 'instrument')).toEqual({ shape })

  const unwanted = new StorageKey(createUuid(), 'c4')
  const change = new AbortController()
  const brought = storage.bringSample(at(unwanted), change.signal)
  change.abort()
  expect(await brought).toBeUndefined()

  URL.revokeObjectURL(address)
  for (const next of [storage, openProject()]) {
    expect(await next.readPlatformAudioBlob(drum, 'instrument')).toMatchObject(shape)
    expect(await next.bringSample(at(piano))).toMatchObject(shape)
  }
  const unknown = at(new StorageKey('unknown'))
  expect(await storage.findSamples([at(drum), unknown])).toEqual([
    await storage.readPlatformAudioBlob(drum, 'instrument'),
    undefined,
  ])
  expect(await storage.bringSample(unknown)).toBeUndefined()
})
