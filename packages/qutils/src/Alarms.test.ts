/*
 * Runs several alarms of one Alarms object on a fake clock, to show that cancelling or restarting
 * one leaves the others' times alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Alarms } from './Alarms.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('each rings after its own time, unless it was called off or began anew', () => {
  const alarms = new Alarms()
  const rung: string[] = []
  const set = (name: string, milliseconds: number) => alarms.set(milliseconds, () => rung.push(name))
  const calledOff = set('called off', 30)
  const late = set('late', 100)
  set('early', 20)
  vi.advanceTimersByTime(20)
  expect(rung).toEqual(['early'])
  calledOff.cancel()
  vi.advanceTimersByTime(70)
  // The clock stands at 90, so the alarm due at 100 now rings at 190: silent at 189, heard one
  // millisecond later.
  late.restart()
  vi.advanceTimersByTime(99)
  expect(rung).toEqual(['early'])
  vi.advanceTimersByTime(1)
  expect(rung).toEqual(['early', 'late'])
  set('after a rest', 10)
  vi.advanceTimersByTime(10)
  expect(rung).toEqual(['early', 'late', 'after a rest'])
})
