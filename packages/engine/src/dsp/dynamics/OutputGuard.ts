import { isBroken } from '../../kernels/kernels.ts'
import { decibelsToGain } from '../decibels.ts'
import { clear } from '../sound.ts'
import { PeakLimiter } from './PeakLimiter.ts'

/** Decibels. What is louder would be cut off on its way to a loudspeaker, or in a file. */
const loudest = -0.3

/** Stands behind every mix that people hear, and does nothing to what is not too loud. */
export class OutputGuard extends PeakLimiter {
  constructor(sampleRate: number) {
    super(sampleRate)
    this.ceiling = decibelsToGain(loudest)
    this.release(0.1)
  }

  /** A single sample without an end would turn the sound down for good. */
  override process(left: Float32Array, right: Float32Array, frames: number): void {
    if (isBroken(left, right, frames)) clear(left, right, frames)
    super.process(left, right, frames)
  }
}
