/** A long delay of one channel that is read and written block by block. */
export class EchoLine {
  readonly maxFrames: number
  private readonly samples: Float32Array
  private readonly mask: number
  private position = 0

  constructor(maxFrames: number) {
    const size = 2 ** Math.ceil(Math.log2(maxFrames + 256))
    this.maxFrames = size - 256
    this.samples = new Float32Array(size)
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
    for (let i = 0; i < frames; i++)
      block[i] = (block[i] as number) + (samples[(start + i) & mask] as number) * (from + slope * (i + 1))
  }

  write(block: Float32Array, frames: number): void {
    const { samples, mask, position } = this
    for (let i = 0; i < frames; i++) samples[(position + i) & mask] = block[i] as number
    this.position = (position + frames) & mask
  }

  reset(): void {
    this.samples.fill(0)
  }
}
