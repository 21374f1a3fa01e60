/*
 * Checks note names, their offsets, transposition and order. `get` takes exact names, while
 * `parse` first turns a trailing "S" into a sharp, which is why "CS" is refused below.
 */
import { expect, test } from 'vitest'
import { PitchClass } from './PitchClass.ts'

test('names are read exactly, and a sharp may be written "S"', () => {
  expect(PitchClass.get('B#')).toMatchObject({ offset: 12, semi: 0, sharpFlats: 1, twinsName: undefined })
  expect(PitchClass.get('Cb')).toMatchObject({ offset: -1, semi: 11, sharpFlats: -1 })
  expect(PitchClass.parse('FS')).toBe(PitchClass.get('F#'))
  for (const name of ['H', 'c', 'CS', '', 'C##']) {
    expect(() => PitchClass.get(name)).toThrow(`No such tone: ${name}`)
  }
})

test('transposing uses the twelve chromatic names', () => {
  expect([-1, 11, 13, -13, 6].map((offset) => PitchClass.getByOffset(offset).name)).toEqual([
    'B',
    'B',
    'Db',
    'B',
    'F#',
  ])
  expect(PitchClass.get('C#').transpose(0).name).toBe('Db')
  // The offset is -1 - 24 = -25, which wraps to 11, so Cb turns into B.
  expect(PitchClass.get('Cb').transpose(-24).name).toBe('B')
})

test('order goes by sound, then from flat to sharp', () => {
  const classes = ['B', 'D', 'C#', 'Cb', 'Db', 'B#', 'C'].map(PitchClass.get)
  // Each semitone weighs 10 and an accidental 1, so Db (9) comes before C# (11), and B# (1) right
  // after C.
  expect(classes.sort((a, b) => a.compareTo(b)).join(' ')).toBe('C B# Db C# D Cb B')
  expect(PitchClass.get('C').compareTo(undefined)).toBe(1)
})
