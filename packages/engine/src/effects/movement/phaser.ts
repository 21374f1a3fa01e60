/*
 * Runs each side through its own allpasses, whose frequency follows a swing, and blends the result
 * with the dry sound; where the two meet in opposite phase, a notch appears. Each block fills the
 * swing first and then filters in short steps.
 */
import { DryWet } from '../../dsp/DryWet.ts'
import { Allpasses } from '../../dsp/filters/Allpasses.ts'
import { Swing } from '../../dsp/Swing.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'

const middle = 650
/**
 * The frequency is worked out once for this many frames, so a block of 128 needs 8 powers of two
 * per side.
 */
const stepFrames = 16

/** Notches that wander up and down: the deeper, the further, and the sharper the peaks between them. */
export const phaser = controlledEffect(
  'phaserfx',
  { rate: [0.1, 20, 1.299], depth: [0, 0.9, 0.36], mix: [0, 1, 0.5] },
  ({ rate, depth, mix }, { sampleRate }) => {
    // The second side runs 0.18 of a period apart, so the notches of both sides differ.
    const sides = [0, 0.18].map((phase) => ({
      swing: new Swing(sampleRate, phase),
      allpasses: new Allpasses(sampleRate),
    }))
    const octaves = new Float32Array(128)
    const blend = new DryWet()
    const sweep = {
      process(left: Float32Array, right: Float32Array, frames: number) {
        for (let side = 0; side < sides.length; side++) {
          const { swing, allpasses } = sides[side] as (typeof sides)[number]
          swing.fill(octaves, frames)
          for (let from = 0; from < frames; from += stepFrames) {
            const to = Math.min(frames, from + stepFrames)
            const frequency = middle * 2 ** (octaves[to - 1] as number)
            allpasses.process(
              side === 0 ? left : right,
              from,
              to,
              frequency,
              (depth.before + depth.stepOver(frames) * to) * 0.75,
            )
          }
        }
      },
      reset() {
        for (const { swing, allpasses } of sides) {
          swing.reset()
          allpasses.reset()
        }
      },
    }
    return withDry(blend, [sweep], () => {
      for (const { swing } of sides) {
        swing.rate = rate.value
        // Even at depth 0 the sweep covers half an octave to either side; at 0.9 it is 2.3
        // octaves, from about 132 to 3200 Hz.
        swing.depth = 0.5 + depth.value * 2
      }
      blend.setPowerMix(mix.value)
    })
  },
)
