/*
 * Counts how many wrong passwords a guard answers before it refuses, from one network, from many
 * and from an owner's device. The clock is a variable that the tests set, so an hour passes at
 * once. Each test makes its own guard, since the guard keeps the counts.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { PasswordGuard } from './PasswordGuard.ts'
import { hashPassword } from './passwords.ts'

/** Quick to check: its cost is the least there is. */
const hash = '16 c2FsdA A'

const known = await hashPassword('right')

let minutes = 0
vi.spyOn(performance, 'now').mockImplementation(() => minutes * 60_000)
afterEach(() => {
  minutes = 0
})

/** How many of so many wrong passwords are looked at. */
async function guess(
  guard: PasswordGuard,
  network: string,
  count: number,
  { name = 'Lars', device }: { name?: string; device?: string } = {},
): Promise<number> {
  const attempt = { network, name, password: 'wrong', readHash: () => hash, device }
  const answers = await Promise.allSettled(Array.from({ length: count }, () => guard.isRight(attempt)))
  // Refusals reject, and so does a wrong password that was checked after its network had been
  // wrong too often; only an answer of false counts here.
  return answers.filter(({ status }) => status === 'fulfilled').length
}

test('a stranger locks nobody out elsewhere, however long they guess, and soon guesses no more', async () => {
  const guard = new PasswordGuard()
  expect(await guess(guard, 'strangers', 50)).toBe(10)
  let guesses = 0
  for (; minutes < 24 * 60; minutes += 3) guesses += await guess(guard, 'strangers', 6)
  expect(guesses).toBeLessThanOrEqual(24 * 20)
  // Tries beyond the limit for one place are refused before they count against the account, so the
  // strangers' 20 an hour leave room under its 100 for another network.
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
  // The device takes the network's place in the count and skips the account's limit, which the
  // hundred networks have used up.
  expect(await guess(guard, 'owners', 1, { device: 'phone' })).toBe(1)
})

test('a network that tries one password on everybody soon tries no more, but for owners’ devices', async () => {
  const guard = new PasswordGuard()
  // One try for each name stays under the limits by account, so the 1,100 tries run into the
  // network's limit of 1,000.
  await Promise.all(
    Array.from({ length: 1100 }, (_, user) => guess(guard, 'school', 1, { name: `user${user}` })),
  )
  const enter = (device?: string) => {
    const readHash = () => known
    return guard.isRight({ network: 'school', name: 'Lars', password: 'right', readHash, device })
  }
  await expect(enter()).rejects.toThrow('Too many attempts')
  expect(await enter('phone')).toBe(true)
})

test('a network that has been wrong too often learns no names, however often it asks', async () => {
  const guard = new PasswordGuard()
  const ask = async (name: string, hash?: string) => {
    const attempt = { network: 'school', name, password: 'wrong', readHash: () => hash }
    return guard.isRight(attempt).catch(({ message }: Error) => message)
  }
  await Promise.all(Array.from({ length: 100 }, (_, user) => ask(`user${user}`, hash)))
  // Lars is checked ten times and then refused unheard, Nobody is refused unheard from the start.
  // Twelve rounds cover both, and the answers must not differ.
  for (let time = 0; time < 12; time++) expect(await ask('Lars', hash)).toBe(await ask('Nobody'))
})
