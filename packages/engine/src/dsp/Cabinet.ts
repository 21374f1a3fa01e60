/*
 * Narrows stereo sound in place to a loudspeaker's band and lifts one region of it, through four
 * filters in series, tuned once at construction.
 */
import { Biquad } from './Biquad.ts'

interface Loudspeaker {
  /** Hertz. */
  readonly lowest: number
  readonly highest: number
  /** Where it is loudest, and by how many decibels. */
  readonly bump: readonly [frequency: number, gain: number]
}

export const guitarSpeaker: Loudspeaker = { lowest: 85, highest: 5200, bump: [2600, 4] }
export const bassSpeaker: Loudspeaker = { lowest: 38, highest: 4200, bump: [110, 2.5] }

/** What a loudspeaker in its box leaves of a sound. */
export class Cabinet {
  private readonly filters: readonly Biquad[]

  constructor(sampleRate: number, { lowest, highest, bump }: Loudspeaker) {
    // One for each name below: with fewer, `?.` would silently skip a stage.
    this.filters = Array.from({ length: 4 }, () => new Biquad(sampleRate))
    const [low, high, higher, body] = this.filters
    low?.highpass(lowest, 0.9)
    // Both lowpasses share one corner, with the Q values of a fourth-order Butterworth filter:
    // together flat below `highest`, then falling 24 decibels an octave.
    high?.lowpass(highest, 0.5412)
    higher?.lowpass(highest, 1.3066)
    body?.peak(bump[0], 0.9, bump[1])
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    for (let i = 0; i < this.filters.length; i++) this.filters[i]?.process(left, right, frames)
  }

  reset(): void {
    for (const filter of this.filters) filter.reset()
  }
}
