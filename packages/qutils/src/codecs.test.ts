/*
 * Reads JSON values with the codecs, in one table for what is accepted and one for the message of
 * each refusal, then checks how a record gathers its misfits.
 */
import { expect, test } from 'vitest'
import {
  type Codec,
  encoded,
  flag,
  integer,
  list,
  listUpTo,
  type Misfits,
  oneOf,
  only,
  optional,
  or,
  record,
  text,
  textForm,
  textUpTo,
  time,
  tuple,
} from './codecs.ts'

/**
 * The integer codec reads first, so 'x' is refused as no integer; 3 passes it and is refused for
 * being odd.
 */
const even = only(integer, 'an even number', (value) => value % 2 === 0)

test.each<[string, Codec<unknown>, unknown, unknown]>([
  ['one of a few', oneOf('a', 0, null), 0, 0],
  ['a narrower kind', even, 4, 4],
  ['a default', or(flag, true), null, true],
  ['none', optional(text), undefined, undefined],
  ['the text of a list', encoded(list(integer)), '[1,2]', [1, 2]],
  ['a number as text', textForm, 42, '42'],
  ['a row', tuple(text, optional(integer)), ['a'], ['a', undefined]],
  ['a time', time, '1970-01-01T01:00:05+01:00', new Date(5000)],
])('reads %s', (_, codec, json, value) => {
  expect(codec.read(json as never)).toEqual(value)
})

// A default stands in for null or a missing value only, so 1 still reaches the flag codec and is
// refused.
test.each<[Codec<unknown>, unknown, string]>([
  [oneOf('a', 0), 'b', 'Not one of "a", 0: "b"'],
  [even, 3, 'Not an even number: 3'],
  [even, 'x', 'Not an integer: "x"'],
  [or(flag, true), 1, 'Not a truth value: 1'],
  [textUpTo(2), 'abc', 'Not a text of at most 2 characters: "abc"'],
  [listUpTo(1, text), ['a', 'b'], 'Not a list of at most 1: ["a","b"]'],
  [time, 'soon', 'Not a time: "soon"'],
])('refuses what does not fit: %#', (codec, json, message) => {
  expect(() => codec.read(json as never)).toThrow(message)
})

test('a record names all members that do not fit, and tells strangers no values', () => {
  const login = record({ name: text, password: textUpTo(8), remember: flag })
  const read = () => record({ login, id: integer }).read({ login: { name: 7, password: 'too secret' } })
  expect(read).toThrow(
    '"login": "name": Not a text: 7, "password": Not a text of at most 8 characters: "too secret", ' +
      '"remember": Not a truth value: undefined, "id": Not an integer: undefined',
  )
  // The check above sees only the message, which shows the values, so the error is caught to look
  // at its members. They hold what would have fitted, and 'too secret' is absent from them.
  try {
    read()
  } catch (error) {
    expect((error as Misfits).members).toEqual({
      login:
        'an object with a text as "name", a text of at most 8 characters as "password", a truth value as "remember"',
      id: 'an integer',
    })
  }
})
