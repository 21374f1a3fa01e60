/*
 * Checks the pill's horizontal layout in five cases, below and above the target, which may change
 * nothing but the caret's edge.
 */
import { expect, test } from 'vitest'
import { tooltipLayout } from './tooltipLayout.ts'

const target = (left: number, width: number) => ({ left, width, top: 100, bottom: 120 })

// Text 72 wide gets 14 of padding on both sides, which makes the pill 100 wide.
test.each([
  ['centred over its target', target(190, 20), 72, 400, { width: 100, left: 150, caretCentre: 200 }],
  ['inside the left edge', target(0, 20), 72, 400, { width: 100, left: 8, caretCentre: 23 }],
  ['inside the right edge', target(380, 20), 72, 400, { width: 100, left: 292, caretCentre: 377 }],
  ['no wider than the screen', target(140, 20), 400, 300, { width: 284, left: 8, caretCentre: 150 }],
  ['at least 80 wide on a tiny screen', target(0, 60), 400, 60, { width: 80, left: 8, caretCentre: 30 }],
])('the pill stands %s', (_, rect, textWidth, screenWidth, layout) => {
  // The target ends at 120 and begins at 100, so a gap of 10 gives 130 and 90.
  expect(tooltipLayout(rect, 'below', textWidth, screenWidth)).toEqual({ ...layout, edge: 130 })
  expect(tooltipLayout(rect, 'above', textWidth, screenWidth)).toEqual({ ...layout, edge: 90 })
})
