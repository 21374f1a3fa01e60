import { Echo } from '../../dsp/delays/Echo.ts'
import { Biquad } from '../../dsp/filters/Biquad.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { controlledEffect } from '../controlledEffect.ts'

/** Seconds by which the added side sound is late. */
const lateness = 0.011

/** Gives the two sides what they don't have in common: added to one and taken from the other, it is gone in mono. */
export const stereoSpreader = controlledEffect(
  'stereospreaderfx',
  { width: [0, 1, 0.5] },
  ({ width }, { sampleRate }, stock) => {
    const echo = new Echo(stock, sampleRate, lateness * 2)
    echo.delay = lateness * sampleRate
    const highpass = new Biquad(sampleRate)
    highpass.highpass(250)
    const gain = new GlidingGain()
    const side = new Float32Array(128)
    const spare = new Float32Array(128)
    return {
      tune() {
        gain.gain = width.value * 0.7
      },
      process(left, right, frames) {
        echo.read(side, frames)
        for (let i = 0; i < frames; i++) spare[i] = ((left[i] as number) + (right[i] as number)) / 2
        echo.write(spare, frames)
        highpass.process(side, spare, frames)
        gain.process(side, spare, frames)
        for (let i = 0; i < frames; i++) {
          left[i] = (left[i] as number) + (side[i] as number)
          right[i] = (right[i] as number) - (side[i] as number)
        }
      },
      reset() {
        for (const part of [echo, highpass, gain]) part.reset()
      },
    }
  },
)
