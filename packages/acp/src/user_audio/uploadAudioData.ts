import { CanceledError } from '@quavella/qapirequest/RemoteException'
import { NoRetry } from '@quavella/qapirequest/Retry'
import type { AudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import { whenFailed } from '@quavella/qutils/promises'
import { type AudioFileFormat, fileExtension } from '../resources/AudioFileFormat.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import type { Transfer } from '../resources/ResourceKind.ts'
import type { TrackingHelper } from '../resources/TrackingHelper.ts'
import { keyOf } from './audioFiles.ts'

/** Sends audio to the service and registers it with its project; gives its server id. `blob` has the samples. */
export async function uploadAudioData(
  { assets, uploads }: ContentClients,
  tracking: TrackingHelper,
  { resource, projectId, storage, signal }: Transfer<AudioData>,
  { blob, format }: { readonly blob: AudioBlob; readonly format: AudioFileFormat },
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
  signal.throwIfAborted()

  const options = { clientId: id, cancelToken: signal, retry: new NoRetry() }
  const saved = assets.saveAudioDataBlob(projectId, blobUrl, options)
  const serverId = await whenFailed(saved, (error) =>
    tracking.trackSaveResourceError('Error when saving audio blob', error, {
      blob_url: blobUrl,
      resource_id: id,
    }),
  )
  tracking.trackSaveResourceSuccess('Saved audio blob to server', {
    blob_url: blobUrl,
    server_id: serverId,
    resource_id: id,
  })
  return serverId
}
