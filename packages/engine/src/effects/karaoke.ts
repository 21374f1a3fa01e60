/*
 * Subtracts the mean of both channels from each, then low-passes that same mean and adds it back
 * to both.
 */
import { Biquad } from '../dsp/Biquad.ts'
import { controlledEffect } from './controlledEffect.ts'

/** Takes away what both channels have in common, as lead voices mostly are, but not the bass. */
export const karaoke = controlledEffect('karaokefx', { bass: [80, 500, 200] }, ({ bass }, { sampleRate }) => {
  const lowpass = new Biquad(sampleRate)
  // Holds 128 frames, as the spare does, so a block must not be longer.
  const middle = new Float32Array(128)
  const spare = new Float32Array(128)
  return {
    tune: () => lowpass.lowpass(bass.value),
    process(left, right, frames) {
      for (let i = 0; i < frames; i++) middle[i] = ((left[i] as number) + (right[i] as number)) / 2
      for (let i = 0; i < frames; i++) {
        // With 0.8 and 0.2 the mean is 0.5, which leaves 0.3 and -0.3.
        left[i] = (left[i] as number) - (middle[i] as number)
        right[i] = (right[i] as number) - (middle[i] as number)
      }
      // Overwrites the mean, so the subtraction has to be done by now.
      lowpass.process(middle, spare, frames)
      for (let i = 0; i < frames; i++) {
        left[i] = (left[i] as number) + (middle[i] as number)
        right[i] = (right[i] as number) + (middle[i] as number)
      }
    },
    reset: () => lowpass.reset(),
  }
})
