/*
 * Measures each type of the sweep filter, held at 1000 Hz, with tones from two octaves below to
 * two octaves above.
 */
import { expect, test } from 'vitest'
import { EffectRun } from '../../testing/EffectRun.ts'
import { levelAt, sampleRate, sine } from '../../testing/EngineRun.ts'

test.each([
  ['muffled', 0, [0, 0, -3, -24, -48]],
  ['hollow', 1, [-5, -14.5, -34.5, -14.5, -5]],
  ['nasal 1', 2, [-13.5, -2, 4.5, -2, -13.5]],
  ['nasal 2', 3, [-22.5, -8, 7.8, -8, -22.5]],
  ['nasal 3', 4, [-35, -19.3, 12, -19.3, -35]],
])('swept to a frequency, %s changes the octaves around it', (_, type, gains) => {
  const heard = gains.map((_, octave) => {
    // The index is the octave: 250, 500, 1000, 2000 and 4000 Hz, so the third gain belongs to the
    // swept frequency.
    const tone = 250 * 2 ** octave
    const [output] = new EffectRun('sweepfx', { type, frequency: 1000 }).hear(sine(tone, sampleRate, 1))
    return 20 * Math.log10(levelAt(tone, output.subarray(sampleRate / 2)))
  })
  heard.forEach((gain, octave) => void expect(Math.abs(gain - (gains[octave] as number))).toBeLessThan(0.5))
})
