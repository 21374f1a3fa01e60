/*
 * Checks the decoding of Ogg Vorbis with a real note, whose pages are split, joined, mixed with
 * foreign ones or moved in time. Node has no OfflineAudioContext, so decodeAudio takes the way
 * through decodeVorbis even for short files. `listen` gives the left channel from a frame on, and
 * the sound of each changed file is compared with that of the untouched note, sample by sample.
 */
import { openAsBlob } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readOggPages } from '../audio_files/oggPages.ts'
import { decodeAudio } from './decodeAudio.ts'

const packages = join(import.meta.dirname, '../../..')
const note = await openAsBlob(join(packages, 'service/seed/instruments/string-ensemble/c4.ogg'))
const memo = await openAsBlob(join(packages, 'acp_platform/src/testing/memo.ogg'))

/** What the file sounds like on the left, from that frame on. */
async function listen(file: Blob, frame = 0): Promise<Float32Array> {
  const audio = await decodeAudio(file, 10_000)
  const blocks: Float32Array[] = []
  for await (const [left = new Float32Array()] of audio.blocksFrom?.(frame) ?? []) blocks.push(left)
  return Float32Array.from(blocks.flatMap((block) => [...block]))
}

const cut = (file: Blob, start: number, end?: number) => file.slice(start, end)

/** Says of each page with sound that it comes later. */
async function delay(file: Blob, frames: number): Promise<Blob> {
  const bytes = new DataView(await file.arrayBuffer())
  // The frames of a page are 8 bytes, 6 bytes after its start. Pages of headers say 0 and those
  // where no packet ends say -1, so both stay as they are.
  for await (const page of readOggPages(file))
    if (page.frames > 0) bytes.setBigInt64(page.start + 6, BigInt(page.frames + frames), true)
  return new Blob([bytes])
}

/** The first sound of the note in the page that ends the headers. */
function joinPages(): Blob {
  // The places fit this very note: its second page begins at 58 and its third at 3852. The new
  // page takes the third one's frames, the 16 sizes of the second and the 22 of the third, and
  // then both bodies in that order.
  const [frames, count, sizes, headers] = [
    cut(note, 3858, 3866),
    16 + 22,
    cut(note, 85, 101),
    cut(note, 101, 3852),
  ]
  const head = [cut(note, 0, 64), frames, cut(note, 72, 84), Uint8Array.of(count)]
  return new Blob([...head, sizes, cut(note, 3879, 3901), headers, cut(note, 3901)])
}

/** The same packets on pages that have room for so many sizes: a packet takes one for each 255 bytes. The comment may be longer. */
async function repage(file: Blob, mostSizes: number, more = 0): Promise<Blob> {
  const pages: BlobPart[] = []
  let number = 0
  const write = (flags: number, frames: number, sizes: readonly number[], body: Uint8Array) => {
    const head = new DataView(new ArrayBuffer(27))
    head.setUint32(0, 0x4f676753)
    head.setUint8(5, flags)
    head.setBigInt64(6, BigInt(frames), true)
    head.setUint32(18, number++, true)
    head.setUint8(26, sizes.length)
    pages.push(head, Uint8Array.from(sizes), body.slice())
  }
  for await (const { packets, frames } of readOggPages(file)) {
    for (const [index, part] of packets.entries()) {
      const packet = new Uint8Array(part.length + (part[0] === 3 ? more : 0))
      packet.set(part)
      // A packet of 600 bytes gets the sizes 255, 255 and 90, one of 510 gets 255, 255 and 0.
      // Without that 0 it would seem to go on in the next page.
      const sizes = Array.from({ length: Math.floor(packet.length / 255) + 1 }, (_, i) =>
        Math.min(255, packet.length - 255 * i),
      )
      for (let at = 0; at < sizes.length; at += mostSizes) {
        const isEnd = at + mostSizes >= sizes.length
        // The frames belong to the last packet of the page that was read, so only the page in
        // which that one ends can name them.
        const end = isEnd && index === packets.length - 1 ? frames : -1
        const body = packet.subarray(255 * at, 255 * (at + mostSizes))
        write(at > 0 ? 1 : 0, end, sizes.slice(at, at + mostSizes), body)
      }
    }
  }
  return new Blob(pages)
}

test('a note sounds the same, however its file is made', async () => {
  const whole = await listen(note)
  expect(whole.length).toBe(222_705)
  expect(whole.some((sample) => sample > 0.1)).toBe(true)
  const [first, second] = [58, 3852]
  // The last of these tries the search for pages: "OggO" has the right first letter only, and
  // after "OggS" comes "!" where a page has a zero.
  const files = {
    'packets go on over several pages': await repage(note, 1),
    'a picture goes on over thousands': await repage(note, 1, 5_000_000),
    'another recording lies between': new Blob([cut(note, 0, first), memo, cut(note, first)]),
    'another recording lies before the first sound': new Blob([
      cut(note, 0, second),
      memo,
      cut(note, second),
    ]),
    'the first sound lies beside the headers': joinPages(),
    'something else lies between': new Blob([cut(note, 0, second), 'OggOggS!', cut(note, second)]),
  }
  for (const [name, file] of Object.entries(files)) expect(await listen(file), name).toEqual(whole)
})

test('it can be read from anywhere on, and what is left of a broken file, too', async () => {
  const whole = await listen(note)
  const long = await repage(note, 3)
  for (const frame of [1, 6848, 100_000, 215_000, 222_704])
    for (const file of [note, long]) expect(await listen(file, frame)).toEqual(whole.slice(frame))
  // The page that the cut runs through is dropped as a whole, so the comparison stops at a frame
  // that the pages before it reach.
  const soundsUntil = 95_936
  const beginning = await listen(cut(note, 0, 60_000))
  expect(beginning.slice(0, soundsUntil)).toEqual(whole.slice(0, soundsUntil))
})

test('what was cut out of a longer recording sounds when it did there', async () => {
  const whole = await listen(note)
  const later = await delay(note, 5000)
  // The 5000 frames before the first sound are filled with silence, so frame 105,000 is the former
  // 100,000. Moved the other way, the first 5000 frames fall before 0 and are left out.
  expect(await listen(later)).toEqual(Float32Array.from([...new Float32Array(5000), ...whole]))
  expect(await listen(later, 105_000)).toEqual(whole.slice(100_000))
  expect(await listen(await delay(note, -5000))).toEqual(whole.slice(5000))
})
