/*
 * Decodes an audio file block by block in a worker and answers with its peak levels. Each message
 * with a path gets one message back, and the answer doesn't name the path, so the sender must ask
 * for one file at a time.
 */
import { DecoderStreamService } from '@quavella/acp_platform/codecs/DecoderStreamService'
import { PeakData } from './PeakData.ts'

export interface FoundPeaks {
  /** None when the file can't be read. */
  readonly levels?: readonly Float32Array<ArrayBuffer>[]
}

const blockFrames = 102_400

async function findPeaks(filePath: string): Promise<Float32Array<ArrayBuffer>[]> {
  const { sampleRate, blocks } = await DecoderStreamService.decodePassing(filePath, blockFrames)
  let peaks = PeakData.create()
  let position = 0
  for await (const block of blocks) {
    // The position is the frame at which the block starts: after a first block of 102,400 frames
    // the next is appended at 102,400.
    peaks = peaks.append(block, position, sampleRate)
    position += block[0]?.length ?? 0
  }
  return peaks.toLevels()
}

addEventListener('message', async ({ data: filePath }: MessageEvent<string>) => {
  // A failed decode is answered with an empty object, so the sender isn't left waiting.
  const found: FoundPeaks = await findPeaks(filePath).then(
    (levels) => ({ levels }),
    () => ({}),
  )
  // The buffers are moved, not copied, and can't be used here afterwards.
  postMessage(found, { transfer: (found.levels ?? []).map(({ buffer }) => buffer) })
})
