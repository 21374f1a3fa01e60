/*
 * Cuts peaks at a threshold set in decibels, which the clipper takes as a plain gain: -6 becomes
 * about 0.5.
 */
import { decibelsToGain } from '../../dsp/decibels.ts'
import { HardClipper } from '../../dsp/valves/HardClipper.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

export const hardClipper = controlledEffect('hardclipper', { threshold: [-18, 18, 0] }, ({ threshold }) => {
  const clipper = new HardClipper()
  return inSeries([clipper], () => {
    clipper.threshold = decibelsToGain(threshold.value)
  })
})
