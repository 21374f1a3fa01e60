/*
 * Offers three peak filters whose frequency, gain and width can be set, followed by an output
 * gain. Frequencies and widths arrive as shares from 0 to 1 and are turned into hertz and Q at
 * each tuning.
 */
import type { Range } from '../../dsp/Control.ts'
import { decibelsToGain } from '../../dsp/decibels.ts'
import { Band } from '../../dsp/filters/Band.ts'
import { Bands } from '../../dsp/filters/Bands.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

const share: Range = [0, 1, 0.5]
const gain: Range = [-18, 18, 0]

/** From two octaves and a half to a third of one. */
const qOf = (width: number) => 4.3 * 0.115 ** width

export const parametricEqualizer = controlledEffect(
  'parametricequalizerfx',
  {
    lowfreq: share,
    midfreq: share,
    highfreq: share,
    lowgain: gain,
    midgain: gain,
    highgain: gain,
    lowwidth: share,
    midwidth: share,
    highwidth: share,
    out: gain,
  },
  (controls, { sampleRate }) => {
    const low = new Band(sampleRate)
    const middle = new Band(sampleRate)
    const high = new Band(sampleRate)
    const volume = new GlidingGain()
    return inSeries([new Bands([low, middle, high]), volume], () => {
      const { lowfreq, midfreq, highfreq, lowgain, midgain, highgain, lowwidth, midwidth, highwidth, out } =
        controls
      // The three ranges adjoin without overlapping: 40 to 250, 250 to 1500 and 1500 to 10000 Hz.
      // At a share of 0.5 the peaks lie at 145, 875 and 5750 Hz, with a Q of about 1.46.
      low.peak(40 + lowfreq.value * 210, qOf(lowwidth.value), lowgain.value)
      middle.peak(250 + midfreq.value * 1250, qOf(midwidth.value), midgain.value)
      high.peak(1500 + highfreq.value * 8500, qOf(highwidth.value), highgain.value)
      volume.gain = decibelsToGain(out.value)
    })
  },
)
