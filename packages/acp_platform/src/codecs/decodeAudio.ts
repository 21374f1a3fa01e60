import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import { type AudioSample, AudioSampleSink } from 'mediabunny'
import { AudioFileHeader } from '../audio_files/AudioFileHeader.ts'
import { openAudioTrack } from '../audio_files/openAudioTrack.ts'
import './decoders.ts'

type Block = readonly Float32Array<ArrayBuffer>[]

const longestWhole = 60
/** Seconds after which a decoder that begins in the middle gives what it would have given anyway. */
const runUp = 0.2

/**
 * Decodes in pages and workers alike. A long file comes piece by piece, so that its beginning can sound at once and
 * its samples are never in memory twice.
 */
export async function decodeAudio(file: Blob, blockFrames: number): Promise<DecodedAudio> {
  const header = await AudioFileHeader.read(file)
  return canDecodeWhole(header)
    ? decodeWhole(file, header, blockFrames)
    : decodePieces(file, header, blockFrames)
}

/** A page's own decoder is three times as fast with many short files. In other formats it loses the beginning. */
const canDecodeWhole = ({ format, duration }: AudioFileHeader): boolean =>
  'OfflineAudioContext' in globalThis && (format === 'ogg' || format === 'mp3') && duration < longestWhole

async function decodeWhole(
  file: Blob,
  { sampleRate }: AudioFileHeader,
  blockFrames: number,
): Promise<DecodedAudio> {
  // At any other rate the result would be resampled.
  const context = new OfflineAudioContext(1, 1, sampleRate)
  const whole = await context.decodeAudioData(await file.arrayBuffer())
  const { numberOfChannels, length: frames } = whole
  return { sampleRate, numberOfChannels, frames, blocks: cutWhole(whole, blockFrames) }
}

async function* cutWhole(whole: AudioBuffer, blockFrames: number): AsyncGenerator<Block> {
  for (let start = 0; start < whole.length; start += blockFrames) {
    yield Array.from({ length: whole.numberOfChannels }, (_, channel) =>
      whole.getChannelData(channel).slice(start, start + blockFrames),
    )
  }
}

async function decodePieces(file: Blob, header: AudioFileHeader, blockFrames: number): Promise<DecodedAudio> {
  const { track, close } = await openAudioTrack(file)
  if (!(await track.canDecode())) {
    close()
    throw new Error('Nothing here decodes this kind of audio')
  }
  const { sampleRate, numberOfChannels, frames } = header
  const sink = new AudioSampleSink(track)
  const blocksFrom = (frame: number) =>
    joinPieces(() => sink.samples(Math.max(0, frame / sampleRate - runUp)), header, blockFrames, frame)
  return { sampleRate, numberOfChannels, frames, blocks: closeAfter(blocksFrom(0), close), blocksFrom, close }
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
  decode: () => AsyncIterable<AudioSample>,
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
      const end = Math.min(position + piece.numberOfFrames, frames)
      for (let from = Math.max(position, start); from < end; ) {
        while (from >= start + blockFrames) {
          yield block
          start += blockFrames
          block = startBlock()
        }
        const to = Math.min(end, start + blockFrames)
        copy(piece, from - position, to - from, block, from - start)
        from = to
      }
    } finally {
      // The reader may have stopped in between.
      piece.close()
    }
  }
  if (start < frames) yield block
}

function copy(piece: AudioSample, frameOffset: number, frameCount: number, block: Block, at: number): void {
  for (const [planeIndex, samples] of block.entries()) {
    const target = samples.subarray(at, at + frameCount)
    piece.copyTo(target, { format: 'f32-planar', planeIndex, frameOffset, frameCount })
  }
}
