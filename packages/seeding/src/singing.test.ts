/*
 * Builds voices from decaying 500 Hz bursts, one a period, and measures the widest gap between the
 * pulses that findPulses returns, counted in periods.
 */
import { expect, test } from 'vitest'
import { findPulses } from './singing.ts'
import { speechRate } from './speaking.ts'

const frequency = 125
const period = speechRate / frequency

/** A voice whose pulses have these levels. */
const voice = (levels: readonly number[]) =>
  Float32Array.from({ length: levels.length * period }, (_, i) => {
    const since = (i % period) / speechRate
    const level = levels[Math.floor(i / period)] as number
    return level * Math.exp(-400 * since) * Math.sin(2 * Math.PI * 500 * since)
  })

const widestGap = (levels: readonly number[]) => {
  const pulses = findPulses(voice(levels), frequency)
  return Math.max(...pulses.slice(1).map((pulse, i) => pulse - (pulses[i] as number))) / period
}

test.each([
  ['a steady vowel', 1, 1.1],
  ['a vowel with one faint pulse', 0, 1.1],
])('%s has a pulse in each period, so that none of it is held as breath', (_, faint, widest) => {
  // Silencing burst 9 leaves a gap of about two periods, which findPulses fills with a pulse
  // halfway.
  expect(widestGap(Array.from({ length: 20 }, (_, i) => (i === 9 ? faint : 1)))).toBeLessThan(widest)
})

test('breath between two vowels has none', () => {
  // Five silent periods leave a gap of about six, too wide to be filled.
  expect(widestGap(Array.from({ length: 20 }, (_, i) => (i > 6 && i < 12 ? 0 : 1)))).toBeGreaterThan(5)
})
