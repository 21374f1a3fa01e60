/*
 * Plays offers against a throttle of 100 ms under fake timers and compares which values passed,
 * and when.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ThrottledTrailing } from './ThrottledTrailing.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Each offer carries its own time as its value, so a pass of `[90, 190]` means offered at 90 and
 * passed at 190.
 */
function passesOf(offers: readonly number[], disposedAt = Number.POSITIVE_INFINITY) {
  const passes: [offered: number, passed: number][] = []
  const start = performance.now()
  const throttled = new ThrottledTrailing<number>(100, (value) =>
    passes.push([value, performance.now() - start]),
  )
  for (const offer of offers) setTimeout(throttled.update, offer, offer)
  // A timer cannot hold an infinite delay; 1e6 lies well beyond the 1000 ms played.
  setTimeout(() => throttled.dispose(), Math.min(disposedAt, 1e6))
  vi.advanceTimersByTime(1000)
  return passes
}

test.each([
  [
    'the last of a burst passes one interval after its offer',
    [0, 30, 60, 90],
    [
      [0, 0],
      [90, 190],
    ],
  ],
  [
    'a value that waited is dropped when a newer one passes',
    [0, 50, 120],
    [
      [0, 0],
      [120, 120],
    ],
  ],
  [
    'after a pause a value passes at once',
    [0, 150],
    [
      [0, 0],
      [150, 150],
    ],
  ],
])('%s', (_, offers, passes) => expect(passesOf(offers)).toEqual(passes))

// The offer at 50 would pass at 150, but disposal at 100 clears its timer.
test('passes nothing once disposed', () => expect(passesOf([0, 50], 100)).toEqual([[0, 0]]))
