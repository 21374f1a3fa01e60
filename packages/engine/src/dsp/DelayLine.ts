import type { Stock } from './Stock.ts'

/** The latest `maxFrames` samples of one channel, readable between samples too. */
export class DelayLine {
  private readonly samples: Float32Array
  private readonly mask: number
  /** Counts from the latest reset on, then from `size` to twice that: what is older than a reset is never read. */
  private position = 0

  constructor(stock: Stock, maxFrames: number) {
    // Interpolation looks at one sample before and two behind.
    const size = 2 ** Math.ceil(Math.log2(maxFrames + 4))
    this.samples = stock.memory(size)
    this.mask = size - 1
  }

  write(sample: number): void {
    const { mask } = this
    if (++this.position > 2 * mask + 1) this.position = mask + 1
    this.samples[this.position & mask] = sample
  }

  /** What was written `frames` before the latest sample, any real number from 1 up: a curve through four samples. */
  read(frames: number): number {
    const { samples, mask } = this
    const whole = frames | 0
    const t = frames - whole
    const at = this.position - whole
    if (at < 0) return 0
    const a = samples[(at + 1) & mask] as number
    const b = samples[at & mask] as number
    const c = samples[(at - 1) & mask] as number
    const d = samples[(at - 2) & mask] as number
    const slope = (c - a) / 2
    const bend = b - c
    const rest = slope + bend
    const curve = rest + bend + (d - b) / 2
    return ((curve * t - rest - curve) * t + slope) * t + b
  }

  /** Takes no longer for a long line. */
  reset(): void {
    const { samples, mask } = this
    this.position = 0
    samples[0] = 0
    samples.fill(0, mask - 1)
  }
}
