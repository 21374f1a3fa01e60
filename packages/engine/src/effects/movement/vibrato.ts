import { StereoVibrato } from '../../dsp/delays/StereoVibrato.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

export const vibrato = controlledEffect(
  'vibratofx',
  { rate: [1, 20, 5.2], depth: [0.0001, 0.04, 0.00406, 0.3] },
  ({ rate, depth }, { sampleRate }, stock) => {
    const copy = new StereoVibrato(stock, sampleRate, 0.042)
    // The delay swings by its whole depth: half to either side.
    return inSeries([copy], () => copy.tune(rate.value, 0.0002 + depth.value / 2, depth.value / 2))
  },
)
