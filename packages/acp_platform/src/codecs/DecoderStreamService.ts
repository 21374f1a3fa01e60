import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import { openStoredFile } from '../openStoredFile.ts'
import { decodeAudio } from './decodeAudio.ts'
import { freeBlocks } from './freeBlocks.ts'

/** Reads the audio of stored files, in pages and workers. */
export const DecoderStreamService = {
  /** Loads what most files need, so that the first one sounds sooner. */
  async prepare(): Promise<void> {
    const { prepareVorbis } = await import('./vorbisDecoders.ts')
    await prepareVorbis()
  },

  /** The blocks are `chunkSize` frames long. Fails when the file is missing or can't be decoded. */
  async decodeAll(filePath: string, chunkSize: number): Promise<DecodedAudio> {
    const file = await openStoredFile(filePath)
    if (!file) throw new Error(`There is no file ${filePath}`)
    return decodeAudio(file, chunkSize)
  },

  /** The same, but each block lasts only until the next one is asked for. */
  async decodePassing(filePath: string, chunkSize: number): Promise<DecodedAudio> {
    return freeBlocks(await DecoderStreamService.decodeAll(filePath, chunkSize))
  },
}
