/*
 * Lifts the treble with a single high shelf at 5500 Hz, by 5.4 dB unless the level is changed.
 */
import { Band } from '../../dsp/filters/Band.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

export const brighter = controlledEffect(
  'brighterfx',
  { level: [0, 18, 5.4] },
  ({ level }, { sampleRate }) => {
    const shelf = new Band(sampleRate)
    return inSeries([shelf], () => shelf.highShelf(5500, level.value, 0.6))
  },
)
