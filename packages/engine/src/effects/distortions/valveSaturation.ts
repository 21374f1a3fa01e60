/*
 * Saturates sound with a biased soft curve, then cuts both ends of its spectrum. The dry path has
 * a curveless distortion with the same "times" as the valve, and mix blends the two.
 */
import { DryWet } from '../../dsp/DryWet.ts'
import { Cuts } from '../../dsp/filters/Cuts.ts'
import { bendFrom } from '../../dsp/valves/Bend.ts'
import { softClip } from '../../dsp/valves/curves.ts'
import { Distortion } from '../../dsp/valves/Distortion.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'

const drive = 4

export const valveSaturation = controlledEffect(
  'tubesaturationfx',
  {
    gain: [0.001, 3, 1],
    highpass: [0, 800, 0],
    lowpass: [500, 24000, 16000],
    mix: [0, 1, 0.6],
    bias: [0, 0.2, 0.1],
  },
  ({ gain, highpass, lowpass, mix, bias }, { sampleRate }, stock) => {
    const valve = new Distortion(bendFrom(stock, softClip))
    const plain = new Distortion()
    valve.times = 2
    plain.times = 2
    // A fixed level of 0.375 for the bent sound, so raising the gain also makes soft sound louder.
    valve.bent = 1.5 / drive
    const cuts = new Cuts(sampleRate)
    const blend = new DryWet(plain)
    return withDry(blend, [valve, cuts], () => {
      valve.drive = gain.value * drive
      // Scaled by the constant and not by the gain: a bias of 0.1 is 0.4 at any gain.
      valve.bias = bias.value * drive
      cuts.tune(highpass.value, lowpass.value)
      blend.setMix(mix.value)
    })
  },
)
