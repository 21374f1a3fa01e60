/*
 * Checks limitPeaks on loops of two seconds built in memory: the peak ends close to the wished
 * level, loudness drops by less than 1 dB, both sides get the same gain, and the gain runs on from
 * the last frame to the first. peakOf and loudnessOf do the measuring.
 */
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { expect, test } from 'vitest'
import { limitPeaks } from './limitPeaks.ts'
import { loudnessOf, peakOf } from './measuring.ts'

const sampleRate = 48000
const frames = 2 * sampleRate

/** A soft tone to the left and the right, with hard hits on the way. */
function withHits(...hits: readonly number[]): BufferAudioBlob {
  const tone = Float32Array.from({ length: frames }, (_, i) => 0.3 * Math.sin(i / 20))
  // A hit replaces the tone for 100 frames and wraps at the end: one at frames - 10 fills the last
  // 10 frames and the first 90.
  for (const hit of hits)
    for (let i = 0; i < 100; i++) tone[(hit + i) % frames] = 1.6 * Math.cos(i / 3) * Math.exp(-i / 30)
  return new BufferAudioBlob([tone, tone.map((sample) => 0.5 * sample)], sampleRate)
}

test.each([
  ['in the middle', [sampleRate]],
  ['at the very beginning', [0]],
  ['over the seam', [frames - 10]],
  ['close to each other', [sampleRate, sampleRate + 150, sampleRate + 1500]],
])('hits %s are turned down alone, and keep their place between the sides', (_, hits) => {
  const before = withHits(...hits)
  const after = limitPeaks(before, 0.9)
  expect(peakOf(after)).toBeLessThanOrEqual(0.9001)
  expect(peakOf(after)).toBeGreaterThan(0.85)
  expect(loudnessOf(before) - loudnessOf(after)).toBeLessThan(1)
  const [left, right] = after.channels as [Float32Array, Float32Array]
  expect(Math.max(...left.map((sample, i) => Math.abs(0.5 * sample - (right[i] as number))))).toBeLessThan(
    1e-6,
  )
  // A quarter of a second behind the last hit, nothing is left of it.
  const later = ((hits.at(-1) as number) + sampleRate / 4) % frames
  expect(left[later]).toBeCloseTo(before.channels[0]?.[later] as number, 2)
})

test('a loop that was turned down at its end goes on so at its beginning', () => {
  const steady = new BufferAudioBlob([new Float32Array(frames).fill(0.5)], sampleRate)
  ;(steady.channels[0] as Float32Array)[frames - 5] = 1.8
  // The peak needs a gain of 0.9 / 1.8 = 0.5, which reaches over the seam, so the 0.5 at the
  // beginning comes out near 0.25.
  const [side] = limitPeaks(steady, 0.9).channels as [Float32Array]
  expect(Math.abs((side[0] as number) - (side[frames - 1] as number))).toBeLessThan(0.02)
  expect(side[0]).toBeLessThan(0.3)
})
