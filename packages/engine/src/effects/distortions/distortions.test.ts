/*
 * Plays tones through the distortions by name and judges the spectrum that comes back, telling
 * harmonics from tones that folded back. Tones are fitted to the length of the transform, so
 * whatever lies between the harmonics counts as a stray. Other tests compare samples directly, for
 * channels that part, clipped peaks and held values.
 */
import { expect, test } from 'vitest'
import { EffectRun } from '../../testing/EffectRun.ts'
import { sampleRate, sine } from '../../testing/EngineRun.ts'
import { magnitudes } from '../../testing/spectrum.ts'

const size = 32768
/**
 * The bin of 20 kHz; strays above it aren't counted.
 */
const highestHeard = (20000 * size) / sampleRate
/** A whole number of periods, so that no harmonic spills over; its folded harmonics fall elsewhere. */
const binOf = (frequency: number) => 2 * Math.round(((frequency * size) / sampleRate - 1) / 2) + 1

/** Levels of the harmonics of a tone, and of the loudest thing that isn't one. */
const spectrumOf = (
  name: string,
  controls: Readonly<Record<string, number>>,
  frequency: number,
  level = 0.5,
) => {
  // The nearest odd bin: 1500 Hz at 48000 samples a second would be bin 1024 and becomes 1025. An
  // odd bin shares no factor with the size, a power of two, which keeps folded harmonics off the
  // true ones.
  const bin = binOf(frequency)
  const run = new EffectRun(name, controls)
  const tone = sine((bin * sampleRate) / size, size, level)
  // Three passes go unmeasured, so that filters and gliding gains have settled by the fourth.
  for (let i = 0; i < 3; i++) run.hear(tone)
  const [left] = run.hear(tone)
  // Scaled so that a sine reads as its amplitude.
  const levels = magnitudes(left).map((magnitude) => (2 * magnitude) / size)
  const harmonic = (n: number) => levels[n * bin] ?? 0
  // The lowest bins are left out, since a constant offset is reported separately.
  const strays = levels.filter((_, i) => i % bin !== 0 && i > 20 && i < highestHeard)
  return { harmonic, stray: Math.max(...strays) / harmonic(1), constant: levels[0] as number }
}

test.each([
  ['overdrivefx', { gain: 36, tone: 1 }],
  ['classicdistfx', { gain: 48, tone: 1 }],
  ['fuzzfx', { gain: 48, tone: 1 }],
  ['bigfuzzfx', { gain: 1, tone: 1 }],
  ['juicydistfx', { gain: 1, tone: 1 }],
  ['clipfx', { amount: 42, mix: 1, type: 1 }],
  ['clipperprofx', { pentode: 1, triode: 1, inputgain: 12 }],
  ['tubesaturationfx', { gain: 3, mix: 1 }],
  ['preampfx', { gain: 50 }],
  ['guitarampfx', { drive: 40 }],
  ['guitarampfx5', { drive: 1 }],
  ['bassampfx4', { drive: 8 }],
])('%s at its hardest adds harmonics, but no tones that fold back', (name, controls) => {
  const { harmonic, stray, constant } = spectrumOf(name, controls, 1500)
  // The third harmonic, because a symmetric curve adds no even ones.
  expect(harmonic(3) / harmonic(1)).toBeGreaterThan(0.05)
  expect(20 * Math.log10(stray)).toBeLessThan(-75)
  expect(constant).toBeLessThan(0.001)
  // Harmonics of a higher tone reach half the sample rate sooner, so the bound is 10 dB looser.
  expect(20 * Math.log10(spectrumOf(name, controls, 5000).stray)).toBeLessThan(-65)
})

test('channels that were the same part without a trace', () => {
  const [verse, chorus] = [sine(300, 4800), sine(710, 4800)]
  const song = Float32Array.of(...verse, ...chorus)
  // The sides are equal for the first half and differ in the second. The right one must match,
  // sample for sample, a run that heard the song alone, so each side needs its full history when
  // they part.
  const [, right] = new EffectRun('preampfx', { gain: 30 }).hear(Float32Array.of(...verse, ...verse), song)
  expect(right).toEqual(new EffectRun('preampfx', { gain: 30 }).hear(song)[0])
})

test('valves add even harmonics, and more of them with a bias', () => {
  const second = (bias: number) => {
    const { harmonic } = spectrumOf('tubesaturationfx', { bias, mix: 1 }, 500, 0.2)
    return harmonic(2) / harmonic(1)
  }
  // Without a bias the curve is symmetric, which leaves only odd harmonics.
  expect(second(0)).toBeLessThan(1e-4)
  expect(second(0.05)).toBeGreaterThan(0.02)
  expect(second(0.2)).toBeGreaterThan(2 * second(0.05))
})

test.each([
  ['clipfx', { mix: 0 }],
  ['clipperprofx', { mix: 0 }],
  ['clipperprofx', { pentode: 0, triode: 0, mix: 0.5 }],
  ['tubesaturationfx', { mix: 0 }],
  ['overdrivefx', { mix: 0 }],
  ['hardclipper', { threshold: 0 }],
  ['guitartonestack', {}],
])('%s %o leaves soft sound as it is', (name, controls) => {
  for (const frequency of [100, 1000, 10000]) {
    // A level of 0.5 stays below the hard clipper's threshold, where 0 dB is a gain of 1.
    const { harmonic, stray } = spectrumOf(name, controls, frequency, 0.5)
    expect(Math.abs(harmonic(1) - 0.5)).toBeLessThan(0.01)
    expect(harmonic(2) + harmonic(3) + stray).toBeLessThan(1e-3)
  }
})

test.each([
  [500, -85],
  [2000, -60],
  [5000, -51],
])(
  'the hard clipper cuts a tone of %i Hz at its threshold, and hardly anything folds back',
  (frequency, most) => {
    const threshold = 10 ** (-6 / 20)
    const [output] = new EffectRun('hardclipper', { threshold: -6 }).hear(sine(frequency, sampleRate, 1))
    const highest = output.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
    expect(highest / threshold).toBeCloseTo(1, 2)
    expect(highest).toBeLessThan(threshold * 1.00001)
    const { stray } = spectrumOf('hardclipper', { threshold: -6 }, frequency, 1)
    // This is the bound from the table; the "most" inside the reduce above is its running peak.
    expect(20 * Math.log10(stray)).toBeLessThan(most)
  },
)

test('the bitcrusher holds coarse samples', () => {
  const [output] = new EffectRun('bitcrusherfx', { bitdepth: 3, downsampling: 10 }).hear(sine(100, 4800, 1))
  const values = new Set(output)
  // Three bits give steps of 0.25, nine values in all. A Set stores -0 as 0, so small negative
  // samples that round to zero add no tenth.
  expect([...values].sort((a, b) => a - b)).toEqual([-1, -0.75, -0.5, -0.25, 0, 0.25, 0.5, 0.75, 1])
  for (let at = 0; at < 4800; at += 10) expect(new Set(output.subarray(at, at + 10)).size).toBe(1)
})
