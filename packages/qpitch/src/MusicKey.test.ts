/*
 * Checks the table of keys, the lookups into it and the moves between keys. Since each key exists
 * once, `toBe` compares identity, and the helper's cast hides the undefined that an unknown short
 * name gives.
 */
import { expect, test } from 'vitest'
import { MusicKey } from './MusicKey.ts'
import { PitchClass } from './PitchClass.ts'

const key = (shortName: string) => MusicKey.getByShortName(shortName) as MusicKey

test('the 36 keys and their signatures', () => {
  const signatures = (majMin: string) =>
    MusicKey.values.filter((value) => value.majMin === majMin).map((value) => value.accidentals)
  expect(signatures('major')).toEqual([0, -5, 2, -3, 4, -1, 6, 1, -4, 3, -2, 5])
  // A minor key takes the signature of the major key three semitones up: C minor has the -3 of Eb.
  expect(signatures('minor')).toEqual([-3, 4, -1, 6, 1, -4, 3, -2, 5, 0, -5, 2])
  expect(signatures('fifth')).toEqual(signatures('major'))
  for (const value of MusicKey.values) expect(key(value.shortName)).toBe(value)
  // Tonics carry the chromatic names, so Db and F# exist as keys but C# and Gb do not.
  for (const text of ['', 'C#', 'A#', 'Gb', 'am', 'Amin']) expect(key(text)).toBeUndefined()
})

test('a key is found by any name of its tonic', () => {
  expect(MusicKey.getByPitch(PitchClass.get('C#'), 'minor')).toBe(key('Dbm'))
  expect(MusicKey.getByPitch(PitchClass.get('B#'), 'major')).toBe(key('C'))
  expect(MusicKey.getByPitch(PitchClass.get('Cb'), 'fifth')).toBe(key('Bo'))
})

test('scales and tonic chords', () => {
  // Spelling follows the chromatic names and not the signature, hence Ab, Db and Eb in E major.
  expect(key('E').classes.join(' ')).toBe('E F# Ab A B Db Eb')
  expect(key('Am').classes.join(' ')).toBe('A B C D E F G')
  expect(key('Am').pitchesInOffsets).toEqual(new Set([0, 2, 4, 5, 7, 9, 11]))
  expect(['C', 'Dbm', 'Go'].map((name) => key(name).tonicChord.toString())).toEqual(['C', 'Dbm', 'Gsus'])
})

test.each([
  ['C', 7, 'G'],
  ['Am', -10, 'Bm'],
  ['Dbm', 12, 'Dbm'],
  ['Do', -2, 'Co'],
])('%s moved by %i semitones is %s', (from, semitones, to) => {
  expect(key(from).transpose(semitones)).toBe(key(to))
})

test.each([
  ['Eb', 'Cm'],
  ['Cm', 'Eb'],
  ['Do', 'Do'],
])('the relative key of %s is %s', (from, to) => {
  expect(key(from).invertedCircleOfFifths).toBe(key(to))
})

test.each([
  ['Am', 'C', 'Am'],
  ['Em', 'C', 'Am'],
  ['C', 'Am', 'C'],
  ['Dm', 'Am', 'Am'],
  ['Co', 'G', 'Co'],
  ['C', 'Eo', 'Eo'],
])('material in %s goes into a project in %s as %s', (from, target, to) => {
  // With differing modes the target's relative key is taken, so Em goes to Am in C; a fifth target
  // is its own relative, so C becomes Eo.
  expect(key(from).transposeIntoTargetKey(key(target))).toBe(key(to))
})

test('the distance of two keys stays within an octave from its lower bound', () => {
  const c = key('C')
  // The default range is -5 to 6: G lies 7 above C, beyond 6, and becomes 7 - 12 = -5, while F#
  // stays at 6.
  expect(['G', 'F#', 'B', 'C'].map((name) => c.semiDiffTo(key(name)))).toEqual([-5, 6, -1, 0])
  expect(c.semiDiffTo(key('G'), 0)).toBe(7)
  expect(key('B').semiDiffTo(c, -11)).toBe(-11)
  expect(key('Am').semiDiffTo(c)).toBe(3)
  expect(c.semiDiffTo(undefined)).toBe(0)
})
