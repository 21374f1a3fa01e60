/*
 * Turns a named preset and two percentages into the settings of one compressor. The preset fixes
 * ratio, knee and timing, amount lowers the threshold, and range limits what may be taken away.
 */
import { Compressor } from '../../dsp/dynamics/Compressor.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

/**
 * The control selects by position, so reordering these changes which preset a number means; new
 * ones belong at the end.
 */
const presets = [
  { name: 'basic', ratio: 3, knee: 8, attack: 0.01, release: 0.12 },
  { name: 'hard', ratio: 10, knee: 2, attack: 0.003, release: 0.08 },
  { name: 'vocals1', ratio: 3, knee: 10, attack: 0.006, release: 0.1 },
  { name: 'vocals2', ratio: 5, knee: 6, attack: 0.002, release: 0.2 },
  { name: 'drums1', ratio: 4, knee: 4, attack: 0.02, release: 0.06 },
  { name: 'drums2', ratio: 8, knee: 2, attack: 0.008, release: 0.04 },
  { name: 'fastattack', ratio: 4, knee: 6, attack: 0.0005, release: 0.1 },
  { name: 'slowattack', ratio: 4, knee: 6, attack: 0.05, release: 0.15 },
] as const

const deepestThreshold = -44
const widestRange = 24
/** A share of the most that can be taken away comes back as gain. */
const makeupShare = 0.6

export const compressorTwo = controlledEffect(
  'compressortwo',
  { preset: [0, presets.length - 1, 0], amount: [0, 100, 50], range: [0, 100, 50] },
  ({ preset, amount, range }, { sampleRate }) => {
    const compressor = new Compressor(sampleRate)
    return inSeries([compressor], () => {
      const shape = presets[preset.choice] ?? presets[0]
      const threshold = (amount.value / 100) * deepestThreshold
      const most = (range.value / 100) * widestRange
      // What a peak at 0 dB would lose, capped by the range. By default the threshold is -22 and
      // the ratio 3, so 14.7 dB meets a cap of 12, and 0.6 * 12 = 7.2 dB comes back.
      const makeup = makeupShare * Math.min(most, -threshold * (1 - 1 / shape.ratio))
      compressor.tune({ ...shape, threshold, range: most, makeup })
    })
  },
)
