import { doublesFrom, type Stock } from '../Stock.ts'

/** The latest samples of one channel, which are compared with earlier ones. */
export class Past {
  private readonly window: number
  /** How many there are at least. */
  private readonly length: number
  private readonly samples: Float64Array
  /** The energy of all samples before each one. */
  private readonly energy: Float64Array
  private end: number
  private x = 0
  private y = 0

  /** `window`, a multiple of four, is how many are compared. */
  constructor(stock: Stock, window: number, longestLag: number) {
    this.window = window
    this.length = window + longestLag + 3
    this.samples = doublesFrom(stock, 4 * this.length)
    this.energy = doublesFrom(stock, this.samples.length + 1)
    this.end = this.length
  }

  /** Takes one of every `step` samples, from index `from` up to `to`. */
  push(sound: Float32Array, from: number, to: number, step: number): void {
    const { samples, energy } = this
    if (this.end + to - from > samples.length) this.moveOn()
    let { end } = this
    let sum = energy[end] as number
    for (let i = from; i < to; i += step) {
      const sample = sound[i] as number
      samples[end++] = sample
      sum += sample * sample
      energy[end] = sum
    }
    this.end = end
  }

  /** The mean power of the latest window. */
  get power(): number {
    return this.energyBefore(0) / this.window
  }

  /**
   * Fills in how alike the sound is to itself after each lag, from `shortest` to `longest` and up to three more: 1 for the
   * same, 0 for one that has nothing in common.
   */
  compare(shortest: number, longest: number, likeness: Float64Array): void {
    const { samples, window, end } = this
    const energy = this.energyBefore(0)
    // Four lags at once: between them, they share most of their samples.
    for (let lag = shortest; lag <= longest; lag += 4) {
      let then = end - window - lag
      let before1 = samples[then - 1] as number
      let before2 = samples[then - 2] as number
      let before3 = samples[then - 3] as number
      let first = 0
      let second = 0
      let third = 0
      let fourth = 0
      for (let now = end - window; now < end; now += 4, then += 4) {
        const a = samples[now] as number
        const b = samples[now + 1] as number
        const c = samples[now + 2] as number
        const d = samples[now + 3] as number
        const e = samples[then] as number
        const f = samples[then + 1] as number
        const g = samples[then + 2] as number
        const h = samples[then + 3] as number
        first += a * e + b * f + (c * g + d * h)
        second += a * before1 + b * e + (c * f + d * g)
        third += a * before2 + b * before1 + (c * e + d * f)
        fourth += a * before3 + b * before2 + (c * before1 + d * e)
        before1 = h
        before2 = g
        before3 = f
      }
      likeness[lag] = (2 * first) / (energy + this.energyBefore(lag) + 1e-12)
      likeness[lag + 1] = (2 * second) / (energy + this.energyBefore(lag + 1) + 1e-12)
      likeness[lag + 2] = (2 * third) / (energy + this.energyBefore(lag + 2) + 1e-12)
      likeness[lag + 3] = (2 * fourth) / (energy + this.energyBefore(lag + 3) + 1e-12)
    }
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
