/*
 * Folds four switches into the four gains of one matrix, so that a single step does all the work.
 */
import { StereoMatrix } from '../../dsp/StereoMatrix.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

const off = [0, 1, 0] as const

/** Inverts, swaps and narrows the two channels, in this order. */
export const stereoUtility = controlledEffect(
  'stereoutilityfx',
  { invertphasel: off, invertphaser: off, swaplr: off, mono: off },
  ({ invertphasel, invertphaser, swaplr, mono }) => {
    const matrix = new StereoMatrix()
    return inSeries([matrix], () => {
      const leftSign = 1 - 2 * invertphasel.value
      const rightSign = 1 - 2 * invertphaser.value
      // The share that changes sides: 0 as it is, 1 when swapped. Mono makes it a half either way,
      // as 1 + 0.5 - 1 shows for both switches on.
      const crossed = swaplr.value + mono.value / 2 - swaplr.value * mono.value
      const straight = 1 - crossed
      matrix.set(straight * leftSign, crossed * rightSign, crossed * leftSign, straight * rightSign)
    })
  },
)
