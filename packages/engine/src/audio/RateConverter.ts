import { sincCurve } from '../dsp/sincCurve.ts'
import { discard } from './discard.ts'

/** Frames on each side from which one of the result follows, at the lower of both rates. */
const reach = 24
const curve = sincCurve(reach, 0.98, 8)

/** By both rates: a song has hundreds of recordings, and most have the same. */
const knownWeights = new Map<string, Float64Array[]>()

/** Brings audio to another sample rate in pieces of any length, as if it were all there at once. */
export class RateConverter {
  /** Each frame of the result lies `step / parts` source frames behind the one before. */
  private readonly step: number
  private readonly parts: number
  private readonly speed: number
  private readonly taps: number
  /** Weights for each place between two source frames at which a frame of the result may lie. */
  private readonly weights: Float64Array[]
  /** The source from frame `start` up to `known`, as far as it still counts. */
  private source: readonly Float64Array[]
  private start: number
  private known: number
  private next: number
  /** The first frame of the source that it needs. */
  readonly firstFrame: number

  /** Begins with frame `first` of the result. */
  constructor(from: number, to: number, numberOfChannels: number, first = 0) {
    const common = commonDivisor(from, to)
    this.step = from / common
    this.parts = to / common
    this.speed = Math.max(1, from / to)
    // At the same rate the samples stay as they are.
    this.taps = from === to ? 2 : 4 * Math.ceil((reach * this.speed) / 2)
    this.weights = knownWeights.get(`${from} ${to}`) ?? []
    knownWeights.set(`${from} ${to}`, this.weights)
    this.next = first
    this.start = this.firstFor(first)
    this.firstFrame = Math.max(0, this.start)
    // Silence lies before the beginning.
    this.known = this.firstFrame
    this.source = Array.from({ length: numberOfChannels }, () => new Float64Array(this.taps))
  }

  static framesOf(frames: number, from: number, to: number): number {
    return Math.ceil((frames * to) / from)
  }

  push(block: readonly Float32Array[]): void {
    const first = Math.min(this.firstFor(this.next), this.known)
    const kept = this.known - first
    const length = kept + (block[0]?.length ?? 0)
    this.source = this.source.map((samples, channel) => {
      const past = samples.subarray(first - this.start, this.known - this.start)
      const joined = samples.length < length ? new Float64Array(length) : samples
      joined.set(past)
      joined.set(block[channel] as Float32Array, kept)
      return joined
    })
    this.start = first
    this.known = first + length
  }

  /** What lies behind the last frame is silent. */
  end(): void {
    this.push(this.source.map(() => new Float32Array(this.taps)))
  }

  /** For good: a song has hundreds of recordings, and each would leave a quarter of a megabyte behind. */
  close(): void {
    this.source.forEach(discard)
  }

  /** The next frames of the result; none as long as there is not enough of the source. */
  pull(frames: number): Float32Array<ArrayBuffer>[] | undefined {
    if (this.firstFor(this.next + frames - 1) + this.taps > this.known) return undefined
    const result = this.source.map((samples) => this.read(samples, frames))
    this.next += frames
    return result
  }

  private read(samples: Float64Array, frames: number): Float32Array<ArrayBuffer> {
    const { step, parts } = this
    const result = new Float32Array(frames)
    for (let i = 0; i < Math.min(parts, frames); i++) {
      const part = ((this.next + i) * step) % parts
      const weights = this.weights[part] ?? this.findWeights(part)
      let first = this.firstFor(this.next + i) - this.start
      let at = i
      // Frames that lie alike share their weights: four at once take two thirds of the time.
      for (; at + 3 * parts < frames; at += 4 * parts, first += 4 * step)
        weighFour(samples, first, step, weights, result, at, parts)
      for (; at < frames; at += parts, first += step) result[at] = weigh(samples, first, weights)
    }
    return result
  }

  /** The first source frame from which a frame of the result follows. */
  private firstFor(frame: number): number {
    return Math.floor((frame * this.step) / this.parts) + 1 - this.taps / 2
  }

  private findWeights(part: number): Float64Array {
    const { taps, parts, speed } = this
    const weights = Float64Array.from({ length: taps }, (_, tap) =>
      taps === 2 ? 1 - tap : curve((tap + 1 - taps / 2 - part / parts) / speed),
    )
    const sum = weights.reduce((total, weight) => total + weight)
    this.weights[part] = weights.map((weight) => weight / sum)
    return this.weights[part]
  }
}

function weigh(samples: Float64Array, first: number, weights: Float64Array): number {
  let sum = 0
  for (let tap = 0; tap < weights.length; tap++)
    sum += (weights[tap] as number) * (samples[first + tap] as number)
  return sum
}

function weighFour(
  samples: Float64Array,
  first: number,
  step: number,
  weights: Float64Array,
  into: Float32Array,
  at: number,
  distance: number,
): void {
  let a = 0
  let b = 0
  let c = 0
  let d = 0
  for (
    let tap = 0, i = first, j = i + step, k = j + step, l = k + step;
    tap < weights.length;
    tap++, i++, j++, k++, l++
  ) {
    const weight = weights[tap] as number
    a += weight * (samples[i] as number)
    b += weight * (samples[j] as number)
    c += weight * (samples[k] as number)
    d += weight * (samples[l] as number)
  }
  into[at] = a
  into[at + distance] = b
  into[at + 2 * distance] = c
  into[at + 3 * distance] = d
}

const commonDivisor = (a: number, b: number): number => (b === 0 ? a : commonDivisor(b, a % b))
