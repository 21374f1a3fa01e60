/*
 * Checks the equalizers and cut filters by ear, so to speak: steady tones go through a whole
 * effect, and the level that comes out is compared with the expected gain. A second test changes
 * the controls of one running filter and looks for jumps in its output.
 */
import { expect, test } from 'vitest'
import { EffectRun } from '../../testing/EffectRun.ts'
import { largestStep, levelAt, sampleRate, sine } from '../../testing/EngineRun.ts'

type Numbers = Readonly<Record<string, number>>

/** Gain in decibels of a steady tone. */
const responseOf = (name: string, controls: Numbers, frequency: number) => {
  // One second of a tone with amplitude 0.1, the same on both sides, so that the two outputs have
  // to match exactly.
  const [left, right] = new EffectRun(name, controls).hear(sine(frequency, sampleRate, 0.1))
  expect(right).toEqual(left)
  // The first half second is left out, because filters and gliding gains need time to settle. An
  // output level of 0.2 would give 20 × log10(0.2 / 0.1), about 6 dB.
  return 20 * Math.log10(levelAt(frequency, left.subarray(sampleRate / 2)) / 0.1)
}

/** The gains are listed by frequency. */
test.each<[string, Numbers, Numbers]>([
  ['equalizerfx', { band6: 12, band3: -6 }, { 125: -6, 1000: 12, 16000: 0 }],
  ['equalizerfx', { band10: 12 }, { 8000: 2.5, 11314: 6, 16000: 12, 19000: 9.4 }],
  ['equalizerfx', { out: 7 }, { 100: 7, 1000: 7, 10000: 7 }],
  ['parametricequalizerfx', { lowgain: 9, midgain: -9, highgain: 6 }, { 145: 9, 875: -9, 5750: 6 }],
  ['parametricequalizerfx', { midfreq: 1, midgain: 12, midwidth: 0 }, { 1000: 1, 1500: 12, 5000: 0 }],
  ['parametricequalizerfx', { midfreq: 1, midgain: 12, midwidth: 1 }, { 1000: 10, 1500: 12, 5000: 4 }],
  ['visualequalizerfx', { mid_frequency: 3000, mid_q: 10, mid_gain: 12 }, { 500: 0, 2000: 0, 3000: 12 }],
  ['visualequalizerfx', { mid_frequency: 3000, mid_q: 10, mid_gain: -40 }, { 500: 0, 3000: -40, 12000: 0 }],
  ['visualequalizerfx', { lowshelf_frequency: 200, lowshelf_gain: 6 }, { 40: 6, 200: 3, 3000: 0 }],
  ['visualequalizerfx', { highshelf_gain: -12 }, { 500: 0, 5000: -6, 18000: -12 }],
  ['basicampfx', { bass: 10, treble: -10 }, { 40: 10, 850: 0, 15000: -10 }],
  ['brighterfx', {}, { 100: 0, 1000: 0, 16000: 5.2 }],
  ['bassshaperfx', { gain: 0, lowend: 0, resonance: 2 }, { 20: -14.5, 50: 9.5, 1000: 0 }],
  ['bassshaperfx', { gain: 0, lowend: 4, frequency: 20 }, { 20: 4, 50: 4, 2000: 0 }],
  ['filterfx', { low: 1000, DB: 12 }, { 250: -24, 1000: -3, 8000: 0 }],
  ['filterfx', { low: 1000, DB: 24 }, { 250: -48, 1000: -3, 8000: 0 }],
  ['filterfx', { high: 1000, DB: 48 }, { 100: 0, 1000: -3, 2000: -48 }],
  ['filterfx', { high: 8000, DB: 12 }, { 1000: 0, 8000: -3, 16000: -12.3 }],
  ['filterfx', { high: 8000, DB: 48 }, { 1000: 0, 8000: -3, 12000: -28.2, 16000: -48.2 }],
  ['filterfx', {}, { 20: 0, 1000: 0, 20000: 0 }],
  ['vocalclarityfx', { presence: 0 }, { 250: -4.2, 1500: 0, 16000: 2 }],
  ['guitartonestack', { bass: 12, mid: -16, treble: 18 }, { 30: 12, 600: -15.7, 15000: 18 }],
])('%s %o has the gains %o', (name, controls, gains) => {
  for (const [frequency, gain] of Object.entries(gains)) {
    const found = responseOf(name, controls, Number(frequency))
    // A listed gain of 12 passes from just above 11.2 to just below 12.8 dB.
    expect(Math.abs(found - gain), `${found} dB at ${frequency} Hz`).toBeLessThan(0.8)
  }
})

test('a filter that sweeps or is switched on neither clicks nor rings', () => {
  const tone = sine(200, sampleRate, 0.5)
  const run = new EffectRun('filterfx')
  for (const controls of [
    { high: 500 },
    { high: 20000 },
    { low: 5000 },
    { low: 20 },
    { DB: 48 },
    { high: 3000 },
  ]) {
    // The run is kept throughout, so each change starts from the state the last one left. `DB`
    // rises to 48 while both cuts are off, and `high` then switches on four lowpasses at once.
    run.set(controls)
    expect(largestStep(run.hear(tone)[0])).toBeLessThan(1.5 * largestStep(tone))
  }
})
