/*
 * Moves the sound between left and right: a swing fills in one position per frame, and the gains
 * of both sides are derived from it.
 */
import { Swing } from '../../dsp/Swing.ts'
import { controlledEffect } from '../controlledEffect.ts'

export const autoPan = controlledEffect(
  'autopanfx',
  { depth: [0, 1, 0.66], rate: [0.1, 20, 7.72] },
  ({ depth, rate }, { sampleRate }) => {
    const swing = new Swing(sampleRate)
    const pan = new Float32Array(128)
    return {
      tune() {
        swing.rate = rate.value
        swing.depth = depth.value
      },
      process(left, right, frames) {
        swing.fill(pan, frames)
        for (let i = 0; i < frames; i++) {
          // At 0 both gains are 1; at 1 the left is silent and the right gets 1.414.
          const position = pan[i] as number
          // The powers of both sides add up to the same at any place.
          left[i] = (left[i] as number) * Math.sqrt(Math.max(0, 1 - position))
          right[i] = (right[i] as number) * Math.sqrt(Math.max(0, 1 + position))
        }
      },
      reset: () => swing.reset(),
    }
  },
)
