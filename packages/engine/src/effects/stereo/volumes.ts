/*
 * Gains set in decibels, two of them with a mute. Each effect also hands out its gain as `level`,
 * beside the processor that runs it.
 */
import type { Range } from '../../dsp/Control.ts'
import { decibelsToGain } from '../../dsp/decibels.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

export const volume = controlledEffect('volume2fx', { volume: [-18, 18, 0] }, ({ volume }) => {
  const gain = new GlidingGain()
  const processor = inSeries([gain], () => {
    gain.gain = decibelsToGain(volume.value)
  })
  return { ...processor, level: gain }
})

/**
 * Makes effects that differ in nothing but their name.
 */
const mutable = (name: string) => {
  const range: Range = [-36, 36, 0]
  return controlledEffect(name, { volume: range, muted: [0, 1, 0] }, ({ volume, muted }) => {
    const gain = new GlidingGain()
    const processor = inSeries([gain], () => {
      // Muting multiplies by zero, as no volume in decibels would reach silence: the lowest, -36,
      // still leaves about 0.016.
      gain.gain = decibelsToGain(volume.value) * (1 - muted.value)
    })
    return { ...processor, level: gain }
  })
}

export const mutableVolume = mutable('volumefx')
export const namedVolume = mutable('namedvolumefx')
