/*
 * Stores one second of silence as a real WAV file, then checks what reading it yields when the
 * file comes and goes, or when a caller loses interest. The first test runs the whole path from
 * the service through the worker into the store; the second calls the shared queue of findPeaks
 * directly. Each test takes a fresh project id, so its storage starts empty.
 */
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { WavWriter } from '@quavella/acp_platform/audio_files/WavWriter'
import { KorvaneStorageManagerFactory } from '@quavella/acp_platform/storage/KorvaneStorageManagerFactory'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { expect, test } from 'vitest'
import { openSong, recording } from '../../testing/studioStore.ts'
import { findPeaks } from './findPeaks.ts'
import { PeakDataService } from './PeakDataService.ts'
import { PeakDataState } from './PeakDataState.ts'

test('audio that cannot be read looks silent, until another look finds how it sounds', async () => {
  const storage = new KorvaneStorageManagerFactory().getProjectStorageManager(createUuid())
  const key = new StorageKey('sung')
  const sound = WavWriter.encode(BufferAudioBlob.create(8000, 1, 8000))
  const blob = await storage.storeAudioBytes(sound, 'wav', key)
  const files = storage.getFileStorage('project')
  const file = key.addFileExtension('wav')
  // The blob still names the file, so the read is tried and fails.
  await files.delete(file)
  const plain = recording()
  const audioData = plain.audioData.copy({ blob })
  const song = await openSong({ a: { a1: plain.set({ audioData }) } })
  const service = new PeakDataService(song.store)
  const look = () => service.generatePeakDataForProject(song.store.get(ProjectState).project)
  const length = () => song.store.get(PeakDataState).getByDataId(audioData.id)?.lengthInSeconds
  look()
  // Nothing is returned to wait for, so the store is polled. Zero, unlike undefined, shows that an
  // entry was written.
  await expect.poll(length).toBe(0)
  await files.write(file, new Blob([sound]))
  // A stored length of 0 counts as missing, so the same audio is read again. The 8000 frames at
  // 8000 a second then give a length of 1.
  look()
  await expect.poll(length).toBe(1)
})

test('a song that is opened does not wait for what a list has asked for that nobody sees any more', async () => {
  const storage = new KorvaneStorageManagerFactory().getProjectStorageManager(createUuid())
  const sound = WavWriter.encode(BufferAudioBlob.create(8000, 1, 8000))
  const { filePath } = await storage.storeAudioBytes(sound, 'wav', new StorageKey('sung'))
  const list = new AbortController()
  // Both calls are queued before the abort. The signal is checked when a turn begins, so the first
  // gives undefined without a read, and the second still gets its turn.
  const found = [findPeaks(filePath, list.signal), findPeaks(filePath)]
  list.abort()
  expect((await Promise.all(found)).map((peaks) => peaks?.lengthInSeconds)).toEqual([undefined, 1])
})
