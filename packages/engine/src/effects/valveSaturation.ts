/*
 * Drives the sound through a valve curve, cuts both ends of the spectrum and mixes the result with
 * the dry sound.
 */
import { Cuts } from '../dsp/Cuts.ts'
import { valve } from '../dsp/curves.ts'
import { bendFrom, Distortion, writeBend } from '../dsp/Distortion.ts'
import { DryWet } from '../dsp/DryWet.ts'
import { controlledEffect } from './controlledEffect.ts'
import { withDry } from './withDry.ts'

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
    // A copy of its own, because a change of bias overwrites it in place.
    const bend = bendFrom(stock, valve(0)).slice()
    const saturation = new Distortion(bend)
    saturation.bent = 1.5 / drive
    const cuts = new Cuts(sampleRate)
    const blend = new DryWet(new Distortion())
    const state = { bias: 0 }
    return withDry(blend, [saturation, cuts], () => {
      saturation.drive = gain.value * drive
      // The curve is written anew only when the bias has changed. The state starts at 0 to match
      // the curve above, so the default of 0.1 is written at the first tuning, as valve(0.4).
      if (bias.value !== state.bias) writeBend(valve(bias.value * drive), bend)
      state.bias = bias.value
      cuts.tune(highpass.value, lowpass.value)
      blend.setMix(mix.value)
    })
  },
)
