import { Compressor } from '../../dsp/dynamics/Compressor.ts'
import { PeakLimiter } from '../../dsp/dynamics/PeakLimiter.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

/** Holds the level at full scale, and the peaks that are too quick for that as well. */
export const hardLimiter = controlledEffect(
  'hardlimiter',
  { attack: [0.001, 0.02, 0.001019], release: [0.001, 0.25, 0.03835], peakrelease: [0.001, 0.25, 0.00847] },
  ({ attack, release, peakrelease }, { sampleRate }) => {
    const level = new Compressor(sampleRate, 0.0125)
    const peaks = new PeakLimiter(sampleRate)
    return inSeries([level, peaks], () => {
      level.tune({
        threshold: -0.5,
        ratio: Number.POSITIVE_INFINITY,
        knee: 1,
        attack: attack.value,
        release: release.value,
      })
      peaks.release(peakrelease.value)
    })
  },
)
