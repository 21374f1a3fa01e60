/*
 * Runs timed and failing functions through a Sequencer and checks their order, their results and
 * that a failure does not hold up what waits behind it.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { Sequencer } from './Sequencer.ts'

test('runs functions one after another in call order, never at once', async () => {
  const sequencer = new Sequencer()
  const events: string[] = []
  const run = (name: string, milliseconds: number) =>
    sequencer.run(async () => {
      events.push(`${name} starts`)
      await delay(milliseconds)
      events.push(`${name} ends`)
      return name
    })
  // Started together, these would end as b, c, a; the delays make any overlap visible in the
  // events.
  const results = [run('a', 12), run('b', 1), run('c', 5)]
  // Still empty, because `run` starts even the first function in a later microtask.
  expect(events).toEqual([])
  expect(await Promise.all(results)).toEqual(['a', 'b', 'c'])
  expect(events).toEqual(['a starts', 'a ends', 'b starts', 'b ends', 'c starts', 'c ends'])
})

test('a failure, thrown at once or later, reaches its caller alone', async () => {
  const sequencer = new Sequencer()
  const error = new Error('refused')
  // Covers both ways to fail, a synchronous throw and a rejected promise.
  const results = await Promise.allSettled([
    sequencer.run(() => {
      throw error
    }),
    sequencer.run(() => Promise.reject(error)),
    sequencer.run(() => 'still runs'),
  ])
  expect(results).toEqual([
    { status: 'rejected', reason: error },
    { status: 'rejected', reason: error },
    { status: 'fulfilled', value: 'still runs' },
  ])
})
