/*
 * Checks the shape of new ids and the way from a UUID to its 22 characters and back.
 */
import { expect, test } from 'vitest'
import { base64EncodeUrlSafe } from './Base64String.ts'
import { createUuid, fromUrlSafeUuid, toUrlSafeUuid } from './uuidfunctions.ts'

test('new ids are random UUIDs of version 4', () => {
  const ids = Array.from({ length: 100 }, createUuid)
  for (const id of ids) {
    expect(id).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/)
  }
  expect(new Set(ids).size).toBe(100)
})

test('the form for addresses keeps the bytes in order, with the stored alphabet', () => {
  // The bits give 62, 63 and 60: here 62 is written `_` and 63 `-`, the reverse of the usual
  // URL-safe base64.
  expect(base64EncodeUrlSafe([0xfb, 0xff])).toBe('_-8')
  expect(toUrlSafeUuid('fbff0000-0000-4000-8000-0000000000FF')).toBe('_-8AAAAAQACAAAAAAAAA-w')
  expect(() => toUrlSafeUuid('fbff0000')).toThrow('Not a UUID')
  // Capitals do not survive the round trip: `FF` comes back as `ff`.
  expect(fromUrlSafeUuid('_-8AAAAAQACAAAAAAAAA-w')).toBe('fbff0000-0000-4000-8000-0000000000ff')
  expect(fromUrlSafeUuid('_-8AAAAAQACAAAAAAAAA')).toBeUndefined()
})
