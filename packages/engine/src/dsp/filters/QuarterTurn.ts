import { dropDenormals } from '../dropDenormals.ts'
import { halfBand } from './halfBand.ts'

/** From 20 Hz on the turn is so exact that only -64 dB go the wrong way. */
const coefficients = halfBand(0.0006, 12)

/**
 * Splits a channel into two sounds that are both like it, one of them a quarter of a turn behind the other at every
 * frequency: a half-band filter whose band lies a quarter of the sample rate higher.
 */
export class QuarterTurn {
  /** For each allpass the latest two samples that came in and the latest two that came out. */
  private readonly states = coefficients.map(() => new Float64Array(4))
  private former = 0

  /** The samples themselves become the sound ahead. */
  process(samples: Float32Array, behind: Float32Array, frames: number): void {
    let { former } = this
    for (let i = 0; i < frames; i++) {
      behind[i] = former
      former = samples[i] as number
    }
    this.former = former
    for (let i = 0; i < coefficients.length; i++)
      allpass(
        i % 2 === 0 ? samples : behind,
        frames,
        coefficients[i] as number,
        this.states[i] as Float64Array,
      )
  }

  reset(): void {
    for (const state of this.states) state.fill(0)
    this.former = 0
  }
}

function allpass(samples: Float32Array, frames: number, coefficient: number, state: Float64Array): void {
  let x1 = state[0] as number
  let x2 = state[1] as number
  let y1 = state[2] as number
  let y2 = state[3] as number
  for (let i = 0; i < frames; i++) {
    const x = samples[i] as number
    const y = coefficient * (x + y2) - x2
    x2 = x1
    x1 = x
    y2 = y1
    y1 = y
    samples[i] = y
  }
  state[0] = x1
  state[1] = x2
  state[2] = y1
  state[3] = y2
  dropDenormals(state)
}
