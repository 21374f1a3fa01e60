import { decibelsToGain } from './decibels.ts'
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
}
