/*
 * Checks the setters on the empty cycle of beats 0 to 4: a start of 9 stops at 3, an end of -1 at
 * 1.
 */
import { expect, test } from 'vitest'
import { CycleState } from './CycleState.ts'

test('the ends of a cycle keep a beat between them', () => {
  const cycle = CycleState.empty
  expect([-1, 0, 2, 9].map((beat) => cycle.setStartBeat(beat).rangeBeats.start)).toEqual([0, 0, 2, 3])
  expect([-1, 0, 2, 9].map((beat) => cycle.setEndBeat(beat).rangeBeats.end)).toEqual([1, 1, 2, 9])
  expect([cycle.setStartBeat(0), cycle.setEnabled(false)]).toEqual([cycle, cycle])
  expect(cycle.setStartBeat(2).lengthBeats).toBe(2)
})
