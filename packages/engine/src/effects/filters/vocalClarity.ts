import { Band } from '../../dsp/filters/Band.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

/** Takes the mud out of a voice, around the frequency that fits its range, and lifts its consonants. */
export const vocalClarity = controlledEffect(
  'vocalclarityfx',
  { clarity: [0, 12, 6], frequency: [150, 350, 250], presence: [0, 1, 0.2] },
  ({ clarity, frequency, presence }, { sampleRate }) => {
    const mud = new Band(sampleRate)
    const air = new Band(sampleRate)
    const consonants = new Band(sampleRate)
    return inSeries([mud, air, consonants], () => {
      mud.peak(frequency.value, 0.9, -clarity.value * 0.7)
      air.highShelf(8000, clarity.value * 0.35)
      consonants.peak(3800, 0.8, presence.value * 9)
    })
  },
)
