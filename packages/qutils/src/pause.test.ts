/*
 * Checks that a delay beyond the timer limit does not end at once, and that one signal can end it
 * early.
 */
import { expect, test } from 'vitest'
import { pause } from './pause.ts'

test('a pause of months goes on until it is ended', async () => {
  const end = new AbortController()
  const long = pause(1e10, end.signal).then(() => 'long')
  const short = pause(20, end.signal).then(() => 'short')
  expect(await Promise.race([long, short])).toBe('short')
  end.abort()
  await long
})
