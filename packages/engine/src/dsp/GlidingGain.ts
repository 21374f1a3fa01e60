import { scale } from './sound.ts'

/** A gain that may be set anew for each block and changes over within it. */
export class GlidingGain {
  gain = 1
  private former = Number.NaN

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { gain } = this
    const former = Number.isNaN(this.former) ? gain : this.former
    this.former = gain
    if (gain === 1 && former === 1) return
    scale(left, frames, former, gain)
    scale(right, frames, former, gain)
  }

  /** The next gain holds at once. */
  reset(): void {
    this.former = Number.NaN
  }
}
