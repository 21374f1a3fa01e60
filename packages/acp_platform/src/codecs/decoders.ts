import type { PacketDecoder } from './PacketDecoder.ts'
import { takeVorbisDecoder } from './vorbisDecoders.ts'

async function createFlacDecoder(): Promise<PacketDecoder> {
  const { FLACDecoder } = await import('@wasm-audio-decoders/flac')
  const decoder = new FLACDecoder()
  return Object.assign(decoder, { decodePackets: (packets: Uint8Array[]) => decoder.decodeFrames(packets) })
}

async function createMp3Decoder(): Promise<PacketDecoder> {
  const { MPEGDecoder } = await import('mpg123-decoder')
  const decoder = new MPEGDecoder({ enableGapless: false })
  return Object.assign(decoder, { decodePackets: (packets: Uint8Array[]) => decoder.decodeFrames(packets) })
}

async function createOpusDecoder(description: Uint8Array): Promise<PacketDecoder> {
  const { OpusDecoder } = await import('opus-decoder')
  const { 9: channels = 2, 18: family } = description
  const [streamCount = 1, coupledStreamCount = 0, ...channelMappingTable] = description.subarray(19)
  // Only with more than two channels does the header say how they lie in a packet.
  const layout = family ? { streamCount, coupledStreamCount, channelMappingTable } : {}
  const decoder = new OpusDecoder({ channels, ...layout })
  return Object.assign(decoder, { decodePackets: (packets: Uint8Array[]) => decoder.decodeFrames(packets) })
}

/** The three headers of a Vorbis stream, whose lengths but the last stand before them. */
function readHeaders(description: Uint8Array): [Uint8Array, Uint8Array, Uint8Array] {
  let at = 1
  const readLength = () => {
    let length = 0
    while (description[at] === 255) length += description[at++] as number
    return length + (description[at++] ?? 0)
  }
  const [first, second] = [readLength(), readLength()]
  const cut = (start: number, end?: number) => description.subarray(at + start, end && at + end)
  return [cut(0, first), cut(first, first + second), cut(first + second)]
}

/** WebKit has one, too, which ends the page over sound with a single channel. */
export const hasBrowserDecoder =
  'AudioDecoder' in globalThis && !/AppleWebKit(?!.*Chrome)/.test(navigator.userAgent)

/** By codec. Each comes with the first audio that needs it. */
export const decoders: Readonly<
  Partial<Record<string, (description: Uint8Array) => Promise<PacketDecoder>>>
> = {
  // Some browsers only claim to have this one.
  vorbis(description) {
    const [identification, , setup] = readHeaders(description)
    return takeVorbisDecoder(identification, setup)
  },
  // Browsers are quicker with these, and neither Node nor every browser has them.
  ...(!hasBrowserDecoder && {
    flac: createFlacDecoder,
    mp3: createMp3Decoder,
    opus: createOpusDecoder,
  }),
}
