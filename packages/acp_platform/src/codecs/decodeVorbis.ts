import { discard } from '@quavella/engine/audio/discard'
import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import type { AudioFileHeader } from '../audio_files/AudioFileHeader.ts'
import { type OggPage, readOggPages } from '../audio_files/oggPages.ts'
import { joinPieces, type Piece } from './joinPieces.ts'
import { takeVorbisDecoder } from './vorbisDecoders.ts'

/** Bytes in which a page is searched one after the other. */
const nearby = 2 ** 18

/** What tells how to decode the sound, and where that begins. */
interface Setup {
  readonly identification: Uint8Array
  readonly setup: Uint8Array
  readonly end: number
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
    joinPieces(() => decodeFrom(file, setup, frame), header, blockFrames, frame)
  return { sampleRate, numberOfChannels, frames, blocks: blocksFrom(0), blocksFrom }
}

/** The first three packets: the second one has the name of the song and the like. */
async function readSetup(file: Blob): Promise<Setup | undefined> {
  const packets: Uint8Array[] = []
  for await (const page of readOggPages(file)) {
    packets.push(...page.packets.map((packet) => packet.slice()))
    const [identification, , setup] = packets
    if (identification && !isVorbis(identification)) return undefined
    // What sounds begins with a page of its own.
    if (identification && setup) return { identification, setup, end: page.end }
  }
  return undefined
}

const isVorbis = (packet: Uint8Array) =>
  new TextDecoder('latin1').decode(packet.subarray(0, 7)) === '\u0001vorbis'

async function* decodeFrom(file: Blob, setup: Setup, frame: number): AsyncGenerator<Piece> {
  const decoder = await takeVorbisDecoder(setup.identification, setup.setup)
  try {
    await decoder.ready
    const from = frame > 0 ? await findPage(file, setup.end, frame) : setup.end
    let position = from === setup.end ? 0 : undefined
    for await (const page of readOggPages(file, from)) {
      if (page.packets.length === 0) continue
      const { channelData, samplesDecoded: frames } = await decoder.decodePackets(page.packets)
      // Further on this would be wrong: the last page may end before its sound does.
      position ??= page.frames - frames
      yield {
        position,
        frames,
        copy(channel, from, target) {
          target.set(channelData[channel]?.subarray(from, from + target.length) ?? [])
        },
        close: () => channelData.forEach(discard),
      }
      position += frames
    }
  } finally {
    decoder.free()
  }
}

/** The last page that has ended by then, with which the decoder starts up; or the first one. */
async function findPage(file: Blob, first: number, frame: number): Promise<number> {
  let [found, end] = [first, file.size]
  while (end - found > nearby) {
    const middle = Math.floor((found + end) / 2)
    const page = await findNextPage(file, middle)
    if (page && hasEnded(page, frame)) found = page.start
    else end = middle
  }
  for await (const page of readOggPages(file, found)) {
    if (!hasEnded(page, frame)) break
    found = page.start
  }
  return found
}

const hasEnded = (page: OggPage, frame: number): boolean => page.frames >= 0 && page.frames <= frame

async function findNextPage(file: Blob, place: number): Promise<OggPage | undefined> {
  for await (const page of readOggPages(file, place)) return page
  return undefined
}
