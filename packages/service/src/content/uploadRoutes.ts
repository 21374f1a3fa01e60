/*
 * Takes a file in pieces through a session of fixed size. Opening answers with the session's
 * address; each piece must then name a range that fits that size and the request's length before
 * its bytes go to Uploads. While bytes are due the answer is 308 with what is held, and after the
 * last one the upload's name, by which a save call can register it.
 */
import type { Readable } from 'node:stream'
import { uploadCalls } from '@quavella/qv_api_client/contract/content'
import { answering } from '../requests/answering.ts'
import { found, ServiceError } from '../requests/ServiceError.ts'
import type { ByteRange, Uploads } from './Uploads.ts'

const largest = 2 ** 31

const answer = answering<{ readonly uploads: Uploads }>()

/** Take files in pieces, each of which goes straight to the disk. */
export const uploadRoutes = [
  answer(uploadCalls.open, async ({ name }, { user, origin, headers }, { uploads }, reply) => {
    const size = Number(headers['x-upload-content-length'])
    // Without the header the number is NaN, which is refused here too.
    if (!(Number.isInteger(size) && size >= 0 && size <= largest)) {
      throw new ServiceError('BadRequestException', `A file has from 0 to ${largest} bytes.`)
    }
    reply.header('Location', `${origin}/upload/${await uploads.open(user.id, name, size)}`)
    return {}
  }),

  answer(uploadCalls.chunk, async ({ id }, { user, headers, body, raw }, { uploads }, reply) => {
    const upload = found(uploads.find(id, user.id), 'There is no such upload.')
    const range = readRange(headers['content-range'], upload.size)
    // The end is exclusive: "bytes 3-5/6" becomes 3 to 6 and needs a length of 3.
    if (!range || Number(headers['content-length'] ?? 0) !== range.end - range.start) {
      throw new ServiceError('BadRequestException', 'These are not the bytes that the request names.')
    }
    // If no parser has supplied a body, the bytes are read from the request itself.
    const bytes = (body as Readable | undefined) ?? raw
    await uploads.write(upload, range, bytes)
    return range.end === upload.size
      ? reply.send({ name: upload.name })
      : reply
          .code(308)
          .header('Range', `bytes=0-${range.end - 1}`)
          .send()
  }),
]

/** Reads "bytes 0-9/10", or "bytes *\/0" for an empty file. */
function readRange(text: string | undefined, size: number): ByteRange | undefined {
  if (size === 0) return text === 'bytes */0' ? { start: 0, end: 0 } : undefined
  const [first, last, total] = (/^bytes (\d+)-(\d+)\/(\d+)$/.exec(text ?? '') ?? []).slice(1).map(Number)
  // Without a match, first is undefined. The size was fixed on opening, so another total is
  // refused.
  if (first === undefined || last === undefined || total !== size || first > last || last >= size)
    return undefined
  return { start: first, end: last + 1 }
}
