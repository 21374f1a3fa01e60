/*
 * Synthesises voices of known pitch, sends them through the tuner and measures the pitch of what
 * comes out. Steady notes check which note is chosen and how far the voice is drawn to it; a
 * vibrato and a leap check how it moves. The last test measures no pitch but compares samples, as
 * sound without one should pass unchanged but for the latency.
 */
import { describe, expect, test } from 'vitest'
import { Noise } from '../dsp/Noise.ts'
import { PitchDetector } from '../dsp/PitchDetector.ts'
import { EffectRun } from '../testing/EffectRun.ts'
import { sampleRate } from '../testing/EngineRun.ts'

/**
 * How loud a harmonic is, by its own frequency and its number.
 */
type Voice = (frequency: number, harmonic: number) => number

const saw: Voice = (_, harmonic) => 1 / harmonic
/** An "a" with a little breath. */
const singer: Voice = (frequency, harmonic) => {
  // A resonance: 1 at the formant, a half when one width away from it.
  const near = (formant: number, width: number) => 1 / (1 + ((frequency - formant) / width) ** 2)
  return (near(650, 120) + 0.6 * near(1100, 150) + 0.2 * near(2700, 250) + 0.02) / Math.sqrt(harmonic)
}

/** `pitch` gives a MIDI pitch for each second. */
const sing = (voice: Voice, seconds: number, pitch: (time: number) => number) => {
  const noise = new Noise(9)
  let phase = 0
  return Float32Array.from({ length: seconds * sampleRate }, (_, i) => {
    const frequency = 440 * 2 ** ((pitch(i / sampleRate) - 69) / 12)
    // Summed up in cycles, so that a change of pitch bends the wave without a jump. Time
    // multiplied by frequency would break it.
    phase += frequency / sampleRate
    let sample = voice === singer ? noise.next() * 0.002 : 0
    // Stops at 9000 Hz or forty harmonics, whichever comes first; a high voice has fewer of them.
    for (let n = 1; n * frequency < 9000 && n <= 40; n++)
      sample += 0.2 * voice(n * frequency, n) * Math.sin(2 * Math.PI * n * phase)
    return sample
  })
}

const pitchesOf = (samples: Float32Array) => {
  const detector = new PitchDetector(sampleRate)
  const pitches: number[] = []
  for (const sample of samples)
    if (detector.hear(sample)) pitches.push(69 + 12 * Math.log2(sampleRate / detector.period / 440))
  // The first hundred pitches are dropped, since the tuner is still moving towards its note then.
  return pitches.slice(100)
}

const mean = (values: readonly number[]) => values.reduce((sum, value) => sum + value, 0) / values.length
const spread = (values: readonly number[]) => Math.max(...values) - Math.min(...values)

/**
 * Bits 0, 2, 4, 5, 7, 9 and 11: C, D, E, F, G, A and B.
 */
const cMajor = 0b1010_1011_0101
const onlyC = 1

describe('the vocal tuner', () => {
  // In the middle cases 61 is not allowed, and the leaning decides. In major 61.08 is 0.92 from 62
  // and 1.08 from 60, so it goes up; in minor it is the other way round.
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
      // One digit means closer than 0.05 semitones.
      expect(mean(pitches)).toBeCloseTo(expected, 1)
      expect(spread(pitches)).toBeLessThan(0.06)
    }
  })

  test('brings a vibrato to its note and leaves some of it', () => {
    const sound = sing(singer, 3, (time) => 60.3 + 0.4 * Math.sin(2 * Math.PI * 5.5 * time))
    const pitches = pitchesOf(new EffectRun('vocaltunerfx').hear(sound)[0])
    // At the default strength of 0.8, a centre of 60.3 is drawn by 0.24 to about 60.06.
    expect(mean(pitches)).toBeCloseTo(60.05, 1)
    expect(spread(pitches)).toBeGreaterThan(0.3)
    // The vibrato goes in with a spread of 0.8, so some of it has to be gone.
    expect(spread(pitches)).toBeLessThan(0.75)
  })

  test('follows a melody within a twentieth of a second', () => {
    const sound = sing(singer, 2, (time) => (time < 1.5 ? 60.3 : 63.8))
    const [output] = new EffectRun('vocaltunerfx', { strength: 1 }).hear(sound)
    // Only the end is looked at, when the leap to 63.8 should be over and the voice on 64.
    const late = pitchesOf(output).slice(-80)
    for (const pitch of late) expect(pitch).toBeCloseTo(64, 1)
  })

  test('lets noise and silence through', () => {
    const noise = new Noise(2)
    const sound = Float32Array.from({ length: 9600 }, (_, i) => (i < 4800 ? noise.next() : 0))
    const run = new EffectRun('vocaltunerfx', { strength: 1 })
    const [output] = run.hear(sound)
    sound
      .subarray(0, 9600 - run.effect.latency)
      .forEach((sample, i) => void expect(output[i + run.effect.latency]).toBeCloseTo(sample, 2))
  })
})
