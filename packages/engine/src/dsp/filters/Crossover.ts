import { copy } from '../sound.ts'
import { Biquad } from './Biquad.ts'

/** Splits a sound at a frequency into two parts that give it back when they are added. */
export class Crossover {
  /** The lower part, after `split`. */
  readonly left = new Float32Array(128)
  readonly right = new Float32Array(128)
  private readonly lowpasses: readonly [Biquad, Biquad]
  private readonly highpasses: readonly [Biquad, Biquad]

  constructor(sampleRate: number) {
    this.lowpasses = [new Biquad(sampleRate), new Biquad(sampleRate)]
    this.highpasses = [new Biquad(sampleRate), new Biquad(sampleRate)]
  }

  tune(frequency: number): void {
    for (const filter of this.lowpasses) filter.part('lower', frequency)
    for (const filter of this.highpasses) filter.part('upper', frequency)
  }

  /** Leaves the upper part in place. */
  split(left: Float32Array, right: Float32Array, frames: number): void {
    copy(left, this.left, frames)
    copy(right, this.right, frames)
    this.lowpasses[0].process(this.left, this.right, frames)
    this.lowpasses[1].process(this.left, this.right, frames)
    this.highpasses[0].process(left, right, frames)
    this.highpasses[1].process(left, right, frames)
  }

  reset(): void {
    for (const filter of [...this.lowpasses, ...this.highpasses]) filter.reset()
  }
}
