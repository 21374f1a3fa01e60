/*
 * Checks the pitch shifter on voices, chords, noise bursts and plain tones. Synthetic sounds of
 * known pitch go in, and pitch, formants, levels or silence are measured in what comes out.
 */
import { describe, expect, test } from 'vitest'
import { Noise } from '../../dsp/Noise.ts'
import { EffectRun } from '../../testing/EffectRun.ts'
import { levelAt, sampleRate, sine } from '../../testing/EngineRun.ts'
import { formantsOff, pitchesOf, saw, sing, singer } from '../../testing/singing.ts'

/**
 * Gives the left side only, fully wet and with the formants left alone unless the controls say
 * otherwise.
 */
const shift = (sound: Float32Array, controls: object) =>
  new EffectRun('pitchshifterfx', { mix: 1, formant: 0, ...controls }).hear(sound)[0]

describe('the pitch shifter', () => {
  test.each([
    [57, -12, 0],
    [57, 7, 0],
    [52, 12, 0],
    [57, 0, 6.8],
    [57, 0, -6],
    [45, 5, 3],
  ])('moves a voice at %i by %i semitones and its formants by %f', (pitch, semitones, formant) => {
    const output = shift(
      sing(singer, 1.5, () => pitch),
      { semitones, formant },
    )
    // Within 0.05 of a semitone.
    for (const heard of pitchesOf(output)) expect(heard).toBeCloseTo(pitch + semitones, 1)
    expect(formantsOff(output, pitch + semitones, formant)).toBeLessThan(2.5)
  })

  test.each([-12, -5, 7])('moves each note of a chord by %i semitones', (semitones) => {
    const chord = [60, 64, 67]
    const notes = chord.map((pitch) => sing(saw, 2, () => pitch))
    const sound = Float32Array.from({ length: 2 * sampleRate }, (_, i) =>
      notes.reduce((sum, note) => sum + (note[i] as number) / 3, 0),
    )
    const output = shift(sound, { semitones })
    // Long enough to tell semitones apart, short enough to bear a slight wavering.
    const part = output.subarray(sampleRate, 1.2 * sampleRate)
    const level = (pitch: number) => levelAt(440 * 2 ** ((pitch + semitones - 69) / 12), part)
    // Two semitones above the notes lie 62, 66 and 69, none of them in the chord, so a level there
    // would come from smearing or a wrong shift.
    for (const pitch of chord) expect(level(pitch)).toBeGreaterThan(3 * level(pitch + 2))
  })

  test.each([-12, -3, 3, 7, 9, 12])('moves what has no pitch by %i semitones in time', (semitones) => {
    const noise = new Noise(4)
    const apart = sampleRate / 5
    // Lengths in samples; one burst starts every 9600, and the rest is silence.
    const bursts = [2000, 3000, 4000, 5000]
    const lengthAt = (i: number) => bursts[Math.floor(i / apart)] as number
    const sound = Float32Array.from({ length: bursts.length * apart }, (_, i) => {
      const sample = noise.next() / 3
      return i % apart < lengthAt(i) ? sample : 0
    })
    const output = shift(sound, { semitones })
    // Grants each burst 50 ms, or 2400 samples, to die away. Even the longest is over by 7400,
    // which leaves 2200 samples to check.
    const late = output.filter((_, i) => i % apart > lengthAt(i) + 0.05 * sampleRate)
    expect(Math.max(...late.map(Math.abs))).toBeLessThan(0.001)
  })

  test('mixes with the sound in time, and begins after silence', () => {
    const sound = sine(440, sampleRate)
    const run = new EffectRun('pitchshifterfx', { semitones: 0, formant: 0, mix: 0.5 })
    // The run goes on with the same effect, so the tone meets one that has heard nothing but
    // silence.
    run.hear(new Float32Array(4800))
    // The tone has a level of 0.5, and half dry plus half wet reach that again only if both are in
    // step; half a period apart they would cancel.
    expect(levelAt(440, run.hear(sound)[0].subarray(sampleRate / 2))).toBeCloseTo(0.5, 2)
  })

  test('does as much for channels that were the same as for those that never were', () => {
    const left = sing(singer, 1.5, () => 57)
    const right = left.map((sample, i) => (i < sampleRate ? sample : sample / 2))
    // A tiny offset in every thousandth sample keeps the channels from being equal in the first
    // second, yet is far too small to matter by itself. Both runs must therefore agree, also after
    // the sides part at one second.
    const neverSame = right.map((sample, i) => (i % 1000 === 0 ? sample + 1e-7 : sample))
    const heard = [right, neverSame].map((right) =>
      new EffectRun('pitchshifterfx', { mix: 1, semitones: 5 }).hear(left, right),
    )
    for (const side of [0, 1] as const) {
      const apart = heard[0]?.[side].map((sample, i) => Math.abs(sample - (heard[1]?.[side][i] as number)))
      expect(Math.max(...(apart as Float32Array))).toBeLessThan(1e-4)
    }
  })
})
