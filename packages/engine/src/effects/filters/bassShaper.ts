import { decibelsToGain } from '../../dsp/decibels.ts'
import { Band } from '../../dsp/filters/Band.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

const resonances = [0.8, 1.5, 3]
/** Below it the cut is off. */
const lowestCut = 21

/** A low cut that lifts what lies just above it, and a shelf for the low end. */
export const bassShaper = controlledEffect(
  'bassshaperfx',
  { resonance: [0, 2, 1], frequency: [20, 90, 50], lowend: [-8, 8, -3.5], gain: [-18, 18, -2] },
  ({ resonance, frequency, lowend, gain }, { sampleRate }) => {
    const cut = new Band(sampleRate)
    const shelf = new Band(sampleRate)
    const volume = new GlidingGain()
    return inSeries([cut, shelf, volume], () => {
      if (frequency.value < lowestCut) cut.off()
      else cut.highpass(frequency.value, resonances[resonance.choice])
      shelf.lowShelf(160, lowend.value)
      volume.gain = decibelsToGain(gain.value)
    })
  },
)
