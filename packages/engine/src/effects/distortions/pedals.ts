/*
 * Builds five distortion pedals from one shared chain. Each pedal supplies a curve and the
 * mappings from its controls to decibels and hertz; the factory turns these into the builder that
 * controlledEffect receives. Tuning applies the mappings, with fallbacks for controls that a pedal
 * lacks.
 */
import { DryWet } from '../../dsp/DryWet.ts'
import { decibelsToGain } from '../../dsp/decibels.ts'
import { Biquad } from '../../dsp/filters/Biquad.ts'
import { Cuts } from '../../dsp/filters/Cuts.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import type { Stock } from '../../dsp/Stock.ts'
import { type Curve, firmClip, inTurn, softClip, valve } from '../../dsp/valves/curves.ts'
import { Distortion } from '../../dsp/valves/Distortion.ts'
import { Drive } from '../../dsp/valves/Drive.ts'
import { type Controls, controlledEffect } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'

/**
 * Mix and low cut are optional: "classicdistfx" and "fuzzfx" have no mix, "bigfuzzfx" has no low
 * cut.
 */
type Settings = Controls<'gain' | 'tone' | 'volume'> & Partial<Controls<'mix' | 'lowcut'>>

interface Pedal {
  readonly curve: Curve
  /** The drive in decibels at a value of "gain". */
  readonly drive: (gain: number) => number
  /** Decibels behind the distortion at a value of "volume". */
  readonly volume: (volume: number) => number
  /** Hertz above which the tone control cuts, at its lowest and its highest. */
  readonly tone: readonly [lowest: number, highest: number]
}

/** Low cut, drive, distortion, tone, volume: what these pedals have in common. */
const pedal =
  ({ curve, drive, volume: volumeOf, tone: [lowest, highest] }: Pedal) =>
  (
    { gain, tone, volume, mix, lowcut }: Settings,
    { sampleRate }: { readonly sampleRate: number },
    stock: Stock,
  ) => {
    const input = new Cuts(sampleRate)
    // The low cut sits before the curve, so that the bass it removes doesn't drive the distortion.
    // The tone filter sits behind, where it also dulls the harmonics that the curve adds.
    const distortion = new Drive(stock, curve)
    const treble = new Biquad(sampleRate)
    const after = new GlidingGain()
    const blend = new DryWet(new Distortion())
    return withDry(blend, [input, distortion, treble, after], () => {
      // Pedals without the control pass 0, the bottom of the range on those that have it.
      input.tune(lowcut?.value ?? 0)
      distortion.tune(drive(gain.value))
      // Equal steps of the control are equal ratios of frequency: halfway between 900 and 9000 Hz
      // lies 900 * 10 ** 0.5, about 2846 Hz.
      treble.lowpass(lowest * (highest / lowest) ** tone.value)
      after.gain = decibelsToGain(volumeOf(volume.value))
      // Without a mix control only the distorted path is heard.
      blend.setMix(mix?.value ?? 1)
    })
  }

export const overdrive = controlledEffect(
  'overdrivefx',
  { gain: [0, 36, 20], tone: [0, 1, 0.6], volume: [-12, 36, 3.36], mix: [0, 1, 1], lowcut: [0, 200, 46.6] },
  pedal({
    curve: valve(0.2),
    drive: (gain) => gain,
    // The default volume comes out as 0 dB, here and in the other pedals, so a changed default
    // needs a changed offset.
    volume: (volume) => volume - 3.36,
    tone: [900, 9000],
  }),
)

export const classicDistortion = controlledEffect(
  'classicdistfx',
  { gain: [0, 48, 15], tone: [0, 1, 0.65], volume: [-12, 36, 8.64], lowcut: [0, 200, 55.2] },
  pedal({
    curve: firmClip,
    // The control's 0 to 48 become 6 to 54 dB, so even the lowest gain drives the curve.
    drive: (gain) => gain + 6,
    volume: (volume) => volume - 8.64,
    tone: [800, 10000],
  }),
)

export const fuzz = controlledEffect(
  'fuzzfx',
  { gain: [0, 48, 28.8], tone: [0, 1, 0.52], volume: [-12, 36, 8.64], lowcut: [0, 200, 62] },
  pedal({
    curve: inTurn(valve(0.6), 2.5, firmClip),
    drive: (gain) => gain + 6,
    volume: (volume) => volume - 8.64,
    tone: [600, 9000],
  }),
)

export const bigFuzz = controlledEffect(
  'bigfuzzfx',
  { gain: [-1, 1, 0], tone: [0, 1, 0.5], volume: [-5, 5, 0], mix: [0, 1, 1] },
  pedal({
    curve: inTurn(softClip, 3, firmClip),
    // The control runs to both sides of zero: -1 gives 18 dB, 0 gives 32 and 1 gives 46.
    drive: (gain) => 32 + gain * 14,
    // The control's -5 to 5 become -15 to 15 dB.
    volume: (volume) => volume * 3,
    tone: [600, 8000],
  }),
)

export const juicyDistortion = controlledEffect(
  'juicydistfx',
  { gain: [0, 1, 0.75], tone: [0, 1, 0.75], volume: [-12, 12, -1], mix: [0, 1, 1], lowcut: [0, 500, 80] },
  pedal({
    curve: inTurn(valve(0.4), 1.8, softClip),
    // The default of 0.75 gives 27 dB.
    drive: (gain) => gain * 36,
    volume: (volume) => volume + 1,
    tone: [1000, 12000],
  }),
)
