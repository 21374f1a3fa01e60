/*
 * Sweeps a resonant bandpass up and down around a middle frequency and blends the result with the
 * dry sound. In each block the swing moves first, the filter is then tuned to it, and only then
 * does it run.
 */
import { DryWet } from '../../dsp/DryWet.ts'
import { Biquad } from '../../dsp/filters/Biquad.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { Swing } from '../../dsp/Swing.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'

const middle = 850
const octaves = 1.3
const resonance = 3.5
/** A narrow band is quieter than the whole sound. */
const loudness = 2.5

export const autoWah = controlledEffect(
  'autowahfx',
  { rate: [0.1, 20, 4.92], mix: [0, 1, 0.68] },
  ({ rate, mix }, { sampleRate }) => {
    const swing = new Swing(sampleRate, 0.75)
    swing.depth = octaves
    const positions = new Float32Array(128)
    const filter = new Biquad(sampleRate)
    const volume = new GlidingGain()
    volume.gain = loudness
    const blend = new DryWet()
    const wah = {
      process(left: Float32Array, right: Float32Array, frames: number) {
        swing.fill(positions, frames)
        // Tuned once a block, to the swing's last position: 0 gives 850 Hz and 1.3 gives 850 ×
        // 2^1.3, about 2093 Hz.
        filter.bandpass(middle * 2 ** (positions[frames - 1] as number), resonance)
        filter.process(left, right, frames)
      },
      reset() {
        swing.reset()
        filter.reset()
      },
    }
    return withDry(blend, [wah, volume], () => {
      swing.rate = rate.value
      blend.setPowerMix(mix.value)
    })
  },
)
