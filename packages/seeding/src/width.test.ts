/*
 * Checks with measured levels that spreadOut and withFirmMiddle give stereo sounds that stay
 * centred and survive being played by one loudspeaker. The inputs are sines computed here, one
 * second each, so the expected results follow from arithmetic and no recording is needed. toMono
 * stands for the single loudspeaker, and levelOf compares the sides with it or with each other.
 */
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { expect, test } from 'vitest'
import { levelOf } from './hearing.ts'
import { toMono } from './shaping.ts'
import { spreadOut, withFirmMiddle } from './width.ts'

const sampleRate = 44100
/**
 * Two partials, at 247 and about 495 Hz. Both lie above the 220 Hz below which spreadOut keeps
 * sounds in the middle, so there is something to spread.
 */
const tone = (late = 0, sign = 1) =>
  Float32Array.from({ length: sampleRate }, (_, i) => {
    const turn = (2 * Math.PI * 247 * (i - late)) / sampleRate
    return sign * (0.4 * Math.sin(turn) + 0.2 * Math.sin(2.003 * turn))
  })
const middleOf = (sound: BufferAudioBlob) => toMono(sound).channels[0] as Float32Array

test('a single loudspeaker plays what was spread out as it was', () => {
  const before = tone()
  const spread = spreadOut(new BufferAudioBlob([before], sampleRate), -8)
  const [left, right] = spread.channels as [Float32Array, Float32Array]
  // Left is middle plus sides and right is middle minus sides, so half their difference gives the
  // sides back.
  const sides = left.map((sample, i) => (sample - (right[i] as number)) / 2)
  // Without this lower bound, a spreadOut that did nothing would pass too.
  expect(levelOf(sides) - levelOf(before)).toBeGreaterThan(-16)
  const difference = middleOf(spread).map((sample, i) => sample - (before[i] as number))
  // Not exactly silent, because adding and subtracting 32-bit floats rounds.
  expect(levelOf(difference)).toBeLessThan(-100)
})

test('a held note that was spread out stands in the middle, whatever its pitch', () => {
  // Two octaves in semitones, from 262 to about 989 Hz, as echoes could favour one side at some
  // pitches and not at others.
  const leans = Array.from({ length: 24 }, (_, semitones) => {
    const turn = (2 * Math.PI * 262 * 2 ** (semitones / 12)) / sampleRate
    const note = Float32Array.from({ length: sampleRate }, (_, i) => 0.5 * Math.sin(turn * i))
    const [left, right] = spreadOut(new BufferAudioBlob([note], sampleRate), -6).channels.map(levelOf)
    return Math.abs((left as number) - (right as number))
  })
  expect(Math.max(...leans)).toBeLessThan(1)
})

test('a note stands in the middle however much louder one microphone heard it', () => {
  const room = tone().map((_, i) => 0.1 * Math.sin((2 * Math.PI * 381 * i) / sampleRate))
  // The left side hears the tone three times as loud, about 9.5 decibels more, and a faint second
  // tone that the right side lacks.
  const near = tone().map((sample, i) => 3 * sample + (room[i] as number))
  const [left, right] = withFirmMiddle(new BufferAudioBlob([near, tone()], sampleRate)).channels.map(levelOf)
  expect(Math.abs((left as number) - (right as number))).toBeLessThan(0.1)
})

// 60 frames are 1.36 milliseconds, just within the 1.5 that withFirmMiddle searches, so the first
// pair can be lined up. The second pair shares no frequency, so only the limit on the sides helps
// there.
test.each([
  ['hear it one after the other', tone(60)],
  ['hear nothing in common', tone().map((_, i) => 0.4 * Math.sin((2 * Math.PI * 381 * i) / sampleRate))],
])('a single loudspeaker loses little when two microphones %s', (_, other) => {
  const { channels } = withFirmMiddle(new BufferAudioBlob([tone(), other], sampleRate))
  const middle = levelOf(middleOf(new BufferAudioBlob(channels, sampleRate)))
  const sides = channels.map(levelOf)
  // Sides with at most 0.4 of the middle's power make a channel about 1.5 decibels louder than the
  // middle, well below 3.
  expect(Math.max(...sides) - middle).toBeLessThan(3)
})
