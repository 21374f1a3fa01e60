/*
 * Checks the log from the call to the console: each test logs through `Logger` or `Log` and
 * compares whole lines that the replaced `console.log` received. The levels by scope and the
 * history sit on the one shared `Log` object, so they are emptied after each test and none sees
 * the lines of another.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Log, LogLevel } from './Log.ts'
import { Logger } from './Logger.ts'

const written = vi.spyOn(console, 'log').mockImplementation(() => {})
const lines = () => written.mock.calls.map(([line]) => String(line))

beforeEach(() => {
  // Built from local parts, as the log prints local hours; the expected 09:05:07 thus does not
  // depend on the time zone of the machine.
  vi.useFakeTimers({ now: new Date(2026, 0, 1, 9, 5, 7) })
})

afterEach(() => {
  vi.useRealTimers()
  written.mockClear()
  Log.scopeLevels.clear()
  Log.history.length = 0
})

test('writes time, level, name, message and error in one line', () => {
  new Logger('Loader').info('ready')
  new Logger('Loader').warn('slow', 'no answer')
  Log.debug('nameless')
  expect(lines()).toEqual([
    '09:05:07 INFO   Loader ready',
    '09:05:07 WARN   Loader slow no answer',
    '09:05:07 DEBUG  nameless',
  ])
})

test('a scope drops what lies below its level; other scopes write everything', () => {
  Log.scopeLevels.set('ACP', LogLevel.info)
  new Logger('Loader', { scope: 'ACP' }).debug('dropped')
  new Logger('Loader', { scope: 'ACP' }).info('kept')
  new Logger('Loader', { scope: 'other' }).debug('kept too')
  expect(lines()).toHaveLength(2)
  expect(Log.history).toEqual(lines())

  // `none` is 4 and an error is 3, so even errors fall below the level.
  Log.scopeLevels.set('ACP', LogLevel.none)
  new Logger('Loader', { scope: 'ACP' }).error('dropped')
  expect(lines()).toHaveLength(2)
})

test('keeps the last ten lines', () => {
  // Twelve lines go in and the oldest two fall out, which leaves message 3 in front.
  for (let number = 1; number <= 12; number++) Log.debug(`message ${number}`)
  expect(Log.history).toHaveLength(10)
  expect(Log.history[0]).toContain('message 3')
})

test('an error message without an error tells where it was logged', () => {
  new Logger('Loader').error('broken')
  Log.warn('odd')
  expect(lines()[0]).toMatch(/^09:05:07 ERROR {2}Loader broken +at .*Log\.test\.ts/)
  // Frames from `Log.ts` and `Logger.ts` are filtered out as foreign. `Log.test.ts` stays, because
  // that pattern wants `.ts` right after the first word of the file name.
  expect(lines()[0]).not.toContain('Logger.ts')
  expect(lines()[1]).toBe('09:05:07 WARN   odd')
})

test.each([
  [
    'at https://a.b/api/x/?jwt=a.b-c&countryCode=SE: 500',
    'at https://a.b/api/x/?jwt=***&countryCode=SE: 500',
  ],
  [
    '/launch?sessionData={"token":"s"}#access_token=t&state=1',
    '/launch?sessionData=***#access_token=***&state=1',
  ],
  ['user=1&sig=abc', 'user=1&sig=***'],
  ['/studio?project=7&barcode=1', '/studio?project=7&barcode=1'],
])('secrets in addresses are not written: %s', (message, expected) => {
  Log.debug(message)
  expect(lines()).toEqual([`09:05:07 DEBUG  ${expected}`])
})
