import { Band } from '../../dsp/filters/Band.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

/** Resonances of the filters in a row that together keep their passband even, for 12, 24 and 48 dB an octave. */
const gentle = [Math.SQRT1_2]
const steep = [0.5412, 1.3066]
const steepest = [0.5098, 0.6013, 0.9, 2.5629]

const lowOff = 22
const highOff = 200000 / 11

/** A low cut and a high cut. */
export const cutFilter = controlledEffect(
  'filterfx',
  { low: [20, 5000, 20, 0.06], high: [500, 20000, 20000, 0.06], DB: [12, 48, 24] },
  ({ low, high, DB }, { sampleRate }) => {
    const lowCuts = steepest.map(() => new Band(sampleRate))
    const highCuts = steepest.map(() => new Band(sampleRate))
    return inSeries([...lowCuts, ...highCuts], () => {
      const qs = DB.goal < 18 ? gentle : DB.goal < 36 ? steep : steepest
      for (let i = 0; i < steepest.length; i++) {
        if (i < qs.length && low.value > lowOff) lowCuts[i]?.highpass(low.value, qs[i])
        else lowCuts[i]?.off()
        if (i < qs.length && high.value < highOff) highCuts[i]?.lowpass(high.value, qs[i])
        else highCuts[i]?.off()
      }
    })
  },
)
