/*
 * Splits each block at the cutoff, compares the peaks of both parts in short steps, and turns down
 * only the treble. The treble stays in the caller's buffers while the rest waits in the crossover,
 * to be added back at the end.
 */
import { gainToDecibels } from '../../dsp/decibels.ts'
import { GainRider, PeakHold, ramp, stepFrames } from '../../dsp/dynamics/GainRider.ts'
import { Crossover } from '../../dsp/filters/Crossover.ts'
import { mix } from '../../dsp/sound.ts'
import { controlledEffect } from '../controlledEffect.ts'

/**
 * The deepest cut, in decibels.
 */
const most = 18
/**
 * Added to both peaks, so that silence compares as 0 dB and not as a division by zero.
 */
const quietest = 1e-4

/**
 * Turns the treble down while it is louder than the rest of the voice by more than the threshold. That marks an "s"
 * whether the voice is loud or soft.
 */
export const deEsser = controlledEffect(
  'deesserfx',
  { cutoff: [1000, 12000, 7000], threshold: [-20, 10, 6] },
  ({ cutoff, threshold }, { sampleRate }) => {
    const rest = new Crossover(sampleRate)
    const treblePeaks = new PeakHold(sampleRate)
    const restPeaks = new PeakHold(sampleRate)
    const rider = new GainRider(sampleRate)
    rider.tune(0.001, 0.04)
    return {
      tune: () => rest.tune(cutoff.value),
      process(left, right, frames) {
        rest.split(left, right, frames)
        for (let from = 0; from < frames; from += stepFrames) {
          const to = Math.min(frames, from + stepFrames)
          const treble = treblePeaks.next(left, right, from, to)
          const others = restPeaks.next(rest.left, rest.right, from, to)
          // Treble peaking at 0.5 over a rest of 0.1 is about 14 dB louder; with a threshold of 6,
          // that asks for a cut of 8.
          const above = gainToDecibels((treble + quietest) / (others + quietest)) - threshold.value
          // Read before the rider moves on, so that the ramp starts where the last one ended.
          const before = rider.gain
          const gain = rider.next(Math.min(most, Math.max(0, above)), to - from)
          ramp(left, right, from, to, before, gain)
        }
        mix(rest.left, left, frames, 1, 1)
        mix(rest.right, right, frames, 1, 1)
      },
      reset() {
        for (const part of [rest, treblePeaks, restPeaks, rider]) part.reset()
      },
    }
  },
)
