/*
 * Puts the registered effects through the same checks: ranges, bounded output, silence after the
 * sound, refused values, loudness, latency and a clean restart. Most tests take their cases from
 * `effectTypes`, so a newly registered effect is covered without a change here. They share a few
 * signals and one noise source, from which random control values are drawn too. Some tests at the
 * end of the loudness part look at single effects with known figures.
 */
import { expect, test } from 'vitest'
import { Noise } from '../dsp/Noise.ts'
import { EffectRun } from '../testing/EffectRun.ts'
import { impulses, levelAt, peaksOf, sampleRate, sine } from '../testing/EngineRun.ts'
import { knownRanges } from '../testing/knownRanges.ts'
import { effectTypes } from './effectTypes.ts'

/**
 * One source serves both the noise signal and the random controls, so another draw in between
 * changes the values that later tests try.
 */
const noise = new Noise(1)
const ofFrames = (frames: number, sample: (i: number) => number) =>
  Float32Array.from({ length: frames }, (_, i) => sample(i))
const loudest = (samples: Float32Array) =>
  samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)

const signals = {
  noise: ofFrames(9000, () => noise.next()),
  square: ofFrames(9000, (i) => (i % 190 < 95 ? 1 : -1)),
  impulses: impulses(9000, 0, 4000, 4001),
  silence: new Float32Array(9000),
}

/** Values within the range, its ends now and then. */
const anyControls = (name: string) =>
  Object.fromEntries(
    Object.entries(effectTypes.get(name)?.ranges ?? {}).map(([control, [min, max]]) => {
      // A draw of 0.8 gives 1.06 and is held at 1, so the very ends of a range are tried as well.
      const place = Math.min(1, Math.max(0, 0.5 + noise.next() * 0.7))
      return [control, min + place * (max - min)]
    }),
  )

test('controls have the ranges and defaults that projects know', () => {
  for (const [name, { ranges }] of effectTypes) {
    // A range may have a fourth entry, as some in reverbPro do; only minimum, maximum and default
    // are compared.
    const controls = Object.entries(ranges).map(([control, range]) => [control, range.slice(0, 3)])
    expect(knownRanges.get(name), name).toMatchObject(Object.fromEntries(controls))
  }
})

test.each([...effectTypes.keys()])(
  '%s stays within bounds whatever its controls, and falls silent',
  (name) => {
    for (const signal of Object.values(signals)) {
      const run = new EffectRun(name, anyControls(name))
      // The right side gets the signal backwards, so that the two sides differ.
      const other = signal.toReversed()
      for (let turn = 0; turn < 3; turn++) {
        const [left, right] = run.hear(signal, other)
        // A fresh effect must make no sound out of silence. Otherwise the wide bound of 3000 is
        // there to catch feedback that runs away.
        expect(Math.max(loudest(left), loudest(right))).toBeLessThan(
          signal === signals.silence && turn === 0 ? 1e-6 : 3000,
        )
        expect([...left, ...right].every(Number.isFinite)).toBe(true)
        run.set(anyControls(name))
      }
    }
    const run = new EffectRun(name)
    run.hear(signals.noise)
    for (let seconds = 0; seconds < 60; seconds++) run.hear(new Float32Array(sampleRate))
    // After a minute of silence the output has to be exactly 0, not merely very quiet.
    expect(loudest(run.hear(new Float32Array(sampleRate))[0])).toBe(0)
  },
)

test.each([...effectTypes.keys()])('%s takes no value that is out of range or unknown', (name) => {
  const ends = (end: 0 | 1) =>
    Object.fromEntries(
      Object.entries(effectTypes.get(name)?.ranges ?? {}).map(([control, range]) => [control, range[end]]),
    )
  const beyond = Object.fromEntries(Object.keys(ends(1)).map((control) => [control, 1e9]))
  // NaN must leave the former value in place. `constructor` is a name that plain objects inherit,
  // so a lookup without care would find it among the controls.
  const unknown = {
    ...Object.fromEntries(Object.keys(ends(1)).map((control) => [control, Number.NaN])),
    constructor: 1,
    on: 0,
  }
  const run = new EffectRun(name, beyond)
  run.set(unknown)
  // Values of 1e9 must have ended at the maximum, and the unknown ones must have changed nothing.
  expect(run.hear(signals.noise)).toEqual(new EffectRun(name, ends(1)).hear(signals.noise))
})

test('effects come as loud as the sound they are put on', () => {
  const tones = [113.7, 331.3, 662.9, 1321.1]
  const sound = ofFrames(2 * sampleRate, (i) =>
    tones.reduce(
      (sum, tone, n) => sum + (0.2 / (n + 1)) * Math.sin((2 * Math.PI * tone * i) / sampleRate),
      0,
    ),
  )
  // Leaves out the first second, in which effects may still be settling.
  const power = (samples: Float32Array) =>
    samples.subarray(sampleRate).reduce((sum, sample) => sum + sample * sample, 0)
  const changed = [...effectTypes.keys()].flatMap((name) => {
    const [left, right] = new EffectRun(name).hear(sound)
    // Two sides are compared with twice the one input; 6 dB is about double or half the amplitude.
    const gain = 10 * Math.log10((power(left) + power(right)) / (2 * power(sound)))
    return Math.abs(gain) > 6 ? [name] : []
  })
  // It is there to make it louder.
  expect(changed).toEqual(['w1limiterfx'])
})

test.each([...effectTypes].filter(([name]) => new EffectRun(name).effect.latency > 0).map(([name]) => name))(
  '%s is as late as it says',
  (name) => {
    const run = new EffectRun(name, name === 'vocaltunerfx' ? { strength: 0 } : { threshold: 0 })
    const [output] = run.hear(impulses(9000, 3000))
    // The click at 3000 must give a single peak, moved by the stated latency: with 100 frames it
    // would be at 3100.
    expect(peaksOf(output)).toEqual([3000 + run.effect.latency])
  },
)

test.each([
  ['volumefx', { volume: 6 }, 1.995],
  ['volumefx', { volume: 6, muted: 1 }, 0],
  ['volume2fx', { volume: -18 }, 0.126],
  ['namedvolumefx', { volume: -36 }, 0.016],
])('%s with %o gives a gain of %f', (name, controls, gain) => {
  // A gain in decibels is 10 ** (volume / 20), so 6 gives 1.995 and -18 gives 0.126.
  expect(levelAt(1000, new EffectRun(name, controls).hear(sine(1000, 4800, 1))[0])).toBeCloseTo(gain, 3)
})

test('a moving volume neither clicks nor steps', () => {
  const run = new EffectRun('volumefx')
  run.hear(new Float32Array(480).fill(0.5))
  run.set({ volume: -36 })
  const [output] = run.hear(new Float32Array(4800).fill(0.5))
  // Each entry is a sample minus the one after it, so a falling volume gives positive steps, and a
  // minimum of 0 means that it never rises on the way.
  const steps = [...output.subarray(1)].map((sample, i) => (output[i] as number) - sample)
  expect(Math.max(...steps)).toBeLessThan(0.002)
  expect(Math.min(...steps)).toBeGreaterThanOrEqual(0)
  expect(output[4799]).toBeCloseTo(0.5 * 10 ** (-36 / 20), 6)
})

test.each([
  ['clipfx', { mix: 0, amount: 1, makeupfactor: 1 }, { mix: 0.2 }],
  ['clipperprofx', { pentode: 0, triode: 0 }, { pentode: 1, triode: 1 }],
  ['dynamicscompressor', { gain: 0 }, { gain: 6 }],
  ['envelopefilterfx', { resonance: 4 }, { resonance: 20 }],
  ['tremolofx', { shape: 0 }, { shape: 0.5 }],
  ['tubesaturationfx', { bias: 0 }, { bias: 0.2 }],
])('%s goes from %o to %o without a click', (name, before, after) => {
  const run = new EffectRun(name, before)
  run.hear(sine(100, 9600, 0.4))
  run.set(after)
  const [output] = run.hear(sine(100, 4800, 0.4))
  const at = (i: number) => output[i] as number
  // The third difference all but removes a slow sine: 100 Hz at 0.4 leaves about 0.000001. A
  // sudden jump remains at twice its height, so one of 0.0004 would already fail.
  const bends = output.subarray(3).map((_, i) => Math.abs(at(i + 3) - 3 * at(i + 2) + 3 * at(i + 1) - at(i)))
  expect(Math.max(...bends)).toBeLessThan(0.0007)
})

test.each([...effectTypes.keys()])('%s sounds as new once it is reset', (name) => {
  const run = new EffectRun(name)
  const first = run.hear(signals.noise, signals.square)
  run.effect.reset()
  // The beat goes back too, since effects that follow it would otherwise start at another place.
  run.clock.beat = 0
  expect(
    loudest(run.hear(signals.noise, signals.square)[0].map((sample, i) => sample - (first[0][i] as number))),
  ).toBe(0)
})

test.each([...effectTypes.keys()])('%s begins anew as if it had just been made', (name) => {
  const { noise, square } = signals
  for (const [before, after] of [
    [noise, square],
    [square, noise],
    [noise, noise],
  ] as const) {
    const former = anyControls(name)
    // Choices keep their former values, so `renew` is tried only with changes to the other
    // controls.
    const choices = (effectTypes.get(name)?.choices ?? []).map((choice) => [choice, former[choice]])
    const controls = { ...anyControls(name), ...Object.fromEntries(choices) }
    const run = new EffectRun(name, former)
    run.hear(before, square)
    run.effect.renew(controls)
    run.clock.beat = 0
    // Nothing of the former sound or controls may remain: both sides must equal those of an effect
    // built with the new controls.
    expect(run.hear(after)).toEqual(new EffectRun(name, controls).hear(after))
  }
})
