/*
 * Offers a compressor's settings as separate controls. They pass through unchanged except for the
 * knee, which grows from a share into decibels.
 */
import { Compressor } from '../../dsp/dynamics/Compressor.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

/**
 * Decibels that the knee spans at a control value of 1; the default of 0.5 gives 10.
 */
const widestKnee = 20

export const dynamicsCompressor = controlledEffect(
  'dynamicscompressor',
  {
    gain: [-18, 18, 0],
    ratio: [1, 20, 2],
    threshold: [-50, 0, -6],
    knee: [0, 1, 0.5],
    attack: [0, 0.2, 0.01],
    release: [0, 1, 0.1],
    mix: [0, 1, 1],
  },
  ({ gain, ratio, threshold, knee, attack, release, mix }, { sampleRate }) => {
    const compressor = new Compressor(sampleRate)
    return inSeries([compressor], () =>
      compressor.tune({
        makeup: gain.value,
        ratio: ratio.value,
        threshold: threshold.value,
        knee: knee.value * widestKnee,
        attack: attack.value,
        release: release.value,
        mix: mix.value,
      }),
    )
  },
)
