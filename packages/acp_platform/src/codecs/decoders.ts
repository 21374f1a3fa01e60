import { AudioSample, CustomAudioDecoder, type EncodedPacket, registerDecoder } from 'mediabunny'

interface Decoded {
  readonly channelData: readonly Float32Array[]
  readonly samplesDecoded: number
}

interface PacketDecoder {
  readonly ready: Promise<void>
  decodePacket(packet: Uint8Array): Decoded | Promise<Decoded>
  free(): void
}

/** The decoder comes with the first audio that needs it. */
function provide(codec: string, create: (description: Uint8Array) => Promise<PacketDecoder>) {
  class Decoder extends CustomAudioDecoder {
    private decoder: PacketDecoder | undefined
    private start: number | undefined
    private frames = 0

    static override supports(wanted: string): boolean {
      return wanted === codec
    }

    async init() {
      const { description } = this.config
      this.decoder = await create(new Uint8Array((description as Uint8Array | undefined) ?? []))
      await this.decoder.ready
    }

    async decode({ data, timestamp }: EncodedPacket) {
      const { channelData, samplesDecoded } = await (this.decoder as PacketDecoder).decodePacket(data)
      // The first packet of some codecs only prepares the second one.
      if (samplesDecoded === 0) return
      this.start ??= timestamp
      const { numberOfChannels, sampleRate } = this.config
      const planes = new Float32Array(numberOfChannels * samplesDecoded)
      for (let channel = 0; channel < numberOfChannels; channel++) {
        planes.set(channelData[channel] ?? [], channel * samplesDecoded)
      }
      const time = this.start + this.frames / sampleRate
      this.frames += samplesDecoded
      this.onSample(
        new AudioSample({
          data: planes,
          format: 'f32-planar',
          numberOfChannels,
          sampleRate,
          timestamp: time,
        }),
      )
    }

    flush() {}

    close() {
      this.decoder?.free()
    }
  }
  registerDecoder(Decoder)
}

/** Each takes megabytes until the browser notices that it is gone, and a song may have a thousand recordings. */
const mostResting = 4
/** By the headers that they were made for, which most recordings share. */
const resting = new Map<string, PacketDecoder[]>()

// Some browsers only claim to have this one.
provide('vorbis', async (description) => {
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
})

async function createVorbisDecoder(identification: Uint8Array, setup: Uint8Array): Promise<PacketDecoder> {
  const { OggVorbisDecoder } = await import('@wasm-audio-decoders/ogg-vorbis')
  const decoder = new OggVorbisDecoder()
  const toPage = (data: Uint8Array, packets: Uint8Array[]) =>
    ({ data, codecFrames: packets.map((data) => ({ data, header: { vorbisSetup: setup } })) }) as never
  const started = decoder.ready.then(() => decoder.decodeOggPages([toPage(identification, [])]))
  const none = new Uint8Array(1)
  return {
    ready: started.then(() => {}),
    decodePacket: (packet) => decoder.decodeOggPages([toPage(none, [packet])]),
    free: () => decoder.free(),
  }
}

// Browsers are quicker with these, and neither Node nor every browser has them.
if (!('AudioDecoder' in globalThis)) {
  provide('flac', async () => {
    const { FLACDecoder } = await import('@wasm-audio-decoders/flac')
    const decoder = new FLACDecoder()
    return Object.assign(decoder, { decodePacket: (packet: Uint8Array) => decoder.decodeFrames([packet]) })
  })
  provide('mp3', async () => {
    const { MPEGDecoder } = await import('mpg123-decoder')
    const decoder = new MPEGDecoder({ enableGapless: false })
    return Object.assign(decoder, { decodePacket: (packet: Uint8Array) => decoder.decodeFrame(packet) })
  })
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
