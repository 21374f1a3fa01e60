/*
 * Checks the echo, repeater and reverb effects by feeding them clicks, tones or steady levels and
 * measuring what comes out. Clicks show at which frame and how loud an echo returns; tones show
 * what filters take and whether the pitch moves. For reverbs, decay is measured from the energy
 * that is left, and the result is compared with fixed seconds. Expected frame numbers count 48000
 * to the second, and beats in them run at two a second unless a test sets another tempo.
 */
import { describe, expect, test } from 'vitest'
import { ImpulseResponse, spaceNames } from '../../dsp/reverbs/ImpulseResponse.ts'
import { EffectRun } from '../../testing/EffectRun.ts'
import { impulses, levelAt, peaksOf, sampleRate, sine } from '../../testing/EngineRun.ts'
import { loudness, magnitudes } from '../../testing/spectrum.ts'

/** Where a click comes back, and how loud. */
const echoesOf = (run: EffectRun, seconds: number) => {
  const [left, right] = run.hear(impulses(seconds * sampleRate, 0))
  // Maps frame to level and drops what is not above 0.01. Levels are rounded to two places, which
  // is why an echo of 0.125 is listed as 0.13.
  const heard = (samples: Float32Array) =>
    Object.fromEntries(
      [...samples.entries()]
        .filter(([, sample]) => sample > 0.01)
        .map(([at, sample]) => [at, Math.round(sample * 100) / 100]),
    )
  return { left: heard(left), right: heard(right) }
}

describe('delays', () => {
  const wet = { drywetmix: 1, mix: 0.5 }
  test.each([
    ['delayfx', { ...wet, time: 0.25 }, { 12000: 1, 24000: 0.5, 36000: 0.25, 48000: 0.13 }, 'same'],
    ['delayfx', { ...wet, time: 0.75, bpmsync: 1 }, { 18000: 1, 36000: 0.5, 54000: 0.25 }, 'same'],
    ['delayfx', { time: 0.5, mix: 0 }, { 0: 1, 24000: 1 }, 'same'],
    ['delayfx', { time: 0.5, mix: 0, drywetmix: 0.25 }, { 0: 1, 24000: 0.5 }, 'same'],
    ['stereodelayfx', { ...wet, time: 0.25 }, { 12000: 1, 36000: 0.25 }, { 24000: 0.5, 48000: 0.13 }],
    ['slapbackfx', { mix: 1, delay: 0.1 }, { 4800: 1 }, 'same'],
  ])('%s %o', (name, controls, left, right) => {
    // The 1.15 s are 55200 frames, so the echo of 0.0625 at frame 60000 is not heard any more. In
    // the synced case 0.75 beats are 0.375 s, or 18000 frames.
    expect(echoesOf(new EffectRun(name, controls), 1.15)).toEqual({
      left,
      right: right === 'same' ? left : right,
    })
  })

  test('each echo loses what the cuts take', () => {
    const run = new EffectRun('delayfx', { ...wet, time: 0.2, lowcut: 1000, highcut: 4000 })
    const burst = sine(250, 9600, 1)
    const [output] = run.hear(Float32Array.from({ length: 30000 }, (_, i) => burst[i] ?? 0))
    // The burst is as long as the delay, 9600 frames, so the echoes follow without overlapping:
    // the first from 9600 to 19200, the second up to 28800. Both windows keep clear of the edges,
    // where the cuts still settle.
    const first = levelAt(250, output.subarray(12000, 18000))
    expect(first).toBeCloseTo(0.06, 2)
    // The second echo has come back at half the level and passed the cuts again: 0.5 * 0.06 =
    // 0.03.
    expect(levelAt(250, output.subarray(21600, 27600)) / first).toBeCloseTo(0.03, 2)
  })

  test('a new time takes over without a change of pitch, except on the tape, which slides there', () => {
    const strayed = (name: string) => {
      // `mix` is the feedback in delayfx but the share of echoes in moddelayfx, hence the two
      // values. Some of the other controls exist in one of the two effects only.
      const run = new EffectRun(name, {
        time: 0.5,
        mix: name === 'delayfx' ? 0 : 1,
        drywetmix: 1,
        modulation: 0,
        feedback: 0,
      })
      run.hear(sine(1000, 2 * sampleRate))
      run.set({ time: 0.3 })
      // The tape takes 0.5 s for its slide, so during these 0.3 s its pitch is still off and
      // little is left at 1000 Hz.
      return levelAt(1000, run.hear(sine(1000, 0.3 * sampleRate))[0])
    }
    expect(strayed('delayfx')).toBeGreaterThan(0.45)
    expect(strayed('moddelayfx')).toBeLessThan(0.05)
  })

  test('a time in beats follows the tempo and stays in time when it is too long', () => {
    const run = new EffectRun('delayfx', { ...wet, time: 4, bpmsync: 1 })
    // Four beats now last 8 s, more than the longest echo of 5.4 s, and are halved to 4 s. The
    // second echo, at 8 s, lies beyond the 5 s heard.
    run.clock.beatsPerSecond = 0.5
    expect(Object.keys(echoesOf(run, 5).left)).toEqual([String(4 * sampleRate)])
  })
})

test('the repeater plays the beginning of each beat again until the next one', () => {
  const run = new EffectRun('repeaterfx', {
    repeat_size: 1,
    capture_interval: 1,
    attack: 0.0001,
    release: 0.0001,
  })
  // Captures every 24000 frames, repeats of 6000.
  const [output] = run.hear(impulses(60000, 1000, 8000, 25000, 26000))
  // The click at 8000 comes after the first slice, which ends at 6000, and is covered by repeats.
  // From 48000 on the slice is a silent one, so nothing follows 44000.
  const heard = [...output.keys()].filter((i) => output[i] === 1)
  expect(heard).toEqual([1000, 7000, 13000, 19000, 25000, 26000, 31000, 32000, 37000, 38000, 43000, 44000])
})

test('the repeater lets the sound go and takes it again without a click', () => {
  const run = new EffectRun('repeaterfx', { repeat_size: 1, capture_interval: 1 })
  const steady = new Float32Array(30000).fill(1)
  const repeated = run.hear(steady)[0]
  // A slice as long as the time between two captures is never repeated.
  run.set({ repeat_size: 3 })
  // The new size counts from the next capture, at frame 48000 of the whole run, which is 18000 in
  // this part. That is why the sound is expected untouched only from 20000 on.
  const free = run.hear(steady)[0]
  run.set({ repeat_size: 1, attack: 0.02 })
  const output = [...repeated, ...free, ...run.hear(steady)[0]].slice(1000)
  const steps = output.map((sample, i) => Math.abs(sample - (output[i - 1] ?? sample)))
  // The default attack of 0.005 s spreads a fade over 240 frames, in steps of 1/240, or 0.0042,
  // just below the limit.
  expect(Math.max(...steps)).toBeLessThan(0.005)
  expect(free.subarray(20000).every((sample) => sample === 1)).toBe(true)
})

/** Seconds until the energy that is left has sunk by 60 dB, taken from the part between 5 and 35 dB. */
const decayOf = (samples: Float32Array) => {
  // Summed from the end to the beginning, so that each place holds the energy from there on. This
  // falls smoothly even where the samples themselves jump about.
  let rest = 0
  const left = samples
    .toReversed()
    .map((sample) => (rest += sample * sample))
    .reverse()
  const placeOf = (decibels: number) =>
    left.findIndex((energy) => energy < (left[0] as number) * 10 ** (decibels / 10))
  // From -5 to -35 dB are 30 dB, half of the 60 wanted, hence the factor of 2.
  return (2 * (placeOf(-35) - placeOf(-5))) / sampleRate
}

describe('reverbs', () => {
  test.each([
    ['Medium Room', 0.55],
    ['Church', 2.8],
    ['Close Room', 0.28],
    ['Wide Room', 0.8],
    ['Hallway', 1.55],
    ['Small Plate', 0.85],
    ['Medium Plate', 1.3],
    ['Big Plate', 2.2],
    ['Rich Plate', 2.7],
    ['Medium Spring', 1.3],
    ['Big Spring', 2.6],
  ] as const)('%s has its decay, and answers a long tone as loud as it is', (name, decay) => {
    const type = spaceNames.indexOf(name)
    // The effect doubles its level, so 0.5 gives a gain of 1, and with a mix of 1 only the
    // reverberation is heard.
    const run = new EffectRun('roomfx', { type, mix: 1, level: 0.5, lowcut: 0 })
    const [left, right] = run.hear(impulses(5 * sampleRate, 0))
    expect(Math.abs(decayOf(left) / decay - 1)).toBeLessThan(0.15)
    expect(Math.abs(decayOf(right) / decay - 1)).toBeLessThan(0.15)
    expect(left).not.toEqual(right)
    // `levelAt` gives an amplitude, so times the length, squared and divided by 4 it becomes the
    // power gain for a long tone. One tone alone may meet a peak or a hole of the space; eight are
    // averaged.
    const power = [600, 650, 700, 750, 800, 850, 900, 950].reduce(
      (sum, frequency) => sum + (levelAt(frequency, left) * left.length) ** 2 / 4,
      0,
    )
    expect(10 * Math.log10(power / 8)).toBeGreaterThan(-6)
    expect(10 * Math.log10(power / 8)).toBeLessThan(6)
  })

  test('the convolver gives exactly the impulse response, wherever blocks begin', () => {
    const response = new ImpulseResponse('Church', sampleRate)
    const left = new Float32Array(response.frames)
    const right = new Float32Array(response.frames)
    response.render(left, right)
    const run = new EffectRun('convolverfx', { dry: 0, wet: 1 })
    // An odd count of frames beforehand: the click then comes at frame 577 of the whole run, which
    // is no multiple of an even block length.
    run.hear(new Float32Array(77))
    // The first frames only settle the controls.
    const [output] = run.hear(impulses(response.frames + 500, 500))
    const mistake = output
      .subarray(500)
      .reduce((most, sample, i) => Math.max(most, Math.abs(sample - (left[i] as number))), 0)
    // The response must have peaks well above the tolerance of 0.003, or a silent effect could
    // pass as well.
    expect(left.reduce((most, sample) => Math.max(most, sample), 0)).toBeGreaterThan(0.02)
    expect(mistake).toBeLessThan(0.003)
  })

  test('a space is first heard from where the sound is, then from all around', () => {
    const run = new EffectRun('convolverfx', { dry: 0, wet: 1 })
    // The click is on the left only; the right side gets silence.
    const [left, right] = run.hear(impulses(sampleRate, 0), new Float32Array(sampleRate))
    const difference = (from: number, to: number) => loudness(left, from, to) - loudness(right, from, to)
    expect(difference(0, 0.05)).toBeGreaterThan(6)
    expect(Math.abs(difference(0.2, 1))).toBeLessThan(1)
  })

  test('a new reverb begins in its own space', () => {
    const run = new EffectRun('roomfx', { type: 2, mix: 1 })
    const [first] = run.hear(impulses(9600, 0))
    // Sound left over in the reverb would add to the second click and break the exact comparison.
    run.effect.reset()
    expect(first).toEqual(run.hear(impulses(9600, 0))[0])
  })

  const answer = (controls: Readonly<Record<string, number>>) =>
    new EffectRun('reverbprofx', {
      mix: 1,
      damp: 0,
      highcut: 20000,
      lowcut: 0,
      width: 1,
      ...controls,
    }).hear(impulses(9 * sampleRate, 0))

  test.each([
    [0, 3.6, 0.45],
    [0.6, 8.6, 1.6],
    [0.9, 11.2, 5.1],
  ])('a room of %f answers after %f ms and for %f s', (room, first, decay) => {
    const [left] = answer({ room })
    // At 48 frames to the millisecond this turns a frame into ms; a precision of 0 allows half a
    // millisecond.
    expect((peaksOf(left, 0.01)[0] as number) / 48).toBeCloseTo(first, 0)
    // A precision of 0.5 allows 10 ** -0.5 / 2, about 16 percent. For a room of 0.6 the effect
    // asks for 0.45 * 18 ** (0.6 ** 1.6), about 1.6 s.
    expect(decayOf(left) / decay).toBeCloseTo(1, 0.5)
  })

  test('damping dulls a room, width widens it', () => {
    const high = (samples: Float32Array) => levelAt(9000, samples.subarray(sampleRate))
    expect(high(answer({ damp: 1 })[0])).toBeLessThan(0.1 * high(answer({ damp: 0 })[0]))
    // At width 0 both sides become half of the one plus half of the other, so they may differ by
    // rounding only.
    const [left, right] = answer({ width: 0 })
    left.forEach((sample, i) => void expect(Math.abs(sample - (right[i] as number))).toBeLessThan(1e-6))
  })

  test('a room fades as evenly as noise: no tone stays and rings', () => {
    const size = 2 ** 17
    const tail = answer({ room: 0.9 })[0].subarray(sampleRate / 2)
    // Undoes the decay of 60 dB in 5.1 s, so that late frames count as much as early ones, and
    // fades both ends so that the cut edges don't smear the spectrum.
    const steady = tail
      .subarray(0, size)
      .map((sample, i) => sample * 10 ** ((3 * i) / sampleRate / 5.1) * Math.sin((Math.PI * i) / size) ** 2)
    const powers = magnitudes(steady).map((magnitude) => magnitude ** 2)
    const mean = (values: Float32Array) => values.reduce((sum, value) => sum + value, 0) / values.length
    const unevenness = [100, 200, 400, 800, 1600, 3200, 6400].map((frequency) => {
      const octave = powers.subarray((frequency * size) / sampleRate, (2 * frequency * size) / sampleRate)
      // The power of noise scatters so that its mean square is twice the square of its mean;
      // halved, that gives 1. A ringing tone puts much power into few places and raises the
      // figure.
      return mean(octave.map((power) => power ** 2)) / mean(octave) ** 2 / 2
    })
    // Of noise it is 1.
    for (const value of unevenness) expect(value).toBeLessThan(1.6)
  })
})
