/*
 * Shapes bass and treble with two shelves in series, at 220 and 3200 Hz, which leave the sound
 * between them nearly alone.
 */
import { Band } from '../../dsp/filters/Band.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

export const twoBandEqualizer = controlledEffect(
  'basicampfx',
  { bass: [-18, 18, 0], treble: [-18, 18, 0] },
  ({ bass, treble }, { sampleRate }) => {
    const low = new Band(sampleRate)
    const high = new Band(sampleRate)
    return inSeries([low, high], () => {
      low.lowShelf(220, bass.value)
      high.highShelf(3200, treble.value)
    })
  },
)
