import { PitchClass } from '@quavella/qpitch/PitchClass'

/**
 * Most loops are in A minor, or in C major with the same notes, and whatever progression one has, its first, second,
 * third and fourth bars take their chords from the same small families. So any of them sound well together. A
 * progression with any other chord is at home in its own pack alone.
 */
const families = [
  ['Am', 'Am7', 'F', 'Fmaj7', 'C', 'Cadd9', 'A5', 'F5', 'C5'],
  ['F', 'Fmaj7', 'Dm', 'Dm7', 'Am7', 'F5', 'D5'],
  ['C', 'Cmaj7', 'Cadd9', 'Am', 'Am7', 'C5', 'A5'],
  ['G', 'Gsus', 'Em', 'Em7', 'G6', 'G5', 'E5'],
] as const

/** Semitones above the root, then third, fifth and seventh, then what colours the chord. */
const kinds = {
  '': [0, 4, 7],
  m: [0, 3, 7],
  '5': [0, 7],
  sus: [0, 5, 7],
  add9: [0, 4, 7, 2],
  '6': [0, 4, 7, 9],
  m6: [0, 3, 7, 9],
  '7': [0, 4, 7, 10],
  m7: [0, 3, 7, 10],
  maj7: [0, 4, 7, 11],
  '9': [0, 4, 7, 10, 2],
  m9: [0, 3, 7, 10, 2],
  maj9: [0, 4, 7, 11, 2],
  '13': [0, 4, 7, 10, 9],
  '7b9': [0, 4, 7, 10, 1],
} as const satisfies Record<string, readonly number[]>

const noteNames = PitchClass.chromatic.map(({ name }) => name)

/** A note and a kind, such as "Ebm7". */
type ChordName = string

function chordOf(name: ChordName): { readonly root: number; readonly tones: readonly number[] } {
  const [, note = '', kind = ''] = /^([A-G][b#]?)(.*)$/.exec(name) ?? []
  const root = noteNames.indexOf(note)
  const tones = kinds[kind as keyof typeof kinds]
  if (root < 0 || !tones) throw new Error(`There is no chord "${name}"`)
  return { root, tones }
}

/** The chords of as many bars. */
export function progression(text: string): readonly ChordName[] {
  const names = text.split(' ')
  names.forEach(chordOf)
  const common: readonly string[] = families.flat()
  if (names.every((name) => common.includes(name)))
    names.forEach((name, bar) => {
      if (!(families[bar % 4] as readonly string[]).includes(name))
        throw new Error(`${name} in bar ${bar + 1}`)
    })
  return names
}

/** The chord's root within an octave from `lowest` on. */
export function rootOf(chord: ChordName, lowest: number): number {
  return lowest + ((((chordOf(chord).root - lowest) % 12) + 12) % 12)
}

/** A note of the chord: 1 the root, 3 the third, 5 the fifth, 7 the seventh or the sixth, above the root given. */
export function degreeOf(chord: ChordName, degree: 1 | 3 | 5 | 7, root: number): number {
  const { tones } = chordOf(chord)
  const isPower = tones.length === 2
  const place = { 1: 0, 3: isPower ? 0 : 1, 5: isPower ? 1 : 2, 7: Math.min(3, tones.length - 1) }[degree]
  return root + (tones[place] as number)
}

/** The position of each chord whose notes lie nearest to a pitch and to those of the chord before it. */
export function voice(names: readonly ChordName[], centre: number, voices: number): number[][] {
  const voicings: number[][] = []
  for (const name of names) {
    const before = voicings.at(-1)
    const cost = (notes: readonly number[]) => {
      const middle = notes.reduce((sum, note) => sum + note, 0) / notes.length
      const moved = before?.reduce((sum, note, i) => sum + Math.abs(note - (notes[i] ?? note)), 0) ?? 0
      return Math.abs(middle - centre) + 0.35 * moved
    }
    const choices = positionsOf(name, centre, voices).sort((a, b) => cost(a) - cost(b))
    voicings.push(choices[0] as number[])
  }
  return voicings
}

/** `voices` neighbouring chord notes from every chord note around the centre on. */
function positionsOf(name: ChordName, centre: number, voices: number): number[][] {
  const { root, tones } = chordOf(name)
  // Of a rich chord the bass plays the root.
  const classes = (tones.length > 4 ? tones.slice(1) : tones).map((tone) => (root + tone) % 12)
  const notes = Array.from({ length: 60 }, (_, i) => centre - 30 + i).filter((note) =>
    classes.includes(note % 12),
  )
  return notes.slice(0, -voices).map((_, i) => notes.slice(i, i + voices))
}
