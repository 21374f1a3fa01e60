/*
 * Loads songs against real browser storage and checks what comes from the device, what is fetched
 * and what is filled in as empty. Recordings are stored under the same name that the unloaded
 * audio has as its id, which is how the service finds them. The second test replaces fetch, so the
 * addresses asked for show whether the network was used.
 */
import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { WavWriter } from '@quavella/acp_platform/audio_files/WavWriter'
import { KorvaneStorageManagerFactory } from '@quavella/acp_platform/storage/KorvaneStorageManagerFactory'
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { expect, test, vi } from 'vitest'
import { notes, openSong, recording } from '../../testing/studioStore.ts'
import { SongContentService } from './SongContentService.ts'

test('a recording that is here but cannot be read is left for another look', async () => {
  const storageManagerFactory = new KorvaneStorageManagerFactory()
  const id = createUuid()
  const storage = storageManagerFactory.getProjectStorageManager(id)
  const key = new StorageKey('sung')
  const sound = WavWriter.encode(BufferAudioBlob.create(8000, 1, 8000))
  await storage.storeAudioBytes(sound, 'wav', key)
  // The song is opened with audio that is only named, not loaded. The copy with the id of the
  // storage, made in look, leads the service to the stored file.
  const { project } = await openSong({
    voice: { a: recording().set({ audioData: AudioData.unloaded('sung') }) },
  })
  const service = new SongContentService({ httpClient: new HttpClient(), storageManagerFactory })
  const look = () =>
    service.load(project().copy({ id }), { signal: new AbortController().signal, isFrugal: true })
  const file = key.addFileExtension('wav')
  // The first 30 bytes of a WAV file end before its samples. The file is there but gives no peaks,
  // and that failure is what sets isPartial.
  await storage.getFileStorage('project').write(file, new Blob([sound.slice(0, 30)]))
  expect(await look()).toMatchObject({ isPartial: true })
  await storage.getFileStorage('project').write(file, new Blob([sound]))
  // Each load starts from new content without the property, so a miss in an earlier look leaves no
  // trace.
  expect(await look()).not.toHaveProperty('isPartial')
})

test('notes come from the service, recordings too unless they are here, and what is lost looks empty', async () => {
  const storageManagerFactory = new KorvaneStorageManagerFactory()
  const id = createUuid()
  const tone = WavWriter.encode(new BufferAudioBlob([new Float32Array(8000).fill(0.5)], 8000))
  await storageManagerFactory
    .getProjectStorageManager(id)
    .storeAudioBytes(tone, 'wav', new StorageKey('sung'))
  const asked: string[] = []
  // Only the notes called riff exist, with a single note. Any other address answers 404, and all
  // are recorded.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input) => {
    const url = String(input instanceof Request ? input.url : input)
    asked.push(url)
    return url.includes('riff')
      ? new Response('{"v":3,"data":["0,C3,1,1,7"]}')
      : new Response('', { status: 404 })
  })
  const audio = (name: string) => recording().set({ audioData: AudioData.unloaded(name, `${name}-1`) })
  // One recording is on the device and one is not; one set of notes can be fetched and one can't.
  const { project } = await openSong({
    voice: { here: audio('sung'), there: audio('borrowed') },
    keys: { verse: notes().set({ noteData: NoteData.unloaded('riff', 'riff-1') }) },
    bass: { verse: notes().set({ noteData: NoteData.unloaded('gone', 'gone-1') }) },
  })
  const song = project().copy({ id })
  const service = new SongContentService({ httpClient: new HttpClient(), storageManagerFactory })
  const { signal } = new AbortController()

  const content = await service.load(song, { signal, isFrugal: true })
  const { peaks } = content
  // The notes that got a 404 count as loaded with none in them, so both regions are loaded, with 1
  // and 0 notes. The order of the regions is left open.
  expect(
    content.project.noteRegions.map(({ noteData }) => [noteData.isLoaded, noteData.notes.length]),
  ).toEqual(
    expect.arrayContaining([
      [true, 1],
      [true, 0],
    ]),
  )
  expect(peaks.getByDataId('sung')?.lengthInSeconds).toBeCloseTo(1)
  // A frugal load passes over a recording that isn't here, and gives it an empty look of length 0.
  expect(peaks.getByDataId('borrowed')?.lengthInSeconds).toBe(0)
  // This has to come before the second load, since the list of addresses keeps growing.
  expect(asked.filter((url) => /sung|borrowed/.test(url))).toEqual([])

  // Without isFrugal the missing recording is asked for. Its 404 is caught inside load, so the
  // promise still resolves.
  await service.load(song, { signal })
  expect(asked.some((url) => url.includes('borrowed'))).toBe(true)
  expect(asked.some((url) => url.includes('sung'))).toBe(false)
})
