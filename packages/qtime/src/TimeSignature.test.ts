/*
 * Checks which codes make a metre, that common ones are shared objects, and how many beats a bar
 * feels like.
 */
import { expect, test } from 'vitest'
import { TimeSignature, TS_3_4, TS_4_4, TS_6_8 } from './TimeSignature.ts'

test('codes of common metres give the shared values', () => {
  expect(TimeSignature.fromCode('4/4')).toBe(TS_4_4)
  expect(TimeSignature.fromCode('3/4')).toBe(TS_3_4)
  expect(TimeSignature.fromCode('6/8')).toBe(TS_6_8)
  // `custom` makes a new object even for 4/4, so only `equals` can hold here, not `toBe`.
  expect(TimeSignature.custom(4, 4)?.equals(TS_4_4)).toBe(true)
})

test.each([
  ['7/8', '7/8'],
  [' +7 / 8 ', '7/8'],
  ['1/4', '1/4'],
  ['99/8', '99/8'],
  ['5/16', undefined],
  ['0/4', undefined],
  ['-3/4', undefined],
  ['100/4', undefined],
  ['3.5/4', undefined],
  ['0x4/4', undefined],
  ['4', undefined],
  ['4/', undefined],
  ['4/4/4', undefined],
  ['a/b', undefined],
  ['', undefined],
])('"%s" is read as %s', (code, expected) => {
  expect(TimeSignature.fromCode(code)?.code).toBe(expected)
})

test.each([
  ['4/4', 4],
  ['6/8', 2],
  ['9/8', 3],
  ['12/8', 4],
  ['3/8', 3],
  ['7/8', 7],
  ['6/4', 6],
])('a bar of %s feels like %i beats', (code, beats) => {
  // 3/8 stays at 3 because grouping needs more than 5 beats, and 6/4 stays at 6 because it needs
  // eighths.
  expect(TimeSignature.fromCode(code)?.feltBeatsPerBar).toBe(beats)
})
