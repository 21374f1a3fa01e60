import { withoutDenormals } from '../withoutDenormals.ts'
import { SweptFilter } from './SweptFilter.ts'

/** How much a loud resonance damps itself. */
const restraint = 0.06

/**
 * A state-variable filter for one voice. Its resonance gives way when it grows loud, which keeps it in bounds and
 * makes it growl instead of whistle.
 */
export class MultimodeFilter extends SweptFilter {
  /** 1 / Q. */
  private damping = Math.SQRT2
  private dampingStep = 0
  private s1 = 0
  private s2 = 0
  /** `s1` a sample ago. */
  private former = 0

  /** Reaches 1 / Q after `frames` samples, by when the next call has to come; 0 takes it at once. */
  dampTo(damping: number, frames: number): void {
    if (frames === 0) this.damping = damping
    this.dampingStep = frames === 0 ? 0 : (damping - this.damping) / frames
  }

  /** Gives a mixture of the filter's three outputs. */
  process(
    samples: Float32Array,
    frames: number,
    lowShare: number,
    bandShare: number,
    highShare: number,
  ): void {
    const { gStep, dampingStep } = this
    let { g, damping, s1, s2, former } = this
    for (let i = 0; i < frames; i++) {
      g += gStep
      damping += dampingStep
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
    this.damping = damping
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
