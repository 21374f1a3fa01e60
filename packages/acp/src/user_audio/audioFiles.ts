import { type AudioBlob, BufferAudioBlob, FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import { optional, text } from '@quavella/qutils/codecs'
import type { Transfer } from '../resources/ResourceKind.ts'
import { AudioFileFormat } from '../storage/AudioFileFormat.ts'
import { isDeviceFull, StorageKey } from '../storage/StorageApi.ts'
import type { StorageManager } from '../storage/StorageManager.ts'

/** The place of a piece of audio among the files of its project; its format is added to it. */
export const keyOf = ({ id }: Pick<AudioData, 'id'>): StorageKey => new StorageKey(id)

/** Keeps samples among the files of a project, if there is room; audio that is in a file already stays there. */
export async function saveAudioBlob(
  blob: AudioBlob,
  id: string,
  storage: StorageManager,
): Promise<AudioBlob> {
  if (!(blob instanceof BufferAudioBlob)) return blob
  try {
    return await writeSamples(blob, id, storage)
  } catch (error) {
    if (isDeviceFull(error)) return blob
    throw error
  }
}

async function writeSamples(blob: BufferAudioBlob, id: string, storage: StorageManager): Promise<AudioBlob> {
  const key = keyOf({ id })
  const wav = await storage.readAudioBytes(blob, 'wav', key, 'project')
  if (!wav) throw new Error(`The samples of ${id} can't be written`)
  return storage.storeAudioBytes(wav, 'wav', key, { nonLoadedBlob: blob, mustOutliveApp: true })
}

/**
 * Puts audio among the files of a project that was in memory until now, or there for this session. Gives it as it lies
 * there: samples would stay in memory as long as anybody may undo something. Fails when the device is full.
 */
export async function keepWithProject(data: AudioData, storage: StorageManager): Promise<AudioData> {
  const key = keyOf(data)
  if (await isRecording(data, storage)) await storage.setMetadata(key, { isRecording: true }, 'project')
  const present = await storage.readPlatformAudioBlob(key, 'project')
  return data.copy({ blob: present ?? (await copyToProject(data, storage)) })
}

/** Whether the audio came as samples, and not as a file that somebody chose. */
export async function isRecording(data: AudioData, storage: StorageManager): Promise<boolean> {
  if (data.blob instanceof BufferAudioBlob) return true
  return (await storage.getMetadata(keyOf(data), 'project')).isRecording === true
}

async function copyToProject({ id, blob }: AudioData, storage: StorageManager): Promise<AudioBlob> {
  if (blob instanceof BufferAudioBlob) return writeSamples(blob, id, storage)
  if (!(blob instanceof FileAudioBlob)) return blob
  const key = keyOf({ id })
  const format = AudioFileFormat.ofFile(blob.filePath)
  const file = await storage.readAudioBytes(blob, format, key, 'session')
  const options = { nonLoadedBlob: blob, mustOutliveApp: true }
  return file ? storage.storeAudioBytes(file, format, key, options) : blob
}

/** Files that the service has too may be deleted, or fetched again. */
export async function noteServerId(
  resource: AudioData,
  serverId: string,
  storage: StorageManager,
): Promise<void> {
  const key = keyOf(resource)
  const known = await storage.getMetadata(key, 'project')
  if (known.serverId === undefined) await storage.setMetadata(key, { serverId }, 'project')
}

/**
 * Gives audio the server id under which this device has sent it, perhaps before it could tell the others. `isThere`
 * asks the service, which may have gone back to an earlier copy of its records since.
 */
export async function sendOnce(
  { resource, storage }: Transfer<AudioData>,
  isThere: (serverId: string) => Promise<boolean>,
  send: () => Promise<string>,
): Promise<AudioData> {
  const key = keyOf(resource)
  const known = optional(text).read((await storage.getMetadata(key, 'project')).serverId)
  const serverId = known !== undefined && (await isThere(known)) ? known : await send()
  await storage.setMetadata(key, { serverId }, 'project')
  return resource.setServerId(serverId)
}
