import { withoutDenormals } from './withoutDenormals.ts'

/** One filter that gives low, band and high at once and stays calm while its frequency moves at every sample. */
export class StateVariableFilter {
  low = 0
  /** 0 dB at the centre frequency. */
  band = 0
  high = 0
  private readonly halfTurn: number
  private readonly top: number
  private g = 0
  private damping = Math.SQRT2
  private scale = 1
  private s1 = 0
  private s2 = 0

  constructor(sampleRate: number) {
    this.halfTurn = Math.PI / sampleRate
    this.top = sampleRate * 0.49
    this.tune(1000, Math.SQRT1_2)
  }

  tune(frequency: number, q: number): void {
    this.g = Math.tan(this.halfTurn * Math.min(Math.max(frequency, 1), this.top))
    this.damping = 1 / q
    this.scale = 1 / (1 + this.g * (this.g + this.damping))
  }

  /** Fills `low`, `band` and `high`. */
  next(sample: number): void {
    const { g, damping } = this
    const high = (sample - (g + damping) * this.s1 - this.s2) * this.scale
    const band = g * high + this.s1
    const low = g * band + this.s2
    this.s1 = withoutDenormals(g * high + band)
    this.s2 = withoutDenormals(g * band + low)
    this.high = high
    this.band = band * damping
    this.low = low
  }

  reset(): void {
    this.s1 = 0
    this.s2 = 0
  }
}
