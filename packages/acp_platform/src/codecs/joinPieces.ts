import { discard } from '@quavella/engine/audio/discard'
import type { AudioFileHeader } from '../audio_files/AudioFileHeader.ts'
import type { Decoded } from './PacketDecoder.ts'

type Block = readonly Float32Array<ArrayBuffer>[]

/** What a decoder gives at a time. */
export interface Piece {
  /** The frame of the file that it begins with. */
  readonly position: number
  readonly frames: number
  /** Fills the target with what the channel has from that frame on. */
  copy(channel: number, from: number, target: Float32Array): void
  /** It takes no more memory then. */
  close(): void
}

export const pieceOf = (position: number, { channelData, samplesDecoded }: Decoded): Piece => ({
  position,
  frames: samplesDecoded,
  copy(channel, from, target) {
    target.set(channelData[channel]?.subarray(from, from + target.length) ?? [])
  },
  close: () => channelData.forEach(discard),
})

/**
 * Each piece goes where its time says: what lies before 0 or after the end is padding of the encoder. The decoder
 * begins with the first block that is asked for.
 */
export async function* joinPieces(
  decode: () => AsyncIterable<Piece>,
  { numberOfChannels, frames }: AudioFileHeader,
  blockFrames: number,
  first: number,
): AsyncGenerator<Block> {
  const startBlock = (): Block =>
    Array.from({ length: numberOfChannels }, () => new Float32Array(Math.min(blockFrames, frames - start)))
  let start = first
  let block = startBlock()
  for await (const piece of decode()) {
    try {
      const { position } = piece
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
