/*
 * Checks the initials of plain names, stray spaces, repeated names, emoji, accents and blank
 * names.
 */
import { expect, test } from 'vitest'
import { initialsOf } from './initialsOf.ts'

test.each([
  ['clara', 'C'],
  [' Ada Augusta Lovelace ', 'AL'],
  ['Bob Bob', 'BB'],
  ['😀 Élise', '😀É'],
  ['   ', '??'],
])('the initials of "%s" are %s', (name, initials) => {
  expect(initialsOf(name)).toBe(initials)
})
