/*
 * Builds a graphic equalizer from peak filters at fixed frequencies, followed by an output gain.
 * The filters are handed to `Bands` as one part, and each tuning sets them and the volume from the
 * current control values.
 */
import type { Range } from '../../dsp/Control.ts'
import { decibelsToGain } from '../../dsp/decibels.ts'
import { Band } from '../../dsp/filters/Band.ts'
import { Bands } from '../../dsp/filters/Bands.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

const gain: Range = [-18, 18, 0]
const octave = Math.SQRT2

/** Ten bands, each an octave wide. */
export const equalizer = controlledEffect(
  'equalizerfx',
  {
    band1: gain,
    band2: gain,
    band3: gain,
    band4: gain,
    band5: gain,
    band6: gain,
    band7: gain,
    band8: gain,
    band9: gain,
    band10: gain,
    out: gain,
  },
  ({ out, ...gains }, { sampleRate }) => {
    // The position decides the frequency, so the controls have to stay in ascending order: `band1`
    // lies at 31.25 Hz, `band6` at 31.25 × 2^5 = 1000 Hz.
    const bands = Object.values(gains).map((gain, index) => ({
      gain,
      frequency: 31.25 * 2 ** index,
      filter: new Band(sampleRate),
    }))
    const volume = new GlidingGain()
    return inSeries([new Bands(bands.map((band) => band.filter)), volume], () => {
      for (const { gain, frequency, filter } of bands) filter.peak(frequency, octave, gain.value)
      volume.gain = decibelsToGain(out.value)
    })
  },
)
