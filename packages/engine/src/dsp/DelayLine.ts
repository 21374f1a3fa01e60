/** The latest `maxFrames` samples of one channel, readable between samples too. */
export class DelayLine {
  private readonly samples: Float32Array
  private readonly mask: number
  private position = 0

  constructor(maxFrames: number) {
    // Interpolation looks at one sample before and two behind.
    const size = 2 ** Math.ceil(Math.log2(maxFrames + 4))
    this.samples = new Float32Array(size)
    this.mask = size - 1
  }

  write(sample: number): void {
    this.position = (this.position + 1) & this.mask
    this.samples[this.position] = sample
  }

  /** What was written `frames` before the latest sample, any real number from 1 up: a curve through four samples. */
  read(frames: number): number {
    const { samples, mask } = this
    const whole = frames | 0
    const t = frames - whole
    const at = this.position - whole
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

  reset(): void {
    this.samples.fill(0)
  }
}
