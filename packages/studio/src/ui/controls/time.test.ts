/*
 * Checks that seconds are padded and that an hour reads as 60 minutes.
 */
import { expect, test } from 'vitest'
import { formatTime } from './time.ts'

test.each([
  [0, '0:00'],
  [59, '0:59'],
  [65, '1:05'],
  [3600, '60:00'],
])('%i seconds are %s', (seconds, text) => expect(formatTime(seconds)).toBe(text))
