import { Biquad } from '../../dsp/filters/Biquad.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

interface Type {
  readonly shape: (filter: Biquad, next: Biquad, frequency: number) => void
  readonly gain: number
}

/** Leaves a band around the frequency, which is the quieter the narrower it is. */
const nasal = (q: number): Type => ({
  shape(filter, next, frequency) {
    filter.bandpass(frequency, q)
    next.bandpass(frequency, q)
  },
  gain: 2 * Math.sqrt(q),
})

/** Muffled, hollow, and three degrees of nasal. */
const types: readonly Type[] = [
  {
    shape(filter, next, frequency) {
      filter.lowpass(frequency, 0.5412)
      next.lowpass(frequency, 1.3066)
    },
    gain: 1,
  },
  {
    shape(filter, next, frequency) {
      filter.peak(frequency, 0.5, -18)
      next.peak(frequency, 1.2, -18)
    },
    gain: 1.2,
  },
  nasal(0.7),
  nasal(1.5),
  nasal(4),
]

/** A filter whose frequency is moved by hand. */
export const sweep = controlledEffect(
  'sweepfx',
  { frequency: [10, 22050, 8000, 0.06], type: [0, types.length - 1, 0] },
  ({ frequency, type }, { sampleRate }) => {
    const { shape, gain } = types[type.choice] as Type
    const first = new Biquad(sampleRate)
    const second = new Biquad(sampleRate)
    const volume = new GlidingGain()
    volume.gain = gain
    return inSeries([first, second, volume], () => shape(first, second, frequency.value))
  },
  ['type'],
)
