/*
 * Gives audio blobs names and opens them as sources to be read in blocks. Files go through the
 * given decoder, while buffers are cut up here.
 */
import { type AudioBlob, BufferAudioBlob, FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { EngineHost } from '../EngineHost.ts'
import { blockFrames, type SoundSource } from './convertSource.ts'

const names = new WeakMap<AudioBlob, string>()
let lastName = 0

/** The same for the same blob only: a file may be replaced. */
export function nameOf(blob: AudioBlob): string {
  // Names count up from "1" by identity, so two blobs of the same file get different ones. The
  // weak map doesn't keep blobs alive.
  const name = names.get(blob) ?? `${++lastName}`
  names.set(blob, name)
  return name
}

export async function openSource(blob: AudioBlob, decode: EngineHost['decodeAudio']): Promise<SoundSource> {
  if (blob instanceof FileAudioBlob) return decode(blob.filePath, blockFrames)
  if (blob instanceof BufferAudioBlob) return inBlocks(blob)
  throw new TypeError('Audio of an unknown kind')
}

export const inBlocks = ({
  channels,
  frames,
  sampleRate,
  numberOfChannels,
}: BufferAudioBlob): SoundSource => ({
  sampleRate,
  numberOfChannels,
  frames,
  blocks: (async function* () {
    // Yields views of the buffer, not copies. 40000 frames give 16384, 16384 and 7232.
    for (let start = 0; start < frames; start += blockFrames)
      yield channels.map((samples) => samples.subarray(start, start + blockFrames))
  })(),
})
