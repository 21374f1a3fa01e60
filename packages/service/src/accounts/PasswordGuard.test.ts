import { afterEach, expect, test, vi } from 'vitest'
import { PasswordGuard } from './PasswordGuard.ts'

/** Quick to check: its cost is the least there is. */
const hash = '16 c2FsdA A'

let minutes = 0
vi.spyOn(performance, 'now').mockImplementation(() => minutes * 60_000)
afterEach(() => {
  minutes = 0
})

/** How many of so many wrong passwords are looked at. */
async function guess(guard: PasswordGuard, network: string, count: number, device?: string): Promise<number> {
  const attempt = { network, name: 'Lars', password: 'wrong', readHash: () => hash, device }
  const answers = await Promise.allSettled(Array.from({ length: count }, () => guard.isRight(attempt)))
  return answers.filter(({ status }) => status === 'fulfilled').length
}

test('a stranger locks nobody out elsewhere, however long they guess, and soon guesses no more', async () => {
  const guard = new PasswordGuard()
  expect(await guess(guard, 'strangers', 50)).toBe(10)
  let guesses = 0
  for (; minutes < 24 * 60; minutes++) guesses += await guess(guard, 'strangers', 2)
  expect(guesses).toBeLessThanOrEqual(24 * 20)
  expect(await guess(guard, 'owners', 5)).toBe(5)
})

test('many networks together guess hardly more, and the owner’s device is open all the same', async () => {
  const guard = new PasswordGuard()
  let guesses = 0
  for (let network = 0; network < 100; network++) guesses += await guess(guard, `${network}`, 10)
  expect(guesses).toBe(100)
  minutes = 60
  for (let network = 0; network < 100; network++) guesses += await guess(guard, `${network}`, 10)
  expect(guesses).toBe(200)
  expect(await guess(guard, 'strangers', 1)).toBe(0)
  expect(await guess(guard, 'owners', 1, 'phone')).toBe(1)
})
