/*
 * Combines a low shelf, three peaks and a high shelf, each with its own frequency, Q and gain,
 * into one part. The controls are already in hertz and decibels, so tuning passes them on
 * unchanged, apart from the Q of the shelves. There is no output gain.
 */
import type { Range } from '../../dsp/Control.ts'
import { Band } from '../../dsp/filters/Band.ts'
import { Bands } from '../../dsp/filters/Bands.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

const frequency = (value: number): Range => [20, 20000, value]
const q: Range = [0.5, 10, 1]
/**
 * Cuts reach much deeper than boosts, so that a narrow band can all but remove a tone.
 */
const gain: Range = [-40, 18, 0]

/** At a q of 1 a shelf has no bump. */
const shelfQ = (q: number) => q * Math.SQRT1_2

export const visualEqualizer = controlledEffect(
  'visualequalizerfx',
  {
    lowshelf_frequency: frequency(50),
    lowshelf_q: q,
    lowshelf_gain: gain,
    low_frequency: frequency(200),
    low_q: q,
    low_gain: gain,
    mid_frequency: frequency(500),
    mid_q: q,
    mid_gain: gain,
    high_frequency: frequency(2000),
    high_q: q,
    high_gain: gain,
    highshelf_frequency: frequency(5000),
    highshelf_q: q,
    highshelf_gain: gain,
  },
  (controls, { sampleRate }) => {
    const lowShelf = new Band(sampleRate)
    const low = new Band(sampleRate)
    const middle = new Band(sampleRate)
    const high = new Band(sampleRate)
    const highShelf = new Band(sampleRate)
    return inSeries([new Bands([lowShelf, low, middle, high, highShelf])], () => {
      const c = controls
      // The shelf's Q is scaled: 1 becomes about 0.71, and the limits 0.5 and 10 become about 0.35
      // and 7.07.
      lowShelf.lowShelf(c.lowshelf_frequency.value, c.lowshelf_gain.value, shelfQ(c.lowshelf_q.value))
      low.peak(c.low_frequency.value, c.low_q.value, c.low_gain.value)
      middle.peak(c.mid_frequency.value, c.mid_q.value, c.mid_gain.value)
      high.peak(c.high_frequency.value, c.high_q.value, c.high_gain.value)
      highShelf.highShelf(c.highshelf_frequency.value, c.highshelf_gain.value, shelfQ(c.highshelf_q.value))
    })
  },
)
