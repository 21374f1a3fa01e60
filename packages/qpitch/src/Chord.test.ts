/*
 * Reads chords from text and compares their parts, their written form, their order and their
 * transposition. The helper casts away the undefined that `Chord.parse` can give, so cases that
 * expect no chord call `Chord.parse` directly.
 */
import { expect, test } from 'vitest'
import { Chord } from './Chord.ts'
import { ChordKind } from './ChordKind.ts'
import { PitchClass } from './PitchClass.ts'

const chord = (text: string) => Chord.parse(text) as Chord

test.each([
  ['C', 'C', ChordKind.major, undefined],
  ['Bbmaj7', 'Bb', ChordKind.major7, undefined],
  ['F#m7b5/C', 'F#', ChordKind.minor7Flat5, 'C'],
  ['Db/F', 'Db', ChordKind.major, 'F'],
  ['Gsus', 'G', ChordKind.sus, undefined],
])('%s', (text, root, kind, bass) => {
  const parsed = chord(text)
  expect([parsed.root.name, parsed.kind, parsed.bass?.name]).toEqual([root, kind, bass])
  expect(parsed.toString()).toBe(text)
})

test('what is no chord gives none or is refused', () => {
  for (const text of ['', 'am', 'H7', '/C']) expect(Chord.parse(text)).toBeUndefined()
  expect(() => Chord.parse('C/H')).toThrow('No such tone: H')
  // The slash makes the bass an empty string rather than undefined, so it reaches
  // `PitchClass.parse` and fails there.
  expect(() => Chord.parse('C/')).toThrow('No such tone: ')
  expect(() => Chord.parse('C/E/G')).toThrow('No such tone: E/G')
  expect(chord('CSm/FS').toString()).toBe('C#m/F#')
})

test('equality and new kinds', () => {
  // "add9" has no constant: the first reading registers the kind and the second finds the same
  // object.
  expect(chord('Cadd9').kind).toBe(chord('Gadd9').kind)
  expect(chord('Am').equals(new Chord({ root: PitchClass.get('A'), kind: ChordKind.minor }))).toBe(true)
  for (const other of ['A', 'Bm', 'Am/C']) expect(chord('Am').equals(chord(other))).toBe(false)
})

test('transposing respells root and bass', () => {
  // Even a shift of 0 goes through the chromatic names, where offset 1 is Db.
  expect(chord('C#m').transpose(0).toString()).toBe('Dbm')
  expect(chord('Am/G#').transpose(2).toString()).toBe('Bm/Bb')
})

test('order goes by root, kind and bass', () => {
  // Kinds sort by code, "" before "7" before "m".
  const sorted = ['D', 'Cm/G', 'Cm', 'C', 'Cm/E', 'C7'].map(chord).sort((a, b) => a.compareTo(b))
  expect(sorted.join(' ')).toBe('C C7 Cm Cm/E Cm/G D')
  expect(chord('Cm').compareTo(chord('Cm'))).toBe(0)
})
