/*
 * Lets the vocal tuner correct synthetic voices whose pitch is known and measures the pitch, its
 * steadiness and the formants of the result. Pitches are note numbers with fractions, 60 being a
 * C, so 60.4 is 40 cents too high.
 */
import { describe, expect, test } from 'vitest'
import { Noise } from '../../dsp/Noise.ts'
import { EffectRun } from '../../testing/EffectRun.ts'
import { sampleRate } from '../../testing/EngineRun.ts'
import { formantsOff, pitchesOf, saw, sing, singer } from '../../testing/singing.ts'

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
const spread = (values: readonly number[]) => Math.max(...values) - Math.min(...values)

/**
 * Bit 0 stands for C and each further bit for the next semitone; the bits set here are 0, 2, 4, 5,
 * 7, 9 and 11.
 */
const cMajor = 0b1010_1011_0101
const onlyC = 1

describe('the vocal tuner', () => {
  // In C major 61 is as far from 60 as from 62, so the preference decides. With only C allowed,
  // 64.8 goes down 4.8 semitones rather than up 7.2. A strength of 0.5 covers half of the 0.4 down
  // to 60. An empty mask leaves the pitch alone.
  test.each([
    ['a low voice', 45.3, {}, 45],
    ['a flat note', 59.7, {}, 60],
    ['a high voice', 81.35, {}, 81],
    ['the notes of a key', 61.2, { notemask: cMajor }, 62],
    ['the middle between two notes, in major', 61.0, { notemask: cMajor }, 62],
    ['the middle between two notes, in minor', 61.0, { notemask: cMajor, prefermajor: 0 }, 60],
    ['a single note, far away', 64.8, { notemask: onlyC }, 60],
    ['half the way', 60.4, { strength: 0.5 }, 60.2],
    ['no strength', 60.4, { strength: 0 }, 60.4],
    ['no note allowed', 60.4, { notemask: 0 }, 60.4],
  ])('draws %s to where it belongs', (_, pitch, controls, expected) => {
    for (const voice of [saw, singer]) {
      const sound = sing(voice, 1.5, () => pitch)
      const pitches = pitchesOf(new EffectRun('vocaltunerfx', { strength: 1, ...controls }).hear(sound)[0])
      expect(mean(pitches)).toBeCloseTo(expected, 1)
      // The input holds its pitch, so a wider spread would be wavering added by the tuner.
      expect(spread(pitches)).toBeLessThan(0.06)
    }
  })

  test('brings a vibrato to its note and leaves some of it', () => {
    // Swings 0.4 to either side of 60.3, a spread of 0.8 going in. The limits below ask that some
    // of it goes and some stays.
    const sound = sing(singer, 3, (time) => 60.3 + 0.4 * Math.sin(2 * Math.PI * 5.5 * time))
    const pitches = pitchesOf(new EffectRun('vocaltunerfx').hear(sound)[0])
    expect(mean(pitches)).toBeCloseTo(60.05, 1)
    expect(spread(pitches)).toBeGreaterThan(0.3)
    expect(spread(pitches)).toBeLessThan(0.75)
  })

  test('follows a melody within a twentieth of a second', () => {
    // The step at 1.5 seconds changes the nearest semitone from 60 to 64.
    const sound = sing(singer, 2, (time) => (time < 1.5 ? 60.3 : 63.8))
    const [output] = new EffectRun('vocaltunerfx', { strength: 1 }).hear(sound)
    const late = pitchesOf(output).slice(-80)
    for (const pitch of late) expect(pitch).toBeCloseTo(64, 1)
  })

  // The nearest C is 60 for the first two and 48 for the last, so the voice has to move by 2.3 to
  // 4.8 semitones, down as well as up.
  test.each([
    [64.8, 60],
    [57.2, 60],
    [45.7, 48],
  ])('leaves the formants of a voice at %f where they are when it has to go to %f', (from, to) => {
    const sound = sing(singer, 1.5, () => from)
    const [output] = new EffectRun('vocaltunerfx', { strength: 1, notemask: onlyC }).hear(sound)
    expect(formantsOff(output, to)).toBeLessThan(2.5)
  })

  test('goes on after a consonant as if there had been none', () => {
    const noise = new Noise(3)
    // Replaces 30 ms of the voice with noise.
    const isConsonant = (time: number) => time > 1 && time < 1.03
    const sound = sing(singer, 2, () => 64.6).map((sample, i) =>
      isConsonant(i / sampleRate) ? 0.1 * noise.next() : sample,
    )
    const [output] = new EffectRun('vocaltunerfx', { notemask: onlyC }).hear(sound)
    const pitches = pitchesOf(output).filter(Number.isFinite)
    // The filter drops places without a pitch, so the count makes sure that enough are left for
    // the check below to mean something.
    expect(pitches.length).toBeGreaterThan(280)
    // Of the 4.6 semitones between 64.6 and 60 the default strength leaves a fifth, 0.92.
    for (const pitch of pitches) expect(pitch).toBeCloseTo(60.92, 0)
  })

  test('lets noise and silence through', () => {
    const noise = new Noise(2)
    const sound = Float32Array.from({ length: 9600 }, (_, i) => (i < 4800 ? noise.next() : 0))
    const run = new EffectRun('vocaltunerfx', { strength: 1 })
    const [output] = run.hear(sound)
    // The output is late by the latency, so each sample is compared with the one that much further
    // on; the last samples have no counterpart and are left out.
    sound
      .subarray(0, 9600 - run.effect.latency)
      .forEach((sample, i) => void expect(output[i + run.effect.latency]).toBeCloseTo(sample, 2))
  })
})
