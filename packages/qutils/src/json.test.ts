import { expect, test, vi } from 'vitest'
import { decodeWithExtraLogs, encodeJson, type Json } from './json.ts'

test('maps keep the order of their members, whatever their names', () => {
  const value = new Map<string, Json>([
    ['b"', [true, null, 'ü\n']],
    ['10', { nested: new Map([['2', 0.5]]) }],
    ['9', -0],
  ])
  expect(encodeJson(value)).toBe('{"b\\"":[true,null,"ü\\n"],"10":{"nested":{"2":0.5}},"9":0}')
})

test.each([Number.NaN, Number.POSITIVE_INFINITY, undefined])('refuses %s', (value) => {
  expect(() => encodeJson([{ value } as unknown as Json])).toThrow(String(value))
})

test('a text that cannot be decoded is logged', () => {
  const written = vi.spyOn(console, 'log').mockImplementation(() => {})
  expect(decodeWithExtraLogs('{"a":[1]}')).toEqual({ a: [1] })
  expect(written).not.toHaveBeenCalled()
  expect(() => decodeWithExtraLogs('{"a":')).toThrow(SyntaxError)
  expect(written.mock.lastCall?.[0]).toContain('DEBUG  Failed parsing: {"a": SyntaxError')
  written.mockRestore()
})
