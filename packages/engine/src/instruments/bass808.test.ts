/*
 * Plays bass808 on one decaying 220 Hz recording and measures pitch and loudness of what it
 * renders. Loudness tells a restart from a sound that goes on, and pitch in short windows follows
 * a glide. Render calls continue one run, so the order of starts and stops decides which notes
 * count as overlapping.
 */
import { expect, test } from 'vitest'
import { largestStep, sampleRate, sine } from '../testing/EngineRun.ts'
import { InstrumentRun, keyMapSample, keyMapZone, type Settings } from '../testing/InstrumentRun.ts'
import { cents, frequencyOf, loudness } from '../testing/spectrum.ts'

/** Its falling level shows whether it has begun anew. */
const recording = sine(220, 2 * sampleRate).map((x, i) => x * Math.exp((-3 * i) / sampleRate))
const open = (settings: Settings = {}, fields = {}) =>
  new InstrumentRun('bass808', { portamentotimebeats: 0.5, ...settings }).load(
    { samples: [keyMapSample(0, { root: 'A2', ...fields })], zones: [keyMapZone(0)] },
    recording,
  )
const pitchAt = (samples: Float32Array, seconds: number) =>
  cents(frequencyOf(samples.subarray(seconds * sampleRate, (seconds + 0.04) * sampleRate)), 0) / 100

test('notes that overlap glide in the beats that are set, others begin at their pitch', () => {
  const run = open().start(57)
  run.render(0.1)
  const gliding = run.start(69).render(0.4)
  expect(pitchAt(gliding, 0)).toBeLessThan(60)
  // The window of 0.04 s is centred on 0.125 s, where the glide has to be halfway: 57 + 12 / 2 =
  // 63.
  expect(Math.abs(pitchAt(gliding, 0.105) - 63)).toBeLessThan(0.5)
  expect(pitchAt(gliding, 0.3)).toBeCloseTo(69, 1)
  const back = run.stop(69).render(0.4)
  expect(pitchAt(back, 0.3)).toBeCloseTo(57, 1)
  run.stop(57)
  expect(pitchAt(run.start(62).render(0.1), 0.01)).toBeCloseTo(62, 1)
})

test.each([
  ['begins the recording anew', {}, {}, true],
  ['goes on with retriggering off', { disableretrigger: 1 }, {}, false],
  ['goes on with a recording that loops', {}, { loop: '1.5-1.9' }, false],
  ['begins a loop anew when that is set', { legatoforlooping: 0 }, { loop: '1.5-1.9' }, true],
])('a note that overlaps %s', (_, settings, fields, anew) => {
  const run = open(settings, fields).start(57)
  const before = run.render(0.5)
  const after = run.start(57, 1, 2).render(0.2)
  // The recording loses about 26 dB a second. Begun anew, it rises from about -12.5 dB at 0.48 s
  // to -1 dB at 0.04 s; going on, it falls further, so 6 dB separates the two.
  expect(loudness(after, 0.02, 0.06) - loudness(before, 0.46, 0.5) > 6).toBe(anew)
  expect(largestStep(Float32Array.of(...before.subarray(-1), ...after))).toBeLessThan(0.05)
  run.stop(57).stop(2).render(0.05)
  expect(run.instrument.silent).toBe(true)
})
