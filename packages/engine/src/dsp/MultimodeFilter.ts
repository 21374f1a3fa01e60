import { SweptFilter } from './SweptFilter.ts'
import { withoutDenormals } from './withoutDenormals.ts'

/** How much a loud resonance damps itself. */
const restraint = 0.06

/**
 * A state-variable filter for one voice. Its resonance gives way when it grows loud, which keeps it in bounds and
 * makes it growl instead of whistle.
 */
export class MultimodeFilter extends SweptFilter {
  /** 1 / Q. */
  damping = Math.SQRT2
  private s1 = 0
  private s2 = 0
  /** `s1` a sample ago. */
  private former = 0

  /** Gives a mixture of the filter's three outputs. */
  process(
    samples: Float32Array,
    frames: number,
    lowShare: number,
    bandShare: number,
    highShare: number,
  ): void {
    const { gStep, damping } = this
    let { g, s1, s2, former } = this
    for (let i = 0; i < frames; i++) {
      g += gStep
      // A sample's delay costs nothing here and lets the division begin early.
      const d = g + damping + restraint * former * former
      former = s1
      const high = ((samples[i] as number) - d * s1 - s2) * (1 / (1 + g * d))
      const band = g * high + s1
      const low = g * band + s2
      s1 = g * high + band
      s2 = g * band + low
      samples[i] = lowShare * low + bandShare * band + highShare * high
    }
    this.g = g
    this.former = withoutDenormals(former)
    this.s1 = withoutDenormals(s1)
    this.s2 = withoutDenormals(s2)
  }

  reset(): void {
    this.s1 = 0
    this.s2 = 0
    this.former = 0
  }
}
