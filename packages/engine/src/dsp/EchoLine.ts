import type { Stock } from './Stock.ts'

/** A long delay of one channel that is read and written block by block. */
export class EchoLine {
  readonly maxFrames: number
  private readonly samples: Float32Array
  private readonly mask: number
  /** Counts from the latest reset on, then from `size` to twice that: what is older than a reset is never read. */
  private position = 0

  constructor(stock: Stock, maxFrames: number) {
    const size = 2 ** Math.ceil(Math.log2(maxFrames + 256))
    this.maxFrames = size - 256
    this.samples = stock.memory(size)
    this.mask = size - 1
  }

  /**
   * Adds, times a gain that moves in a straight line, what `write` gave `delay` frames before the block that it
   * takes next. The delay is at least a block long.
   */
  addTo(block: Float32Array, delay: number, frames: number, from: number, to: number): void {
    const { samples, mask, position } = this
    const slope = (to - from) / frames
    const start = position - delay
    for (let i = Math.max(0, -start); i < frames; i++)
      block[i] = (block[i] as number) + (samples[(start + i) & mask] as number) * (from + slope * (i + 1))
  }

  write(block: Float32Array, frames: number): void {
    const { samples, mask, position } = this
    for (let i = 0; i < frames; i++) samples[(position + i) & mask] = block[i] as number
    const next = position + frames
    this.position = next > 2 * mask + 1 ? next - mask - 1 : next
  }

  /** Takes no longer for a long line. */
  reset(): void {
    this.position = 0
  }
}
