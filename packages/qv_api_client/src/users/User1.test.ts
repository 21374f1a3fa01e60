/*
 * Pins how `user1` and `studioUserDetails1` treat null, missing and wrongly typed members, a
 * missing restriction flag counting as restricted.
 */
import { expect, test } from 'vitest'
import { studioUserDetails1, user1 } from './User1.ts'

test('who is not known to be unrestricted is restricted', () => {
  expect(user1.read({ id: 7, aadcRestricted: null })).toMatchObject({ aadcRestricted: true, username: '' })
  expect(user1.read({ aadcRestricted: false })).toMatchObject({ aadcRestricted: false, features: undefined })
  // The fallback covers only null and a missing member; a text is refused, not read as true.
  expect(() => user1.read({ aadcRestricted: 'no' })).toThrow(TypeError)
})

test('a visitor has details without a user', () => {
  const details = { user: null, experimentSessionId: 'x1' }
  expect(studioUserDetails1.read(details)).toEqual({ ...details, user: undefined })
})
