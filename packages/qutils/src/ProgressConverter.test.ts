/*
 * One observer that always throws gets 50 / 200 as 0.25, and totals of -1 and 0 never reach it.
 */
import { expect, test, vi } from 'vitest'
import { toExternalProgressCallback } from './ProgressConverter.ts'

test('reports fractions of a known total, and survives its observer', () => {
  const observer = vi.fn(() => {
    throw new Error('closed')
  })
  const onProgress = toExternalProgressCallback(observer)
  onProgress(50, 200)
  onProgress(50, -1)
  onProgress(50, 0)
  expect(observer.mock.calls).toEqual([[0.25]])
})
