import { discard } from '@quavella/engine/audio/discard'

const headLength = 27
export const longestOggPage = headLength + 255 + 255 * 255
/** The letters "OggS". */
export const oggPageStart = 0x4f676753
const firstLetter = 0x4f

interface Head {
  readonly start: number
  readonly end: number
  readonly frames: number
  readonly stream: number
  /** Its first packet began in the page before. */
  readonly goesOn: boolean
  /** Where its packets begin. */
  readonly body: number
  /** A packet ends with the first size that is no full 255. */
  readonly sizes: Uint8Array
}

export interface OggPage {
  /** Where it lies in the file. */
  readonly start: number
  readonly end: number
  /** What has been heard when its last packet ends; below 0 when none does. */
  readonly frames: number
  /** Those that end in it. They last until the next page is asked for. */
  readonly packets: readonly Uint8Array[]
}

/**
 * The pages of the stream that the first one at or after `place` belongs to. Instruments have hundreds of small files:
 * this leaves no waste behind but a few objects for each page.
 */
export async function* readOggPages(file: Blob, place = 0): AsyncGenerator<OggPage> {
  let stream: number | undefined
  let begun: Uint8Array | undefined
  for (let done = 0, from = place; from < file.size; from += done) {
    const bytes = new Uint8Array(await file.slice(from, from + 2 * longestOggPage).arrayBuffer())
    done = 0
    try {
      for (let head = findHead(bytes, 0); head; head = findHead(bytes, done)) {
        done = head.end
        stream ??= head.stream
        if (head.stream !== stream) continue
        const parts = cutParts(bytes, head)
        // Without its beginning, a packet is worth nothing.
        if (head.goesOn) parts.splice(0, 1, ...(begun ? [join(begun, parts[0])] : []))
        begun = parts.pop()?.slice()
        yield { start: from + head.start, end: from + head.end, frames: head.frames, packets: parts }
      }
    } finally {
      discard(bytes)
    }
    // The file breaks off.
    if (done === 0) return
  }
}

/** The first page that lies there as a whole. */
function findHead(bytes: Uint8Array<ArrayBuffer>, from: number): Head | undefined {
  const view = new DataView(bytes.buffer)
  const find = (at: number) => {
    const start = bytes.indexOf(firstLetter, at)
    return start < 0 || start + headLength > bytes.length ? undefined : start
  }
  // A zero follows, since there is only one version.
  const begins = (at: number) => view.getUint32(at) === oggPageStart && view.getUint8(at + 4) === 0
  let start = find(from)
  while (start !== undefined && !begins(start)) start = find(start + 1)
  if (start === undefined) return undefined
  const body = start + headLength + view.getUint8(start + 26)
  const sizes = bytes.subarray(start + headLength, body)
  const end = sizes.reduce((sum, size) => sum + size, body)
  if (end > bytes.length) return undefined
  return {
    start,
    end,
    frames: Number(view.getBigInt64(start + 6, true)),
    stream: view.getUint32(start + 14, true),
    goesOn: (view.getUint8(start + 5) & 1) > 0,
    body,
    sizes,
  }
}

/** The last part goes on in the next page, unless it is empty. */
function cutParts(bytes: Uint8Array, { body, sizes }: Head): Uint8Array[] {
  const parts: Uint8Array[] = []
  let [start, end] = [body, body]
  for (const size of sizes) {
    end += size
    if (size === 255) continue
    parts.push(bytes.subarray(start, end))
    start = end
  }
  return [...parts, bytes.subarray(start, end)]
}

function join(begun: Uint8Array, rest: Uint8Array | undefined): Uint8Array {
  const whole = new Uint8Array(begun.length + (rest?.length ?? 0))
  whole.set(begun)
  whole.set(rest ?? [], begun.length)
  return whole
}
