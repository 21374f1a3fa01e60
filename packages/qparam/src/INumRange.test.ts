/*
 * Pins how a range treats its edges: values on and beyond the ends, neighbours that touch, and a
 * range without length.
 */
import { expect, test } from 'vitest'
import { INumRange } from './INumRange.ts'

const range = new INumRange(0, 4)

test('values and ranges in a range', () => {
  expect([-0.1, 0, 4, 4.1].map((value) => range.contains(value))).toEqual([false, true, true, false])
  expect(range.overlaps(new INumRange(4, 5))).toBe(false)
  expect(range.overlaps(new INumRange(-1, 0.1))).toBe(true)
  expect([-2, 1, 6].map((value) => range.inverseLerp(value))).toEqual([-0.5, 0.25, 1.5])
  expect([-2, 1, 6].map((value) => range.inverseLerpClamp(value))).toEqual([0, 0.25, 1])
  expect(new INumRange(2, 2).inverseLerp(7)).toBe(0)
})

test('wrapping goes round in both directions', () => {
  // In JavaScript -1 % 4 is -1, so one length is added to reach 3; 4 % 4 is 0, which turns the end
  // into the start.
  expect([5, -1, 4, 0, 11.5].map((value) => range.wrap(value))).toEqual([1, 3, 0, 0, 3.5])
  expect(new INumRange(2, 5).wrap(1)).toBe(4)
})

test('edits', () => {
  expect(range.copy({ end: 0 }).isEmpty).toBe(true)
  expect(range.copy({ start: 1 }).toString()).toBe('(1, 4)')
})
