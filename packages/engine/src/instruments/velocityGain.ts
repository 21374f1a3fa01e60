import { decibelsToGain } from '../dsp/decibels.ts'

/** Full velocity sounds as it is, the softest `range` decibels lower. Half the velocity is a third of the way. */
export const velocityGain = (range: number, velocity: number): number =>
  decibelsToGain(-range * (1 - Math.min(Math.max(velocity, 0), 1)) ** 1.5)
