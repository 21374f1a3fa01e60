/*
 * Splits the sound into what the channels share and what differs, keeps the difference, and adds
 * back only the low part of the shared sound.
 */
import { Biquad } from '../../dsp/filters/Biquad.ts'
import { mix } from '../../dsp/sound.ts'
import { controlledEffect } from '../controlledEffect.ts'

/** Takes away what both channels have in common, as lead voices mostly are, but not the bass. */
export const karaoke = controlledEffect('karaokefx', { bass: [80, 500, 200] }, ({ bass }, { sampleRate }) => {
  const lowpass = new Biquad(sampleRate)
  const middle = new Float32Array(128)
  const spare = new Float32Array(128)
  return {
    tune: () => lowpass.lowpass(bass.value),
    process(left, right, frames) {
      for (let i = 0; i < frames; i++) {
        // Both are read before either is overwritten. With 0.6 and 0.2 the middle is 0.4 and the
        // sides are 0.2 and -0.2.
        const l = left[i] as number
        const r = right[i] as number
        middle[i] = (l + r) / 2
        left[i] = (l - r) / 2
        right[i] = (r - l) / 2
      }
      lowpass.process(middle, spare, frames)
      mix(middle, left, frames, 1, 1)
      mix(middle, right, frames, 1, 1)
    },
    reset: () => lowpass.reset(),
  }
})
