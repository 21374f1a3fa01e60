/*
 * Checks the dynamics effects by the levels they settle at and by how they get there. Most tests
 * play tones of known decibels and measure them in slices of ten milliseconds, with expected
 * values worked out from threshold, ratio and time constants. The limiters are also measured
 * between samples, since a waveform can rise above the samples that describe it.
 */
import { describe, expect, test } from 'vitest'
import { Noise } from '../../dsp/Noise.ts'
import { sincCurve } from '../../dsp/sincCurve.ts'
import { EffectRun } from '../../testing/EffectRun.ts'
import { levelAt, sampleRate, sine } from '../../testing/EngineRun.ts'

const decibels = (level: number) => 20 * Math.log10(level)
/**
 * The parameter hides the function of the same name above; here it is a number.
 */
const gain = (decibels: number) => 10 ** (decibels / 20)

/** Levels of a 1 kHz tone behind the effect, in steps of ten milliseconds. */
const levelsOf = (run: EffectRun, level: number, seconds: number) => {
  const [output] = run.hear(sine(1000, seconds * sampleRate, gain(level)))
  // A slice of 480 samples holds ten whole periods of the tone.
  return Array.from({ length: seconds * 100 }, (_, i) =>
    decibels(levelAt(1000, output.subarray(i * 480, (i + 1) * 480))),
  )
}
/**
 * The last slice of one and a half seconds, when attack and release are over.
 */
const settledAt = (run: EffectRun, level: number) => levelsOf(run, level, 1.5).at(-1)

describe('the dynamics compressor', () => {
  // A tone at 0 dB is 20 above this threshold, and a quarter of that remains: -20 + 5 = -15. A
  // knee of 1 is 20 dB wide, which takes 0.75 * 10 ** 2 / 40, about 1.9 dB, right at the threshold
  // and ends 10 dB above it.
  const firm = { threshold: -20, ratio: 4, knee: 0 }
  test.each([
    ['below the threshold', firm, -30, -30],
    ['at the threshold', firm, -20, -20],
    ['above it', firm, 0, -15],
    ['in the middle of a soft knee', { ...firm, knee: 1 }, -20, -21.9],
    ['at the end of a soft knee', { ...firm, knee: 1 }, -10, -17.5],
    ['with gain', { ...firm, gain: 6 }, 0, -9],
    ['half mixed', { ...firm, mix: 0.5 }, 0, decibels(0.5 + 0.5 * gain(-15))],
    ['without a ratio', { ...firm, ratio: 1 }, 0, 0],
  ])('%s', (_, controls, level, expected) => {
    const found = settledAt(new EffectRun('dynamicscompressor', controls), level)
    expect(found).toBeGreaterThan(expected - 0.3)
    expect(found).toBeLessThan(expected + 0.3)
  })

  test('takes its time to attack and to release', () => {
    const run = new EffectRun('dynamicscompressor', { ...firm, attack: 0.05, release: 0.2 })
    // Soft sound first, so that the attack starts with no reduction.
    levelsOf(run, -40, 0.5)
    // 15 dB in all, of which 63 % are gone after the attack.
    const loud = levelsOf(run, 0, 1)
    expect(loud[0]).toBeGreaterThan(-3)
    // Slice 5 is centred on 55 ms, where 1 - exp(-55 / 50) = 0.667 of the reduction has arrived. A
    // precision of -0.3 allows about 1 dB either way.
    expect(loud[5]).toBeCloseTo(-15 * 0.667, -0.3)
    expect(loud[30]).toBeCloseTo(-15, 0)
    const soft = levelsOf(run, -40, 1)
    // The release has barely begun, so nearly all of the 15 dB is still missing.
    expect(soft[1]).toBeLessThan(-53)
    // After one release time about 37 % of the reduction is left.
    expect(soft[20]).toBeCloseTo(-40 - 15 * 0.37, -0.3)
    expect(soft[99]).toBeCloseTo(-40, 0)
  })

  test('turns both sides down alike', () => {
    const run = new EffectRun('dynamicscompressor', firm)
    const [left, right] = run.hear(sine(1000, sampleRate, 1), sine(500, sampleRate, 0.01))
    // The right side is at -40 dB, far below the threshold, so it is turned down only because the
    // left is. The left tone has an amplitude of 1, which makes its level the gain itself.
    expect(levelAt(500, right.subarray(24000)) / 0.01).toBeCloseTo(levelAt(1000, left.subarray(24000)), 2)
  })
})

test('one control compresses and keeps usual peaks where they are', () => {
  for (const rate of [1.5, 3, 20]) {
    const run = new EffectRun('compressorfx', { rate })
    expect(settledAt(run, -10)).toBeCloseTo(-10, 0)
    // The makeup gain lifts soft sound. It is smallest at a rate of 1.5, where 12 * (1 - 1 / 1.5)
    // = 4 dB brings -40 to -36.
    expect(settledAt(run, -40)).toBeGreaterThan(-37)
  }
})

test('the named compressor takes away no more than its range', () => {
  const run = new EffectRun('compressortwo', { preset: 1, amount: 100, range: 0 })
  // A range of 0 permits no reduction and so earns no makeup either.
  expect(settledAt(run, 0)).toBeCloseTo(0, 1)
  run.set({ range: 100 })
  // A ratio of 10 above -44 dB would take 39.6 dB away, but the range stops it at 24, of which 0.6
  // comes back: -9.6 dB.
  expect(settledAt(run, 0)).toBeCloseTo(-24 + 0.6 * 24, 0)
})

describe('limiters', () => {
  const noise = new Noise(3)
  // Adding each sample to the one before softens the highest frequencies. The callback's third
  // argument is the unchanged source, so sums don't pile up.
  const softNoise = Float32Array.from({ length: sampleRate }, () => noise.next()).map(
    (sample, i, all) => sample + (all[i - 1] ?? 0),
  )
  const curve = sincCurve(16, 1, 6)
  // Weights that read the sound a quarter, a half and three quarters of the way from sample 15 to
  // sample 16 of a 32-sample window.
  const waves = [0.25, 0.5, 0.75].map((place) =>
    Float64Array.from({ length: 32 }, (_, i) => curve(i - 15 - place) / curve(0)),
  )
  /** Of the sound itself, which goes higher between the samples. */
  const peakOf = (samples: Float32Array) => {
    let highest = 0
    for (let at = 0; at < samples.length - 32; at++) {
      highest = Math.max(highest, Math.abs(samples[at] as number))
      for (const wave of waves)
        highest = Math.max(
          highest,
          Math.abs(wave.reduce((sum, x, i) => sum + x * (samples[at + i] as number), 0)),
        )
    }
    return decibels(highest)
  }

  // The first tone has four samples a period, each 45 degrees off a peak: they read 1.41 where the
  // wave reaches 2, which is 3 dB more.
  test.each<[string, (i: number) => number]>([
    ['a tone whose samples miss its peaks', (i) => 2 * Math.sin((Math.PI / 2) * (i + 0.5))],
    ['bursts', (i) => (softNoise[i] as number) * (i % 5000 < 700 ? 2 : 0.1)],
    ['a swelling tone', (i) => (i / 20000) * Math.sin(i * 0.913)],
  ])('never exceed their ceiling, not even between the samples: %s', (_, sample) => {
    const sound = Float32Array.from({ length: sampleRate }, (_, i) => sample(i))
    for (const [name, controls, ceiling] of [
      ['w1limiterfx', { threshold: -20, ceiling: -3, release: 0.0001 }, -3],
      ['w1limiterfx', { threshold: -6, ceiling: 0 }, 0],
      ['hardlimiter', {}, 0],
    ] as const) {
      const highest = peakOf(new EffectRun(name, controls).hear(sound)[0])
      expect(highest).toBeLessThan(ceiling + 0.15)
      // The lower bound fails a limiter that stays under its ceiling merely by being too quiet.
      expect(highest).toBeGreaterThan(ceiling - 0.5)
    }
  })

  test.each([
    ['w1limiterfx', { threshold: -18 }],
    ['w1limiterfx', { threshold: -18, release: 0.01 }],
    ['hardlimiter', {}],
    ['softlimiter', {}],
  ])('%s %o lets a steady low tone keep its shape', (name, controls) => {
    const [output] = new EffectRun(name, controls).hear(sine(40, 3 * sampleRate, 1.5))
    // Two seconds are skipped, so that only the settled waveform is judged.
    const steady = output.subarray(2 * sampleRate)
    const level = levelAt(40, steady)
    // A gain that moved within a period of 40 Hz would show up as these harmonics, the second,
    // third, fifth and seventh.
    for (const harmonic of [80, 120, 200, 280]) expect(levelAt(harmonic, steady) / level).toBeLessThan(0.001)
  })

  test('a limiter leaves what stays below its threshold as it is, but for the gain', () => {
    // At -11 dB the tone is below both thresholds, so only the fixed gain of 0 or 8 dB may change
    // it.
    const input = sine(300, 9600, gain(-11))
    for (const [ceiling, threshold] of [
      [0, 0],
      [-2, -10],
    ] as const) {
      const run = new EffectRun('w1limiterfx', { ceiling, threshold })
      const louder = input.map((sample) => sample * gain(ceiling - threshold))
      const { latency } = run.effect
      // The output comes late by the latency, so its start is skipped and the end of the input has
      // nothing to match.
      expect(run.hear(input)[0].subarray(latency)).toEqual(louder.subarray(0, 9600 - latency))
    }
  })

  test('a soft limiter leans against loud sound', () => {
    expect(settledAt(new EffectRun('softlimiter'), -20)).toBeCloseTo(-20, 1)
    expect(settledAt(new EffectRun('softlimiter', { hardness: 100, threshold: -10 }), 0)).toBeCloseTo(-10, 0)
  })
})

test('a gate opens at its threshold, holds, and closes', () => {
  const run = new EffectRun('noisegatefx', { threshold: -30, hold: 0.1, release: 0.02 })
  // The gate starts closed and -34 dB doesn't reach its threshold, so 90 dB are taken away.
  expect(settledAt(run, -34)).toBeLessThan(-100)
  expect(levelsOf(run, -20, 0.5)[1]).toBeCloseTo(-20, 0)
  const fading = levelsOf(run, -50, 0.5)
  // Between 80 and 90 ms the hold of 100 ms still keeps the gate open; by slice 20 it has closed.
  expect(fading[8]).toBeCloseTo(-50, 0)
  expect(fading[20]).toBeLessThan(-100)
})

test('a de-esser tames an "s" of any loudness and leaves vowels alone', () => {
  for (const level of [0.03, 0.5]) {
    const run = new EffectRun('deesserfx', { cutoff: 5000, threshold: 0 })
    const vowel = sine(300, sampleRate, level)
    const ess = sine(10000, sampleRate, level)
    const both = (share: number) =>
      vowel.map((sample, i) => sample * share + (ess[i] as number) * (1 - share))
    // Here the "s" has a tenth of the level and the vowel nine tenths, so nothing should be cut.
    expect(levelAt(10000, run.hear(both(0.9))[0]) / (level * 0.1)).toBeCloseTo(1, 1)
    const [hissing] = run.hear(both(0.1))
    // The first 200 ms are left out while the gain settles. The "s" is now nine times the vowel,
    // about 19 dB, which the effect's limit of 18 dB caps.
    expect(decibels(levelAt(10000, hissing.subarray(9600)) / (level * 0.9))).toBeLessThan(-12)
    expect(levelAt(300, hissing) / (level * 0.1)).toBeCloseTo(1, 1)
  }
})
