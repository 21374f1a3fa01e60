import { StereoMatrix } from '../../dsp/StereoMatrix.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

/** Takes one side away; in the middle nothing changes. */
export const balance = controlledEffect('balancefx', { pan: [0, 1, 0.5] }, ({ pan }) => {
  const matrix = new StereoMatrix()
  return inSeries([matrix], () =>
    matrix.set(Math.min(1, 2 - 2 * pan.value), 0, 0, Math.min(1, 2 * pan.value)),
  )
})
