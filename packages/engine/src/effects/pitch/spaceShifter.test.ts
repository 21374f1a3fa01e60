/*
 * Sends a 1000 Hz tone through the space shifter and checks where it ends up, how loud the sides
 * are and how often the shift swings.
 */
import { describe, expect, test } from 'vitest'
import { EffectRun } from '../../testing/EffectRun.ts'
import { levelAt, sampleRate, sine } from '../../testing/EngineRun.ts'
import { loudness } from '../../testing/spectrum.ts'

type Numbers = Readonly<Record<string, number>>

const hear = (controls: Numbers): readonly [Float32Array, Float32Array] => {
  const [left, right] = new EffectRun('spaceshifterfx', controls).hear(sine(1000, 2 * sampleRate))
  // Drops the first second, so that only the settled sound is measured.
  return [left.subarray(sampleRate), right.subarray(sampleRate)]
}

describe('the space shifter', () => {
  // The last column maps hertz to levels. The tone goes in at 0.5; half the mix leaves 0.25 in
  // each place, and the ring splits it into two tones of 0.5 · √2 / 2 = 0.354.
  test.each<[string, Numbers, Numbers]>([
    ['up', { frequency: 150 }, { 850: 0, 1000: 0, 1150: 0.5 }],
    ['down', { frequency: -150 }, { 850: 0.5, 1000: 0, 1150: 0 }],
    ['up, half of it', { frequency: 150, mix: 0.5 }, { 850: 0, 1000: 0.25, 1150: 0.25 }],
    ['both ways as a ring', { frequency: 150, mode: 1 }, { 850: 0.354, 1000: 0, 1150: 0.354 }],
    ['nowhere', { frequency: 150, mix: 0 }, { 850: 0, 1000: 0.5, 1150: 0 }],
  ])('moves a tone %s', (_, controls, levels) => {
    for (const side of hear(controls))
      for (const [frequency, level] of Object.entries(levels))
        expect(Math.abs(levelAt(Number(frequency), side) - level), `${frequency} Hz`).toBeLessThan(0.001)
  })

  test('makes a sound wide, at its own loudness, also for those who hear both sides as one', () => {
    const [left, right] = hear({})
    // The sides are a quarter turn apart, so their mean is a side divided by √2, which is 3 dB
    // less: -12 instead of -9.
    const middle = left.map((sample, i) => (sample + (right[i] as number)) / 2)
    for (const from of [0, 0.3, 0.6]) {
      expect(loudness(left, from, from + 0.1)).toBeCloseTo(-9, 1)
      expect(loudness(right, from, from + 0.1)).toBeCloseTo(-9, 1)
      expect(loudness(middle, from, from + 0.1)).toBeCloseTo(-12, 1)
    }
  })

  // In sync the rate is rounded to a place in the list of note lengths: 2 is one beat, and 4.6
  // becomes 5 but is held at the last place, four beats. The last column implies two beats a
  // second.
  test.each<[string, Numbers, number]>([
    ['a quarter note', { lfo_rate: 2 }, 2],
    ['a whole note', { lfo_rate: 4.6 }, 0.5],
    ['its own time', { lfo_rate: 4, lfo_sync: 0 }, 4],
  ])('swings in %s', (_, controls, perSecond) => {
    const [output] = new EffectRun('spaceshifterfx', {
      frequency: 200,
      lfo_amount: 1,
      ...controls,
    }).hear(sine(1000, 4 * sampleRate))
    // While the shift rests at 0 or at twice its frequency, the tone stands there for a moment.
    const nearest = (tone: number) =>
      Array.from({ length: 390 }, (_, i) => levelAt(tone, output.subarray(480 * i, 480 * (i + 2))))
    // The shift peaks at twice 200 Hz once per swing, so the tone visits 1400 Hz once. Only a rise
    // past 0.4 counts; the first window has no predecessor and never does.
    const visits = nearest(1400).filter((level, i, all) => level > 0.4 && (all[i - 1] as number) <= 0.4)
    // In four seconds a fast swing may lose or gain one visit at the ends; the slow one has to
    // make exactly two.
    expect(Math.abs(visits.length - 4 * perSecond)).toBeLessThanOrEqual(perSecond < 1 ? 0 : 1)
  })
})
