import type { Expression } from './expression.ts'
import type { BankName } from './SoundBank.ts'
import type { Touch } from './touch.ts'

/** An instrument to be recorded note by note from a sound bank. */
export interface RecordedInstrument {
  readonly program: number
  /** The lowest and the highest MIDI key that it is recorded at. Notes beyond are transposed. */
  readonly keys: readonly [lowest: number, highest: number]
  readonly bank?: BankName
  /** Semitones between two recordings, at least. */
  readonly step?: number
  /** A struck one is kept for so many seconds and rings on by itself; the others sound as long as one plays. */
  readonly rings?: number
  /** The bank soon repeats a single period of its strings. */
  readonly isFrozen?: true
  /** Decibels a second by which the real one falls more slowly than the bank's. */
  readonly lingers?: number
  /** How hard it is struck for each recording of a key, from 1 to 127, where the bank has several. */
  readonly strengths?: readonly number[]
  /** What force changes, where the bank has one recording. */
  readonly touch?: Touch
  readonly expression?: Expression
  /** Its wave never comes again, but its partials tell the pitch: harmonics of this share of its key's frequency. */
  readonly partialsOf?: number
  /** Its recordings end at a few kilohertz: decibels of gain for what is given back to them above. */
  readonly air?: number
  /** Decibels by which the loudspeaker that it was recorded through sounds through its nose. */
  readonly nasal?: number
  /** Decibels by which the highest peaks of its attack are taken down. */
  readonly tamed?: number
  /** Decibels of a small room's answer. */
  readonly room?: number
  /** How far the lowest and the highest key stand apart, 1 for from left to right. */
  readonly places?: number
}

const struck = (
  program: number,
  lowest: number,
  highest: number,
  rings: number,
  more: Partial<RecordedInstrument> = {},
): RecordedInstrument => ({ program, keys: [lowest, highest], rings, ...more })

const held = (
  program: number,
  lowest: number,
  highest: number,
  more: Partial<RecordedInstrument> = {},
): RecordedInstrument => ({ program, keys: [lowest, highest], ...more })

/** Fingers and picks on strings, and hammers on tines, whose pickups bark when they are struck hard. */
const fingered: Touch = { colour: 5, attack: 8, bark: 0.6 }
const picked: Touch = { colour: 5, attack: 9, bark: 0.8 }
const plucked: Touch = { colour: 4, attack: 7, bark: 0.25 }
const hammered: Touch = { colour: 5, attack: 9, bark: 1.5, chime: 0.1 }
/** Nails scratch over the tines of a kalimba when it is played hard. */
const thumbed: Touch = { colour: 3, attack: 12, bark: 0 }

const bowed = (vibrato: number, rate: number): Partial<RecordedInstrument> => ({
  expression: { vibrato, rate, pulse: 0.7, breath: 0.9 },
  room: -8,
})
const blown = (vibrato: number, rate: number, pulse: number): Partial<RecordedInstrument> => ({
  expression: { vibrato, rate, pulse, breath: 0.9 },
  room: -9,
})

/** Violins sit to the left of the conductor, and cellos to the right. */
const seats = -0.25

/** By their ids. */
export const recordedInstruments: Readonly<Record<string, RecordedInstrument>> = {
  'studio-grand': struck(0, 28, 100, 4.6, { step: 5, strengths: [44, 74, 100, 120], places: 0.2 }),
  'tine-piano': struck(4, 28, 96, 3.6, {
    isFrozen: true,
    step: 5,
    touch: hammered,
    places: 0.4,
    lingers: 1.5,
  }),
  'glass-piano': struck(5, 28, 96, 3.6, { step: 6, strengths: [32, 64, 94, 120] }),
  clavinet: struck(7, 30, 92, 3, { isFrozen: true, step: 5, places: 0.3 }),
  harpsichord: struck(6, 30, 92, 3, { isFrozen: true, step: 6, places: 0.4 }),
  celesta: struck(8, 48, 108, 2.5, { step: 6, places: 0.4 }),
  glockenspiel: struck(9, 60, 108, 2.5, { step: 7, places: 0.4, partialsOf: 1 }),
  'music-box': struck(10, 48, 100, 2.5, { step: 7 }),
  vibraphone: struck(11, 48, 96, 3.2, { step: 6, places: 0.5, lingers: 7 }),
  marimba: struck(12, 40, 96, 2, { step: 6, places: 0.5 }),
  kalimba: struck(108, 48, 96, 2, { step: 7, touch: thumbed, places: 0.4, tamed: 6, room: -12 }),
  'steel-drum': struck(114, 48, 92, 2, { step: 7, places: 0.3, room: -12 }),
  'drawbar-organ': held(16, 36, 96, { step: 6, room: -10 }),
  'rock-organ': held(18, 36, 91, { step: 6, room: -8 }),
  'church-organ': held(19, 36, 93, { step: 7, room: -6 }),
  accordion: held(21, 48, 90, { step: 7, room: -9 }),

  'nylon-guitar': struck(24, 40, 84, 3.4, {
    isFrozen: true,
    step: 4,
    touch: plucked,
    places: 0.15,
    room: -11,
  }),
  'steel-guitar': struck(25, 40, 84, 3.4, {
    isFrozen: true,
    step: 4,
    touch: plucked,
    places: 0.15,
    room: -11,
  }),
  'jazz-guitar': struck(26, 40, 84, 3.4, {
    isFrozen: true,
    step: 4,
    touch: plucked,
    places: 0.15,
    room: -11,
  }),
  'clean-guitar': struck(27, 40, 86, 3.4, {
    air: 24,
    nasal: 11,
    isFrozen: true,
    step: 4,
    touch: plucked,
    places: 0.15,
    room: -11,
  }),
  'muted-guitar': struck(28, 40, 84, 2, { step: 4, places: 0.15, partialsOf: 1, tamed: 6, room: -11 }),
  'overdriven-guitar': struck(29, 40, 86, 4.4, { nasal: 10, step: 5, room: -9 }),
  'distorted-guitar': struck(30, 40, 86, 4.4, { nasal: 10, step: 5, room: -9 }),
  'folk-banjo': struck(105, 48, 84, 2.4, { isFrozen: true, step: 6, places: 0.3 }),
  'raga-sitar': struck(104, 43, 84, 3, { isFrozen: true, step: 6, lingers: 3, room: -11 }),
  'silk-koto': struck(107, 48, 84, 2.4, { isFrozen: true, step: 7, places: 0.4, lingers: 6 }),

  'upright-bass': struck(32, 28, 60, 3, { isFrozen: true, step: 4, touch: { ...fingered, bark: 0.2 } }),
  'finger-bass': struck(33, 28, 60, 2.75, { step: 4, touch: fingered }),
  'picked-bass': struck(34, 28, 60, 3.3, { step: 4, touch: picked }),
  'fretless-bass': struck(35, 28, 60, 3.4, { isFrozen: true, step: 4, touch: { ...fingered, bark: 0.3 } }),
  'slap-bass': struck(36, 28, 60, 3.4, { step: 4, touch: picked, tamed: 4 }),

  'solo-violin': held(40, 55, 98, { step: 4, ...bowed(16, 5.6) }),
  'solo-viola': held(41, 48, 88, { step: 5, ...bowed(15, 5.3) }),
  'solo-cello': held(42, 36, 75, { step: 4, ...bowed(14, 5.1) }),
  'string-ensemble': held(48, 31, 88, { bank: 'large', step: 4, places: seats }),
  'tremolo-strings': held(44, 31, 88, { bank: 'large', step: 5, partialsOf: 1, places: seats }),
  'pizzicato-strings': struck(45, 36, 91, 2, { bank: 'large', step: 4, partialsOf: 1, places: seats }),
  'concert-harp': struck(46, 31, 96, 3.2, { isFrozen: true, step: 6, places: 0.6, lingers: 3 }),
  timpani: struck(47, 43, 58, 1.3, { step: 5, places: 0.4, partialsOf: 0.5 }),
  'voice-choir': held(52, 39, 81, { step: 6 }),
  'soft-voices': held(53, 48, 84, { step: 6, ...blown(9, 5.1, 0.5), room: -6 }),
  trumpet: held(56, 52, 88, { step: 5, ...blown(7, 5.2, 0.4) }),
  trombone: held(57, 41, 75, { step: 5, ...blown(6, 4.9, 0.4) }),
  'french-horns': held(60, 39, 75, { step: 6, ...blown(4, 4.7, 0.3) }),
  'brass-section': held(61, 41, 84, { step: 5, room: -7 }),
  'alto-sax': held(65, 49, 80, { step: 4, ...blown(11, 5, 0.7) }),
  'tenor-sax': held(66, 44, 76, { step: 4, ...blown(12, 4.8, 0.7) }),
  'concert-oboe': held(68, 58, 90, { step: 6, ...blown(9, 5.2, 0.8) }),
  bassoon: held(70, 35, 73, { step: 6, ...blown(7, 4.8, 0.6) }),
  clarinet: held(71, 50, 86, { step: 6, ...blown(3, 5, 0.3) }),
  'concert-flute': held(73, 60, 93, { step: 5, ...blown(8, 5, 1.1) }),
  'pan-flute': held(75, 55, 89, { step: 7, ...blown(9, 4.8, 1.3) }),
}
