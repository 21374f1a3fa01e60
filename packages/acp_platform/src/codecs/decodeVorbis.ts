import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import type { AudioFileHeader } from '../audio_files/AudioFileHeader.ts'
import { type OggPage, readOggPages } from '../audio_files/oggPages.ts'
import { joinPieces, type Piece, pieceOf } from './joinPieces.ts'
import { takeVorbisDecoder } from './vorbisDecoders.ts'

/** What the third packet begins with. The second one has the name of the song and the like. */
const setupKind = 5

/** Bytes in which a page is searched one after the other. */
const nearby = 2 ** 18

/** What tells how to decode the sound. */
interface Setup {
  readonly identification: Uint8Array
  readonly setup: Uint8Array
  /** Where the page lies with which it ends. Sound should begin with the next one, but may follow at once. */
  readonly start: number
  readonly stream: number
}

/** By far the most files are Ogg Vorbis. None when this is another one. */
export async function decodeVorbis(
  file: Blob,
  header: AudioFileHeader,
  blockFrames: number,
): Promise<DecodedAudio | undefined> {
  const setup = await readSetup(file)
  if (!setup) return undefined
  const { sampleRate, numberOfChannels, frames } = header
  const blocksFrom = (frame: number) =>
    joinPieces(() => decodeFrom(file, setup, frame, frames), header, blockFrames, frame)
  return { sampleRate, numberOfChannels, frames, blocks: blocksFrom(0), blocksFrom }
}

async function readSetup(file: Blob): Promise<Setup | undefined> {
  let identification: Uint8Array | undefined
  for await (const { packets, start, stream } of readOggPages(file)) {
    identification ??= packets[0]?.slice()
    if (identification && !isVorbis(identification)) return undefined
    const setup = packets.find(([kind]) => kind === setupKind)?.slice()
    if (identification && setup) return { identification, setup, start, stream }
  }
  return undefined
}

const isVorbis = (packet: Uint8Array) =>
  new TextDecoder('latin1').decode(packet.subarray(0, 7)) === '\u0001vorbis'

/** All packets of the headers begin with an odd number. */
const isSound = ([kind = 0]: Uint8Array) => kind % 2 === 0

async function* decodeFrom(file: Blob, setup: Setup, frame: number, end: number): AsyncGenerator<Piece> {
  const decoder = await takeVorbisDecoder(setup.identification, setup.setup)
  try {
    await decoder.ready
    const from = frame > 0 ? await findPage(file, setup, frame) : setup.start
    let position: number | undefined
    for await (const page of readOggPages(file, from, setup.stream)) {
      const packets = page.packets.filter(isSound)
      if (packets.length === 0) continue
      const decoded = await decoder.decodePackets(packets)
      const frames = decoded.samplesDecoded
      // The last page may end before its sound does. A short file has no other one.
      const isOnly = from === setup.start && page.frames === end
      // Further on this would be wrong.
      position ??= isOnly || page.frames < 0 ? 0 : page.frames - frames
      yield pieceOf(position, decoded)
      position += frames
    }
  } finally {
    decoder.free()
  }
}

/** The last page that has ended by then, with which the decoder starts up; or the one before the first sound. */
async function findPage(file: Blob, { start, stream }: Setup, frame: number): Promise<number> {
  let [found, end] = [start, file.size]
  while (end - found > nearby) {
    const middle = Math.floor((found + end) / 2)
    const page = await findNextPage(file, middle, stream)
    if (page && hasEnded(page, frame)) found = page.start
    else end = middle
  }
  for await (const page of readOggPages(file, found, stream)) {
    if (!hasEnded(page, frame)) break
    found = page.start
  }
  return found
}

const hasEnded = (page: OggPage, frame: number): boolean => page.frames >= 0 && page.frames <= frame

async function findNextPage(file: Blob, place: number, stream: number): Promise<OggPage | undefined> {
  for await (const page of readOggPages(file, place, stream)) return page
  return undefined
}
