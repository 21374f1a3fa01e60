/*
 * Moves the loudness up and down with a swing, whose sine is bent towards a square as the shape
 * grows.
 */
import { Swing } from '../dsp/Swing.ts'
import { controlledEffect } from './controlledEffect.ts'

/** From a sine to a wave that is almost square. */
const steepest = 9

export const tremolo = controlledEffect(
  'tremolofx',
  { rate: [0.1, 20, 4.575], depth: [0, 1, 0.53], shape: [0, 1, 0] },
  ({ rate, depth, shape }, { sampleRate }) => {
    const swing = new Swing(sampleRate, 0.25)
    const wave = new Float32Array(128)
    return {
      tune() {
        swing.rate = rate.value
        // Squared, so that the lower half of the control changes little: a shape of 0.5 gives 3,
        // not 5.
        swing.depth = 1 + (steepest - 1) * shape.value ** 2
      },
      process(left, right, frames) {
        // Divides the bent wave so that its peaks reach 1 again.
        const highest = shape.value === 0 ? 1 : Math.tanh(swing.depth)
        swing.fill(wave, frames)
        // Half the depth on either side of the centre keeps the peak at 1 and the trough at 1 -
        // depth, 0.47 by default. Stepping it by sample avoids jumps between blocks.
        const step = depth.stepOver(frames) / 2
        let half = depth.before / 2
        for (let i = 0; i < frames; i++) {
          half += step
          const position = wave[i] as number
          const bent = shape.value === 0 ? position : Math.tanh(position) / highest
          const gain = 1 - half + half * bent
          left[i] = (left[i] as number) * gain
          right[i] = (right[i] as number) * gain
        }
      },
      reset: () => swing.reset(),
    }
  },
)
