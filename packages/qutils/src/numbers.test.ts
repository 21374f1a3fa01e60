/*
 * Checks the rounding, decibel and text conversions at their edges: signs, zero, NaN, infinity and
 * numbers too large to hold.
 */
import { describe, expect, test } from 'vitest'
import { dbToLinear, linearToDb } from './DbConversionHelpers.ts'
import { formatReal, parseInteger, parseNumber, roundToPrecision } from './numbers.ts'

test.each([
  [0.1 + 0.2, 0.3],
  [-2.5e-10, -3e-10],
  [2.5e-10, 3e-10],
  [-1e-11, 0],
  [Number.NaN, Number.NaN],
])('%d is rounded to %d', (value, expected) => {
  // `toBe` tells 0 from −0 and takes NaN as itself, so −1e-11 must lose its sign. −2.5e-10 becomes
  // −2.5 parts, then −3, as halves go away from zero.
  expect(roundToPrecision(value)).toBe(expected)
})

describe('decibels', () => {
  test.each([
    [1, 0],
    [10, 20],
    [0, -1000],
    [-1, -1000],
    [Number.NaN, -1000],
    [1e-50, -1000],
    [Number.POSITIVE_INFINITY, 1000],
  ])('of a gain of %d: %d', (gain, db) => {
    expect(linearToDb(gain)).toBeCloseTo(db, 9)
  })

  test('turn back into a gain', () => {
    expect(dbToLinear(-6.0206)).toBeCloseTo(0.5, 6)
    expect(dbToLinear(linearToDb(0.3))).toBeCloseTo(0.3, 12)
  })
})

test('number texts are read whole or refused', () => {
  expect([parseInteger('007'), parseInteger('-4')]).toEqual([7, -4])
  expect([parseNumber('.5'), parseNumber('-1.5e3'), parseNumber('2')]).toEqual([0.5, -1500, 2])
  // The 400 nines have the form of an integer but overflow to Infinity, so the form alone is not
  // enough to refuse them.
  for (const text of ['', ' 1', '0x10', '4abc', 'NaN', 'Infinity', '1_0', '9'.repeat(400)]) {
    expect(() => parseInteger(text)).toThrow(SyntaxError)
    expect(() => parseNumber(text)).toThrow(SyntaxError)
  }
  // `Number` would read this as 1; the pattern for integers refuses the point.
  expect(() => parseInteger('1.0')).toThrow(SyntaxError)
  expect(() => parseNumber('1e999')).toThrow('Not a number: 1e999')
})

test.each([
  [2, '2.0'],
  [-0.25, '-0.25'],
  [1e21, '1e+21'],
  [-3e-7, '-3e-7'],
])('%d is written as %s, and read again', (value, text) => {
  expect(formatReal(value)).toBe(text)
  expect(parseNumber(text)).toBe(value)
})
