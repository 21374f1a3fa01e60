import { expect, test } from 'vitest'
import { bpmOfTaps, recentTaps } from './tapTempo.ts'

test.each([
  [[0, 500], undefined],
  [[0, 500, 1000, 1500], 120],
  [[0, 333, 666], 180],
  [[0, 500, 3500], undefined],
  [[0, 3000, 3500, 4100], 109],
])('taps at %j give %s beats a minute', (times, expected) => {
  expect(bpmOfTaps(times.reduce<readonly number[]>(recentTaps, []))).toBe(expected)
})
