import type { AudioContent } from './AudioContent.ts'

/** A block of audio by the number of the audio and its place in it. */
interface BlockPlace {
  readonly audio: number
  readonly index: number
}

interface Holding {
  readonly content: AudioContent
  /** The latest survey that wanted each block. */
  readonly surveys: Uint32Array
  readonly ordered: Uint8Array
  /** How many blocks are there. */
  present: number
}

/**
 * All announced audio by id, shared by the runtimes of an engine. In each survey they say which of it they need soon:
 * what is missing gets ordered, and what nobody has wanted for longest goes when there is more than memory is for.
 */
export class AudioContents {
  private readonly holdings = new Map<number, Holding>()
  private readonly mostSamples: number
  private samples = 0
  private survey = 0
  private readonly orders: BlockPlace[] = []
  /** Blocks that the latest survey wanted and that are not there yet. */
  missing = 0

  constructor(mostSamples = Number.POSITIVE_INFINITY) {
    this.mostSamples = mostSamples
  }

  /** None before the announcement. Look it up at each note or block: it may come late and go again. */
  get(audio: number): AudioContent | undefined {
    return this.holdings.get(audio)?.content
  }

  announce(audio: number, content: AudioContent): void {
    this.release(audio)
    const { length } = content.blocks
    const [surveys, ordered] = [new Uint32Array(length), new Uint8Array(length)]
    this.holdings.set(audio, { content, surveys, ordered, present: 0 })
  }

  setBlock({ audio, index }: BlockPlace, channels: readonly Float32Array[]): void {
    const holding = this.holdings.get(audio)
    if (!holding) return
    const before = holding.content.blocks[index]
    this.samples += sizeOf(channels) - sizeOf(before)
    if (!before && holding.surveys[index] === this.survey) this.missing--
    if (!before) holding.present++
    holding.content.setBlock(index, channels)
    holding.ordered[index] = 0
  }

  release(audio: number): void {
    for (const block of this.get(audio)?.blocks ?? []) this.samples -= sizeOf(block)
    this.holdings.delete(audio)
  }

  beginSurvey(): void {
    this.survey++
    this.missing = 0
  }

  /** Frames `from` up to `to` are needed soon. What comes first is ordered first. */
  want(audio: number, from: number, to: number): void {
    const holding = this.holdings.get(audio)
    if (!holding) return
    const { content, surveys, ordered } = holding
    const { blockFrames, blocks } = content
    const end = Math.min(blocks.length, Math.ceil(to / blockFrames))
    for (let index = Math.max(0, Math.floor(from / blockFrames)); index < end; index++) {
      if (surveys[index] === this.survey) continue
      surveys[index] = this.survey
      if (blocks[index]) continue
      this.missing++
      if (ordered[index]) continue
      ordered[index] = 1
      this.orders.push({ audio, index })
    }
  }

  /** Gives what has to be ordered since the last time, and blocks that are no longer needed. */
  settle(): { readonly orders: readonly BlockPlace[]; readonly spare: readonly Float32Array[] } {
    const spare: Float32Array[] = []
    while (this.samples > this.mostSamples && this.dropOldest(spare));
    return { orders: this.orders.splice(0), spare }
  }

  /** False when all that is there was wanted in this survey. */
  private dropOldest(spare: Float32Array[]): boolean {
    let oldest = this.survey
    const held = [...this.holdings.values()].filter(({ present }) => present > 0)
    for (const { content, surveys } of held)
      for (let index = 0; index < surveys.length; index++)
        if (content.blocks[index]) oldest = Math.min(oldest, surveys[index] as number)
    if (oldest === this.survey) return false
    for (const holding of held) {
      const { content, surveys } = holding
      for (let index = 0; index < surveys.length; index++) {
        const block = content.blocks[index]
        if (!block || surveys[index] !== oldest) continue
        spare.push(...block)
        this.samples -= sizeOf(block)
        content.blocks[index] = undefined
        holding.present--
      }
    }
    return true
  }
}

const sizeOf = (block: readonly Float32Array[] | undefined): number =>
  block ? block.reduce((sum, { length }) => sum + length, 0) : 0
