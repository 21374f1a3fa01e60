/*
 * Two effects around the same speaker: one has a single rate and gives out the speaker alone, the
 * other sets treble and bass separately and can blend in the dry sound.
 */
import { DryWet } from '../../dsp/DryWet.ts'
import { RotarySpeaker } from '../../dsp/delays/RotarySpeaker.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'
import { withDry } from '../withDry.ts'

export const rotary = controlledEffect(
  'rotaryfx',
  { rate: [0.8, 7, 2.66] },
  ({ rate }, { sampleRate }, stock) => {
    const speaker = new RotarySpeaker(stock, sampleRate)
    // The bass turns slower than the treble: 2.66 makes 2.26.
    return inSeries([speaker], () => speaker.tune(rate.value, rate.value * 0.85))
  },
)

export const rotaryPro = controlledEffect(
  'rotaryprofx',
  { treblerate: [0.8, 7, 3], bassrate: [0.1, 2.5, 1.5], treblebassmix: [0, 100, 40], mix: [0, 1, 1] },
  ({ treblerate, bassrate, treblebassmix, mix }, { sampleRate }, stock) => {
    const speaker = new RotarySpeaker(stock, sampleRate)
    const blend = new DryWet()
    return withDry(blend, [speaker], () => {
      const treble = treblebassmix.value / 100
      // Only one level falls at a time: 40 gives 0.8 of the treble and all the bass, 75 all the
      // treble and 0.5 of the bass.
      speaker.tune(treblerate.value, bassrate.value, Math.min(1, 2 * treble), Math.min(1, 2 - 2 * treble))
      blend.setPowerMix(mix.value)
    })
  },
)
