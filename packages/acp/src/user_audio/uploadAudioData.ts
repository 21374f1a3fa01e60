import { CanceledError } from '@quavella/qapirequest/RemoteException'
import { NoRetry } from '@quavella/qapirequest/Retry'
import type { AudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import { whenFailed } from '@quavella/qutils/promises'
import type { ContentClients } from '../resources/ContentClients.ts'
import type { Transfer } from '../resources/ResourceKind.ts'
import type { TrackingHelper } from '../resources/TrackingHelper.ts'
import { type AudioFileFormat, fileExtension } from '../storage/AudioFileFormat.ts'
import { judgeRefusal } from '../sync/judgeRefusal.ts'
import { keyOf } from './audioFiles.ts'

interface Samples {
  readonly blob: AudioBlob
  readonly format: AudioFileFormat
}

/** Where the storage has audio that its project has not taken yet. */
const stored = new WeakMap<Transfer<AudioData>, string>()

/** Sends audio to the service and registers it with its project; gives its server id. */
export async function uploadAudioData(
  clients: ContentClients,
  tracking: TrackingHelper,
  transfer: Transfer<AudioData>,
  samples: Samples,
): Promise<string> {
  const { resource, projectId, signal } = transfer
  const { id } = resource
  const blobUrl = stored.get(transfer) ?? (await store(clients, tracking, transfer, samples))
  stored.set(transfer, blobUrl)
  signal.throwIfAborted()

  const options = { clientId: id, cancelToken: signal, retry: new NoRetry() }
  const saved = clients.assets.saveAudioDataBlob(projectId, blobUrl, options)
  const serverId = await whenFailed(saved, (error) => {
    // The storage may have given it up.
    if (judgeRefusal(error) === 'never') stored.delete(transfer)
    tracking.trackSaveResourceError('Error when saving audio blob', error, {
      blob_url: blobUrl,
      resource_id: id,
    })
  })
  tracking.trackSaveResourceSuccess('Saved audio blob to server', {
    blob_url: blobUrl,
    server_id: serverId,
    resource_id: id,
  })
  return serverId
}

/** Gives the storage location. */
async function store(
  { uploads }: ContentClients,
  tracking: TrackingHelper,
  { resource, projectId, storage, signal }: Transfer<AudioData>,
  { blob, format }: Samples,
): Promise<string> {
  const { id, duration } = resource
  const file = await storage.readAudioBytes(blob, format, keyOf(resource), 'project')
  if (!file) throw new Error(`Could not find audio data ${id} to be uploaded for project ${projectId}`)
  const extension = fileExtension(file.type)
  if (!extension) throw new Error(`File of type ${file.type} is not supported`)
  signal.throwIfAborted()

  const name = `${id}.${extension}`
  const uploaded = uploads.upload(name, file, { cancelToken: signal })
  const blobUrl = await whenFailed(uploaded, (error) => {
    const what = error instanceof CanceledError ? 'Cancelled' : 'Error when'
    tracking.trackSaveResourceError(`${what} uploading audio blob as ${extension}`, error, {
      duration,
      resource_id: id,
    })
  })
  tracking.trackSaveResourceSuccess(`${name} uploaded as ${extension} for project ${projectId}`, {
    duration,
    blob_url: blobUrl,
    resource_id: id,
  })
  return blobUrl
}
