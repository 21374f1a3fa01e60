import { Compressor } from '../../dsp/dynamics/Compressor.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

const threshold = -22
/** Sound that peaks here keeps its level, whatever the ratio. */
const kept = -10

/** Compression with a single control. */
export const compressorOne = controlledEffect(
  'compressorfx',
  { rate: [1, 20, 3.0691] },
  ({ rate }, { sampleRate }) => {
    const compressor = new Compressor(sampleRate)
    return inSeries([compressor], () => {
      const ratio = rate.value
      const makeup = (kept - threshold) * (1 - 1 / ratio)
      compressor.tune({ threshold, ratio, knee: 8, attack: 0.008, release: 0.12, makeup })
    })
  },
)
