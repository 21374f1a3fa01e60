/** The latest samples of one channel, which are compared with earlier ones. */
export class Past {
  private readonly window: number
  /** How many there are at least. */
  private readonly length: number
  private readonly samples: Float32Array
  /** The energy of all samples before each one. */
  private readonly energy: Float64Array
  private end: number
  private x = 0
  private y = 0

  /** `window`, a multiple of four, is how many are compared. */
  constructor(window: number, longestLag: number) {
    this.window = window
    this.length = window + longestLag
    this.samples = new Float32Array(2 * this.length)
    this.energy = new Float64Array(this.samples.length + 1)
    this.end = this.length
  }

  push(sample: number): void {
    if (this.end === this.samples.length) this.moveOn()
    this.samples[this.end++] = sample
    this.energy[this.end] = (this.energy[this.end - 1] as number) + sample * sample
  }

  /** The mean power of the latest window. */
  get power(): number {
    return this.energyBefore(0) / this.window
  }

  /** 1 for the same sound `lag` samples before, 0 for one that has nothing in common. */
  likenessTo(lag: number): number {
    const { samples, window, end } = this
    const now = end - window
    const then = now - lag
    // Four sums at once: a single one would wait for itself at every sample.
    let first = 0
    let second = 0
    let third = 0
    let fourth = 0
    for (let i = 0; i < window; i += 4) {
      first += (samples[now + i] as number) * (samples[then + i] as number)
      second += (samples[now + i + 1] as number) * (samples[then + i + 1] as number)
      third += (samples[now + i + 2] as number) * (samples[then + i + 2] as number)
      fourth += (samples[now + i + 3] as number) * (samples[then + i + 3] as number)
    }
    return (2 * (first + second + third + fourth)) / (this.energyBefore(0) + this.energyBefore(lag) + 1e-12)
  }

  /** The share of the latest whole periods that is their ground tone, from 0 to 1. */
  groundShare(period: number): number {
    const count = Math.round(Math.floor(this.window / period) * period)
    this.spin(period, count, 1)
    return (2 * (this.x * this.x + this.y * this.y)) / (count * count * this.power + 1e-12)
  }

  /** How many samples ago the latest period was loudest. */
  loudest(period: number): number {
    this.spin(period, Math.round(period), 2)
    const turns = Math.atan2(this.y, this.x) / (2 * Math.PI)
    return (turns < 0 ? turns + 1 : turns) * period
  }

  /** Puts the latest samples, or their squares, round a circle, and gathers where they pull. */
  private spin(period: number, count: number, power: 1 | 2): void {
    const { samples, end } = this
    const turnX = Math.cos((2 * Math.PI) / period)
    const turnY = Math.sin((2 * Math.PI) / period)
    let x = 0
    let y = 0
    let cos = 1
    let sin = 0
    for (let i = end - 1; i >= end - count; i--) {
      const sample = samples[i] as number
      const weight = power === 1 ? sample : sample * sample
      x += weight * cos
      y += weight * sin
      const before = cos
      cos = cos * turnX - sin * turnY
      sin = before * turnY + sin * turnX
    }
    this.x = x
    this.y = y
  }

  reset(): void {
    this.samples.fill(0)
    this.energy.fill(0)
    this.end = this.length
  }

  private moveOn(): void {
    const { samples, energy, length, end } = this
    const start = end - length
    samples.copyWithin(0, start)
    // Sums that grew for ever would lose the soft sounds.
    const gone = energy[start] as number
    for (let i = 0; i <= length; i++) energy[i] = (energy[start + i] as number) - gone
    this.end = length
  }

  private energyBefore(lag: number): number {
    const last = this.end - lag
    return (this.energy[last] as number) - (this.energy[last - this.window] as number)
  }
}
