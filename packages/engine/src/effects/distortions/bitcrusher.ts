/*
 * Rounds samples to a coarse grid and repeats each rounded pair for a run of frames. The held pair
 * and its countdown outlive a call, so a run can span two blocks.
 */
import { controlledEffect } from '../controlledEffect.ts'

/** Coarse samples, each held for a while. What folds back is the point of it. */
export const bitcrusher = controlledEffect(
  'bitcrusherfx',
  { bitdepth: [2, 12, 8], downsampling: [1, 60, 20] },
  ({ bitdepth, downsampling }) => {
    const held = { left: 0, right: 0, frames: 0 }
    return {
      process(left, right, frames) {
        // Levels on each side of zero: a bit depth of 3 gives 2 ** 2 = 4 and so steps of 0.25.
        const levels = 2 ** (Math.round(bitdepth.goal) - 1)
        const length = Math.round(downsampling.goal)
        for (let i = 0; i < frames; i++) {
          if (held.frames <= 0) {
            held.left = Math.round((left[i] as number) * levels) / levels
            held.right = Math.round((right[i] as number) * levels) / levels
            held.frames = length
          }
          held.frames--
          left[i] = held.left
          right[i] = held.right
        }
      },
      reset() {
        held.left = 0
        held.right = 0
        held.frames = 0
      },
    }
  },
)
