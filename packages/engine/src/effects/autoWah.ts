/*
 * Sweeps a resonant band up and down through the sound and blends it with the dry signal. In each
 * block the swing fills a row of positions, the two filters follow them, and their band outputs
 * replace the input in place.
 */
import { DryWet } from '../dsp/DryWet.ts'
import { StateVariableFilter } from '../dsp/StateVariableFilter.ts'
import { Swing } from '../dsp/Swing.ts'
import { controlledEffect } from './controlledEffect.ts'
import { withDry } from './withDry.ts'

const middle = 850
/**
 * Positions count in octaves around the middle: 1.3 gives about 2093 Hz, -1.3 about 345.
 */
const octaves = 1.3
const resonance = 3.5
const stepFrames = 8
/** A narrow band is quieter than the whole sound. */
const loudness = 2.5

export const autoWah = controlledEffect(
  'autowahfx',
  { rate: [0.1, 20, 4.92], mix: [0, 1, 0.68] },
  ({ rate, mix }, { sampleRate }) => {
    const swing = new Swing(sampleRate, 0.75)
    swing.depth = octaves
    // As long as the longest block, and made here because process must not allocate.
    const positions = new Float32Array(128)
    const leftFilter = new StateVariableFilter(sampleRate)
    const rightFilter = new StateVariableFilter(sampleRate)
    const blend = new DryWet()
    const wah = {
      process(left: Float32Array, right: Float32Array, frames: number) {
        swing.fill(positions, frames)
        for (let i = 0; i < frames; i++) {
          // Tuning each eighth frame saves work: 16 times in a block of 128. The count starts at 0
          // in each block, so even a short one is tuned at its first frame.
          if (i % stepFrames === 0) {
            const frequency = middle * 2 ** (positions[i] as number)
            leftFilter.tune(frequency, resonance)
            rightFilter.tune(frequency, resonance)
          }
          leftFilter.next(left[i] as number)
          rightFilter.next(right[i] as number)
          left[i] = leftFilter.band * loudness
          right[i] = rightFilter.band * loudness
        }
      },
      reset() {
        for (const part of [swing, leftFilter, rightFilter]) part.reset()
      },
    }
    return withDry(blend, [wah], () => {
      swing.rate = rate.value
      blend.setPowerMix(mix.value)
    })
  },
)
