/*
 * Fetches the stored JSON of a text resource in two steps. `locate` first settles the address, the
 * headers and the server id, then the download client reads the text, which has to hold a JSON
 * object. The transfer's signal goes along with each request, so cancelling the transfer reaches
 * whichever one is running.
 */
import { Origins } from '@quavella/qapirequest/Origins'
import { NoRetry } from '@quavella/qapirequest/Retry'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import { object } from '@quavella/qutils/codecs'
import { decodeWithExtraLogs, type JsonObject } from '@quavella/qutils/json'
import { contentCalls } from '@quavella/qv_api_client/contract/content'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import type { ContentClients } from './ContentClients.ts'
import type { Transfer } from './ResourceKind.ts'

/** The stored form of notes or a transcript, with its server id. Fails with a `NotYetAvailableException` while it is on its way. */
export async function downloadText(
  clients: ContentClients,
  transfer: Transfer<LoadableResource>,
  extension: string,
): Promise<{ readonly json: JsonObject; readonly serverId: string | undefined }> {
  const { id: serverId, url, headers } = await locate(clients, transfer, extension)
  if (!url) throw new Error(`No blob URL for ${transfer.resource.id}`)
  const text = await clients.downloads.download('text', url, { headers, cancelToken: transfer.signal })
  return { json: object.read(decodeWithExtraLogs(text)), serverId }
}

async function locate({ assets }: ContentClients, transfer: Transfer<LoadableResource>, extension: string) {
  const { resource, projectId, signal } = transfer
  const { id, serverId } = resource
  // Without a server id the service is asked by the resource's own id, and the id in its answer
  // becomes the caller's `serverId`. `NoRetry` hands a failure straight back.
  if (serverId === undefined) {
    const options = { cancelToken: signal, retry: new NoRetry() }
    return assets.getBlobUrlByReference(projectId, id, extension, options)
  }
  // A known server id saves the lookup: the address follows from the path alone.
  const path = pathTo(contentCalls.blob.path, { projectId, serverId, extension })
  return { id: serverId, url: Origins.web + path, headers: {} }
}
