/*
 * Feeds three rhythmic effects with known sounds and compares the gain they apply with numbers
 * worked out beforehand. The sidechain and the slicer hear a constant 1, so each output sample is
 * the gain itself at that moment, and steps between samples show whether an edge would click. The
 * envelope filter hears sines instead, quiet and loud, and its response is read in decibels.
 */
import { expect, test } from 'vitest'
import { EffectRun } from '../../testing/EffectRun.ts'
import { largestStep, levelAt, sampleRate, sine } from '../../testing/EngineRun.ts'

type Numbers = Readonly<Record<string, number>>

/** Two beats take a second. */
const framesPerBeat = sampleRate / 2
const steady = new Float32Array(4 * framesPerBeat).fill(1)

/** The gains are listed by beat. */
test.each<[string, Numbers, Numbers]>([
  ['once a beat', {}, { 1: 0, 1.5: 1, 1.95: 1, 2: 0 }],
  ['half as much', { strength: 0.5 }, { 1: 0.5, 1.5: 1 }],
  ['once a bar', { duration: 1 }, { 1: 0.8, 2: 1, 3: 1 }],
  ['for long', { curve: 3 }, { 1: 0, 1.5: 0.5, 1.9: 0.97 }],
  ['for half the time', { curve: 2 }, { 1: 0, 1.45: 0, 1.55: 1, 1.95: 1 }],
  ['after bursts', { curve: 4 }, { 1: 1, 1.5: 0.5, 1.9: 0.03 }],
  ['on the beat, not between', { curve: 5 }, { 1: 0, 1.5: 1, 1.9: 0.1 }],
  ['later', { shift: 0.5 }, { 1: 1, 1.5: 0, 1.95: 1 }],
])('the instant sidechain ducks %s', (_, controls, gains) => {
  // The gains include the rounding of the ramp. Once a bar, beat 1 is a share of 0.25, which the
  // first curve makes 0.25 / 0.35 = 0.71, and rounding makes that 0.8.
  const [output] = new EffectRun('instantsidechainfx', controls).hear(steady)
  for (const [beat, gain] of Object.entries(gains))
    expect(Math.abs((output[Number(beat) * framesPerBeat] as number) - gain), `at beat ${beat}`).toBeLessThan(
      0.03,
    )
  expect(largestStep(output)).toBeLessThan(0.01)
})

test.each([
  [0, 'xxxxxxxx--------xxxxxxxx--------'],
  [1, 'xxxx----xxxx----xxxx----xxxx----'],
  [2, 'xx--xx--xx--xx--xx--xx--xx--xx--'],
])(
  'pattern %i of the slicer lets through %s of two beats, also while the project stands still',
  (pattern, open) => {
    // The slicer has to keep its rhythm whether or not the clock says that it is playing.
    for (const playing of [true, false]) {
      const run = new EffectRun('slicerfx', { pattern })
      run.clock.playing = playing
      const [output] = run.hear(steady)
      // Sixteen readings to a beat are two for each sign. Each is taken at nine tenths of its
      // slot, about 28 ms in, when a ramp of 5 ms is long over.
      const heard = Array.from(
        { length: 32 },
        (_, i) => output[Math.round(((i + 0.9) * framesPerBeat) / 16)] as number,
      )
      // A gain on its way becomes a question mark, which no expected pattern contains, so that the
      // test fails.
      expect(heard.map((gain) => (gain > 0.9 ? 'x' : gain < 0.1 ? '-' : '?')).join('')).toBe(open)
      expect(largestStep(output)).toBeLessThan(0.01)
    }
  },
)

test.each<[string, Numbers, readonly [octaveBelow: number, there: number, octaveAbove: number]]>([
  ['lowpass', {}, [0, -3, -12.3]],
  ['steep lowpass', { filterslope: 24 }, [0, -3, -24.1]],
  ['bandpass', { filtertype: 1 }, [-5.7, -1.2, -5.7]],
  ['highpass', { filtertype: 2 }, [-12.3, -3, 0]],
  ['steep highpass', { filtertype: 2, filterslope: 24 }, [-24.1, -3, 0]],
])('the envelope filter is a %s that opens with the loudness', (_, controls, gains) => {
  const responseOf = (frequency: number, level: number) => {
    const run = new EffectRun('envelopefilterfx', {
      resonance: Math.SQRT1_2,
      frequency: 300,
      threshold: -40,
      ...controls,
    })
    // The first half second is left out, so that the envelope has settled.
    const output = run.hear(sine(frequency, sampleRate, level))[0].subarray(sampleRate / 2)
    return 20 * Math.log10(levelAt(frequency, output) / level)
  }
  gains.forEach((gain, i) => {
    // 150, 300 and 600 Hz: an octave below the filter's base frequency, there, and an octave
    // above.
    const frequency = 150 * 2 ** i
    expect(Math.abs(responseOf(frequency, 0.005) - gain)).toBeLessThan(1)
    // Well above the threshold, 0.36 of six octaves.
    expect(Math.abs(responseOf(frequency * 2 ** 2.16, 0.1) - gain)).toBeLessThan(1)
  })
})
