import { withoutDenormals } from '../withoutDenormals.ts'
import { SweptFilter } from './SweptFilter.ts'

/** Feedback is rounded off up to here and grows no more beyond. */
const ceiling = 10
const bend = 1 / (3 * ceiling * ceiling)

/**
 * A lowpass of four equal stages with feedback, for one voice. Its feedback has limits, which keeps a loud resonance in
 * bounds; what comes in has none, since its highs would fold back.
 */
export class LadderFilter extends SweptFilter {
  /** From 4 on, the filter would sound by itself. */
  feedback = 0
  private s1 = 0
  private s2 = 0
  private s3 = 0
  private s4 = 0

  process(samples: Float32Array, frames: number): void {
    const { gStep, feedback } = this
    let { g, s1, s2, s3, s4 } = this
    // Feedback takes from the lows; half of that is given back.
    const drive = 1 + feedback / 2
    for (let i = 0; i < frames; i++) {
      g += gStep
      const rest = 1 / (1 + g)
      const a = g * rest
      const a2 = a * a
      const a4 = a2 * a2
      // Each stage gives a share of what comes in and a share of its state, which is known before.
      const b1 = rest * s1
      const b2 = rest * s2
      const b3 = rest * s3
      const b4 = rest * s4
      const sample = (samples[i] as number) * drive
      const last = (a4 * sample + a2 * a * b1 + a2 * b2 + a * b3 + b4) / (1 + feedback * a4)
      const back = Math.min(Math.max(feedback * last, -ceiling), ceiling)
      const y1 = a * (sample - back + back * back * back * bend) + b1
      const y2 = a * y1 + b2
      const y3 = a * y2 + b3
      const y4 = a * y3 + b4
      s1 = 2 * y1 - s1
      s2 = 2 * y2 - s2
      s3 = 2 * y3 - s3
      s4 = 2 * y4 - s4
      samples[i] = y4
    }
    this.g = g
    this.s1 = withoutDenormals(s1)
    this.s2 = withoutDenormals(s2)
    this.s3 = withoutDenormals(s3)
    this.s4 = withoutDenormals(s4)
  }

  reset(): void {
    this.s1 = 0
    this.s2 = 0
    this.s3 = 0
    this.s4 = 0
  }
}
