import { discard } from '@quavella/engine/audio/discard'
import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import {
  type AudioSample,
  AudioSampleSink,
  EncodedPacketSink,
  type InputAudioTrack,
  PCM_AUDIO_CODECS,
} from 'mediabunny'
import type { AudioFileHeader } from '../audio_files/AudioFileHeader.ts'
import { openAudioTrack } from '../audio_files/openAudioTrack.ts'
import { decoders, hasBrowserDecoder } from './decoders.ts'

export { prepareVorbis } from './decoders.ts'

type Block = readonly Float32Array<ArrayBuffer>[]

/** What a decoder gives at a time. */
interface Piece {
  /** In seconds. */
  readonly timestamp: number
  readonly frames: number
  /** Fills the target with what the channel has from that frame on. */
  copy(channel: number, from: number, target: Float32Array): void
  /** It takes no more memory then. */
  close(): void
}

/** Seconds after which a decoder that begins in the middle gives what it would have given anyway. */
const runUp = 0.2

/** Fails when nothing here decodes the file. */
export async function decodePieces(
  file: Blob,
  header: AudioFileHeader,
  blockFrames: number,
): Promise<DecodedAudio> {
  const { track, close } = await openAudioTrack(file)
  const decode = decoders[track.codec ?? ''] ? decodeHere : decodeInBrowser
  if (decode === decodeInBrowser && !(await canBrowserDecode(track))) {
    close()
    throw new Error('Nothing here decodes this kind of audio')
  }
  const { sampleRate, numberOfChannels, frames } = header
  const blocksFrom = (frame: number) =>
    joinPieces(() => decode(track, Math.max(0, frame / sampleRate - runUp)), header, blockFrames, frame)
  return { sampleRate, numberOfChannels, frames, blocks: closeAfter(blocksFrom(0), close), blocksFrom, close }
}

/** Plain samples need no decoder. */
const canBrowserDecode = async (track: InputAudioTrack): Promise<boolean> =>
  PCM_AUDIO_CODECS.some((codec) => codec === track.codec) || (hasBrowserDecoder && (await track.canDecode()))

async function* decodeInBrowser(track: InputAudioTrack, seconds: number): AsyncGenerator<Piece> {
  for await (const sample of new AudioSampleSink(track).samples(seconds)) yield toPiece(sample)
}

const toPiece = (sample: AudioSample): Piece => ({
  timestamp: sample.timestamp,
  frames: sample.numberOfFrames,
  copy: (planeIndex, frameOffset, target) =>
    sample.copyTo(target, { format: 'f32-planar', planeIndex, frameOffset, frameCount: target.length }),
  close: () => sample.close(),
})

async function* decodeHere(track: InputAudioTrack, seconds: number): AsyncGenerator<Piece> {
  const { codec, sampleRate } = track
  const description = (await track.getDecoderConfig())?.description as Uint8Array | undefined
  const decoder = await decoders[codec ?? '']?.(new Uint8Array(description ?? []))
  if (!decoder) return
  try {
    await decoder.ready
    const sink = new EncodedPacketSink(track)
    let start: number | undefined
    let done = 0
    // At 0 there may be two, of which the first is needed too.
    const first = seconds > 0 ? await sink.getPacket(seconds) : null
    for await (const packet of sink.packets(first ?? undefined)) {
      const { channelData, samplesDecoded: frames } = await decoder.decodePacket(packet.data)
      // The first packet of some codecs only prepares the second one.
      if (frames === 0) continue
      start ??= packet.timestamp
      yield {
        timestamp: start + done / sampleRate,
        frames,
        copy(channel, from, target) {
          target.set(channelData[channel]?.subarray(from, from + target.length) ?? [])
        },
        close: () => channelData.forEach(discard),
      }
      done += frames
    }
  } finally {
    decoder.free()
  }
}

async function* closeAfter<Value>(values: AsyncIterable<Value>, close: () => void): AsyncGenerator<Value> {
  try {
    yield* values
  } finally {
    close()
  }
}

/**
 * Each piece goes where its time says: what lies before 0 or after the end is padding of the encoder. The decoder
 * begins with the first block that is asked for.
 */
async function* joinPieces(
  decode: () => AsyncIterable<Piece>,
  { sampleRate, numberOfChannels, frames }: AudioFileHeader,
  blockFrames: number,
  first: number,
): AsyncGenerator<Block> {
  const startBlock = (): Block =>
    Array.from({ length: numberOfChannels }, () => new Float32Array(Math.min(blockFrames, frames - start)))
  let start = first
  let block = startBlock()
  for await (const piece of decode()) {
    try {
      const position = Math.round(piece.timestamp * sampleRate)
      const end = Math.min(position + piece.frames, frames)
      for (let from = Math.max(position, start); from < end; ) {
        while (from >= start + blockFrames) {
          yield block
          start += blockFrames
          block = startBlock()
        }
        const to = Math.min(end, start + blockFrames)
        for (const [channel, samples] of block.entries())
          piece.copy(channel, from - position, samples.subarray(from - start, to - start))
        from = to
      }
    } finally {
      // The reader may have stopped in between.
      piece.close()
    }
  }
  if (start < frames) yield block
}
