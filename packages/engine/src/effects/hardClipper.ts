import { hardClip } from '../dsp/curves.ts'
import { bendFrom, Distortion } from '../dsp/Distortion.ts'
import { decibelsToGain } from '../dsp/decibels.ts'
import { GlidingGain } from '../dsp/GlidingGain.ts'
import { controlledEffect } from './controlledEffect.ts'
import { inSeries } from './inSeries.ts'

/** Cuts off what exceeds the threshold. */
export const hardClipper = controlledEffect(
  'hardclipper',
  { threshold: [-18, 18, 0] },
  ({ threshold }, _, stock) => {
    const clip = new Distortion(bendFrom(stock, hardClip))
    const volume = new GlidingGain()
    // Filtering rounds the edges of a cut wave to slight peaks, which the second cut removes.
    return inSeries([clip, { process: cutOff, reset() {} }, volume], () => {
      volume.gain = decibelsToGain(threshold.value)
      clip.drive = 1 / volume.gain
    })
  },
)

function cutOff(left: Float32Array, right: Float32Array, frames: number): void {
  for (let i = 0; i < frames; i++) {
    left[i] = hardClip(left[i] as number)
    right[i] = hardClip(right[i] as number)
  }
}
