import { RateConverter } from '@quavella/engine/audio/RateConverter'
import { Logger } from '@quavella/qlogger/Logger'
import { blockFrames, channelsOf, convertSource, type Samples, type SoundSource } from './convertSource.ts'
import type { SampleStore } from './SampleStore.ts'

const logger = new Logger('Sound')

/** So many blocks are read on the way sooner than after a jump. */
const nearBlocks = 10

/** A recording at an engine's sample rate, read block by block. What engines want comes first. */
export class Sound {
  readonly frames: number
  readonly channels: number
  /** How many blocks have been read. */
  progress = 0
  /** None once all has been read, or nobody wants more: decoders take much memory. */
  private source: SoundSource | undefined
  private readonly sampleRate: number
  private readonly store: SampleStore
  /** The places of each block's channels; none at all for a silent block. */
  private readonly blocks: (readonly number[] | undefined)[]
  /** Who wants blocks that have not been read, in the order of their coming. */
  private readonly wishes = new Map<number, (() => void)[]>()
  private stream: AsyncGenerator<Samples[]> | undefined
  /** The block that the stream comes to. */
  private next = 0
  private closed = false

  constructor(source: SoundSource, sampleRate: number, store: SampleStore) {
    this.source = source
    this.sampleRate = sampleRate
    this.store = store
    this.frames = RateConverter.framesOf(source.frames, source.sampleRate, sampleRate)
    this.channels = channelsOf(source)
    this.blocks = new Array(Math.ceil(this.frames / blockFrames)).fill(undefined)
  }

  get wanted(): boolean {
    return this.wishes.size > 0
  }

  /** Its decoder and converter wait for more to do. */
  get isBeingRead(): boolean {
    return this.stream !== undefined
  }

  get complete(): boolean {
    return this.closed || this.progress === this.blocks.length
  }

  /** Reads the next block. Fails when nothing can be read. */
  async readOn(): Promise<void> {
    const { source } = this
    if (!source) return
    const [wish = this.next] = this.wishes.keys()
    const jumps = source.blocksFrom && (wish < this.next || wish > this.next + nearBlocks)
    if (jumps) await this.end()
    if (!this.stream) {
      this.next = jumps ? wish : this.blocks.indexOf(undefined)
      this.stream = convertSource(source, this.sampleRate, this.next)
    }
    const block = await this.readBlock(this.stream)
    if (this.closed) return
    if (block) this.keep(block.map((samples) => this.store.write(samples)))
    else await this.missRest()
    if (this.complete) await this.letGo()
    // From here on it was read before.
    else if (this.blocks[this.next]) await this.end()
  }

  /** Takes less memory until it is read on. */
  async rest(): Promise<void> {
    if (this.source?.blocksFrom) await this.end()
  }

  /** Calls back with a block as soon as it has been read. `spare` arrays may be used for it. */
  take(index: number, spare: Samples[], use: (channels: Samples[]) => void): void {
    if (this.closed) return
    const places = this.blocks[index]
    if (!places) {
      const wish = () => this.take(index, spare, use)
      this.wishes.set(index, [...(this.wishes.get(index) ?? []), wish])
      return
    }
    const length = Math.min(blockFrames, this.frames - index * blockFrames)
    use(
      Array.from({ length: this.channels }, (_, channel) => {
        const place = places[channel]
        return place === undefined ? new Float32Array(length) : this.store.read(place, length, spare.pop())
      }),
    )
  }

  close(): void {
    this.closed = true
    this.wishes.clear()
    for (const places of this.blocks.splice(0)) for (const place of places ?? []) this.store.free(place)
    void this.letGo()
  }

  /** None behind the end, which may come early. */
  private async readBlock(stream: AsyncGenerator<Samples[]>): Promise<Samples[] | undefined> {
    try {
      const { value } = await stream.next()
      return value
    } catch (error) {
      if (this.progress === 0) throw error
      logger.warn('Some audio stays silent', error)
      return undefined
    }
  }

  private keep(places: readonly number[]): void {
    const index = this.next++
    const wishes = this.wishes.get(index) ?? []
    this.blocks[index] = places
    this.progress++
    this.wishes.delete(index)
    for (const fulfil of wishes) fulfil()
  }

  /** The source has ended early. */
  private async missRest(): Promise<void> {
    await this.end()
    while (this.next < this.blocks.length && !this.blocks[this.next]) this.keep([])
  }

  /** Waits for the block that is being read. */
  private async letGo(): Promise<void> {
    const { source } = this
    this.source = undefined
    await this.end()
    source?.close?.()
  }

  private async end(): Promise<void> {
    const { stream } = this
    this.stream = undefined
    await stream?.return(undefined)
  }
}
