/*
 * Converts a file away from the page's thread: a message brings it, its blocks are decoded and
 * encoded one by one, and the answer is the new file or the error as text.
 */
import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import { encoders } from '../audio_files/encoders.ts'
import { decodeAudio } from './decodeAudio.ts'
import { freeBlocks } from './freeBlocks.ts'

const blockFrames = 16384

export interface Conversion {
  readonly file: Blob
  readonly format: keyof typeof encoders
}
/** What comes of it, and before that from time to time how much is done, from 0 to 1. */
export type Converted = { readonly file: Blob } | { readonly error: string } | { readonly progress: number }

addEventListener('message', async ({ data }: MessageEvent<Conversion>) => {
  const answer = await convert(data).catch((error) => ({ error: String(error) }))
  postMessage(answer satisfies Converted)
})

async function convert({ file, format }: Conversion): Promise<Converted> {
  const audio = freeBlocks(await decodeAudio(file, blockFrames))
  return { file: await encoders[format]({ ...audio, blocks: tellProgress(audio) }) }
}

async function* tellProgress({ blocks, frames }: DecodedAudio): DecodedAudio['blocks'] {
  let done = 0
  let told = 0
  for await (const block of blocks) {
    yield block
    done += blockFrames
    // The last block counts as a full one, hence the limit: 40,000 frames give 0.41, 0.82 and then
    // 1 instead of 1.23.
    const progress = Math.min(1, done / frames)
    if (progress < told + 0.01) continue
    told = progress
    postMessage({ progress } satisfies Converted)
  }
}
