/*
 * Checks the tablet and version rules with tables, and the update check against a local server
 * that counts its requests.
 */
import { Origins } from '@quavella/qapirequest/Origins'
import { answerFrom } from '@quavella/qapirequest/testing/answerFrom'
import { afterEach, expect, test, vi } from 'vitest'
import { shouldForceUpdate, versionLessThan } from './app_update.ts'
import { isTabletScreen } from './DeviceService.ts'

afterEach(() => vi.useRealTimers())

// The longest side decides: at ratio 2, 1920 passes and 1900 fails, while above 2 even 3120 is not
// enough.
test.each([
  [1.5, 1200, 1920, true],
  [1, 844, 390, false],
  [2, 1080, 1920, true],
  [2, 1900, 1080, false],
  [2.625, 1440, 3120, false],
])('at %d pixels to one, a screen of %d × %d is a tablet: %s', (ratio, width, height, expected) => {
  expect(isTabletScreen(ratio, width, height)).toBe(expected)
})

// Parts compare as numbers, so 4 is below 10, and a fourth part is ignored.
test.each([
  ['3.4.1', '3.10.0', true],
  ['3.4.1', '3.4.1', false],
  ['3.4.1.9', '3.4.1', false],
  ['4.0.0', '3.9.9', false],
])('%s is older than %s: %s', (a, b, expected) => {
  expect(versionLessThan(a, b)).toBe(expected)
  expect(() => versionLessThan('3.4', '3.4.1')).toThrow('Not two versions')
})

test('an app that is too old finds out, and asks again after ten minutes only', async () => {
  // Only the date is faked, so the request and its timeout run in real time.
  vi.useFakeTimers({ toFake: ['Date'] })
  let [answer, requests] = ['{"android":"999.0.0"}', 0]
  Origins.static = await answerFrom((_, response) => {
    requests++
    response.end(answer)
  })
  expect([await shouldForceUpdate(), await shouldForceUpdate(), requests]).toEqual([true, true, 1])
  // The first allows this version; the others cannot be read, which also counts as not too old.
  for (const next of ['{"android":"0.0.1"}', '{"android":"soon"}', 'no JSON', '{}']) {
    answer = next
    vi.advanceTimersByTime(600_001)
    expect(await shouldForceUpdate()).toBe(false)
  }
  expect(requests).toBe(5)
})
