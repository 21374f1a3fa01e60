import type { Range } from '../../dsp/Control.ts'
import { DryWet } from '../../dsp/DryWet.ts'
import { StereoVibrato } from '../../dsp/delays/StereoVibrato.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'

const rateRange: Range = [0.1, 20, 0.815]
/** A delay that changes fast is heard as a slide. */
const slow = 0.3
const depthRange = (value: number): Range => [0.00025, 0.012, value, slow]
const longest = 0.032
/** The shortest delay. */
const distance = 0.006
/** With it, sound and copy together are as loud as the sound alone. */
const level = 0.62

export const chorus = controlledEffect(
  'chorusfx',
  { depth: depthRange(0.00206125), rate: rateRange },
  ({ depth, rate }, { sampleRate }, stock) => {
    const copy = new StereoVibrato(stock, sampleRate, longest, 0.12)
    const blend = new DryWet()
    blend.set(level, level)
    return withDry(blend, [copy], () => copy.tune(rate.value, distance + depth.value, depth.value))
  },
)

/** The copies of the two sides swing against each other. */
export const stereoChorus = controlledEffect(
  'stereochorusfx',
  { rate: rateRange, depth: depthRange(0.004), mix: [0, 1, 1] },
  ({ rate, depth, mix }, { sampleRate }, stock) => {
    const copy = new StereoVibrato(stock, sampleRate, longest, 0.5)
    const blend = new DryWet()
    return withDry(blend, [copy], () => {
      copy.tune(rate.value, distance + depth.value / 2, depth.value / 2)
      blend.set(1 - (1 - level) * mix.value, level * mix.value)
    })
  },
)

/** Fast and shallow, at the fixed speed of an organ's scanner. */
export const organChorus = controlledEffect(
  'organchorusfx',
  { depth: [0.0002, 0.001, 0.0004, slow] },
  ({ depth }, { sampleRate }, stock) => {
    const copy = new StereoVibrato(stock, sampleRate, longest, 0.08)
    const blend = new DryWet()
    blend.set(level, level)
    return withDry(blend, [copy], () => copy.tune(6.9, 0.0004 + depth.value, depth.value))
  },
)
