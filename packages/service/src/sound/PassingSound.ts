/*
 * Lets a reader go through decoded audio without holding all of it. Await load up to the end of a
 * stretch, then read that stretch for each channel; read itself fetches nothing and leaves silence
 * where no block lies. Positions count samples per channel from the start of the sound.
 */
import type { DecodedAudio } from '@quavella/korvane_audio_api/EngineHost'
import type { StretchInput } from './Stretcher.ts'

/** A long sound of which only what is being read lies in memory. Reading goes forwards. */
export class PassingSound implements StretchInput {
  readonly sampleRate: number
  readonly numberOfChannels: number
  readonly #blocks: AsyncIterator<readonly Float32Array[]>
  #present: { readonly start: number; readonly channels: readonly Float32Array[] }[] = []
  #end = 0

  constructor({ sampleRate, numberOfChannels, blocks }: DecodedAudio) {
    this.sampleRate = sampleRate
    this.numberOfChannels = numberOfChannels
    this.#blocks = blocks[Symbol.asyncIterator]()
  }

  async load(end: number): Promise<void> {
    while (this.#end < end) {
      const { done, value } = await this.#blocks.next()
      // Silence follows.
      if (done) return
      this.#present.push({ start: this.#end, channels: value })
      this.#end += value[0]?.length ?? 0
    }
  }

  read(channel: number, start: number, target: Float32Array): void {
    target.fill(0)
    const end = start + target.length
    // Blocks that end at or before the start are dropped for good, so all channels of a stretch
    // must be read before moving on.
    this.#present = this.#present.filter((block) => block.start + (block.channels[0]?.length ?? 0) > start)
    for (const block of this.#present) {
      const samples = block.channels[channel] as Float32Array
      const [from, to] = [Math.max(start, block.start), Math.min(end, block.start + samples.length)]
      if (from < to) target.set(samples.subarray(from - block.start, to - block.start), from - start)
    }
  }
}
