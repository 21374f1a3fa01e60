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

  /** The sample written `frames` writes before the latest one; 0 is the latest. */
  tap(frames: number): number {
    return this.samples[(this.position - frames) & this.mask] as number
  }

  /** As `tap`, for any real number from 1 up: a curve through four samples. */
  read(frames: number): number {
    const whole = Math.floor(frames)
    const t = frames - whole
    const a = this.tap(whole - 1)
    const b = this.tap(whole)
    const c = this.tap(whole + 1)
    const d = this.tap(whole + 2)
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
