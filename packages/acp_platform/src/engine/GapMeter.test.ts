import { expect, test } from 'vitest'
import { GapMeter } from './GapMeter.ts'

test.each([
  ['one that keeps up', [0, 0, 0, 0, 0, 0, 0, 0], false],
  ['one that was held up twice', [9, 9, 30, 30, 30, 30, 31, 31], false],
  ['one that runs out again and again', [3, 3, 5, 6, 6, 7, 7, 7], true],
])('among devices, finds %s', (_, counts, expected) => {
  const meter = new GapMeter()
  expect(counts.some((count) => meter.add(count, true))).toBe(expected)
})

test('gaps in silence do not count', () => {
  const meter = new GapMeter()
  for (let count = 0; count < 20; count++) expect(meter.add(count, false)).toBe(false)
  expect(meter.add(20, true)).toBe(false)
})
