import { QuarterTurn } from '../../dsp/filters/QuarterTurn.ts'
import { Carrier } from '../../dsp/pitch/Carrier.ts'
import { RunningBeat } from '../../time/RunningBeat.ts'
import { controlledEffect } from '../controlledEffect.ts'

/** Beats of a wobble in time with the project: a sixteenth, an eighth, a quarter, a half, a whole note. */
const wobbles = [0.25, 0.5, 1, 2, 4] as const
const frequencyRange = 5000

/**
 * Moves every frequency by the same number of hertz, or both up and down at once as a ring modulator. The sides stay a
 * quarter of a turn apart, which makes the sound wide.
 */
export const spaceShifter = controlledEffect(
  'spaceshifterfx',
  {
    mode: [0, 1, 0],
    mix: [0, 1, 1],
    frequency: [-frequencyRange, frequencyRange, 0.72],
    lfo_amount: [0, 1, 0],
    lfo_rate: [0.01, 5, 2.5],
    lfo_sync: [0, 1, 1],
  },
  ({ mode, mix, frequency, lfo_amount, lfo_rate, lfo_sync }, clock) => {
    const rings = mode.on
    const carrier = new Carrier(clock.sampleRate)
    const beat = new RunningBeat(clock)
    const sides = [new QuarterTurn(), new QuarterTurn()] as const
    const cosines = new Float32Array(128)
    const sines = new Float32Array(128)
    const behind = new Float32Array(128)
    /** Where in its period the wobble stands, from 0 to 1. */
    let wobble = 0

    const frequencyAfter = (frames: number) => {
      const start = beat.next(frames)
      const seconds = frames / clock.sampleRate
      if (lfo_sync.on) {
        const beats = wobbles[Math.min(Math.round(lfo_rate.goal), wobbles.length - 1)] as number
        wobble = ((start + seconds * clock.beatsPerSecond) / beats) % 1
      } else wobble = (wobble + seconds * lfo_rate.value) % 1
      return frequency.value * (1 + lfo_amount.value * Math.sin(2 * Math.PI * wobble))
    }

    const ring = (samples: Float32Array, wave: Float32Array, frames: number) => {
      const step = mix.stepOver(frames)
      let wet = mix.before
      for (let i = 0; i < frames; i++) {
        wet += step
        samples[i] = (samples[i] as number) * (1 - wet + wet * Math.SQRT2 * (wave[i] as number))
      }
    }

    /** `x` and `y` are how far each sample is turned on. */
    const shift = (side: 0 | 1, samples: Float32Array, x: Float32Array, y: Float32Array, frames: number) => {
      sides[side].process(samples, behind, frames)
      const step = mix.stepOver(frames)
      let wet = mix.before
      for (let i = 0; i < frames; i++) {
        wet += step
        samples[i] =
          (behind[i] as number) * (1 - wet + wet * (x[i] as number)) +
          (samples[i] as number) * wet * (y[i] as number)
      }
    }

    return {
      process(left, right, frames) {
        carrier.fill(cosines, sines, frames, frequencyAfter(frames))
        if (rings) {
          ring(left, cosines, frames)
          ring(right, sines, frames)
        } else {
          shift(0, left, cosines, sines, frames)
          for (let i = 0; i < frames; i++) cosines[i] = -(cosines[i] as number)
          shift(1, right, sines, cosines, frames)
        }
      },
      reset() {
        for (const part of [carrier, ...sides]) part.reset()
        wobble = 0
      },
    }
  },
  ['mode'],
)
