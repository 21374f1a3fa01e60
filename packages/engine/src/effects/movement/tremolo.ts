/*
 * Multiplies both sides by one gain, which a swing moves between 1 and 1 - depth, so the sound
 * never gets louder.
 */
import { Swing } from '../../dsp/Swing.ts'
import { controlledEffect } from '../controlledEffect.ts'

/** Makes a sine almost a square wave. */
const steepest = 30

export const tremolo = controlledEffect(
  'tremolofx',
  { rate: [0.1, 20, 4.575], depth: [0, 1, 0.53], shape: [0, 1, 0] },
  ({ rate, depth, shape }, { sampleRate }) => {
    const swing = new Swing(sampleRate, 0.25)
    swing.depth = 1
    const wave = new Float32Array(128)
    return {
      tune() {
        swing.rate = rate.value
      },
      process(left, right, frames) {
        swing.fill(wave, frames)
        const halfStep = depth.stepOver(frames) / 2
        const shapeStep = shape.stepOver(frames)
        // Depth and shape start from their values before the block and move in equal steps, so
        // that a change makes no click.
        let half = depth.before / 2
        let form = shape.before
        for (let i = 0; i < frames; i++) {
          half += halfStep
          form += shapeStep
          const position = wave[i] as number
          const steepness = steepest * form * form
          // Leaves -1, 0 and 1 in place and pushes the rest outwards: at full shape 0.1 becomes
          // 3.1 / 4 = 0.775.
          const bent = (position * (1 + steepness)) / (1 + steepness * Math.abs(position))
          const gain = 1 - half + half * bent
          left[i] = (left[i] as number) * gain
          right[i] = (right[i] as number) * gain
        }
      },
      reset: () => swing.reset(),
    }
  },
)
