/*
 * Blends a plain and a clipped share of the sound within one distortion. The curve is chosen while
 * the effect is built, the levels whenever it is tuned.
 */
import { bendFrom } from '../../dsp/valves/Bend.ts'
import { hardClip, softClip } from '../../dsp/valves/curves.ts'
import { Distortion } from '../../dsp/valves/Distortion.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

export const clipper = controlledEffect(
  'clipfx',
  { mix: [0, 1, 0.5], amount: [0.0005, 42, 10], makeupfactor: [0, 1, 0.18], type: [0, 1, 0] },
  ({ mix, amount, makeupfactor, type }, _, stock) => {
    const clip = new Distortion(bendFrom(stock, type.on ? hardClip : softClip))
    return inSeries([clip], () => {
      clip.drive = amount.value
      // Makeup scales the bent share alone: the defaults give 0.5 * 0.18 = 0.09 bent beside 0.5
      // plain.
      clip.bent = mix.value * makeupfactor.value
      clip.plain = 1 - mix.value
    })
  },
  ['type'],
)
