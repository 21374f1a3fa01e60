/*
 * Plays sine recordings through sampler1 and checks frequencies, levels and steps between samples
 * against values worked out from the key map. `open` builds a run with its recordings loaded, and
 * `single` gives the key map of one recording whose fields a test can vary. Successive calls on a
 * run continue the same sound, which the tests of releases, groups and late recordings rely on.
 */
import { describe, expect, test } from 'vitest'
import { AudioContent } from '../audio/AudioContent.ts'
import { largestStep, levelAt, sampleRate, sine } from '../testing/EngineRun.ts'
import { InstrumentRun, keyMapSample, keyMapZone, type Settings } from '../testing/InstrumentRun.ts'
import { cents, frequencyOf, loudness, strayLevel } from '../testing/spectrum.ts'

const second = sampleRate
const open = (keyMap: object, audio: readonly Float32Array[], settings: Settings = {}) =>
  new InstrumentRun('sampler1', settings).load(keyMap, ...audio)

/**
 * The root A3 is key 69, or 440 Hz, so a 440 Hz sine started at 69 plays at its own speed.
 */
const single = (fields: Readonly<Record<string, string>> = {}) => ({
  samples: [keyMapSample(0, { root: 'A3', ...fields })],
  zones: [keyMapZone(0)],
})

test('keys and velocities choose the recordings, in the octave that is set', () => {
  const keyMap = {
    samples: [keyMapSample(0), keyMapSample(1), keyMapSample(2)].map(({ root: _, ...sample }) => sample),
    zones: [
      keyMapZone(0, { key: 'CM2-B2,D#4-D#4', velocity: '0-0.5' }),
      keyMapZone(1, { key: 'CM2-B2', velocity: '0.5-1' }),
      keyMapZone(2, { key: 'A2-C#3' }),
    ],
  }
  const frequencies = [300, 500, 700]
  const audio = frequencies.map((frequency) => sine(frequency, second))
  // Each recording has its own frequency, so the frequencies found tell which zones played. With
  // `velsens` at 0, soft notes are not mistaken for missing ones.
  const heard = (pitch: number, velocity: number, settings: Settings = {}) => {
    const samples = open(keyMap, audio, { velsens: 0, ...settings })
      .start(pitch, velocity)
      .render(0.2)
    return frequencies.filter((frequency) => levelAt(frequency, samples) > 0.1)
  }
  // Velocity 0.5 belongs to the zone that ends there, not to the one that begins there.
  expect(heard(48, 0.5)).toEqual([300])
  expect(heard(48, 0.51)).toEqual([500])
  expect(heard(57, 1)).toEqual([500, 700])
  expect(heard(61, 1)).toEqual([700])
  expect(heard(62, 1)).toEqual([])
  // Key 75 is D#4, the second range in the first zone's list.
  expect(heard(75, 0.2)).toEqual([300])
  // Velocity 0 starts nothing, although a zone's range begins at 0.
  expect(heard(48, 0)).toEqual([])
  // An octave down, 73 becomes 61, the upper end of the third zone.
  expect(heard(73, 1, { octavetranspose: -1 })).toEqual([700])
})

test('recordings are in tune at any speed, and nothing folds back', () => {
  // The highest partial lies at 45 * 440 = 19800 Hz, so even small upward transpositions push it
  // towards the limit of what the sample rate can hold.
  const bright = Float32Array.from({ length: 6 * second }, (_, i) =>
    [1, 2, 5, 11, 23, 45].reduce(
      (sum, n) => sum + Math.sin((2 * Math.PI * 440 * n * i) / sampleRate) / (2 * n),
      0,
    ),
  )
  // Pitch 105 is three octaves above the root and runs at 8 times the speed: 0.72 s of sound use
  // 5.76 s of the recording's 6.
  for (const pitch of [45, 68, 69, 70, 74.5, 81, 93, 105]) {
    const samples = open(single(), [bright]).start(pitch).render(0.72)
    expect(Math.abs(cents(frequencyOf(samples), pitch))).toBeLessThan(1)
    expect(strayLevel(samples, frequencyOf(samples))).toBeLessThan(-60)
  }
  // `detune` is a frequency ratio, here half a semitone, which makes 69 sound as 69.5.
  const detuned = open(single({ detune: `${2 ** (0.5 / 12)}` }), [bright])
    .start(69)
    .render(0.5)
  expect(cents(frequencyOf(detuned), 69.5)).toBeCloseTo(0, 1)
  const fixed = open(single(), [bright], { transposable: 0 }).start(80).render(0.5)
  expect(cents(frequencyOf(fixed), 69)).toBeCloseTo(0, 1)
})

// Loops are given as start and end in seconds, where an end of 0 stands for the end of the
// recording. The first case spans about 176.5 periods of 440 Hz, so a plain jump back would land
// in the opposite phase and click.
test.each([
  ['inside the recording', '0.3-0.70123', {}],
  ['up to its end', '0.3-0', {}],
  ['with a long crossfade', '0.5-0.90057', { crossfade: '0.3', crossfadetype: 'power' }],
  ['of a single period', `0.5-${0.5 + 1 / 440}`, {}],
  ['of the whole recording', '0-0', {}],
])('a loop %s goes round for ever without a click', (_, loop, fields) => {
  const recording = sine(440, second, 0.5)
  for (const pitch of [69, 75]) {
    const samples = open(single({ loop, ...fields }), [recording])
      .start(pitch)
      .render(4)
    // The steepest step of a sine with amplitude 0.5, times the playing speed. At pitch 75 the
    // speed, and with it the step, is about 1.41 times as large.
    const usual = 2 * Math.PI * (440 / sampleRate) * 0.5 * 2 ** ((pitch - 69) / 12)
    expect(largestStep(samples.subarray(100))).toBeLessThan(usual * 1.6)
    // The recording lasts one second, so only a loop that keeps going can hold the level after
    // three.
    expect(loudness(samples, 3, 4)).toBeGreaterThan(loudness(samples, 0.05, 0.2) - 2)
  }
})

// The fade of 3 s loses 20 dB a second from the loop's start at 0.2 s. The window at 1.175 s is
// centred on 1.2 s, one second into it. At pitch 81 the loop starts after 0.1 s and everything
// runs twice as fast, so -20 dB is reached at 0.6 s.
test.each([
  [69, 0.13, 0],
  [69, 1.175, -20],
  [69, 2.175, -40],
  [81, 0.575, -20],
])('a loop with a fade-out dies away evenly: at %i after %d s', (pitch, seconds, decibels) => {
  const run = open(single({ loop: '0.2-0.7', fadeoutduration: '3' }), [sine(440, second)]).start(pitch)
  // Longer than the 0.2 s before the loop and the 3 s of fading together, so the voice must have
  // ended by itself.
  const samples = run.render(3.3)
  const heard = loudness(samples, seconds, seconds + 0.05) - loudness(samples, 0.02, 0.07)
  expect(heard).toBeCloseTo(decibels, 0)
  expect(run.instrument.silent).toBe(true)
})

test('a one-shot plays to its end, other notes are released, both without a click', () => {
  const hit = open(single({ oneshot: 'true', loop: '0.1-0.2' }), [sine(440, second / 2)]).start(69)
  hit.render(0.1)
  const rest = hit.stop(69).render(0.5)
  // Counted from the note's start this is 0.4 to 0.48 s, just before the recording ends at 0.5 s:
  // neither the stop nor the loop had an effect.
  expect(loudness(rest, 0.3, 0.38)).toBeGreaterThan(-12)
  expect(largestStep(rest)).toBeLessThan(0.05)
  expect(hit.instrument.silent).toBe(true)

  const note = open(single({ duration: '0.3' }), [sine(440, second)], { amprelease: 0.1 }).start(69)
  // Nobody stops this note; its duration of 0.3 s ends it.
  expect(largestStep(note.render(0.4))).toBeLessThan(0.05)
  expect(note.instrument.silent).toBe(true)
  note.start(69).render(0.1)
  expect(largestStep(note.stop(69).render(0.11))).toBeLessThan(0.05)
  expect(note.instrument.silent).toBe(true)
})

test('a note ends others of its group, but not its own recordings', () => {
  const keyMap = {
    samples: [keyMapSample(0), keyMapSample(1), keyMapSample(2)],
    zones: [
      keyMapZone(0, { key: 'C3-C3', group: 'hats' }),
      keyMapZone(1, { key: 'D3-D3', group: 'hats' }),
      keyMapZone(2, { key: 'D3-D3', group: 'hats' }),
    ],
  }
  const run = open(
    keyMap,
    [300, 500, 700].map((frequency) => sine(frequency, second)),
    { transposable: 0 },
  )
  run.start(60).render(0.1)
  // Lets the first note's recording fade before levels are measured, since a group ends it with a
  // short fade.
  run.start(62).render(0.01)
  const samples = run.render(0.1)
  expect([300, 500, 700].map((frequency) => levelAt(frequency, samples) > 0.1)).toEqual([false, true, true])
})

describe('while its recordings arrive', () => {
  const keyMap = single({ loop: '0.1-0.9' })

  test('notes that sound go on, whatever comes or goes', () => {
    // Makes the change in the middle of a note and returns only what follows, which has to equal
    // the undisturbed run sample for sample.
    const play = (change: (run: InstrumentRun) => void) => {
      const run = open(keyMap, [sine(440, second)]).start(69)
      run.render(0.1)
      change(run)
      return run.render(0.2)
    }
    const undisturbed = play(() => {})
    expect(play((run) => void run.load(single(), sine(700, second)))).toEqual(undisturbed)
    expect(play((run) => run.instrument.setData?.('', {}))).toEqual(undisturbed)
    // A project may hold data without a key map, and has to play all the same.
    expect(play((run) => void run.load({}))).toEqual(undisturbed)
  })

  test('a recording sounds as soon as it is there', () => {
    const run = new InstrumentRun('sampler1')
    run.instrument.setData?.(JSON.stringify(keyMap), {})
    expect(run.start(69).render(0.1).some(Boolean)).toBe(false)
    const content = new AudioContent(sampleRate, 1, second, second)
    run.contents.announce(5, content)
    run.instrument.setData?.(JSON.stringify(keyMap), { 0: 5 })
    // The content is announced by now but holds no samples yet, so the note starts in silence.
    expect(run.start(69).render(0.1).some(Boolean)).toBe(false)
    content.setBlock(0, [sine(440, second)])
    // No note is started in between: the one that was waiting becomes audible once its samples
    // arrive.
    expect(loudness(run.render(0.1), 0, 0.1)).toBeGreaterThan(-12)
  })
})

test('levels follow the recording, the key map, its envelope and the velocity', () => {
  // Measured from 0.3 s on, after the decay of 0.1 s, so the level is that of the sustain.
  const level = (keyMap: object, velocity = 1, settings: Settings = {}) =>
    loudness(
      open(keyMap, [sine(440, second)], settings)
        .start(69, velocity)
        .render(0.5),
      0.3,
      0.5,
    )
  const usual = level(single())
  const params = {
    version: 'qv3',
    pitchtype: 'relative',
    envelope: { attack: '0', decay: '0.1', sustain: '0.5', release: '0' },
    volume: '-6',
    velocitysensibility: '0.5',
  }
  expect(level(single({ volume: '-12' })) - usual).toBeCloseTo(-12, 1)
  // The volume takes 6 dB and the sustain of 0.5 another 6, which makes -12.
  expect(level({ ...single(), ...params }) - usual).toBeCloseTo(-12, 1)
  expect(level(single(), 0.5) - usual).toBeCloseTo(-14.1, 1)
  // Half the velocity sensitivity halves the loss in decibels, from 14.1 to about 7.1, on top of
  // the -12 from before.
  expect(level({ ...single(), ...params }, 0.5) - usual).toBeCloseTo(-12 - 7.1, 1)
  // With `velsens` at 0 the velocity costs nothing, and only the gain of 6 dB remains.
  expect(level(single(), 0.5, { velsens: 0, gain: 6 }) - usual).toBeCloseTo(6, 1)
})
