import { RateConverter } from '@quavella/engine/audio/RateConverter'

export type Samples = Float32Array<ArrayBuffer>
type Blocks = AsyncIterable<readonly Float32Array[]>

/** Audio as it is decoded, in blocks of any length. */
export interface SoundSource {
  readonly sampleRate: number
  readonly numberOfChannels: number
  readonly frames: number
  /** From the beginning on, to be read once. */
  readonly blocks: Blocks
  /** What follows from any frame on, where that is possible. */
  blocksFrom?(frame: number): Blocks
  close?(): void
}

/** A third of a second: small enough to be there at once after a jump. */
export const blockFrames = 16384
/** An engine plays no more. */
const mostChannels = 2

export const channelsOf = ({ numberOfChannels }: SoundSource): number =>
  Math.min(numberOfChannels, mostChannels)

/** The source at another sample rate, in blocks as engines want them, from one of these on. */
export async function* convertSource(
  source: SoundSource,
  sampleRate: number,
  firstBlock: number,
): AsyncGenerator<Samples[]> {
  const frames = RateConverter.framesOf(source.frames, source.sampleRate, sampleRate)
  let next = firstBlock * blockFrames
  const converter = new RateConverter(source.sampleRate, sampleRate, channelsOf(source), next)
  const pull = () => {
    const length = Math.min(blockFrames, frames - next)
    const block = length > 0 ? converter.pull(length) : undefined
    if (block) next += length
    return block
  }
  try {
    for await (const piece of source.blocksFrom?.(converter.firstFrame) ?? source.blocks) {
      converter.push(piece)
      for (let block = pull(); block; block = pull()) yield block
    }
    converter.end()
    for (let block = pull(); block; block = pull()) yield block
  } finally {
    converter.close()
  }
}
