/*
 * Defines amplifiers, preamps, tone stacks and a voice channel as rows of sound parts behind
 * smoothed controls. A build function makes the parts of one effect, sets once what no control
 * moves, and hands them to inSeries in the order in which the sound passes them. The function
 * given along with them carries the control values over to the parts whenever a control has moved.
 * Families of similar amplifiers share one maker and differ in the numbers and curves they pass to
 * it.
 */
import { Band } from '../dsp/Band.ts'
import { bendFrom } from '../dsp/Bend.ts'
import { bassSpeaker, Cabinet, guitarSpeaker } from '../dsp/Cabinet.ts'
import type { Range } from '../dsp/Control.ts'
import { Cuts } from '../dsp/Cuts.ts'
import { type Curve, firmClip, inTurn, softClip, valve } from '../dsp/curves.ts'
import { Distortion } from '../dsp/Distortion.ts'
import { Drive } from '../dsp/Drive.ts'
import { decibelsToGain } from '../dsp/decibels.ts'
import { GlidingGain } from '../dsp/GlidingGain.ts'
import { bassTones, guitarTones, ToneStack } from '../dsp/ToneStack.ts'
import { type Controls, controlledEffect } from './controlledEffect.ts'
import { inSeries } from './inSeries.ts'

/** Decibels at the positions 0 and 1 of the guitar amplifiers' tone controls: so many below and above 0. */
const widest = { bass: 12, mid: 16, treble: 18 }
/**
 * Turns a position from 0 to 1 into decibels from -most to +most, with 0 in the middle: position
 * 0.3 with most 12 gives (0.6 - 1) * 12 = -4.8.
 */
const decibelsAt = (position: number, most: number) => (2 * position - 1) * most
const tuneByPositions = (tones: ToneStack, { bass, mid, treble }: Controls<'bass' | 'mid' | 'treble'>) =>
  tones.tune(
    decibelsAt(bass.value, widest.bass),
    decibelsAt(mid.value, widest.mid),
    decibelsAt(treble.value, widest.treble),
  )

/**
 * What sets one guitar amplifier apart from the next. The range of drive is in decibels unless
 * `gain` translates it.
 */
interface GuitarAmp {
  readonly drive: Range
  /**
   * Where the tone controls stand at first, from 0 to 1; the middle, which is 0 decibels, if left
   * out.
   */
  readonly positions?: readonly [bass: number, mid: number, treble: number]
  readonly presence: readonly [max: number, value: number]
  readonly curve: Curve
  /** Decibels of drive at a value of the control. */
  readonly gain?: (drive: number) => number
  /** Hertz below which the bass is kept from muddying the distortion. */
  readonly tightness: number
}

/**
 * The order of the parts matters: bass is cut before the valves bend the sound, while tone
 * controls and presence shape what the valves have made of it. The names drive and presence mean
 * ranges or start values outside the build function, and the live controls within it.
 */
const guitarAmp = (
  name: string,
  {
    drive,
    positions = [0.5, 0.5, 0.5],
    presence: [mostPresence, presence],
    curve,
    gain,
    tightness,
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
    ({ drive, presence, ...positions }, { sampleRate }, stock) => {
      const input = new Cuts(sampleRate)
      // No control moves the tightness, so it is set here and left out of the function below.
      input.tune(tightness)
      const valves = new Drive(stock, curve)
      const tones = new ToneStack(sampleRate, guitarTones)
      const sparkle = new Band(sampleRate)
      const cabinet = new Cabinet(sampleRate, guitarSpeaker)
      return inSeries([input, valves, tones, sparkle, cabinet], () => {
        valves.tune(gain ? gain(drive.value) : drive.value)
        tuneByPositions(tones, positions)
        // Presence is scaled by its own maximum, so amplifiers with different ranges reach the
        // same 6 decibels. 21 of 28 is position 0.75 and lifts the highs by 3 decibels; 0 lowers
        // them by 6, so a presence of 0 is not neutral.
        sparkle.highShelf(2800, decibelsAt(presence.value / mostPresence, 6))
      })
    },
  )

/**
 * The third number is the start value: these amplifiers begin at the lowest drive.
 */
const clean: Range = [-12, 40, -12]

export const guitarAmps = [
  guitarAmp('guitarampfx', {
    drive: [-12, 40, 19.2],
    positions: [0.3, 0.5, 0.4],
    presence: [28, 21],
    curve: valve(0.25),
    tightness: 90,
  }),
  guitarAmp('guitarampfx2', { drive: clean, presence: [28, 0], curve: valve(0.15), tightness: 60 }),
  guitarAmp('guitarampfx3', { drive: clean, presence: [28, 0], curve: firmClip, tightness: 80 }),
  guitarAmp('guitarampfx4', {
    drive: clean,
    presence: [28, 0],
    curve: inTurn(valve(0.3), 1.5, softClip),
    tightness: 110,
  }),
  guitarAmp('guitarampfx5', {
    drive: [0, 1, 0.75],
    positions: [0.7, 0.42, 0.54],
    presence: [22, 18.7],
    curve: inTurn(valve(0.35), 3, firmClip),
    // This drive runs from 0 to 1, so it has to become decibels first: the start value 0.75 gives
    // 36.
    gain: (drive) => drive * 48,
    tightness: 140,
  }),
]

export const acousticAmp = controlledEffect(
  'acousticguitarampfx',
  { bass: [0, 1, 0.5], mid: [0, 1, 0.5], treble: [0, 1, 0.5] },
  (positions, { sampleRate }, stock) => {
    const warmth = new Drive(stock, softClip)
    // The drive is fixed, as this amplifier has tone controls alone; the function below leaves it
    // as it is.
    warmth.tune(0)
    const tones = new ToneStack(sampleRate, guitarTones)
    return inSeries([warmth, tones], () => tuneByPositions(tones, positions))
  },
)

/** Decibels that the bass amplifiers' valves get more than their control says. */
const bassDrive = 6

/**
 * Has no control for the mids, so the tone stack gets a constant 0 for them.
 */
export const sixtiesBassAmp = controlledEffect(
  'bassampfx',
  { drive: [-12, 8, -2.8], bass: [0, 1, 0.5], treble: [0, 1, 0.8] },
  ({ drive, bass, treble }, { sampleRate }, stock) => {
    const valves = new Drive(stock, valve(0.3))
    const tones = new ToneStack(sampleRate, bassTones)
    const cabinet = new Cabinet(sampleRate, bassSpeaker)
    return inSeries([valves, tones, cabinet], () => {
      // The start value -2.8 becomes 3.2 decibels of drive.
      valves.tune(drive.value + bassDrive)
      // Bass reaches 10 decibels each way and treble 18, so the treble's start position 0.8 means
      // a lift of 10.8.
      tones.tune(decibelsAt(bass.value, 10), 0, decibelsAt(treble.value, widest.treble))
    })
  },
)

/**
 * Unlike the sixties amplifier, its tone controls are in decibels already and go to the tone stack
 * unchanged. extraDrive is added behind the control, so its visible range stays -12 to 8 for each
 * of them.
 */
const bassAmp = (name: string, drive: number, curve: Curve, extraDrive: number) =>
  controlledEffect(
    name,
    { drive: [-12, 8, drive], bass: [-12, 12, 0], mid: [-15, 15, 0], treble: [-14, 14, 0] },
    ({ drive, bass, mid, treble }, { sampleRate }, stock) => {
      const valves = new Drive(stock, curve)
      const tones = new ToneStack(sampleRate, bassTones)
      const cabinet = new Cabinet(sampleRate, bassSpeaker)
      return inSeries([valves, tones, cabinet], () => {
        valves.tune(drive.value + extraDrive)
        tones.tune(bass.value, mid.value, treble.value)
      })
    },
  )

/**
 * With the extra drive, the start values come to 3.2, 9.2 and 21 decibels.
 */
export const bassAmps = [
  bassAmp('bassampfx2', -2.8, softClip, bassDrive),
  bassAmp('bassampfx3', -2.8, valve(0.4), bassDrive + 6),
  bassAmp('bassampfx4', -7, firmClip, bassDrive + 22),
]

/**
 * Tone controls without valves or loudspeaker, in decibels, so their middle 0 asks for no change.
 * They take nothing from the stock.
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
    // The volume comes before the curve, so the gain decides how far the sound reaches into its
    // bend: 20 decibels make it ten times as large, 0 leave it as it is.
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
    // A fixed touch of drive; tone is the one thing that moves.
    warmth.tune(2)
    const low = new Band(sampleRate)
    const high = new Band(sampleRate)
    return inSeries([warmth, low, high], () => {
      // Half of the tilt goes to each end, in opposite directions: tone 18 lowers the lows by 9
      // decibels and lifts the highs by 9, and tone 0 leaves both shelves flat.
      low.lowShelf(350, -tone.value / 2)
      high.highShelf(2500, tone.value / 2)
    })
  },
)
