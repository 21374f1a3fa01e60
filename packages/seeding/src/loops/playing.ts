import type { Notes } from '@quavella/qv_api_client/contract/content'
import { noise } from '../drumMachine.ts'
import { pitchName } from '../keyMaps.ts'
import { keyOf, type Pad } from '../pads.ts'
import { degreeOf, progression, rootOf, voice } from './harmony.ts'

/**
 * Loops are written in the steps of their metre, bars parted by "|" and repeated to the loop's end. "." is a rest, and so
 * is "-", which lets the note before it sound on.
 */
const metres = {
  common: { steps: 16, beats: 4 },
  waltz: { steps: 12, beats: 3 },
  /** Twelve-eight: each beat has three steps. */
  shuffle: { steps: 12, beats: 4 },
} as const
export type Metre = keyof typeof metres

export const beatsOfBar = (metre: Metre = 'common'): number => metres[metre].beats
const stepOf = (metre: Metre = 'common') => metres[metre].beats / metres[metre].steps

export interface Feel {
  readonly metre?: Metre
  /** By what share of a step every second one is late. */
  readonly swing?: number
  /** Beats that a player is off at most. */
  readonly loose?: number
  /** Beats that a player leans back; below 0 they push. */
  readonly late?: number
  readonly bars?: number
  readonly seed?: number
}

export interface PlayedNote {
  readonly beat: number
  readonly pitch: number
  readonly velocity: number
  readonly length: number
}

export interface Struck {
  readonly bar: number
  readonly beat: number
  /** Beats until the next sign that isn't "-". */
  readonly length: number
  readonly sign: string
}

export function read(pattern: string, { bars = 4, swing = 0, metre = 'common' }: Feel): Struck[] {
  const { steps } = metres[metre]
  const step = stepOf(metre)
  const written = pattern.split('|').map((bar) => bar.replace(/\s/g, ''))
  for (const bar of written) if (bar.length !== steps) throw new Error(`${bar.length} steps in "${bar}"`)
  const line = Array.from({ length: bars }, (_, bar) => written[bar % written.length]).join('')
  return Array.from(line, (sign, place) => {
    let end = place + 1
    while (line[end] === '-') end++
    const late = place % 2 === 1 ? swing * step : 0
    return {
      sign,
      bar: Math.floor(place / steps),
      beat: place * step + late,
      length: (end - place) * step - late,
    }
  }).filter(({ sign }) => !'.-'.includes(sign))
}

/** People never strike twice alike. */
export function humanize(notes: readonly PlayedNote[], feel: Feel): Notes {
  const { loose = 0.006, late = 0, seed = 1, bars = 4, metre } = feel
  const random = noise(seed * 7919 + 5)
  const end = bars * beatsOfBar(metre)
  const data = notes
    .toSorted((a, b) => a.beat - b.beat || a.pitch - b.pitch)
    .map(({ beat, pitch, velocity, length }) => {
      const played = Math.min(Math.max(0, beat + late + loose * random()), end - 0.02)
      const force = Math.min(1, Math.max(0.1, velocity + 0.045 * random()))
      return `${Number(played.toFixed(3))},${pitchName(pitch)},${force.toFixed(3)},${Math.max(0.05, length).toFixed(6)}`
    })
  return { v: 3, data }
}

const forces: Readonly<Record<string, number>> = { X: 0.98, x: 0.84, o: 0.64, ',': 0.4, ':': 0.22 }
/** Signs for several strokes in one step, ever softer or, for "^", louder. */
const rolls: Readonly<Record<string, number>> = { '2': 2, '3': 3, '4': 4, '^': 4 }

/** A groove; `fill` replaces lanes in the last bar. */
export function beat(
  lanes: Partial<Record<Pad, string>>,
  feel: Feel & { fill?: Partial<Record<Pad, string>> } = {},
): Notes {
  const bars = feel.bars ?? 4
  const lastBar = (bars - 1) * beatsOfBar(feel.metre)
  const pads = [...new Set([...Object.keys(lanes), ...Object.keys(feel.fill ?? {})])] as Pad[]
  const notes = pads.flatMap((pad) => {
    const groove = lanes[pad] ? read(lanes[pad], feel) : []
    const fill = feel.fill?.[pad]
    const last = fill === undefined ? [] : read(fill, { ...feel, bars: 1 })
    const kept = fill === undefined ? groove : groove.filter(({ bar }) => bar < bars - 1)
    return [...kept, ...last.map((struck) => ({ ...struck, beat: struck.beat + lastBar }))].flatMap(
      (struck) => strokes(struck, keyOf(pad), stepOf(feel.metre)),
    )
  })
  return humanize(notes, feel)
}

function strokes({ sign, beat }: Struck, pitch: number, step: number): PlayedNote[] {
  const count = rolls[sign] ?? 1
  return Array.from({ length: count }, (_, i) => ({
    beat: beat + (i * step) / count,
    pitch,
    velocity: count === 1 ? (forces[sign] ?? 0.8) : sign === '^' ? 0.45 + 0.13 * i : 0.72 - 0.09 * i,
    length: step / count,
  }))
}

/**
 * A bass line: R and r play the root, 8 and 7 the octave and the seventh above it, 6, 5 and 3 the sixth, the fifth and the
 * third, 4 the fifth below, and "x" a string that is damped. "<" leads to the next bar's root from a step below, "/" and
 * "\\" from a semitone below and above.
 */
export function bass(
  chords: string,
  pattern: string,
  feel: Feel & { lowest?: number; short?: number } = {},
): Notes {
  const names = progression(chords)
  const { lowest = 28, short = 1 } = feel
  const notes = read(pattern, feel).map(({ sign, bar, beat, length }): PlayedNote => {
    const chord = names[bar % names.length] as (typeof names)[number]
    const root = rootOf(chord, lowest)
    const next = rootOf(names[(bar + 1) % names.length] as typeof chord, lowest)
    const pitches: Record<string, number> = {
      R: root,
      r: root,
      '8': root + 12,
      '7': degreeOf(chord, 7, root),
      '6': root + 9,
      '5': degreeOf(chord, 5, root),
      '3': degreeOf(chord, 3, root),
      '4': degreeOf(chord, 5, root) - 12,
      '<': next - (isWhite(next - 2) ? 2 : 1),
      '/': next - 1,
      '\\': next + 1,
      x: root + 12,
    }
    const pitch = pitches[sign]
    if (pitch === undefined) throw new Error(`"${sign}" in a bass line`)
    if (sign === 'x') return { beat, pitch, velocity: 0.3, length: 0.06 }
    const velocity = sign === 'R' ? 0.94 : 'r</\\'.includes(sign) ? 0.68 : 0.8
    return { beat, pitch, velocity, length: length * short }
  })
  return humanize(notes, feel)
}

const isWhite = (pitch: number) => [0, 2, 4, 5, 7, 9, 11].includes(((pitch % 12) + 12) % 12)

interface Hands extends Feel {
  /** The pitch that the chords lie around. */
  readonly centre?: number
  readonly voices?: number
  /** Beats from the lowest to the highest string. */
  readonly strum?: number
  readonly short?: number
}

/**
 * Chords: X, x, o and "," strike all of it, ever softer; T only its upper notes, b the root below it, B that with its
 * octave. A strum goes down on the beat and up between beats.
 */
export function comp(chords: string, pattern: string, feel: Hands = {}): Notes {
  const names = progression(chords)
  const { centre = 60, voices = 4, strum = 0, short = 0.96 } = feel
  const voicings = voice(names, centre, voices)
  const notes = read(pattern, feel).flatMap(({ sign, bar, beat, length }): PlayedNote[] => {
    const chord = names[bar % names.length] as (typeof names)[number]
    const voicing = voicings[bar % names.length] as number[]
    const root = rootOf(chord, Math.min(...voicing) - 14)
    const struck = { T: voicing.slice(-2), b: [root], B: [root, root + 12] }[sign] ?? voicing
    const isUp = (beat % 1) - (feel.swing ?? 0) * stepOf(feel.metre) > 0.3 && beat % 1 < 0.7
    return struck.map((pitch, i) => {
      const late = (strum * (isUp ? struck.length - 1 - i : i)) / struck.length
      const velocity = { T: 0.62, b: 0.78, B: 0.82 }[sign] ?? forces[sign] ?? 0.8
      return { beat: beat + late, pitch, velocity: velocity - 0.03 * i, length: length * short - late }
    })
  })
  return humanize(notes, feel)
}

/** Broken chords: the digits count the chord's notes upwards from the lowest one. */
export function arpeggio(chords: string, pattern: string, feel: Hands = {}): Notes {
  const names = progression(chords)
  const { centre = 66, voices = 3, short = 0.9 } = feel
  const voicings = voice(names, centre, voices)
  const notes = read(pattern, feel).map(({ sign, bar, beat, length }): PlayedNote => {
    const voicing = voicings[bar % names.length] as number[]
    const place = Number(sign)
    const pitch = (voicing[place % voices] as number) + 12 * Math.floor(place / voices)
    const accent = beat % 1 < 0.1 ? 0.12 : 0
    return { beat, pitch, velocity: 0.68 + accent, length: length * short }
  })
  return humanize(notes, feel)
}

const accents: Readonly<Record<string, number>> = { ',': -0.28, "'": 0.12 }
const letters: Readonly<Record<string, number>> = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 }

/**
 * A melody of notes like "Bb3/1.5", one after the other; "/0.5" is a rest. A "," behind a note plays it softly, a "'" hard.
 */
export function tune(text: string, feel: Feel = {}): Notes {
  const notes: PlayedNote[] = []
  let beat = 0
  for (const [, letter, flat, octave, beats, force] of text.matchAll(/([A-G])?(b)?(\d)?\/([\d.]+)([,'])?/g)) {
    const length = Number(beats)
    const late = Math.round(beat * 4) % 2 === 1 ? (feel.swing ?? 0) * stepOf(feel.metre) : 0
    if (letter)
      notes.push({
        beat: beat + late,
        pitch: (letters[letter] as number) - (flat ? 1 : 0) + 12 * Number(octave) + 24,
        velocity: (beat % 2 < 0.01 ? 0.9 : beat % 1 < 0.01 ? 0.82 : 0.72) + (accents[force ?? ''] ?? 0),
        length: length * 0.94 - late,
      })
    beat += length
  }
  const end = (feel.bars ?? 4) * beatsOfBar(feel.metre)
  if (Math.abs(beat - end) > 0.01) throw new Error(`${beat} beats in "${text}"`)
  return humanize(notes, feel)
}
