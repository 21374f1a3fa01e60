import { DryWet } from '../../dsp/DryWet.ts'
import { gainToDecibels } from '../../dsp/decibels.ts'
import { PeakHold } from '../../dsp/dynamics/GainRider.ts'
import { MultimodeFilter } from '../../dsp/filters/MultimodeFilter.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'

/** How far a full modulation opens the filter, and by how many decibels the sound exceeds the threshold then. */
const octaves = 6
const range = 15

/** Lowpass, bandpass and highpass: the shares of a filter's low, middle and high output. */
const types = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
] as const

/** Resonances of two filters that together are as even as one. */
const gentle = 0.5412
const firm = 1 / gentle

/** A filter that opens with the loudness of each note. */
export const envelopeFilter = controlledEffect(
  'envelopefilterfx',
  {
    attack: [0.0001, 1, 0.05],
    release: [0.0001, 1, 0.069],
    threshold: [-40, 0, -21.6],
    frequency: [20, 10000, 500],
    resonance: [0.1, 40, 6.59],
    modulation: [0, 1, 0.36],
    mix: [0, 1, 1],
    filtertype: [0, 2, 0],
    filterslope: [12, 24, 12],
  },
  ({ attack, release, threshold, frequency, resonance, modulation, mix, ...choices }, { sampleRate }) => {
    const [low, band, high] = types[choices.filtertype.choice] ?? types[0]
    const steep = choices.filterslope.choice > 18
    const pair = () => [new MultimodeFilter(sampleRate), new MultimodeFilter(sampleRate)] as const
    const first = pair()
    const second = pair()
    const peaks = new PeakHold(sampleRate)
    const volume = new GlidingGain()
    const state = { open: 0, fresh: true }

    /** How far the sound opens the filter, from 0 to 1. */
    const follow = (left: Float32Array, right: Float32Array, frames: number) => {
      const above = gainToDecibels(peaks.next(left, right, 0, frames) + 1e-9) - threshold.value
      const way = Math.min(1, Math.max(0, above / range)) - state.open
      const seconds = way > 0 ? attack.value : release.value
      state.open += way * (1 - Math.exp(-frames / (seconds * sampleRate)))
      return state.open
    }

    const run = (
      filter: MultimodeFilter,
      samples: Float32Array,
      frames: number,
      cutoff: number,
      q: number,
    ) => {
      if (state.fresh) {
        filter.sweepTo(cutoff, 0)
        filter.dampTo(1 / q, 0)
      }
      filter.sweepTo(cutoff, frames)
      filter.dampTo(1 / q, frames)
      filter.process(samples, frames, low, band, high)
    }

    const wah = {
      process(left: Float32Array, right: Float32Array, frames: number) {
        const cutoff = frequency.value * 2 ** (octaves * modulation.value * follow(left, right, frames))
        if (steep) {
          run(first[0], left, frames, cutoff, gentle)
          run(first[1], right, frames, cutoff, gentle)
        }
        const q = steep ? resonance.value * firm : resonance.value
        run(second[0], left, frames, cutoff, q)
        run(second[1], right, frames, cutoff, q)
        state.fresh = false
        // A resonance is loud, and a narrow band soft.
        volume.gain = band === 1 ? resonance.value ** -0.4 : Math.min(1, q ** -0.25)
        volume.process(left, right, frames)
      },
      reset() {
        for (const part of [...first, ...second, peaks, volume]) part.reset()
        state.open = 0
        state.fresh = true
      },
    }
    const blend = new DryWet()
    return withDry(blend, [wah], () => blend.setMix(mix.value))
  },
  ['filtertype', 'filterslope'],
)
