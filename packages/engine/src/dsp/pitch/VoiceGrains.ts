import { type DelayLine, reach } from '../delays/DelayLine.ts'
import type { PitchDetector } from './PitchDetector.ts'

/** One beat of a voice, with all that rings after it. Times are frames since the latest start. */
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
/** How much of a new place of the beats is believed. */
const belief = 0.2

/**
 * Changes the pitch of a voice and leaves its formants where they are, or moves them by themselves: it takes the voice
 * apart at its beats and puts them together again, closer or wider. What has no pitch passes through.
 */
export class VoiceGrains {
  private readonly sides: readonly [DelayLine, DelayLine]
  private readonly latency: number
  private readonly detector: PitchDetector
  private readonly rest: number
  private readonly grains: readonly Grain[]
  private latest = 0
  private readonly delays = new Float32Array(128)
  private readonly sound = new Float32Array(128)
  private now = 0
  /** One beat of the voice that came in. */
  private beat = Number.NaN

  constructor(
    sides: readonly [DelayLine, DelayLine],
    sampleRate: number,
    latency: number,
    detector: PitchDetector,
  ) {
    this.sides = sides
    this.latency = latency
    this.detector = detector
    this.rest = Math.round(restSeconds * sampleRate)
    this.grains = Array.from({ length: most }, () => ({
      centre: 0,
      source: 0,
      rise: 1,
      fall: 0,
      speed: 1,
      gain: 0,
    }))
  }

  /** Takes over from what has read the sound `delay` frames behind, so that the waves of both meet. */
  start(delay: number, ratio: number, frames: number): void {
    const { grains, detector } = this
    const { period } = detector
    for (let i = 0; i < most; i++) {
      const grain = grains[i] as Grain
      grain.rise = 0
      grain.fall = 0
    }
    this.now = 0
    this.latest = 0
    this.beat = Number.NaN
    this.follow(frames)
    const last = grains[this.latest] as Grain
    last.source = -delay
    last.centre = 0
    last.speed = 1
    last.gain = 1
    if (period === 0) return
    const next = this.beat + Math.ceil((-delay - this.beat) / period) * period
    last.centre = (next + delay - period) / ratio
  }

  /** How far behind one has to read the sound at that speed to go on where the grains are. */
  delayFor(ratio: number): number {
    const { centre, source } = this.grains[this.latest] as Grain
    return this.now - source - (this.now - centre) * ratio
  }

  /** Fills one channel or two. */
  play(
    left: Float32Array,
    right: Float32Array | undefined,
    ratio: number,
    formants: number,
    frames: number,
  ): void {
    this.follow(this.now + frames)
    while (this.begin(ratio, formants, this.now + frames));
    left.fill(0, 0, frames)
    right?.fill(0, 0, frames)
    for (let i = 0; i < most; i++) this.add(this.grains[i] as Grain, left, right, frames)
    this.now += frames
  }

  private follow(end: number): void {
    const { period } = this.detector
    if (period === 0) {
      this.beat = Number.NaN
      return
    }
    const heard = end - this.detector.sinceBeat
    const beats = (heard - this.beat) / period
    const whole = Math.round(beats)
    this.beat = Number.isNaN(beats) ? heard : this.beat + (whole + (beats - whole) * belief) * period
  }

  /** Prepares the next grain if it begins before `end`. */
  private begin(ratio: number, formants: number, end: number): boolean {
    const { grains, latency, rest } = this
    const { period } = this.detector
    const voiced = period > 0
    const last = grains[this.latest] as Grain
    let centre = last.centre + (voiced ? period / ratio : rest)
    const nearest = this.beat + Math.round((centre - latency - this.beat) / period) * period
    // A voice that keeps its pitch stays in phase with the one that came in.
    if (voiced && ratio === 1) centre = nearest + latency
    const half = voiced ? Math.min(period / formants, 1.5 * period) : rest
    if (centre - half >= end) return false
    this.latest = (this.latest + 1) % most
    const next = grains[this.latest] as Grain
    next.centre = centre
    next.speed = formants
    next.rise = Math.min(half, centre - this.now)
    next.fall = half
    next.gain = voiced ? Math.sqrt(formants / ratio) : 1
    next.source = voiced ? nearest : last.source + rest
    // The end of the grain has to be there in time.
    const least = reach + half * Math.max(0, formants - 1)
    while (centre - next.source < least) next.source -= voiced ? period : rest
    if (!voiced) last.fall = rest
    return true
  }

  private add(grain: Grain, left: Float32Array, right: Float32Array | undefined, frames: number): void {
    const { delays, now } = this
    const { centre, source, rise, fall, speed } = grain
    const from = Math.max(0, Math.ceil(centre - rise - now))
    const to = Math.min(frames, Math.ceil(centre + fall - now))
    if (from >= to) return
    for (let i = from; i < to; i++) delays[i] = now + i - source - (now + i - centre) * speed
    this.addSide(0, grain, left, frames, from, to)
    if (right) this.addSide(1, grain, right, frames, from, to)
  }

  private addSide(
    side: 0 | 1,
    grain: Grain,
    into: Float32Array,
    frames: number,
    from: number,
    to: number,
  ): void {
    const { sound, now } = this
    const { centre, rise, fall, gain } = grain
    this.sides[side].read(sound, this.delays, from, to, frames - from)
    for (let i = from; i < to; i++) {
      const away = now + i - centre
      const near = away < 0 ? 1 + away / rise : 1 - away / fall
      into[i] = (into[i] as number) + (sound[i] as number) * near * near * (3 - 2 * near) * gain
    }
  }
}
