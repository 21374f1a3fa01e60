/*
 * Drives `LaterWork` by hand as the audio thread would, `goOn` before a block and `disturb` before
 * a message, and reads from `done` which pieces have run.
 */
import { beforeEach, expect, test } from 'vitest'
import { LaterWork } from './LaterWork.ts'

let done: string[]
let work: LaterWork
const add = (...names: string[]) => {
  for (const name of names) work.add(() => void done.push(name))
}

beforeEach(() => {
  done = []
  work = new LaterWork()
})

test('while something sounds, each piece has a block in which no message has come', () => {
  work.goOn(true)
  work.disturb()
  add('change', 'answer')
  // The first block only clears the disturbance; the next two take one piece each, and the fourth
  // finds nothing left.
  for (const expected of [[], ['change'], ['change', 'answer'], ['change', 'answer']]) {
    work.goOn(true)
    expect(done).toEqual(expected)
  }
})

test('nothing waits for blocks that may never come', async () => {
  add('silent')
  expect(done).toEqual([])
  await Promise.resolve()
  expect(done).toEqual(['silent'])
  work.goOn(true)
  work.disturb()
  add('stopped')
  // A second message with no block in between makes the queue run at once.
  work.disturb()
  expect(done).toEqual(['silent', 'stopped'])
  add('paused', 'faded')
  work.goOn(false)
  expect(done).toEqual(['silent', 'stopped', 'paused', 'faded'])
  work.goOn(true)
  add('suspended')
  work.stop()
  expect(done.at(-1)).toBe('suspended')
})
