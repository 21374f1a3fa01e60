/*
 * Bends the sound by a soft or a hard curve and adds the result to the plain signal.
 */
import { hardClip, softClip } from '../dsp/curves.ts'
import { bendFrom, Distortion } from '../dsp/Distortion.ts'
import { controlledEffect } from './controlledEffect.ts'
import { inSeries } from './inSeries.ts'

export const clipper = controlledEffect(
  'clipfx',
  { mix: [0, 1, 0.5], amount: [0.0005, 42, 10], makeupfactor: [0, 1, 0.18], type: [0, 1, 0] },
  ({ mix, amount, makeupfactor, type }, _, stock) => {
    // Both curves are fetched at the start, so a switch of type while sounding just swaps them.
    const soft = bendFrom(stock, softClip)
    const hard = bendFrom(stock, hardClip)
    const clip = new Distortion(soft)
    // Must agree with the curve given to clip above, or the first switch would be missed.
    const state = { hard: false }
    return inSeries([clip], () => {
      if (type.on !== state.hard) clip.bendBy(type.on ? hard : soft)
      state.hard = type.on
      clip.drive = amount.value
      // The makeup factor scales the bent part alone: at the start values bent is 0.09 and plain
      // 0.5.
      clip.bent = mix.value * makeupfactor.value
      clip.plain = 1 - mix.value
    })
  },
)
