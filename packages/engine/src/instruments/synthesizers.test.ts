import { describe, expect, test } from 'vitest'
import { largestStep, levelAt, sampleRate } from '../testing/EngineRun.ts'
import { InstrumentRun, type Settings } from '../testing/InstrumentRun.ts'
import { cents, frequencyOf, loudness, strayLevel } from '../testing/spectrum.ts'

/** Nothing but the bare oscillator. */
const bare78: Settings = {
  osc2enabled: 0,
  filterfrequency: 10_000,
  filterenvamount: 0,
  filterresonance: -3.01,
  ampsustain: 1,
}
const bare84: Settings = { 'env-level': 0 }
const pitchToHertz = (pitch: number) => 440 * 2 ** ((pitch - 69) / 12)

test.each([
  ['synth78', bare78],
  ['synth84', bare84],
])('%s is in tune over the whole keyboard, and nothing folds back', (name, settings) => {
  for (const pitch of [12, 33, 60, 69.5, 88, 108]) {
    const samples = new InstrumentRun(name, settings).start(pitch).render(1).subarray(4800)
    expect(Math.abs(cents(frequencyOf(samples), pitch))).toBeLessThan(2)
    if (pitch > 50) expect(strayLevel(samples, frequencyOf(samples))).toBeLessThan(-60)
  }
})

test.each([
  ['synth78', bare78, { ampattack: 0.1, ampdecay: 0.2, ampsustain: 0.5, amprelease: 0.2 }],
  ['synth84', bare84, { attack: 0.1, decay: 0.2, sustain: 0.5, release: 0.2 }],
])('%s takes the times of its envelope', (name, settings, envelope) => {
  const run = new InstrumentRun(name, { ...settings, ...envelope }).start(69)
  const held = run.render(0.5)
  const full = loudness(held, 0.095, 0.105)
  expect(loudness(held, 0.02, 0.03)).toBeLessThan(full - 5)
  expect(loudness(held, 0.4, 0.5) - full).toBeCloseTo(-6, 0)
  run.stop(69)
  expect(loudness(run.render(0.17), 0.01, 0.03)).toBeGreaterThan(full - 20)
  expect(run.instrument.silent).toBe(false)
  run.render(0.04)
  expect(run.instrument.silent).toBe(true)
})

test.each([
  ['synth78', { ...bare78, filterfrequency: 500, filterkbt: 0 }],
  ['synth84', { ...bare84, 'freq-cutoff': 500, filterkbt: 0 }],
])('%s plays soft notes as much softer, darker and with as little envelope as is set', (name, settings) => {
  const play = (more: Settings, velocity: number) =>
    new InstrumentRun(name, { ...settings, ...more }).start(57, velocity).render(0.5)
  const level = (more: Settings, velocity: number) => loudness(play(more, velocity), 0.2, 0.5)
  const brightness = (samples: Float32Array) =>
    levelAt(pitchToHertz(57) * 8, samples.subarray(9600)) / levelAt(pitchToHertz(57), samples.subarray(9600))
  expect(level({}, 0.3)).toBeCloseTo(level({}, 1), 5)
  expect(level({ velgain: 40 }, 0.5) - level({}, 1)).toBeCloseTo(-14.1, 1)
  expect(brightness(play({ velfreq: 2 }, 0.5))).toBeLessThan(brightness(play({}, 0.5)) / 2)
  const swept = { 'env-level': 4, filterenvamount: 4, filtersustain: 1, velenv: 1 }
  expect(brightness(play(swept, 0.2))).toBeLessThan(brightness(play(swept, 1)) / 2)
})

describe('synth78', () => {
  test.each([
    ['12 dB lowpass', 0, [0, -3, -12.3]],
    ['24 dB lowpass', 1, [0, -3, -24.1]],
    ['highpass', 2, [-24.1, -3, 0]],
    ['bandpass', 3, [-12, -3, -6.5]],
    ['peak', 4, [0, 3, 1.6]],
  ])('%s filter', (_, filtertype, gains) => {
    const frequency = pitchToHertz(45)
    const play = (settings: Settings) =>
      new InstrumentRun('synth78', { ...bare78, filterkbt: 0, osc1type: 0, ...settings })
        .start(45)
        .render(1.2)
    const open = play({ filterfrequency: 10_000 })
    const samples = play({ filtertype, filterfrequency: frequency * 8 })
    const gain = (harmonic: number) =>
      20 *
      Math.log10(
        levelAt(frequency * harmonic, samples.subarray(9600)) /
          levelAt(frequency * harmonic, open.subarray(9600)),
      )
    ;[2, 8, 16].forEach((harmonic, i) => {
      expect(Math.abs(gain(harmonic) - (gains[i] as number))).toBeLessThan(1)
    })
  })

  test('a slow wave in time with the beat swings with the project, not with the note', () => {
    const settings = {
      ...bare78,
      lfo1enabled: 1,
      lfo1type: 7,
      lfo1dest: 5,
      lfo1amount: 1,
      lfo1rate: 2.1,
      lfo1clocksync: 1,
    }
    const run = new InstrumentRun('synth78', settings)
    run.clock.beat = 0.75
    const samples = run.start(60).render(0.625)
    // The second half of beat 0, then beat 1.
    expect(loudness(samples, 0.01, 0.12)).toBeLessThan(-80)
    expect(loudness(samples, 0.14, 0.36)).toBeGreaterThan(-30)
    expect(loudness(samples, 0.39, 0.61)).toBeLessThan(-80)
  })

  test('changes its waves and filter while it sounds without a click', () => {
    const run = new InstrumentRun('synth78', { ...bare78, osc1type: 3 }).start(45)
    const usual = largestStep(run.render(0.2))
    run.set({ osc1type: 1, filtertype: 1, gain: -3 })
    expect(largestStep(run.render(0.1))).toBeLessThan(usual * 2)
  })
})

describe('synth84', () => {
  test('glides from note to note in the beats that are set', () => {
    const run = new InstrumentRun('synth84', { ...bare84, 'glide-enabled': 1, 'glide-rate': 1 }).start(57)
    run.render(0.2)
    run.stop(57).render(0.1)
    const samples = run.start(69).render(0.7)
    const at = (seconds: number) =>
      frequencyOf(samples.subarray(seconds * sampleRate, (seconds + 0.05) * sampleRate))
    expect(Math.abs(cents(at(0.225), 63))).toBeLessThan(15)
    expect(Math.abs(cents(at(0.55), 69))).toBeLessThan(3)
  })

  test.each([
    [60, 20],
    [72, 60],
    [84, 40],
    [100, 40],
  ])(
    'pitch %i keeps its loudness when overdriven by %i dB, and hardly anything folds back',
    (pitch, level) => {
      const play = (settings: Settings) =>
        new InstrumentRun('synth84', { ...bare84, ...settings }).start(pitch).render(1).subarray(4800)
      const clean = play({})
      const driven = play({ 'amplifier-level': level })
      expect(Math.abs(loudness(driven, 0, 0.8) - loudness(clean, 0, 0.8))).toBeLessThan(4)
      expect(strayLevel(driven, frequencyOf(clean))).toBeLessThan(-65)
    },
  )

  test('the wheel bends by two semitones', () => {
    const bent = new InstrumentRun('synth84', { ...bare84, pitchwheel: 16_384 }).start(57).render(0.5)
    expect(Math.abs(cents(frequencyOf(bent), 59))).toBeLessThan(2)
  })

  test('the chorus widens the sound and rings out', () => {
    const run = new InstrumentRun('synth84', { ...bare84, 'chorus-1-enabled': 1 }).start(57)
    const [left, right] = run.renderStereo(0.5)
    const side = left.map((x, i) => x - (right[i] as number))
    expect(loudness(side, 0.1, 0.5)).toBeGreaterThan(loudness(left, 0.1, 0.5) - 12)
    run.stop(57).render(0.006)
    expect(run.instrument.silent).toBe(false)
    run.render(0.05)
    expect(run.instrument.silent).toBe(true)
  })
})
