import { DelayLine, reach } from './DelayLine.ts'
import type { PitchDetector } from './PitchDetector.ts'
import type { Stock } from './Stock.ts'

/** One beat of a voice, with all that rings after it. Times are frames since the latest reset. */
interface Grain {
  /** Where it is loudest, in what comes out and in what came in. */
  centre: number
  source: number
  /** How long it fades in before its centre, and out after it. */
  rise: number
  fall: number
  /** How fast it is read, which moves its formants. */
  speed: number
  gain: number
}

/** As many as may sound at once. */
const most = 16
/** Between two grains while no pitch is heard. */
const restSeconds = 0.005
const deepestVoice = 70
/** How much of a new place of the beats is believed. */
const belief = 0.2

/**
 * Changes the pitch of a voice and leaves its formants where they are, or moves them by themselves: it takes the voice
 * apart at its beats and puts them together again, closer or wider.
 */
export class VoiceGrains {
  /** Around which it delays the voice, in frames. */
  readonly latency: number
  /** How much higher the pitch becomes, and how much higher the formants. */
  ratio = 1
  formants = 1
  private readonly detector: PitchDetector
  private readonly left: DelayLine
  private readonly right: DelayLine
  private readonly rest: number
  private readonly grains: readonly Grain[]
  private latest = 0
  private readonly delays = new Float32Array(128)
  private readonly sound = new Float32Array(128)
  private now = 0
  /** A beat of the voice that came in. */
  private beat = Number.NaN

  constructor(stock: Stock, sampleRate: number, latency: number, detector: PitchDetector) {
    this.latency = latency
    this.detector = detector
    this.rest = Math.round(restSeconds * sampleRate)
    const longest = latency + (5 * sampleRate) / deepestVoice
    this.left = new DelayLine(stock, longest)
    this.right = new DelayLine(stock, longest)
    this.grains = Array.from({ length: most }, () => this.silent())
  }

  /** The detector has to have heard the block before. */
  process(left: Float32Array, right: Float32Array, frames: number): void {
    this.left.write(left, 0, frames)
    this.right.write(right, 0, frames)
    this.follow(this.now + frames)
    while (this.begin(this.now + frames));
    left.fill(0, 0, frames)
    right.fill(0, 0, frames)
    for (let i = 0; i < most; i++) this.play(this.grains[i] as Grain, left, right, frames)
    this.now += frames
  }

  reset(): void {
    this.left.reset()
    this.right.reset()
    for (const grain of this.grains) Object.assign(grain, this.silent())
    this.now = 0
    this.latest = 0
    this.beat = Number.NaN
  }

  private silent(): Grain {
    return { centre: -1, source: -1 - this.latency, rise: 1, fall: 0, speed: 1, gain: 0 }
  }

  private follow(end: number): void {
    const { period, sinceBeat } = this.detector
    const heard = end - sinceBeat
    if (period === 0) this.beat = Number.NaN
    else if (Number.isNaN(this.beat)) this.beat = heard
    else {
      const beats = (heard - this.beat) / period
      const whole = Math.round(beats)
      this.beat += (whole + (beats - whole) * belief) * period
    }
  }

  /** Prepares the next grain if it begins before `end`. */
  private begin(end: number): boolean {
    const { grains, latency, formants, ratio } = this
    const { period } = this.detector
    const last = grains[this.latest] as Grain
    const voiced = period > 0
    const half = voiced ? Math.min(period / formants, 1.5 * period) : this.rest
    const centre = last.centre + (voiced ? period / ratio : this.rest)
    if (centre - half >= end) return false
    this.latest = (this.latest + 1) % most
    const next = grains[this.latest] as Grain
    next.centre = centre
    next.speed = formants
    next.rise = Math.min(half, centre - this.now)
    next.fall = half
    next.gain = 1
    if (voiced) {
      next.gain = Math.sqrt(formants / ratio)
      const nearest = Math.round((centre - latency - this.beat) / period)
      next.source = this.beat + nearest * period
      // The end of the grain has to be there in time.
      const least = reach + half * Math.max(0, formants - 1)
      while (centre - next.source < least) next.source -= period
    } else {
      next.source = last.source + this.rest
      last.fall = this.rest
    }
    return true
  }

  private play(grain: Grain, left: Float32Array, right: Float32Array, frames: number): void {
    const { delays, sound, now } = this
    const { centre, source, rise, fall, speed, gain } = grain
    const from = Math.max(0, Math.ceil(centre - rise - now))
    const to = Math.min(frames, Math.ceil(centre + fall - now))
    if (from >= to) return
    for (let i = from; i < to; i++) delays[i] = now + i - source - (now + i - centre) * speed
    this.left.read(sound, delays, from, to, frames - from)
    this.add(sound, left, grain, from, to)
    this.right.read(sound, delays, from, to, frames - from)
    this.add(sound, right, grain, from, to)
  }

  private add(sound: Float32Array, into: Float32Array, grain: Grain, from: number, to: number): void {
    const { centre, rise, fall, gain } = grain
    for (let i = from; i < to; i++) {
      const away = this.now + i - centre
      const near = away < 0 ? 1 + away / rise : 1 - away / fall
      into[i] = (into[i] as number) + (sound[i] as number) * near * near * (3 - 2 * near) * gain
    }
  }
}
