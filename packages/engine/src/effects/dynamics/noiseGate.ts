/*
 * Turns sound down while its peaks stay below a threshold. Each short step finds a peak, renews or
 * runs down a countdown of open frames, and glides the gain accordingly. The countdown carries
 * over between blocks and doubles as the memory of whether the gate is open.
 */
import { decibelsToGain } from '../../dsp/decibels.ts'
import { GainRider, PeakHold, ramp, stepFrames } from '../../dsp/dynamics/GainRider.ts'
import { controlledEffect } from '../controlledEffect.ts'

/** Decibels that a closed gate takes away. */
const closed = 90
/** An open gate closes this much below its threshold, so that it doesn't flutter. */
const closesBelow = decibelsToGain(-4)

export const noiseGate = controlledEffect(
  'noisegatefx',
  { attack: [0.001, 0.1, 0.003], release: [0.001, 1, 0.01], threshold: [-100, 0, -40], hold: [0, 1, 0.04] },
  ({ attack, release, threshold, hold }, { sampleRate }) => {
    const peaks = new PeakHold(sampleRate)
    const rider = new GainRider(sampleRate)
    // The threshold is a plain gain here, set by tune. Before that it is 0, which even silence
    // reaches.
    const state = { openFrames: 0, threshold: 0 }
    return {
      tune() {
        // Closing takes more away, opening gives it back.
        rider.tune(release.value, attack.value / 4)
        state.threshold = decibelsToGain(threshold.value)
      },
      process(left, right, frames) {
        for (let from = 0; from < frames; from += stepFrames) {
          const to = Math.min(frames, from + stepFrames)
          const peak = peaks.next(left, right, from, to)
          // With a threshold of -40 dB the gate opens at -40 and is renewed down to -44.
          const needed = state.openFrames > 0 ? state.threshold * closesBelow : state.threshold
          // The extra frame keeps the count above zero when hold is 0, so a loud step still opens
          // the gate.
          if (peak >= needed) state.openFrames = Math.ceil(hold.value * sampleRate) + 1
          else state.openFrames = Math.max(0, state.openFrames - (to - from))
          const before = rider.gain
          ramp(left, right, from, to, before, rider.next(state.openFrames > 0 ? 0 : closed, to - from))
        }
      },
      reset() {
        peaks.reset()
        rider.reset()
        // The threshold stays, as it comes from the controls and not from the sound.
        state.openFrames = 0
      },
    }
  },
)
