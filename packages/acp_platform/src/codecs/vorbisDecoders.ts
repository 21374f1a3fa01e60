import type { PacketDecoder } from './PacketDecoder.ts'

/** Each takes megabytes until the browser notices that it is gone, and a song may have a thousand recordings. */
const mostResting = 4
/** By the headers that they were made for, which most recordings share. */
const resting = new Map<string, PacketDecoder[]>()

/** `identification` and `setup` are the first and the third packet of the stream. */
export async function takeVorbisDecoder(
  identification: Uint8Array,
  setup: Uint8Array,
): Promise<PacketDecoder> {
  const name = [identification, setup].map((header) => new TextDecoder('latin1').decode(header)).join()
  const others = resting.get(name) ?? []
  resting.set(name, others)
  const decoder = others.pop() ?? (await createVorbisDecoder(identification, setup))
  let begun = false
  let hasFailed = false
  const decode = async (packets: readonly Uint8Array[]) => {
    hasFailed = true
    const decoded = await decoder.decodePackets(packets)
    hasFailed = false
    return decoded
  }
  return {
    ready: decoder.ready,
    async decodePackets(packets) {
      if (begun) return decode(packets)
      // The first packet only prepares the second one. Here it may still end what was decoded before.
      await decode(packets.slice(0, 1))
      begun = packets.length > 0
      return decode(packets.slice(1))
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
  const header = { vorbisSetup: setup }
  const toPage = (packets: readonly Uint8Array[]) =>
    ({ data: identification, codecFrames: packets.map((data) => ({ data, header })) }) as never
  return {
    ready: decoder.ready,
    decodePackets: (packets) => decoder.decodeOggPages([toPage(packets)]),
    free: () => decoder.free(),
  }
}
