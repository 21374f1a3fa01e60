/*
 * Checks that values JSON cannot hold are refused when written, and that a text which fails to
 * decode reaches the log before the error goes on.
 */
import { expect, test, vi } from 'vitest'
import { object } from './codecs.ts'
import { decodeWithExtraLogs, encodeJson, type Json } from './json.ts'

test.each([Number.NaN, Number.POSITIVE_INFINITY, undefined, new Map([['a', 1]])])(
  '%s is no JSON',
  (value) => {
    // The value sits inside an array and an object, where plain `JSON.stringify` would drop
    // undefined and turn NaN into null.
    expect(() => encodeJson([{ value } as unknown as Json])).toThrow(`Not a JSON value: ${value}`)
    expect(() => object.read(value as unknown as Json)).toThrow('Not an object')
  },
)

test('a text that cannot be decoded is logged', () => {
  const written = vi.spyOn(console, 'log').mockImplementation(() => {})
  expect(decodeWithExtraLogs('{"a":[1]}')).toEqual({ a: [1] })
  expect(written).not.toHaveBeenCalled()
  expect(() => decodeWithExtraLogs('{"a":')).toThrow(SyntaxError)
  expect(written.mock.lastCall?.[0]).toContain('DEBUG  Failed parsing: {"a": SyntaxError')
  // Nobody could write it again.
  expect(() => decodeWithExtraLogs('['.repeat(20_000) + ']'.repeat(20_000))).toThrow('too deep')
  written.mockRestore()
})
