import type { Notes } from '@quavella/qv_api_client/contract/content'
import { noise } from '../drumMachine.ts'
import { progression } from './harmony.ts'
import { type Feel, humanize, type PlayedNote, read } from './playing.ts'

/** From the lowest one up, as MIDI pitches. */
const openStrings = [40, 45, 50, 55, 59, 64]

/** The fret on each string, as a hand takes the chord; "x" stays silent. */
const grips: Readonly<Record<string, string>> = {
  A7: 'x02020',
  A13: '5x567x',
  Am: 'x02210',
  Am7: 'x02010',
  B7: 'x21202',
  Bb: 'x13331',
  Bbmaj9: 'x1021x',
  C: 'x32010',
  C5: 'x355xx',
  C9: 'x32333',
  Cadd9: 'x32033',
  Cm6: 'x31213',
  Cm9: 'x3133x',
  Cmaj7: 'x32000',
  D: 'xx0232',
  D5: 'x577xx',
  D7: 'xx0212',
  Dm: 'xx0231',
  Dm7: 'xx0211',
  E7: '020100',
  Em7: '022030',
  Em9: 'x7577x',
  F: '133211',
  F13: '1x123x',
  G: '320033',
  G5: '355xxx',
  G7b9: '3x3434',
  Gm6: '3x233x',
  Gm7: '3x333x',
}

interface Stroke {
  readonly force: number
  readonly isUp?: boolean
  /** How many strings the pick reaches at most, from where it begins. */
  readonly strings?: number
  readonly isDamped?: boolean
}

const strokes: Readonly<Record<string, Stroke>> = {
  D: { force: 0.92 },
  d: { force: 0.7, strings: 5 },
  U: { force: 0.8, isUp: true, strings: 5 },
  u: { force: 0.58, isUp: true, strings: 4 },
  b: { force: 0.78, strings: 1 },
  m: { force: 0.5, isDamped: true },
}

interface Hand extends Feel {
  /** Beats that a full stroke takes from the first string to the last. */
  readonly across?: number
}

const dampedLength = 0.05

/**
 * A guitar's strings, struck one after the other: D and d downwards, U and u upwards, where the pick leaves the low
 * strings out, "b" the lowest one alone, and "m" all of them under a damping hand.
 */
export function strum(chords: string, pattern: string, feel: Hand = {}): Notes {
  const { across = 0.07, loose = 0.008, seed = 1 } = feel
  const names = progression(chords)
  const random = noise(seed * 104729 + 3)
  const notes = read(pattern, feel).flatMap(({ sign, bar, beat, length }): PlayedNote[] => {
    const stroke = strokes[sign]
    if (!stroke) throw new Error(`"${sign}" in a strum`)
    const struck = reach(names[bar % names.length] as string, stroke)
    // The whole hand is early or late, not each string.
    const [off, weight, pace] = [loose * random(), 0.05 * random(), 1 + 0.25 * random()]
    return struck.map((pitch, i) => {
      const late = across * pace * (stroke.isDamped ? 0.5 : 1) * (i / openStrings.length) ** 0.85
      return {
        beat: Math.max(0, beat + off) + late,
        pitch,
        velocity: stroke.force + weight - 0.025 * i,
        length: stroke.isDamped ? dampedLength : Math.max(0.08, length * 0.98 - late - off),
      }
    })
  })
  return humanize(notes, { ...feel, loose: 0.001 })
}

/** The pitches in the order in which the pick meets them. */
function reach(chord: string, { isUp, strings = openStrings.length }: Stroke): number[] {
  const grip = grips[chord]
  if (!grip) throw new Error(`No hand takes ${chord}`)
  const sounding = openStrings.flatMap((open, i) => (grip[i] === 'x' ? [] : [open + Number(grip[i])]))
  return (isUp ? sounding.reverse() : sounding).slice(0, strings)
}
