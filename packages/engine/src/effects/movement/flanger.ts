/*
 * Blends the sound with a copy that swings a few milliseconds behind it and feeds back into
 * itself.
 */
import { DryWet } from '../../dsp/DryWet.ts'
import { StereoVibrato } from '../../dsp/delays/StereoVibrato.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'

export const flanger = controlledEffect(
  'flangerfx',
  { rate: [0.1, 20, 0.473], depth: [0.0004, 0.004, 0.00139], mix: [0, 1, 0.5] },
  ({ rate, depth, mix }, { sampleRate }, stock) => {
    const copy = new StereoVibrato(stock, sampleRate, 0.01, 0.2)
    copy.feedback = 0.55
    const blend = new DryWet()
    return withDry(blend, [copy], () => {
      // At the full depth of 4 ms the delay runs from 0.3 to 8.3 ms, within the 10 ms reserved.
      copy.tune(rate.value, 0.0003 + depth.value, depth.value)
      blend.setPowerMix(mix.value)
    })
  },
)
