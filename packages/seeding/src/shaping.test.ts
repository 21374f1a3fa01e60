/*
 * Sends a synthetic dull string through withAir and compares levels mostly above 6 kHz before and
 * after, then the level of the whole.
 */
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { expect, test } from 'vitest'
import { levelOf } from './hearing.ts'
import { lowPass, withAir } from './shaping.ts'

const sampleRate = 44100
/**
 * A period is exactly 200 frames, and the 18th partial lies at 3969 Hz.
 */
const frequency = 220.5

/** A string whose partials end at 4 kHz and die away. */
const dull = Float32Array.from({ length: sampleRate }, (_, i) => {
  const partials = Array.from({ length: 18 }, (_, n) =>
    Math.sin((2 * Math.PI * (n + 1) * frequency * i) / sampleRate),
  )
  return 0.05 * Math.exp((-3 * i) / sampleRate) * partials.reduce((sum, partial) => sum + partial, 0)
})

/**
 * One lowPass falls off gently, so its remainder is taken six times over to keep the string's own
 * partials out of the measurement.
 */
const above = (samples: Float32Array) =>
  [1, 2, 3, 4, 5, 6].reduce((rest) => {
    const low = lowPass(rest, 6000, sampleRate)
    return rest.map((sample, i) => sample - (low[i] as number))
  }, samples)

test('a dull string gets its upper partials back, which die away with it and leave the others alone', () => {
  const [bright] = withAir(new BufferAudioBlob([dull], sampleRate), 16).channels as [Float32Array]
  const [before, after] = [above(dull), above(bright)]
  expect(levelOf(after) - levelOf(before)).toBeGreaterThan(6)
  const half = sampleRate / 2
  // The string falls by about 26 dB a second, so its halves lie some 13 dB apart.
  expect(levelOf(after.subarray(0, half)) - levelOf(after.subarray(half))).toBeGreaterThan(10)
  expect(Math.abs(levelOf(bright) - levelOf(dull))).toBeLessThan(1)
  // What was added is in tune: it comes again with each of the string's periods.
  const period = Math.round((5 * sampleRate) / frequency)
  // Five periods are 1000 frames; whatever repeats cancels here except for its slight decay.
  const again = after.slice(period).map((sample, i) => sample - (after[i] as number))
  expect(levelOf(again) - levelOf(after)).toBeLessThan(-6)
})
