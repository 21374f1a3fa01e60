import { mix } from '../dsp/sound.ts'

/** A gain for each side that moves in a straight line over each block. */
export class StereoGain {
  private leftFrom = 0
  private leftTo = 0
  private rightFrom = 0
  private rightTo = 0

  /** Called once before each block, with the gains at its end. */
  glideTo(left: number, right: number): void {
    this.leftFrom = this.leftTo
    this.rightFrom = this.rightTo
    this.leftTo = left
    this.rightTo = right
  }

  get silent(): boolean {
    return this.leftFrom === 0 && this.leftTo === 0 && this.rightFrom === 0 && this.rightTo === 0
  }

  /** Adds the sound to the output from index `at` on. */
  mix(
    left: Float32Array,
    right: Float32Array,
    outLeft: Float32Array,
    outRight: Float32Array,
    frames: number,
    at: number,
  ): void {
    mix(left, outLeft, frames, this.leftFrom, this.leftTo, at)
    mix(right, outRight, frames, this.rightFrom, this.rightTo, at)
  }
}
