import { decibelsToGain } from '../decibels.ts'
import { dropDenormals } from '../dropDenormals.ts'
import { stepFrames } from '../dynamics/GainRider.ts'

/** The parts between the valves that treble, bass and middle are set with. */
export interface Parts {
  /** Ohms of the three controls and of the resistor that feeds the lower two. */
  readonly ohms: readonly [treble: number, bass: number, middle: number, feed: number]
  /** Farads of their capacitors. */
  readonly farads: readonly [treble: number, bass: number, middle: number]
  /** Decibels that they take away with all controls in the middle. */
  readonly loss: number
}

/** Scooped and sparkling. */
export const americanTones: Parts = {
  ohms: [250e3, 250e3, 10e3, 100e3],
  farads: [250e-12, 100e-9, 47e-9],
  loss: 13,
}
/** Fuller, with a firm middle. */
export const britishTones: Parts = {
  ohms: [220e3, 1e6, 25e3, 33e3],
  farads: [470e-12, 22e-9, 22e-9],
  loss: 3,
}
export const tweedTones: Parts = {
  ohms: [250e3, 1e6, 25e3, 56e3],
  farads: [250e-12, 20e-9, 20e-9],
  loss: 8,
}

/** The bass control turns slowly at first, as it does there. */
const taper = (position: number) => Math.expm1(3.4 * position) / Math.expm1(3.4)

/**
 * The tone controls of a valve amplifier, none of which leaves the others alone. After D. Yeh and J. O. Smith's
 * discretization of such a circuit, 2006.
 */
export class ToneCircuit {
  private readonly parts: Parts
  private readonly doubleRate: number
  /** Coefficients of the filter: four above the fraction bar, then three below. */
  private readonly goal = new Float64Array(7)
  private readonly present = new Float64Array(7)
  private readonly former = new Float64Array(7)
  private readonly state = new Float64Array(6)
  private fresh = true
  private moving = false

  constructor(sampleRate: number, parts: Parts) {
    this.parts = parts
    this.doubleRate = 2 * sampleRate
  }

  /** Positions from 0 to 1. */
  tune(bass: number, middle: number, treble: number): void {
    const [r1, r2, r3, r4] = this.parts.ohms
    const [c1, c2, c3] = this.parts.farads
    const low = middle * r3
    const high = taper(bass) * r2 + (1 - middle) * r3
    const whole = low + high
    const c12 = c1 * c2
    const c13 = c1 * c3
    const c23 = c2 * c3
    const c123 = c12 * c3
    const both = (c13 + c23) * low * high + c13 * r1 * low + (c12 * (r1 + r4) + c13 * r4) * whole
    const all = low * (r1 + r4) * high
    this.discretize(
      treble * c1 * r1 + c3 * low + (c1 + c2) * whole,
      both + (c12 + c13) * r1 * r4 * treble,
      c123 * (all + treble * r1 * r4 * high),
      c1 * r1 + (c2 + c3) * r4 + c3 * low + (c1 + c2) * whole,
      both + c23 * r4 * high + (c12 + c13) * r1 * r4,
      c123 * (all + r1 * r4 * high),
    )
  }

  /** Sound changes over to new positions within a block. */
  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { present, former } = this
    if (this.fresh) present.set(this.goal)
    if (this.fresh || !this.moving) this.filter(left, right, 0, frames)
    else {
      former.set(present)
      for (let from = 0; from < frames; from += stepFrames) {
        const to = Math.min(frames, from + stepFrames)
        this.approach(to / frames)
        this.filter(left, right, from, to)
      }
    }
    this.fresh = false
    this.moving = false
    dropDenormals(this.state)
  }

  reset(): void {
    this.state.fill(0)
    this.fresh = true
  }

  private approach(share: number): void {
    const { goal, present, former } = this
    for (let i = 0; i < present.length; i++)
      present[i] = (former[i] as number) + ((goal[i] as number) - (former[i] as number)) * share
  }

  /** Takes (b1 s + b2 s² + b3 s³) / (1 + a1 s + a2 s² + a3 s³). */
  private discretize(b1: number, b2: number, b3: number, a1: number, a2: number, a3: number): void {
    const { goal, doubleRate: s } = this
    const x1 = b1 * s
    const x2 = b2 * s * s
    const x3 = b3 * s * s * s
    const y1 = a1 * s
    const y2 = a2 * s * s
    const y3 = a3 * s * s * s
    const first = 1 + y1 + y2 + y3
    const level = decibelsToGain(this.parts.loss) / first
    goal[0] = (x1 + x2 + x3) * level
    goal[1] = (x1 - x2 - 3 * x3) * level
    goal[2] = (3 * x3 - x1 - x2) * level
    goal[3] = (x2 - x1 - x3) * level
    goal[4] = (3 + y1 - y2 - 3 * y3) / first
    goal[5] = (3 - y1 - y2 + 3 * y3) / first
    goal[6] = (1 - y1 + y2 - y3) / first
    this.moving = true
  }

  private filter(left: Float32Array, right: Float32Array, from: number, to: number): void {
    const { present, state } = this
    const b0 = present[0] as number
    const b1 = present[1] as number
    const b2 = present[2] as number
    const b3 = present[3] as number
    const a1 = present[4] as number
    const a2 = present[5] as number
    const a3 = present[6] as number
    let l1 = state[0] as number
    let l2 = state[1] as number
    let l3 = state[2] as number
    let r1 = state[3] as number
    let r2 = state[4] as number
    let r3 = state[5] as number
    for (let i = from; i < to; i++) {
      const l = left[i] as number
      const r = right[i] as number
      const outL = b0 * l + l1
      const outR = b0 * r + r1
      l1 = b1 * l - a1 * outL + l2
      l2 = b2 * l - a2 * outL + l3
      l3 = b3 * l - a3 * outL
      r1 = b1 * r - a1 * outR + r2
      r2 = b2 * r - a2 * outR + r3
      r3 = b3 * r - a3 * outR
      left[i] = outL
      right[i] = outR
    }
    state[0] = l1
    state[1] = l2
    state[2] = l3
    state[3] = r1
    state[4] = r2
    state[5] = r3
  }
}
