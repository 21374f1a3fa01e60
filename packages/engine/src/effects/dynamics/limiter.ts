import { decibelsToGain } from '../../dsp/decibels.ts'
import { PeakLimiter } from '../../dsp/dynamics/PeakLimiter.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

/** Lifts the threshold to the ceiling, which nothing exceeds: the lower the threshold, the louder the sound. */
export const limiter = controlledEffect(
  'w1limiterfx',
  { ceiling: [-6, 0, 0], release: [0.0001, 0.3, 0.15], threshold: [-40, 0, -12] },
  ({ ceiling, release, threshold }, { sampleRate }) => {
    const drive = new GlidingGain()
    const peaks = new PeakLimiter(sampleRate)
    return inSeries([drive, peaks], () => {
      drive.gain = decibelsToGain(ceiling.value - threshold.value)
      peaks.ceiling = decibelsToGain(ceiling.value)
      peaks.release(release.value)
    })
  },
)
