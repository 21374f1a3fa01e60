import { DryWet } from '../../dsp/DryWet.ts'
import { StereoVibrato } from '../../dsp/delays/StereoVibrato.ts'
import { StereoMatrix } from '../../dsp/StereoMatrix.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'

/** Seconds by which a second singer is late. */
const lateness = 0.017
const boosted = 2

/** Two more singers, one on either side, never quite together with the first. */
export const doubler = controlledEffect(
  'doublerfx',
  { strength: [0, 0.5, 0.25], depth: [0, 0.012, 0.012, 0.3], boost: [0, 1, 0] },
  ({ strength, depth, boost }, { sampleRate }, stock) => {
    const singers = new StereoVibrato(stock, sampleRate, 0.034, 0.4)
    const middle = new StereoMatrix()
    middle.set(0.5, 0.5, 0.5, 0.5)
    const blend = new DryWet()
    return withDry(blend, [middle, singers], () => {
      singers.tune(0.37, lateness + depth.value / 2, depth.value / 2)
      blend.set(1, strength.value * 2 * (1 + (boosted - 1) * boost.value))
    })
  },
)
