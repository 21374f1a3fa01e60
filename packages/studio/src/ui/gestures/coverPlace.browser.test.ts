/*
 * Checks that the cover stands as soon as `coverPlace` is called and still holds for a moment
 * after `gone` resolves.
 */
import { expect, onTestFinished, test } from 'vitest'
import { coverPlace } from './coverPlace.ts'

test('nobody presses what lies below something that goes by itself, until they have seen it', async () => {
  const below = document.body.appendChild(document.createElement('button'))
  onTestFinished(() => below.remove())
  below.textContent = 'Undo'
  const hit = () => {
    const { left, top } = below.getBoundingClientRect()
    return document.elementFromPoint(left + 5, top + 5)
  }
  expect(hit()).toBe(below)
  const gone = Promise.withResolvers<void>()
  // Left unawaited, as it settles only after `gone`; the cover is appended before its first
  // `await`, so the next line already meets it.
  void coverPlace(below.getBoundingClientRect(), gone.promise)
  expect(hit()).not.toBe(below)
  gone.resolve()
  const start = performance.now()
  await expect.poll(hit, { interval: 10 }).toBe(below)
  expect(performance.now() - start).toBeGreaterThan(300)
})
