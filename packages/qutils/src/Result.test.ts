/*
 * Sends a success and a failure through the same `map` and `fold`, counting calls to show that
 * only the success runs the mapped function.
 */
import { expect, test, vi } from 'vitest'
import { Failure, type Result, Success } from './Result.ts'

test('a success goes through its functions, a failure keeps its error and calls none of them', () => {
  const error = new Error('offline')
  const double = vi.fn((value: number) => value * 2)
  const outcome = (result: Result<number>) =>
    result.map(double).fold<unknown>(
      (value) => value,
      (reason) => reason,
    )
  expect(outcome(new Success(2))).toBe(4)
  expect(outcome(new Failure(error))).toBe(error)
  expect(double).toHaveBeenCalledTimes(1)
  // The 0 shows that a falsy value is kept and not taken for a failure.
  expect([new Success(0).valueOrNull, new Failure(error).valueOrNull]).toEqual([0, undefined])
})
