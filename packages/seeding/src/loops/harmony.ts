/**
 * All loops are in A minor, or in C major with the same notes, and whatever progression one has, its first, second,
 * third and fourth bars take their chords from the same small families. So any of them sound well together.
 */
const families = [
  ['Am', 'Am7', 'F', 'Fmaj7', 'C', 'Cadd9', 'A5', 'F5', 'C5'],
  ['F', 'Fmaj7', 'Dm', 'Dm7', 'Am7', 'F5', 'D5'],
  ['C', 'Cmaj7', 'Cadd9', 'Am', 'Am7', 'C5', 'A5'],
  ['G', 'Gsus', 'Em', 'Em7', 'G6', 'G5', 'E5'],
] as const

/** Semitones above A, the root first. */
const chords = {
  Am: [0, 3, 7],
  Am7: [0, 3, 7, 10],
  A5: [0, 7],
  C: [3, 7, 10],
  Cadd9: [3, 5, 7, 10],
  Cmaj7: [3, 7, 10, 2],
  C5: [3, 10],
  Dm: [5, 8, 0],
  Dm7: [5, 8, 0, 3],
  D5: [5, 0],
  Em: [7, 10, 2],
  Em7: [7, 10, 2, 5],
  E5: [7, 2],
  F: [8, 0, 3],
  Fmaj7: [8, 0, 3, 7],
  F5: [8, 3],
  G: [10, 2, 5],
  Gsus: [10, 3, 5],
  G6: [10, 2, 5, 7],
  G5: [10, 5],
} as const satisfies Record<string, readonly number[]>

type ChordName = keyof typeof chords

const middleA = 57

/** The chords of four bars. */
export function progression(text: string): readonly ChordName[] {
  const names = text.split(' ') as ChordName[]
  names.forEach((name, bar) => {
    if (!(families[bar % 4] as readonly string[]).includes(name)) throw new Error(`${name} in bar ${bar + 1}`)
  })
  return names
}

/** The chord's root within an octave from `lowest` on. */
export function rootOf(chord: ChordName, lowest: number): number {
  const root = middleA + chords[chord][0]
  return lowest + ((((root - lowest) % 12) + 12) % 12)
}

/** A note of the chord: 1 the root, 3 the third, 5 the fifth, above the root given. */
export function degreeOf(chord: ChordName, degree: 1 | 3 | 5 | 7, root: number): number {
  const tones: readonly number[] = chords[chord]
  const index = { 1: 0, 3: tones.length > 2 ? 1 : 0, 5: tones.length > 2 ? 2 : 1, 7: tones.length - 1 }[
    degree
  ]
  const distance = (tones[index] as number) - (tones[0] as number)
  return root + ((distance + 24) % 12)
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
  const classes = chords[name].map((tone) => (middleA + tone) % 12)
  const notes = Array.from({ length: 60 }, (_, i) => centre - 30 + i).filter((note) =>
    classes.includes(note % 12),
  )
  return notes.slice(0, -voices).map((_, i) => notes.slice(i, i + voices))
}
