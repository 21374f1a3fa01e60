/*
 * Sets progress by hand or by a fake clock and compares the ratios that come out. The fake clock
 * also moves `performance.now()`, from which the timer works out its ratio, so long waits pass at
 * once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CompositeProgress } from './CompositeProgress.ts'
import { ProgressTimer } from './ProgressTimer.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test('adds up steps and the steps inside them, and publishes changes only', () => {
  const progress = new CompositeProgress()
  const ratios: number[] = []
  let isComplete = false
  progress.onProgress.subscribe({ next: (ratio) => ratios.push(ratio), complete: () => (isComplete = true) })
  expect(progress.ratio).toBe(0)

  const upload = progress.add('upload')
  const inner = progress.addComposite()
  const [first, second] = [inner.add(), inner.add()]
  upload.progressRatio(0.5)
  // The inner ratio 0 is passed up, but the outer one stays (50 + 0) / 200 = 0.25 and is not
  // published again.
  second.progress = 0
  first.progress = 100
  expect(ratios).toEqual([0.25, 0.5])

  progress.finish()
  // Still reaches the outer parts, but a completed subject emits nothing more.
  second.progress = 30
  expect([ratios.at(-1), isComplete]).toEqual([1, true])
})

test('a timed step nears its end and reaches it with the work, also when that fails', async () => {
  const ratios: number[] = []
  const work = Promise.withResolvers<void>()
  new ProgressTimer(10_000, (ratio) => ratios.push(ratio)).follow(work.promise)
  vi.advanceTimersByTime(10_000)
  expect([ratios[0], ratios.at(-1)]).toEqual([1 / 11, 0.5])
  vi.advanceTimersByTime(1_000_000)
  // One tick a second until elapsed / (elapsed + 10 s) reaches 0.99, at 990 s; there the interval
  // clears itself.
  expect(ratios).toHaveLength(990)
  work.reject(new Error('too long'))
  await vi.advanceTimersByTimeAsync(0)
  expect(ratios.at(-1)).toBe(1)
})
