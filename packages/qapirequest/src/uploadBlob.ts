/*
 * Uploads a file through a resumable session. A first POST announces type and size and gets the
 * session's address in the `Location` header; the chunks then go to that address one after
 * another, and the answer to the last one names the stored object.
 */
import { object, text } from '@quavella/qutils/codecs'
import { decodeWithExtraLogs } from '@quavella/qutils/json'
import { NotFoundException } from './ApiException.ts'
import type { HttpClient, RequestOptions } from './HttpClient.ts'
import { Origins } from './Origins.ts'
import { RemoteRetryableException } from './RemoteException.ts'

const bucket = 'qvuau'
const chunkSize = 2 ** 21

type UploadOptions = Pick<RequestOptions, 'cancelToken' | 'onProgress' | 'retry'>

/** Stores a file in chunks that are each repeated as `retry` says; gives its storage location, "gs://…". */
export async function uploadBlob(
  client: HttpClient,
  name: string,
  file: Blob,
  { onProgress, ...options }: UploadOptions = {},
): Promise<string> {
  const { headers } = await client.request(`${Origins.storage}/upload/storage/v1/b/${bucket}/o`, {
    ...options,
    method: 'POST',
    queryParams: { uploadType: 'resumable', name },
    headers: { 'X-Upload-Content-Type': file.type, 'X-Upload-Content-Length': String(file.size) },
    idempotent: true,
    timeout: 60_000,
  })
  const session = headers.get('location')
  if (!session) throw new Error(`No upload session was opened for ${name}`)

  // Overwritten by each chunk; only the last answer is read after the loop.
  let answer = ''
  // An empty file is one empty chunk.
  const chunks = Math.max(1, Math.ceil(file.size / chunkSize))
  for (let index = 0; index < chunks; index++) {
    const start = index * chunkSize
    const chunk = file.slice(start, start + chunkSize, file.type)
    // Both ends of a range are inclusive. For 5 MiB the third chunk starts at 4194304, holds
    // 1048576 bytes and ends at 5242879, of 5242880.
    const range = chunk.size > 0 ? `${start}-${start + chunk.size - 1}/${file.size}` : '*/0'
    const sent = client.request(session, {
      ...options,
      method: 'PUT',
      headers: { 'Content-Range': `bytes ${range}` },
      sendData: chunk,
      onUploadProgress: onProgress && ((ratio) => onProgress((index + ratio) / chunks)),
      idempotent: true,
      timeout: 300_000,
    })
    answer = (await sent.catch(explainLostSession)).data
  }
  return `gs://${bucket}/${text.read(object.read(decodeWithExtraLogs(answer)).name)}`
}

/** Storages forget uploads that take too long. */
function explainLostSession(error: unknown): never {
  // A chunk's 404 means the session is gone, so sending that chunk again cannot help; only a new
  // `uploadBlob` call opens another session.
  throw error instanceof NotFoundException ? new RemoteRetryableException(error) : error
}
