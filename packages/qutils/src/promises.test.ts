/*
 * Checks that watching a failure does not swallow it unless `ignored` is asked to, and that a late
 * value holds back its readers until it is set.
 */
import { expect, test, vi } from 'vitest'
import { AsyncLate } from './AsyncLate.ts'
import { ignored, whenFailed, withErrorLogging } from './promises.ts'

test('a watched failure is shown, and still fails the result', async () => {
  const written = vi.spyOn(console, 'log').mockImplementation(() => {})
  const error = new Error('refused')
  const seen = vi.fn()
  // The same error object must come through, not a copy or a wrapper.
  await expect(whenFailed(Promise.reject(error), seen)).rejects.toBe(error)
  expect(seen.mock.calls).toEqual([[error]])
  await expect(withErrorLogging(Promise.reject(error))).rejects.toBe(error)
  expect(written.mock.lastCall?.[0]).toContain('Unhandled error Error: refused')
  expect(await whenFailed(Promise.resolve(1), seen)).toBe(1)
  expect(await ignored(Promise.reject(error))).toBeUndefined()
  written.mockRestore()
})

test('a late value lets its readers wait, then gives the newest', async () => {
  const late = new AsyncLate<string>()
  const early = late.value
  // `early` stands first in the race, so it would win if it were already settled.
  expect(await Promise.race([early, Promise.resolve('waiting')])).toBe('waiting')
  late.set('a')
  expect(await early).toBe('a')
  late.set('b')
  expect(await late.value).toBe('b')
})
