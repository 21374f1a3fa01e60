import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import { AudioFileHeader } from '../audio_files/AudioFileHeader.ts'

type Block = readonly Float32Array<ArrayBuffer>[]

const longestWhole = 60

/**
 * Decodes in pages and workers alike. A long file comes piece by piece, so that its beginning can sound at once and
 * its samples are never in memory twice.
 */
export async function decodeAudio(file: Blob, blockFrames: number): Promise<DecodedAudio> {
  const header = await AudioFileHeader.read(file)
  if (canDecodeWhole(header)) {
    try {
      return await decodeWhole(file, header.sampleRate, blockFrames)
    } catch {
      // Safari knows Ogg only since version 18.4.
    }
  }
  if (header.format === 'ogg') {
    const { decodeVorbis } = await import('./decodeVorbis.ts')
    const vorbis = await decodeVorbis(file, header, blockFrames)
    if (vorbis) return vorbis
  }
  const { decodePieces } = await import('./decodePieces.ts')
  return decodePieces(file, header, blockFrames)
}

/** A page's own decoder is three times as fast with many short files. In other formats it loses the beginning. */
const canDecodeWhole = ({ format, duration }: AudioFileHeader): boolean =>
  'OfflineAudioContext' in globalThis && (format === 'ogg' || format === 'mp3') && duration < longestWhole

/** By the page's own decoder. */
export async function decodeWhole(
  file: Blob,
  sampleRate: number,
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
