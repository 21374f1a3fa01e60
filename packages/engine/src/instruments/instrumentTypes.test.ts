/*
 * Holds the listed instruments to common rules, with test cases generated from their own control
 * ranges. A new entry in `instrumentTypes` is therefore covered without a test of its own, though
 * it may need settings in `busy` for its controls to matter. The tests render whole runs and
 * compare peaks, differences and steps between neighbouring samples.
 */
import { describe, expect, test } from 'vitest'
import { Noise } from '../dsp/Noise.ts'
import { largestStep, sampleRate } from '../testing/EngineRun.ts'
import { InstrumentRun, loopedSine, type Settings } from '../testing/InstrumentRun.ts'
import { knownRanges } from '../testing/knownRanges.ts'
import { instrumentTypes } from './instrumentTypes.ts'

const names = [...instrumentTypes.keys()]
const rangesOf = (name: string) => Object.entries(instrumentTypes.get(name)?.ranges ?? {})

/**
 * Settings may name controls that an instrument lacks: `setParam` ignores unknown names, so one
 * object can serve several instruments.
 */
const open = (name: string, settings: Settings = {}) =>
  new InstrumentRun(name, settings).load(loopedSine.keyMap, loopedSine.recording)

const peak = (samples: Float32Array) => samples.reduce((highest, x) => Math.max(highest, Math.abs(x)), 0)
const difference = (a: Float32Array, b: Float32Array) => peak(a.map((x, i) => x - (b[i] as number)))

test('controls have the ranges and defaults that projects know', () => {
  for (const [name, { ranges }] of instrumentTypes) expect(ranges).toEqual(knownRanges.get(name))
})

/** Settings at which every control has something to do. */
const busy: Readonly<Record<string, Settings>> = {
  bass808: { legatoforlooping: 0 },
  sampler1: { ampdecay: 0.2, ampsustain: 0.5, velfilterenv: 30 },
  synth78: {
    osc1type: 1,
    filterfrequency: 400,
    filtersustain: 0.3,
    filterdecay: 0.2,
    ampdecay: 0.3,
    lfo1enabled: 1,
    lfo1amount: 0.3,
    lfo1rate: 9,
    lfo1dest: 4,
    lfo2enabled: 1,
    lfo2amount: 0.3,
    lfo2rate: 7,
  },
  synth84: {
    'lfo-rate': 5,
    'lfo-delay-time': 0.05,
    'pitch-mod-lfo-level': 0.05,
    'filter-lfo-level': 0.3,
    'pulse-enabled': 1,
    'pwm-level': 0.5,
    'sub-osc-enabled': 1,
    'noise-level': 0.1,
    'freq-cutoff': 2000,
    decay: 0.2,
    sustain: 0.5,
    release: 0.1,
    'glide-enabled': 1,
  },
}

test.each(
  names.flatMap((name) => rangesOf(name).map(([control, [min, max]]) => ({ name, control, min, max }))),
)('$name: $control is heard', ({ name, control, min, max }) => {
  // The notes are chosen to give controls something to act on. Velocity 0.6 leaves a softness of
  // 0.4 for the velocity controls, the second note lets glides happen, and the final release makes
  // release times audible.
  const play = (value: number) => {
    const run = open(name, { ...busy[name], [control]: value }).start(43, 0.6)
    const first = run.render(0.3)
    const second = run.start(50, 0.6).render(0.2)
    run.instrument.stopAll('release')
    return Float32Array.of(...first, ...second, ...run.render(0.1))
  }
  const low = play(min)
  const high = play(max)
  expect(difference(low, high)).toBeGreaterThan(0.05 * Math.max(peak(low), peak(high)))
})

describe.each(names)('%s', (name) => {
  test('stays finite and in bounds at any setting, and ends', () => {
    const random = new Noise(7)
    for (let round = 0; round < 60; round++) {
      const settings = Object.fromEntries(
        rangesOf(name).map(([control, [min, max]]) => {
          // Maps -1 to 1 onto 0 to 1. Shares below 0.2 then become the minimum and those above 0.8
          // the maximum, while 0.5 stays in the middle of the range.
          const share = (random.next() + 1) / 2
          // Many faults live at the ends.
          return [control, min + (max - min) * (share < 0.2 ? 0 : share > 0.8 ? 1 : share)]
        }),
      )
      // Gain comes after the random settings and so replaces theirs; otherwise the limit of 8
      // below would depend on the gain drawn.
      const run = open(name, { ...settings, gain: 0 })
      for (const pitch of [0, 36, 61.5, 100, 127]) run.start(pitch, (pitch + 1) / 128)
      const samples = run.render(0.3)
      // Makes the controls jump together while notes sound: to their maximum in even rounds, to
      // their minimum in odd ones.
      run.set(
        Object.fromEntries(rangesOf(name).map(([control, [min, max]]) => [control, round % 2 ? min : max])),
      )
      run.set({ gain: 0 })
      const highest = Math.max(peak(samples), peak(run.render(0.1)))
      expect(highest, JSON.stringify(settings)).toBeLessThan(8)
      run.instrument.stopAll('cut')
      run.render(0.05)
      expect(run.instrument.silent).toBe(true)
      expect(peak(run.render(0.01))).toBe(0)
    }
  })

  test('sounds the same in blocks of any size', () => {
    const play = (blockFrames: number) => {
      // The synthesizers steer their voices every 16 frames. Blocks of 1, 37 and 100 frames put
      // those ticks at changing places within a block, whereas 128 is a multiple of 16.
      const run = open(name, { 'chorus-1-enabled': 1, lfo1enabled: 1, lfo1clocksync: 1 })
      const first = run.start(50, 0.7).start(57).render(0.1, blockFrames)
      const second = run.stop(50).start(62.5).render(0.1, blockFrames)
      return Float32Array.of(...first, ...second)
    }
    const whole = play(128)
    // Without this, an instrument that stays silent would pass, since silence equals silence at
    // any block size.
    expect(peak(whole)).toBeGreaterThan(0.05)
    for (const blockFrames of [1, 37, 100]) expect(difference(play(blockFrames), whole)).toBeLessThan(1e-5)
  })

  test('gives way to new notes and ends cut ones without a click', () => {
    const run = open(name, {
      ampattack: 0.01,
      attack: 0.01,
      'freq-cutoff': 300,
      filterfrequency: 100,
      'env-level': 0,
    })
    // Only seven pitches occur, but the ids differ, so that these are 40 separate notes and not
    // repeats of one.
    for (let i = 0; i < 40; i++) run.start(40 + (i % 7), 1, i)
    const full = run.render(0.2)
    // Leaves out the first 4800 samples, so that the onset does not raise the measure of an
    // ordinary step.
    const usual = largestStep(full.subarray(4800))
    for (let i = 0; i < 12; i++) run.start(40 + (i % 7), 1, 100 + i)
    const stolen = run.render(0.1)
    run.instrument.stopAll('cut')
    const end = run.render(0.1)
    // The last sample before the new notes is put in front, or a jump exactly where the two
    // renders meet would go unseen.
    expect(largestStep(Float32Array.of(...full.subarray(-1), ...stolen, ...end))).toBeLessThan(usual * 2.5)
    // Twice the 0.006 s of `cutSeconds`, after which nothing may be left.
    expect(peak(end.subarray(0.012 * sampleRate))).toBe(0)
  })
})
