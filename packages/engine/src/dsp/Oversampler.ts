import { dropDenormals } from './dropDenormals.ts'
import { halfBand } from './halfBand.ts'

// An allpass is mostly written with one product less, a * (x - y) + former. Then each sample waits a third longer for the
// one before.

/** For twice the first rate: the band ends close below the edge. */
const [a1 = 0, a2 = 0, a3 = 0, a4 = 0, a5 = 0] = halfBand(0.08, 5)
/** For four times that rate there is more room. */
const [b1 = 0, b2 = 0, b3 = 0] = halfBand(0.27, 3)

/**
 * Doubles the sample rate of a channel and halves it again, through the same allpasses. `state` holds the latest samples
 * that came into and out of them.
 */
class Doubler {
  readonly state = new Float64Array(13)

  double(from: Float32Array, to: Float64Array, frames: number): void {
    const { state } = this
    let former = state[0] as number
    let y1 = state[1] as number
    let y2 = state[2] as number
    let y3 = state[3] as number
    let y4 = state[4] as number
    let y5 = state[5] as number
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
    state[0] = former
    state[1] = y1
    state[2] = y2
    state[3] = y3
    state[4] = y4
    state[5] = y5
  }

  halve(from: Float64Array, to: Float32Array, frames: number): void {
    const { state } = this
    let odd = state[6] as number
    let even = state[7] as number
    let y1 = state[8] as number
    let y2 = state[9] as number
    let y3 = state[10] as number
    let y4 = state[11] as number
    let y5 = state[12] as number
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
    state[6] = odd
    state[7] = even
    state[8] = y1
    state[9] = y2
    state[10] = y3
    state[11] = y4
    state[12] = y5
  }
}

/** As `Doubler`, with less to do. */
class WideDoubler {
  readonly state = new Float64Array(9)

  double(from: Float64Array, to: Float64Array, frames: number): void {
    const { state } = this
    let former = state[0] as number
    let y1 = state[1] as number
    let y2 = state[2] as number
    let y3 = state[3] as number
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
    state[0] = former
    state[1] = y1
    state[2] = y2
    state[3] = y3
  }

  halve(from: Float64Array, to: Float64Array, frames: number): void {
    const { state } = this
    let odd = state[4] as number
    let even = state[5] as number
    let y1 = state[6] as number
    let y2 = state[7] as number
    let y3 = state[8] as number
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
    state[4] = odd
    state[5] = even
    state[6] = y1
    state[7] = y2
    state[8] = y3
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
    dropDenormals(this.first.state)
    dropDenormals(this.second.state)
  }

  /** Goes on as the other one would. */
  follow({ first, second }: Oversampler): void {
    this.first.state.set(first.state)
    this.second.state.set(second.state)
  }

  reset(): void {
    this.first.state.fill(0)
    this.second.state.fill(0)
  }
}
