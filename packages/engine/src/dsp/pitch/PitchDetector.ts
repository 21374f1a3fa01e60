import { Biquad } from '../filters/Biquad.ts'
import { doublesFrom, type Stock } from '../Stock.ts'
import { Past } from './Past.ts'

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
/** How alike they are while a voice holds its pitch. */
const steady = 0.95
/** A voice that goes on may change as much as this, as from a vowel to the next, before its pitch counts as lost. */
const lasting = 0.45
/** By so much of itself the period may have changed meanwhile. */
const longestStep = 0.08
/** So many times in a row a voice may be unlike itself, as where two sounds of a word meet. */
const mostMisses = 3
const quietest = 1e-3
const faintestGround = 0.001
const hissing = 0.1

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
  /** For each lag that was compared. */
  private readonly likeness: Float64Array
  /** What came since it last listened, of which so much is remembered already. */
  private readonly latest: Float32Array
  private readonly smooth: Float32Array
  private readonly silence: Float32Array
  private frames = 0
  private remembered = 0
  /** How alike the periods were at the latest summit. */
  private height = 0
  private misses = 0

  /** With `longestRepetition`, in seconds, it also finds out how other sounds repeat themselves. */
  constructor(stock: Stock, sampleRate: number, longestRepetition = 0) {
    const thinRate = sampleRate / thinning
    const window = 4 * Math.round((windowSeconds * thinRate) / 4)
    this.hop = Math.round(hopSeconds * thinRate) * thinning
    this.latest = stock.memory(this.hop)
    this.smooth = stock.memory(this.hop)
    this.silence = stock.memory(this.hop)
    this.smoother = new Biquad(sampleRate)
    this.smoother.lowpass(thinRate / 5, 0.6)
    this.shortest = Math.floor(thinRate / highest)
    this.longest = Math.ceil(thinRate / lowest)
    const longestLag = Math.max(this.longest, Math.ceil(longestRepetition * thinRate)) + 2
    this.likeness = doublesFrom(stock, longestLag * thinning + 3)
    this.thin = new Past(stock, window, longestLag)
    this.samples = new Past(stock, window * thinning, longestLag * thinning)
  }

  /**
   * Gathers the sound of a block from index `from` on until it listens anew. Gives the index of the sample with which it
   * did, or `frames` if the block was over before.
   */
  hear(left: Float32Array, right: Float32Array, from: number, frames: number): number {
    const { latest, hop } = this
    const to = Math.min(frames, from + hop - this.frames)
    for (let i = from, at = this.frames; i < to; i++, at++)
      latest[at] = ((left[i] as number) + (right[i] as number)) / 2
    this.frames += to - from
    if (this.frames < hop) return frames
    this.listen()
    return to - 1
  }

  reset(): void {
    this.smoother.reset()
    this.samples.reset()
    this.thin.reset()
    this.frames = 0
    this.remembered = 0
    this.period = 0
    this.misses = 0
  }

  /** Frames since the voice was loudest within its latest period. */
  get sinceBeat(): number {
    this.remember()
    return this.thin.loudest(this.period / thinning) * thinning + (this.frames % thinning)
  }

  /** Whether it is one voice: chords have a period too, but none of them sings its ground tone. */
  get alone(): boolean {
    this.remember()
    return this.period > 0 && this.thin.groundShare(this.period / thinning) > faintestGround
  }

  /** Whether there is hardly anything but hiss, as in an "s" or a "t". */
  get hisses(): boolean {
    this.remember()
    return this.thin.power < this.samples.power * hissing
  }

  /** After how many frames, from `shortest` to `longest`, any sound is most like itself. */
  repetition(shortest: number, longest: number): number {
    this.remember()
    const { likeness } = this
    const from = Math.ceil(shortest / thinning)
    const to = Math.floor(longest / thinning)
    this.thin.compare(from, to, likeness)
    let best = -1
    let lag = 0
    for (let at = from; at <= to; at++) {
      const value = likeness[at] as number
      if (value <= best) continue
      best = value
      lag = at
    }
    return Math.min(longest, Math.max(shortest, this.summitNear(lag * thinning)))
  }

  private listen(): void {
    this.remember()
    this.frames = 0
    this.remembered = 0
    const found = this.thin.power < quietest ** 2 ? 0 : this.find()
    this.misses = found > 0 ? 0 : this.misses + 1
    if (found > 0 || this.misses > mostMisses || this.hisses) this.period = found
  }

  private remember(): void {
    const { latest, smooth, remembered, frames } = this
    if (remembered === frames) return
    for (let i = remembered; i < frames; i++) smooth[i - remembered] = latest[i] as number
    this.smoother.process(smooth, this.silence, frames - remembered)
    this.samples.push(latest, remembered, frames, 1)
    // One in every `thinning`, wherever the ones before have ended.
    this.thin.push(smooth, (remembered | (thinning - 1)) - remembered, frames - remembered, thinning)
    this.remembered = frames
  }

  private find(): number {
    if (this.period === 0) return this.search()
    // Most voices go on near where they were, which is heard fast.
    const next = this.climb(Math.round(this.period))
    const likeness = this.height
    if (likeness >= steady && !this.isMultiple(next, likeness)) return next
    const goesOn = likeness >= lasting && Math.abs(next / this.period - 1) < longestStep
    return this.search() || (goesOn ? next : 0)
  }

  /** Whether the sound repeats itself about as well after a half or a third of that time. */
  private isMultiple(lag: number, likeness: number): boolean {
    for (let part = 2; part <= 3; part++) {
      const shorter = Math.round(lag / thinning / part)
      const from = Math.max(shorter - 1, this.shortest)
      this.thin.compare(from, shorter + 1, this.likeness)
      for (let at = from; at <= shorter + 1; at++)
        if ((this.likeness[at] as number) > likeness * nearlyHighest) return true
    }
    return false
  }

  private search(): number {
    const { thin, likeness, shortest, longest } = this
    thin.compare(shortest - 1, longest + 1, likeness)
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
    const { likeness } = this
    this.samples.compare(middle - thinning, middle + thinning, likeness)
    let best = 0
    let lag = middle
    for (let at = middle - thinning; at <= middle + thinning; at++) {
      const value = likeness[at] as number
      if (value <= best) continue
      best = value
      lag = at
    }
    return this.climb(lag)
  }

  /** Goes uphill to the likeliest lag, which lies between samples. */
  private climb(from: number): number {
    const { samples, likeness, longest, shortest } = this
    samples.compare(from - 2, from + 1, likeness)
    let lag = from
    let before = likeness[lag - 1] as number
    let here = likeness[lag] as number
    let after = likeness[lag + 1] as number
    for (; after > here && lag < longest * thinning; lag++) {
      before = here
      here = after
      samples.compare(lag + 2, lag + 2, likeness)
      after = likeness[lag + 2] as number
    }
    for (; before > here && lag > shortest * thinning; lag--) {
      after = here
      here = before
      if (lag < from) samples.compare(lag - 2, lag - 2, likeness)
      before = likeness[lag - 2] as number
    }
    this.height = here
    const bend = before - 2 * here + after
    // Silence is like itself everywhere.
    return bend < 0 ? lag + (before - after) / (2 * bend) : lag
  }
}
