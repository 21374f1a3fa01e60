/*
 * Feeds a pinch by hand, without a browser, and checks its answers against the zoom and span of
 * its last restart.
 */
import { expect, test } from 'vitest'
import { Pinch } from './Pinch.ts'

test('spreads to see less, and never jumps when fingers come and go', () => {
  const pinch = new Pinch()
  pinch.down(1, { x: 0, y: 0 }, 8)
  expect(pinch.move(1, { x: 10, y: 0 })).toBeUndefined()
  // The span is 50 here, so 100 gives 8 * 50 / 100 = 4 and 25 gives 16.
  pinch.down(2, { x: 110, y: 0 }, 8)
  expect(pinch.move(2, { x: 210, y: 0 })).toBeCloseTo(4)
  expect(pinch.move(2, { x: 60, y: 0 })).toBeCloseTo(16)

  pinch.down(3, { x: 10, y: 90 }, 16)
  expect(pinch.move(3, { x: 10, y: 90 })).toBeCloseTo(16)
  pinch.up(3, 16)
  expect(pinch.move(2, { x: 60, y: 0 })).toBeCloseTo(16)
  pinch.up(1, 16)
  expect([pinch.isMultiTouch, pinch.move(2, { x: 0, y: 0 })]).toEqual([false, undefined])
})
