interface Decoded {
  readonly channelData: readonly Float32Array[]
  readonly samplesDecoded: number
}

export interface PacketDecoder {
  readonly ready: Promise<void>
  decodePacket(packet: Uint8Array): Decoded | Promise<Decoded>
  free(): void
}

/** Each takes megabytes until the browser notices that it is gone, and a song may have a thousand recordings. */
const mostResting = 4
/** By the headers that they were made for, which most recordings share. */
const resting = new Map<string, PacketDecoder[]>()

async function takeVorbisDecoder(description: Uint8Array): Promise<PacketDecoder> {
  const [identification, , setup] = readHeaders(description)
  const name = [identification, setup].map((header) => new TextDecoder('latin1').decode(header)).join()
  const others = resting.get(name) ?? []
  resting.set(name, others)
  const decoder = others.pop() ?? (await createVorbisDecoder(identification, setup))
  let begun = false
  let hasFailed = false
  return {
    ready: decoder.ready,
    async decodePacket(packet) {
      hasFailed = true
      const decoded = await decoder.decodePacket(packet)
      hasFailed = false
      // The first packet only prepares the second one. Here it may still end what was decoded before.
      if (begun) return decoded
      begun = true
      return { channelData: [], samplesDecoded: 0 }
    },
    free() {
      if (!hasFailed && others.length < mostResting) others.push(decoder)
      else decoder.free()
    },
  }
}

/** Recordings are of this kind unless somebody imports others, and the first of a song would wait for its decoder. */
export async function prepareVorbis(): Promise<void> {
  const { OggVorbisDecoder } = await import('@wasm-audio-decoders/ogg-vorbis')
  const decoder = new OggVorbisDecoder()
  await decoder.ready
  decoder.free()
}

async function createVorbisDecoder(identification: Uint8Array, setup: Uint8Array): Promise<PacketDecoder> {
  const { OggVorbisDecoder } = await import('@wasm-audio-decoders/ogg-vorbis')
  const decoder = new OggVorbisDecoder()
  // The headers go with the first packet: without one, it makes up thousands of channels.
  const toPage = (packet: Uint8Array) =>
    ({ data: identification, codecFrames: [{ data: packet, header: { vorbisSetup: setup } }] }) as never
  return {
    ready: decoder.ready,
    decodePacket: (packet) => decoder.decodeOggPages([toPage(packet)]),
    free: () => decoder.free(),
  }
}

async function createFlacDecoder(): Promise<PacketDecoder> {
  const { FLACDecoder } = await import('@wasm-audio-decoders/flac')
  const decoder = new FLACDecoder()
  return Object.assign(decoder, { decodePacket: (packet: Uint8Array) => decoder.decodeFrames([packet]) })
}

async function createMp3Decoder(): Promise<PacketDecoder> {
  const { MPEGDecoder } = await import('mpg123-decoder')
  const decoder = new MPEGDecoder({ enableGapless: false })
  return Object.assign(decoder, { decodePacket: (packet: Uint8Array) => decoder.decodeFrame(packet) })
}

async function createOpusDecoder(description: Uint8Array): Promise<PacketDecoder> {
  const { OpusDecoder } = await import('opus-decoder')
  const { 9: channels = 2, 18: family } = description
  const [streamCount = 1, coupledStreamCount = 0, ...channelMappingTable] = description.subarray(19)
  // Only with more than two channels does the header say how they lie in a packet.
  const layout = family ? { streamCount, coupledStreamCount, channelMappingTable } : {}
  const decoder = new OpusDecoder({ channels, ...layout })
  return Object.assign(decoder, { decodePacket: (packet: Uint8Array) => decoder.decodeFrame(packet) })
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
  vorbis: takeVorbisDecoder,
  // Browsers are quicker with these, and neither Node nor every browser has them.
  ...(!hasBrowserDecoder && {
    flac: createFlacDecoder,
    mp3: createMp3Decoder,
    opus: createOpusDecoder,
  }),
}
