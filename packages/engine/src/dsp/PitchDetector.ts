import { Biquad } from './Biquad.ts'

const lowest = 70
const highest = 1100
/** Pitch is looked for at a fraction of the sample rate, then found exactly at the full one. */
const thinning = 4
const hopSeconds = 0.005
const windowSeconds = 0.022
/** How alike two neighbouring periods of a voice are at least, from -1 to 1. */
const voiced = 0.75
/** The first of several peaks counts when it is nearly as high as the highest: the others are its multiples. */
const nearlyHighest = 0.9
const quietest = 1e-3

/** Follows the pitch of a single voice. */
export class PitchDetector {
  /** Frames of one period; 0 while no pitch is heard. */
  period = 0
  private readonly hop: number
  private readonly smoother: Biquad
  private readonly shortest: number
  private readonly longest: number
  private readonly samples: Past
  private readonly thin: Past
  private readonly likeness: Float64Array
  private frames = 0

  constructor(sampleRate: number) {
    const thinRate = sampleRate / thinning
    const window = 4 * Math.round((windowSeconds * thinRate) / 4)
    this.hop = Math.round(hopSeconds * thinRate) * thinning
    this.smoother = new Biquad(sampleRate)
    this.smoother.lowpass(thinRate / 5, 0.6)
    this.shortest = Math.floor(thinRate / highest)
    this.longest = Math.ceil(thinRate / lowest)
    this.likeness = new Float64Array(this.longest + 2)
    this.thin = new Past(window, this.longest + 2, this.hop / thinning)
    this.samples = new Past(window * thinning, (this.longest + 2) * thinning, this.hop)
  }

  /** Tells whether it has listened anew; between two times it only gathers sound. */
  hear(sample: number): boolean {
    this.samples.push(sample)
    const smooth = this.smoother.next(sample)
    if (++this.frames % thinning === 0) this.thin.push(smooth)
    if (this.frames < this.hop) return false
    this.frames = 0
    this.period = this.find()
    this.samples.moveOn()
    this.thin.moveOn()
    return true
  }

  reset(): void {
    this.smoother.reset()
    this.samples.reset()
    this.thin.reset()
    this.frames = 0
    this.period = 0
  }

  private find(): number {
    const { thin, likeness, shortest, longest } = this
    if (thin.isQuiet()) return 0
    for (let lag = shortest - 1; lag <= longest + 1; lag++) likeness[lag] = thin.likenessTo(lag)
    let highest = 0
    for (let lag = shortest; lag <= longest; lag++)
      if (this.isPeak(lag)) highest = Math.max(highest, likeness[lag] as number)
    for (let lag = shortest; lag <= longest; lag++)
      if (this.isPeak(lag) && (likeness[lag] as number) >= highest * nearlyHighest)
        return this.summitNear(lag * thinning)
    return 0
  }

  private isPeak(lag: number): boolean {
    const here = this.likeness[lag] as number
    const before = this.likeness[lag - 1] as number
    const after = this.likeness[lag + 1] as number
    return here >= voiced && here > before && here >= after
  }

  private summitNear(middle: number): number {
    const { samples } = this
    let best = 0
    let lag = 0
    for (let at = middle - thinning; at <= middle + thinning; at++) {
      const value = samples.likenessTo(at)
      if (value <= best) continue
      best = value
      lag = at
    }
    if (lag === 0) return 0
    const before = samples.likenessTo(lag - 1)
    const after = samples.likenessTo(lag + 1)
    return lag + (before - after) / (2 * (before - 2 * best + after))
  }
}

/** The latest samples, which are compared with earlier ones. */
class Past {
  private readonly window: number
  private readonly hop: number
  private readonly samples: Float32Array
  /** The energy of all samples before each one. */
  private readonly energy: Float64Array
  private end: number

  /** `window`, a multiple of four, is how many are compared, `hop` how many come between two `moveOn`. */
  constructor(window: number, longestLag: number, hop: number) {
    this.window = window
    this.hop = hop
    this.samples = new Float32Array(window + longestLag + hop)
    this.energy = new Float64Array(this.samples.length + 1)
    this.end = window + longestLag
  }

  push(sample: number): void {
    this.samples[this.end++] = sample
    this.energy[this.end] = (this.energy[this.end - 1] as number) + sample * sample
  }

  moveOn(): void {
    const { samples, energy, hop } = this
    samples.copyWithin(0, hop)
    this.end -= hop
    // Sums that grew for ever would lose the soft sounds.
    const gone = energy[hop] as number
    for (let i = 0; i <= this.end; i++) energy[i] = (energy[i + hop] as number) - gone
  }

  isQuiet(): boolean {
    return this.energyBefore(0) < quietest ** 2 * this.window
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

  reset(): void {
    this.samples.fill(0)
    this.energy.fill(0)
    this.end = this.samples.length - this.hop
  }

  private energyBefore(lag: number): number {
    const last = this.end - lag
    return (this.energy[last] as number) - (this.energy[last - this.window] as number)
  }
}
