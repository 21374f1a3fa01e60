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
  /** Other streams may lie between its pages. */
  readonly stream: number
  /** What has been heard when its last packet ends; below 0 when none does. */
  readonly frames: number
  /** Those that end in it. They last until the next page is asked for. */
  readonly packets: readonly Uint8Array[]
}

/**
 * The pages of the stream from that place on, or of the one that comes first there. Instruments have hundreds of small
 * files: this leaves no waste behind but a few objects for each page.
 */
export async function* readOggPages(file: Blob, place = 0, stream?: number): AsyncGenerator<OggPage> {
  let wanted = stream
  /** The parts of a packet that goes on in the next page. Without its beginning, it is worth nothing. */
  let begun: Uint8Array[] | undefined
  for (let done = 0, from = place; from < file.size; from += done) {
    const bytes = new Uint8Array(await file.slice(from, from + 2 * longestOggPage).arrayBuffer())
    done = 0
    try {
      for (let head = findHead(bytes, 0); head; head = findHead(bytes, done)) {
        done = head.end
        wanted ??= head.stream
        if (head.stream !== wanted) continue
        if (!head.goesOn) begun = []
        const packets: Uint8Array[] = []
        const { ended, rest } = cutParts(bytes, head)
        for (const part of ended) {
          if (begun) packets.push(join(begun, part))
          begun = []
        }
        begun?.push(rest.slice())
        yield { start: from + head.start, stream: wanted, frames: head.frames, packets }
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

/** The rest goes on in the next page, unless it is empty. */
function cutParts(bytes: Uint8Array, { body, sizes }: Head) {
  const ended: Uint8Array[] = []
  let [start, end] = [body, body]
  for (const size of sizes) {
    end += size
    if (size === 255) continue
    ended.push(bytes.subarray(start, end))
    start = end
  }
  return { ended, rest: bytes.subarray(start, end) }
}

function join(begun: readonly Uint8Array[], end: Uint8Array): Uint8Array {
  if (begun.length === 0) return end
  const whole = new Uint8Array(begun.reduce((sum, part) => sum + part.length, end.length))
  let at = 0
  for (const part of [...begun, end]) {
    whole.set(part, at)
    at += part.length
  }
  return whole
}
