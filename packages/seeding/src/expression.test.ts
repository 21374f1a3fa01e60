/*
 * Feeds `holdNote` a synthetic tone that is flat and already swinging, then measures the result
 * with `centsSharp`. This shows that the recorded swing is taken out and the requested vibrato put
 * in its place.
 */
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { expect, test } from 'vitest'
import { holdNote } from './expression.ts'
import { centsSharp } from './hearing.ts'
import { cut } from './shaping.ts'

const sampleRate = 44100
const vibrato = 15
const expression = { vibrato, rate: 5.4, pulse: 0.6, breath: 0.8 }

/** A tone that swings from its first moment on, and is flat. */
function recorded(frequency: number): BufferAudioBlob {
  let phase = 0
  const samples = Float32Array.from({ length: 6 * sampleRate }, (_, i) => {
    // Swings between 33 cents flat and 17 sharp, 8 flat on average.
    const cents = 25 * Math.sin((2 * Math.PI * 4.3 * i) / sampleRate) - 8
    phase += (2 * Math.PI * frequency * 2 ** (cents / 1200)) / sampleRate
    return 0.3 * Math.sin(phase) + 0.15 * Math.sin(2 * phase) + 0.1 * Math.sin(3 * phase)
  })
  return new BufferAudioBlob([samples], sampleRate)
}

// At 1480 Hz the second partial, 2960 Hz, is above the limit in `holdNote`, so the pitch is
// followed by the lowest alone; at 110 Hz all four serve.
test.each([110, 1480])('at %i Hz a note is in tune, calm at first, and swings later', (frequency) => {
  const { sound, loop } = holdNote(recorded(frequency), frequency, expression)
  const swing = (from: number, to: number) => {
    const steps = Array.from({ length: Math.floor((to - from) / 0.05) }, (_, i) => {
      const start = from + i * 0.05
      // `centsSharp` skips the first 0.1 seconds, so listening begins at `start`.
      return centsSharp(cut(sound, start - 0.1, start + 0.08), frequency)
    })
    return Math.max(...steps) - Math.min(...steps)
  }
  expect(Math.abs(centsSharp(cut(sound, loop?.start ?? 0, loop?.end), frequency))).toBeLessThan(2)
  expect(swing(0.4, 0.55)).toBeLessThan(vibrato / 2)
  expect(swing(1.5, 3)).toBeGreaterThan(vibrato)
  expect((loop?.end ?? 0) - (loop?.start ?? 0)).toBeGreaterThan(2.5)
})
