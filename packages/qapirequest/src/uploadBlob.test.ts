/*
 * Runs `uploadBlob` against a real local server that plays the storage. `startStorage` points
 * `Origins.storage` at that server, so it has to be awaited before `upload` is called. The server
 * notes each opening and each chunk it accepts, and the tests compare these notes with what should
 * have arrived. A `spoil` function can take over single requests to imitate broken connections,
 * foreign pages and refusals.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { buffer } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { HttpClient } from './HttpClient.ts'
import { Origins } from './Origins.ts'
import { RemoteRetryableException } from './RemoteException.ts'
import { ForeverRetry, NoRetry } from './Retry.ts'
import { answerFrom } from './testing/answerFrom.ts'
import { uploadBlob } from './uploadBlob.ts'

const mebibyte = 2 ** 20

/** Storage that keeps chunks; `spoil` may treat one request its own way. */
async function startStorage(spoil = (_request: IncomingMessage, _response: ServerResponse) => false) {
  const stored: Buffer[] = []
  const ranges: string[] = []
  Origins.storage = await answerFrom(async (request, response) => {
    const { method, url, headers } = request
    // The body is read in full before `spoil` decides, so a connection can break after all bytes
    // have arrived. Spoiled requests return early and show up neither in `stored` nor in `ranges`.
    const chunk = await buffer(request)
    if (spoil(request, response)) return
    if (method === 'POST') {
      ranges.push(`${url} ${headers['x-upload-content-type']} ${headers['x-upload-content-length']}`)
      response.setHeader('Location', `${Origins.storage}/session`).end()
      return
    }
    const range = String(headers['content-range'])
    ranges.push(range)
    stored.push(chunk)
    const [, end, total] = /(\d+)\/(\d+)/.exec(range) ?? []
    if (end && Number(end) + 1 < Number(total)) response.writeHead(308).end()
    else response.end('{"name":"stored/a.ogg"}')
  })
  return { stored, ranges }
}

const upload = (size: number, options: Parameters<typeof uploadBlob>[3] = {}) =>
  uploadBlob(new HttpClient(), 'a/b&c.ogg', new Blob([content(size)], { type: 'audio/ogg' }), options)

/**
 * The pattern repeats every 251 bytes, which does not divide the chunk size, so full chunks differ
 * from each other and a swapped or doubled one would be noticed.
 */
const content = (size: number) => new Uint8Array(size).map((_, index) => index % 251)

test.each([
  [0, ['bytes */0']],
  [2 * mebibyte, ['bytes 0-2097151/2097152']],
  [
    5 * mebibyte,
    ['bytes 0-2097151/5242880', 'bytes 2097152-4194303/5242880', 'bytes 4194304-5242879/5242880'],
  ],
])('%d bytes go in chunks of two mebibytes', async (size, chunks) => {
  const { stored, ranges } = await startStorage()
  const ratios: number[] = []
  expect(await upload(size, { onProgress: (ratio) => ratios.push(ratio) })).toBe('gs://qvuau/stored/a.ogg')
  const open = '/upload/storage/v1/b/qvuau/o?uploadType=resumable&name=a%2Fb%26c.ogg'
  expect(ranges).toEqual([`${open} audio/ogg ${size}`, ...chunks])
  expect(Buffer.concat(stored).equals(content(size))).toBe(true)
  // Progress comes once per chunk here, when its answer is in: three chunks give 1/3, 2/3 and 1.
  expect(ratios).toEqual(chunks.map((_, index) => (index + 1) / chunks.length))
})

test('goes on with the chunk whose connection broke', async () => {
  let calls = 0
  const { ranges } = await startStorage((request) => {
    // Call 1 opens the session, call 2 is the first chunk, call 3 the second. Only the second is
    // sent again, as call 4.
    const isThird = ++calls === 3
    if (isThird) request.socket.destroy()
    return isThird
  })
  await upload(3 * mebibyte, { retry: new ForeverRetry({ delay: 1 }) })
  expect(ranges.slice(1)).toEqual(['bytes 0-2097151/3145728', 'bytes 2097152-3145727/3145728'])
})

test('nothing counts as sent that only the log-in page of a network has answered', async () => {
  // Each step meets the page once before it succeeds: opening is calls 1 and 2, the first chunk 3
  // and 4, the second 5 and 6. The page has status 200, so the status alone does not give it away.
  const pages = [1, 3, 5]
  let calls = 0
  const { stored, ranges } = await startStorage((_, response) => {
    const isPage = pages.includes(++calls)
    if (isPage) response.setHeader('Content-Type', 'Text/HTML').end('<html>{"name":"a.ogg"}')
    return isPage
  })
  await upload(3 * mebibyte, { retry: new ForeverRetry({ delay: 1 }) })
  expect(ranges.slice(1)).toEqual(['bytes 0-2097151/3145728', 'bytes 2097152-3145727/3145728'])
  expect(Buffer.concat(stored).equals(content(3 * mebibyte))).toBe(true)
})

// `end()` returns the response, so `!!` makes it true and tells the storage that the request is
// dealt with. Where `method` is not PUT the result is false, and the session opens as usual.
test.each([
  ['no session is opened', (_: IncomingMessage, response: ServerResponse) => !!response.end()],
  [
    'a chunk is refused',
    ({ method }: IncomingMessage, response: ServerResponse) =>
      method === 'PUT' && !!response.writeHead(400).end(),
  ],
  [
    'the end does not name the object',
    ({ method }: IncomingMessage, response: ServerResponse) =>
      method === 'PUT' && !!response.writeHead(308).end(),
  ],
])('fails when %s', async (_, spoil) => {
  await startStorage(spoil)
  await expect(upload(10, { retry: new NoRetry() })).rejects.toThrow()
})

test('an upload that the storage has forgotten may be begun anew', async () => {
  // The session opens, but its first chunk gets a 404.
  await startStorage(({ method }, response) => method === 'PUT' && !!response.writeHead(404).end())
  await expect(upload(10)).rejects.toThrow(RemoteRetryableException)
})
