/*
 * Builds amplifiers, preamps, tone stacks and a voice channel, each a row of parts that the sound
 * passes in order. The guitar and bass amplifiers use valves whose bias moves with the level; the
 * guitar ones add tone circuits, different loudspeakers and, for some, a second set of valves.
 * Parts are made once for each effect, with fixed settings given at that moment, and the function
 * handed to inSeries passes on what the controls say. Two makers turn short lists of numbers and
 * curves into the guitar and bass families.
 */
import type { Range } from '../../dsp/Control.ts'
import { decibelsToGain } from '../../dsp/decibels.ts'
import { Band } from '../../dsp/filters/Band.ts'
import { Cuts } from '../../dsp/filters/Cuts.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { bendFrom } from '../../dsp/valves/Bend.ts'
import {
  bassSpeaker,
  Cabinet,
  type Loudspeaker,
  openSpeaker,
  stageSpeaker,
} from '../../dsp/valves/Cabinet.ts'
import { type Curve, firmClip, inTurn, softClip, valve } from '../../dsp/valves/curves.ts'
import { Distortion } from '../../dsp/valves/Distortion.ts'
import { Drive } from '../../dsp/valves/Drive.ts'
import {
  americanTones,
  britishTones,
  type Parts,
  ToneCircuit,
  tweedTones,
} from '../../dsp/valves/ToneCircuit.ts'
import { bassTones, guitarTones, ToneStack } from '../../dsp/valves/ToneStack.ts'
import { triode } from '../../dsp/valves/triode.ts'
import { Valves } from '../../dsp/valves/Valves.ts'
import { type Controls, controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'

/** Decibels at the positions 0 and 1 of the guitar amplifiers' tone controls: so many below and above 0. */
const widest = { bass: 12, mid: 16, treble: 18 }
/**
 * Position 0.5 gives 0 decibels, the ends give -most and +most: 0.8 with most 18 is (1.6 - 1) * 18
 * = 10.8.
 */
const decibelsAt = (position: number, most: number) => (2 * position - 1) * most
/**
 * For tone stacks, which are tuned in decibels. The guitar amplifiers below don't need it, as
 * their tone circuits take the positions themselves.
 */
const tuneByPositions = (tones: ToneStack, { bass, mid, treble }: Controls<'bass' | 'mid' | 'treble'>) =>
  tones.tune(
    decibelsAt(bass.value, widest.bass),
    decibelsAt(mid.value, widest.mid),
    decibelsAt(treble.value, widest.treble),
  )

/**
 * All that tells one guitar amplifier from another. Left out, `gain` takes the drive as decibels,
 * `positions` puts the tone controls in the middle, and `power` means no second set of valves.
 */
interface GuitarAmp {
  readonly drive: Range
  readonly positions?: readonly [bass: number, mid: number, treble: number]
  readonly presence: readonly [max: number, value: number]
  readonly valves: Curve
  /** How far their bias moves with the level. */
  readonly shift: number
  /** Decibels of drive at a value of the control. */
  readonly gain?: (drive: number) => number
  /** Decibels by which the valves behind the tone controls are driven, where they are heard too. */
  readonly power?: number
  /** Hertz below which the bass is kept from muddying the distortion. */
  readonly tightness: number
  readonly tones: Parts
  readonly speaker: Loudspeaker
}

/**
 * The first valves bend the sound before the tone circuit shapes it, so drive and tone controls
 * work on different stages. The start values become the third numbers of the control ranges.
 */
const guitarAmp = (
  name: string,
  {
    drive,
    positions = [0.5, 0.5, 0.5],
    presence: [mostPresence, presence],
    valves,
    shift,
    gain = (drive) => drive,
    power,
    tightness,
    tones,
    speaker,
  }: GuitarAmp,
) =>
  controlledEffect(
    name,
    {
      drive,
      bass: [0, 1, positions[0]],
      mid: [0, 1, positions[1]],
      treble: [0, 1, positions[2]],
      presence: [0, mostPresence, presence],
    },
    ({ drive, bass, mid, treble, presence }, { sampleRate }, stock) => {
      const input = new Cuts(sampleRate)
      // Set once, ahead of the valves, because no control moves it.
      input.tune(tightness)
      const first = new Valves(sampleRate, stock, valves, shift)
      // What folds back lies where the loudspeaker is silent.
      first.times = 2
      const circuit = new ToneCircuit(sampleRate, tones)
      const sparkle = new Band(sampleRate)
      const cabinet = new Cabinet(sampleRate, speaker)
      const parts = [input, first, circuit, sparkle, cabinet]
      // Compared with undefined because 0 is a real drive: guitarampfx2 has power 0 and does get
      // these valves.
      if (power !== undefined) {
        const last = new Valves(sampleRate, stock, softClip, 0.2)
        last.tune(power)
        last.times = 2
        // Puts them in front of the last part, between sparkle and cabinet. So they bend a sound
        // already shaped by tone controls and presence, and the loudspeaker still comes after all
        // distortion.
        parts.splice(-1, 0, last)
      }
      return inSeries(parts, () => {
        first.tune(gain(drive.value))
        // Plain positions from 0 to 1, not decibels.
        circuit.tune(bass.value, mid.value, treble.value)
        // Scaled by the amplifier's own maximum: 18.7 of 22 is position 0.85 and lifts the highs
        // by 4.2 decibels, while a presence of 0 lowers them by 6.
        sparkle.highShelf(2800, decibelsAt(presence.value / mostPresence, 6))
      })
    },
  )

/**
 * Starts at its lowest value, -12 decibels.
 */
const clean: Range = [-12, 40, -12]
/**
 * Keep this a single shared object: bassAmp compares its curve with it by identity, and an equal
 * curve made elsewhere would count as a different one.
 */
const twoTriodes = inTurn(triode, -2, triode)
const threeTriodes = inTurn(twoTriodes, -3, triode)

/**
 * The order of the fields is free, but the units of drive are not: four of these give decibels,
 * and the last runs from 0 to 1 and needs its `gain`.
 */
export const guitarAmps = [
  guitarAmp('guitarampfx', {
    drive: [-12, 40, 19.2],
    positions: [0.3, 0.5, 0.4],
    presence: [28, 21],
    valves: twoTriodes,
    shift: 0.35,
    tightness: 90,
    tones: britishTones,
    speaker: stageSpeaker,
  }),
  guitarAmp('guitarampfx2', {
    drive: clean,
    presence: [28, 0],
    valves: triode,
    shift: 1.8,
    power: 0,
    tightness: 60,
    tones: americanTones,
    speaker: openSpeaker,
  }),
  guitarAmp('guitarampfx3', {
    drive: clean,
    presence: [28, 0],
    valves: twoTriodes,
    shift: 0.35,
    tightness: 80,
    tones: britishTones,
    speaker: stageSpeaker,
  }),
  guitarAmp('guitarampfx4', {
    drive: clean,
    presence: [28, 0],
    valves: twoTriodes,
    shift: 0.35,
    power: 8,
    tightness: 60,
    tones: tweedTones,
    speaker: openSpeaker,
  }),
  guitarAmp('guitarampfx5', {
    drive: [0, 1, 0.75],
    positions: [0.7, 0.42, 0.54],
    presence: [22, 18.7],
    valves: threeTriodes,
    shift: 0.1,
    // Turns the control into 0 to 40 decibels; the start value 0.75 gives 30.
    gain: (drive) => drive * 40,
    tightness: 140,
    tones: britishTones,
    speaker: stageSpeaker,
  }),
]

export const acousticAmp = controlledEffect(
  'acousticguitarampfx',
  { bass: [0, 1, 0.5], mid: [0, 1, 0.5], treble: [0, 1, 0.5] },
  (positions, { sampleRate }, stock) => {
    const warmth = new Drive(stock, softClip)
    // The warmth is constant, so the function below tunes the tones alone.
    warmth.tune(0)
    const tones = new ToneStack(sampleRate, guitarTones)
    return inSeries([warmth, tones], () => tuneByPositions(tones, positions))
  },
)

/** Decibels that the bass amplifiers' valves get more than their control says. */
const bassDrive = 6

/**
 * Its tone controls are positions, unlike those of the other bass amplifiers, and it has none for
 * the mids.
 */
export const sixtiesBassAmp = controlledEffect(
  'bassampfx',
  { drive: [-12, 8, -2.8], bass: [0, 1, 0.5], treble: [0, 1, 0.8] },
  ({ drive, bass, treble }, { sampleRate }, stock) => {
    const valves = new Valves(sampleRate, stock, triode, 1.5)
    valves.times = 2
    const tones = new ToneStack(sampleRate, bassTones)
    const cabinet = new Cabinet(sampleRate, bassSpeaker)
    return inSeries([valves, tones, cabinet], () => {
      // The control's range of -12 to 8 becomes -6 to 14 decibels at the valves; the start value
      // gives 3.2.
      valves.tune(drive.value + bassDrive)
      // Bass reaches 10 decibels each way instead of the guitar's 12, and the mids stay at 0.
      tones.tune(decibelsAt(bass.value, 10), 0, decibelsAt(treble.value, widest.treble))
    })
  },
)

/**
 * Makes the bass amplifiers whose tone controls are in decibels and reach the tone stack
 * unchanged. `shift` belongs to the curve and `extraDrive` is added to the control's value, so all
 * of them show the same drive range.
 */
const bassAmp = (name: string, drive: number, curve: Curve, shift: number, extraDrive: number) =>
  controlledEffect(
    name,
    { drive: [-12, 8, drive], bass: [-12, 12, 0], mid: [-15, 15, 0], treble: [-14, 14, 0] },
    ({ drive, bass, mid, treble }, { sampleRate }, stock) => {
      const valves = new Valves(sampleRate, stock, curve, shift)
      // Without a second triode behind it, it is gentle.
      if (curve !== twoTriodes) valves.times = 2
      const tones = new ToneStack(sampleRate, bassTones)
      const cabinet = new Cabinet(sampleRate, bassSpeaker)
      return inSeries([valves, tones, cabinet], () => {
        valves.tune(drive.value + extraDrive)
        tones.tune(bass.value, mid.value, treble.value)
      })
    },
  )

/**
 * At their start values the valves get 3.2, 11.2 and 17 decibels.
 */
export const bassAmps = [
  bassAmp('bassampfx2', -2.8, softClip, 0.2, bassDrive),
  bassAmp('bassampfx3', -2.8, triode, 1, bassDrive + 8),
  bassAmp('bassampfx4', -7, twoTriodes, 0.3, bassDrive + 18),
]

/**
 * The tone controls alone, without valves or loudspeaker. Values are decibels and start at 0; the
 * bass one has no mids and passes 0 for them.
 */
export const toneStacks = [
  controlledEffect(
    'guitartonestack',
    { bass: [-12, 12, 0], mid: [-16, 16, 0], treble: [-18, 18, 0] },
    ({ bass, mid, treble }, { sampleRate }) => {
      const tones = new ToneStack(sampleRate, guitarTones)
      return inSeries([tones], () => tones.tune(bass.value, mid.value, treble.value))
    },
  ),
  controlledEffect(
    'basstonestack',
    { bass: [-10, 10, 0], treble: [-18, 18, 0] },
    ({ bass, treble }, { sampleRate }) => {
      const tones = new ToneStack(sampleRate, bassTones)
      return inSeries([tones], () => tones.tune(bass.value, 0, treble.value))
    },
  ),
]

/** Makes loud; what becomes too loud for its valve is rounded off. */
const preamp = (name: string, gain: Range, curve: Curve) =>
  controlledEffect(name, { gain }, ({ gain }, _, stock) => {
    // Placed before the curve, so more gain also means more bending: at 20 decibels a sample of
    // 0.05 reaches the curve as 0.5.
    const volume = new GlidingGain()
    return inSeries([volume, new Distortion(bendFrom(stock, curve))], () => {
      volume.gain = decibelsToGain(gain.value)
    })
  })

export const preamps = [
  preamp('preampfx', [-12, 50, 0], firmClip),
  preamp('guitarpreamp1', [-10, 20, 5], softClip),
  preamp('guitarpreamp2', [-10, 20, 5], valve(0.2)),
]

/** A warm voice channel whose one control tilts the sound from dark to bright. */
export const vocalAmp = controlledEffect(
  'vocalampfx',
  { tone: [-18, 18, 0] },
  ({ tone }, { sampleRate }, stock) => {
    const warmth = new Drive(stock, softClip)
    // Fixed, as tone is the one control.
    warmth.tune(2)
    const low = new Band(sampleRate)
    const high = new Band(sampleRate)
    return inSeries([warmth, low, high], () => {
      // The tilt is shared between the two ends: tone -18 lifts the lows by 9 decibels and lowers
      // the highs by 9, a difference of 18. At 0 neither shelf changes anything.
      low.lowShelf(350, -tone.value / 2)
      high.highShelf(2500, tone.value / 2)
    })
  },
)
