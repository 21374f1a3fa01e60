import { discard } from '@quavella/engine/audio/discard'
import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'

/** For those who are done with a block when they ask for the next one, or for no more: its memory is free then. */
export function freeBlocks({ blocks, blocksFrom, ...audio }: DecodedAudio): DecodedAudio {
  async function* free(blocks: DecodedAudio['blocks']) {
    for await (const block of blocks) {
      try {
        yield block
      } finally {
        block.forEach(discard)
      }
    }
  }
  return {
    ...audio,
    blocks: free(blocks),
    ...(blocksFrom && { blocksFrom: (frame) => free(blocksFrom(frame)) }),
  }
}
