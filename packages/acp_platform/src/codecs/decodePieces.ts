/*
 * Decodes a track piece by piece from any place on, with one of the `decoders` if there is one for
 * its codec and otherwise with the browser's. Both ways yield pieces that know their position in
 * frames, and joinPieces makes blocks of them. All readings share one opened file, which is closed
 * when `blocks` has been read or is left early, so `blocksFrom` has to be used before that.
 */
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
import { joinPieces, type Piece, pieceOf } from './joinPieces.ts'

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
    // Nobody else could close the file, since the caller gets nothing back.
    close()
    throw new Error('Nothing here decodes this kind of audio')
  }
  const { sampleRate, numberOfChannels, frames } = header
  // Decoding begins earlier than asked: for frame 96,000 at 48,000 Hz at 1.8 s, and for frame 4800
  // at 0 instead of -0.1 s.
  const blocksFrom = (frame: number) =>
    joinPieces(() => decode(track, Math.max(0, frame / sampleRate - runUp)), header, blockFrames, frame)
  // `close` is also handed out because a generator that was never begun doesn't run its `finally`.
  return { sampleRate, numberOfChannels, frames, blocks: closeAfter(blocksFrom(0), close), blocksFrom, close }
}

/** Plain samples need no decoder. */
const canBrowserDecode = async (track: InputAudioTrack): Promise<boolean> =>
  PCM_AUDIO_CODECS.some((codec) => codec === track.codec) || (hasBrowserDecoder && (await track.canDecode()))

async function* decodeInBrowser(track: InputAudioTrack, seconds: number): AsyncGenerator<Piece> {
  for await (const sample of new AudioSampleSink(track).samples(seconds))
    yield toPiece(sample, track.sampleRate)
}

const toPiece = (sample: AudioSample, sampleRate: number): Piece => ({
  position: Math.round(sample.timestamp * sampleRate),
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
      const decoded = await decoder.decodePackets([packet.data])
      // The first packet of some codecs only prepares the second one.
      if (decoded.samplesDecoded === 0) continue
      // Only the first packet with sound gives a time. Later positions count the decoded samples
      // from there, so rounded timestamps can't leave gaps or overlaps between pieces.
      start ??= packet.timestamp
      yield pieceOf(Math.round(start * sampleRate) + done, decoded)
      done += decoded.samplesDecoded
    }
  } finally {
    // This also runs when the reader stops early or a packet fails.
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
