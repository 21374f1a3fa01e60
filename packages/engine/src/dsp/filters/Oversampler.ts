import { dropDenormals } from '../dropDenormals.ts'
import { halfBand } from './halfBand.ts'

// An allpass is mostly written with one product less, a * (x - y) + former. Then each sample waits a third longer for the
// one before.

/** For twice the first rate: the band ends close below the edge. */
const [a1 = 0, a2 = 0, a3 = 0, a4 = 0, a5 = 0] = halfBand(0.08, 5)
/** For four times that rate there is more room. */
const [b1 = 0, b2 = 0, b3 = 0] = halfBand(0.27, 3)

/**
 * Doubles the sample rate of a channel and halves it again, through the same allpasses. `ups` and `downs` hold
 * the latest samples that came into and out of them: arrays of more than eight numbers take ten times as long to make.
 */
class Doubler {
  readonly ups = new Float64Array(6)
  readonly downs = new Float64Array(7)

  double(from: Float32Array, to: Float64Array, frames: number): void {
    const { ups } = this
    let former = ups[0] as number
    let y1 = ups[1] as number
    let y2 = ups[2] as number
    let y3 = ups[3] as number
    let y4 = ups[4] as number
    let y5 = ups[5] as number
    for (let i = 0, j = 0; i < frames; i++, j += 2) {
      const sample = from[i] as number
      const first = a1 * sample + former - a1 * y1
      const second = a2 * sample + former - a2 * y2
      const third = a3 * first + y1 - a3 * y3
      y5 = a5 * third + y3 - a5 * y5
      y4 = a4 * second + y2 - a4 * y4
      former = sample
      y1 = first
      y2 = second
      y3 = third
      to[j] = y5
      to[j + 1] = y4
    }
    ups[0] = former
    ups[1] = y1
    ups[2] = y2
    ups[3] = y3
    ups[4] = y4
    ups[5] = y5
  }

  halve(from: Float64Array, to: Float32Array, frames: number): void {
    const { downs } = this
    let odd = downs[0] as number
    let even = downs[1] as number
    let y1 = downs[2] as number
    let y2 = downs[3] as number
    let y3 = downs[4] as number
    let y4 = downs[5] as number
    let y5 = downs[6] as number
    for (let i = 0, j = 0; i < frames; i++, j += 2) {
      const nextEven = from[j] as number
      const nextOdd = from[j + 1] as number
      const first = a1 * nextOdd + odd - a1 * y1
      const second = a2 * nextEven + even - a2 * y2
      const third = a3 * first + y1 - a3 * y3
      y5 = a5 * third + y3 - a5 * y5
      y4 = a4 * second + y2 - a4 * y4
      odd = nextOdd
      even = nextEven
      y1 = first
      y2 = second
      y3 = third
      to[i] = (y5 + y4) / 2
    }
    downs[0] = odd
    downs[1] = even
    downs[2] = y1
    downs[3] = y2
    downs[4] = y3
    downs[5] = y4
    downs[6] = y5
  }
}

/** As `Doubler`, with less to do. */
class WideDoubler {
  readonly ups = new Float64Array(4)
  readonly downs = new Float64Array(5)

  double(from: Float64Array, to: Float64Array, frames: number): void {
    const { ups } = this
    let former = ups[0] as number
    let y1 = ups[1] as number
    let y2 = ups[2] as number
    let y3 = ups[3] as number
    for (let i = 0, j = 0; i < frames; i++, j += 2) {
      const sample = from[i] as number
      const first = b1 * sample + former - b1 * y1
      y2 = b2 * sample + former - b2 * y2
      y3 = b3 * first + y1 - b3 * y3
      y1 = first
      former = sample
      to[j] = y3
      to[j + 1] = y2
    }
    ups[0] = former
    ups[1] = y1
    ups[2] = y2
    ups[3] = y3
  }

  halve(from: Float64Array, to: Float64Array, frames: number): void {
    const { downs } = this
    let odd = downs[0] as number
    let even = downs[1] as number
    let y1 = downs[2] as number
    let y2 = downs[3] as number
    let y3 = downs[4] as number
    for (let i = 0, j = 0; i < frames; i++, j += 2) {
      const nextEven = from[j] as number
      const nextOdd = from[j + 1] as number
      const first = b1 * nextOdd + odd - b1 * y1
      y2 = b2 * nextEven + even - b2 * y2
      y3 = b3 * first + y1 - b3 * y3
      y1 = first
      odd = nextOdd
      even = nextEven
      to[i] = (y3 + y2) / 2
    }
    downs[0] = odd
    downs[1] = even
    downs[2] = y1
    downs[3] = y2
    downs[4] = y3
  }
}

/** For all channels: nobody needs them longer than from `up` to `down`. */
const doubled = new Float64Array(256)
const fastest = new Float64Array(512)

/**
 * Gives the distortion of one channel room for its harmonics, which would fold back otherwise. Distort what `up` gives, then
 * call `down`. Mix with the dry sound in between too: the way up and down shifts phases.
 */
export class Oversampler {
  /** How many times as fast the sound runs in between. */
  times: 2 | 4 = 4
  private readonly first = new Doubler()
  private readonly second = new WideDoubler()

  up(from: Float32Array, frames: number): Float64Array {
    this.first.double(from, doubled, frames)
    if (this.times === 2) return doubled
    this.second.double(doubled, fastest, 2 * frames)
    return fastest
  }

  down(to: Float32Array, frames: number): void {
    if (this.times === 4) this.second.halve(fastest, doubled, 2 * frames)
    this.first.halve(doubled, to, frames)
  }

  /** To be called now and then where the sound may end. */
  dropDenormals(): void {
    dropDenormals(this.first.ups)
    dropDenormals(this.first.downs)
    dropDenormals(this.second.ups)
    dropDenormals(this.second.downs)
  }

  /** Goes on as the other one would. */
  follow({ first, second }: Oversampler): void {
    this.first.ups.set(first.ups)
    this.first.downs.set(first.downs)
    this.second.ups.set(second.ups)
    this.second.downs.set(second.downs)
  }

  reset(): void {
    this.first.ups.fill(0)
    this.first.downs.fill(0)
    this.second.ups.fill(0)
    this.second.downs.fill(0)
  }
}
