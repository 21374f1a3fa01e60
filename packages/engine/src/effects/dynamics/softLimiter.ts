import { Compressor } from '../../dsp/dynamics/Compressor.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

/** Leans against what exceeds the threshold; the harder, the firmer and the more suddenly. */
export const softLimiter = controlledEffect(
  'softlimiter',
  { threshold: [-20, -2, -5.6], hardness: [0, 100, 10] },
  ({ threshold, hardness }, { sampleRate }) => {
    const compressor = new Compressor(sampleRate, 0.0125)
    return inSeries([compressor], () =>
      compressor.tune({
        threshold: threshold.value,
        ratio: 3 + hardness.value,
        knee: 12 * (1 - hardness.value / 100),
        attack: 0.001,
        release: 0.06,
      }),
    )
  },
)
