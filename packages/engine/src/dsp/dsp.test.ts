import { describe, expect, test } from 'vitest'
import { magnitudes } from '../testing/spectrum.ts'
import { DelayLine } from './delays/DelayLine.ts'
import { OutputGuard } from './dynamics/OutputGuard.ts'
import { Biquad } from './filters/Biquad.ts'
import { BlockTransform } from './reverbs/BlockTransform.ts'
import { SmoothedValue } from './SmoothedValue.ts'
import { freshStock } from './Stock.ts'
import { Envelope } from './waves/Envelope.ts'
import { Oscillator } from './waves/Oscillator.ts'
import { saw, sine, square, triangle, type Waveform } from './waves/waveforms.ts'

const rate = 48000

type Polynomial = readonly [number, number, number]

/** Gain in decibels of a steady sine after a second of settling. */
const response = (frequency: number, filter: (sample: number) => number) => {
  let input = 0
  let output = 0
  for (let i = 0; i < 2 * rate; i++) {
    const sample = Math.sin((2 * Math.PI * frequency * i) / rate)
    const filtered = filter(sample)
    if (i < rate) continue
    input += sample * sample
    output += filtered * filtered
  }
  return 10 * Math.log10(output / input)
}

describe('Biquad', () => {
  const filterOne = (filter: Biquad, sample: number) => {
    const left = Float32Array.of(sample)
    filter.process(left, Float32Array.of(sample), 1)
    return left[0] as number
  }

  /** The squared size of n0 + n1 s + n2 s² where s is 1i at the frequency 1. */
  const size = ([n0, n1, n2]: Polynomial, frequency: number) =>
    (n0 - n2 * frequency ** 2) ** 2 + (n1 * frequency) ** 2

  // With the analog filter that each is to follow: its numerator and its denominator.
  test.each<[string, number, (filter: Biquad) => void, Polynomial, Polynomial]>([
    ['lowpass', 1000, (f) => f.lowpass(1000), [1, 0, 0], [1, Math.SQRT2, 1]],
    ['lowpass', 9000, (f) => f.lowpass(9000, 2), [1, 0, 0], [1, 0.5, 1]],
    ['highpass', 1000, (f) => f.highpass(1000), [0, 0, 1], [1, Math.SQRT2, 1]],
    ['highpass', 9000, (f) => f.highpass(9000), [0, 0, 1], [1, Math.SQRT2, 1]],
    ['bandpass', 7000, (f) => f.bandpass(7000, 2), [0, 0.5, 0], [1, 0.5, 1]],
    ['peak', 1000, (f) => f.peak(1000, 2, 12), [1, 2 ** 0.997 / 2, 1], [1, 2 ** -0.997 / 2, 1]],
    ['peak', 16000, (f) => f.peak(16000, 1, 12), [1, 2 ** 0.997, 1], [1, 2 ** -0.997, 1]],
    ['dip', 16000, (f) => f.peak(16000, 1, -12), [1, 2 ** -0.997, 1], [1, 2 ** 0.997, 1]],
    ['low shelf', 300, (f) => f.lowShelf(300, -12), [1, 2, 2], [4, 4, 2]],
    ['low shelf', 9000, (f) => f.lowShelf(9000, 12), [4, 4, 2], [1, 2, 2]],
    ['high shelf', 9000, (f) => f.highShelf(9000, 12), [2, 4, 4], [2, 2, 1]],
    ['high shelf', 9000, (f) => f.highShelf(9000, -12), [2, 2, 1], [2, 4, 4]],
  ])('%s at %i Hz does as its analog model, up to the treble', (_, frequency, shape, above, below) => {
    for (const share of [0.1, 0.5, 1, 1.4, 2]) {
      if (share * frequency > 19000) continue
      const filter = new Biquad(rate)
      shape(filter)
      const expected = 10 * Math.log10(size(above, share) / size(below, share))
      const found = response(share * frequency, (sample) => filterOne(filter, sample))
      expect(Math.abs(found - expected), `${found} for ${expected} dB at ${share}`).toBeLessThan(0.6)
    }
  })

  test('filters both channels alike, in blocks as sample by sample', () => {
    const [blocks, single] = [new Biquad(rate), new Biquad(rate)]
    for (const filter of [blocks, single]) filter.peak(1000, 2, 9)
    const left = Float32Array.from({ length: 480 }, (_, i) => Math.sin(i / 7))
    const right = left.slice()
    const expected = left.map((sample) => filterOne(single, sample))
    blocks.process(left, right, 480)
    expect(left).toEqual(expected)
    expect(right).toEqual(expected)
  })
})

test('sound comes back after a sample that is no number', () => {
  const guard = new OutputGuard(rate)
  for (const sample of [Number.POSITIVE_INFINITY, Number.NaN, 0.5, 0.5, 0.5]) {
    const block = new Float32Array(128).fill(sample)
    guard.process(block, block.slice(), 128)
    if (sample === 0.5) expect(block.every(Number.isFinite)).toBe(true)
  }
  const block = new Float32Array(128).fill(0.5)
  guard.process(block, block.slice(), 128)
  expect(block[127]).toBe(0.5)
})

test('a delay line reads between its samples', () => {
  const line = new DelayLine(freshStock, 100)
  const sound = Float32Array.from({ length: 100 }, (_, i) => Math.sin(i / 10))
  line.write(sound, 0, 100)
  const delays = Float32Array.of(6, 7.25, 50.5, 93.9, 100.5)
  line.read(sound, delays, 0, 5)
  delays.forEach((delay, i) => {
    const expected = delay > 100 + i ? 0 : Math.sin((100 + i - delay) / 10)
    expect(Math.abs((sound[i] as number) - expected)).toBeLessThan(0.001)
  })
})

test('an envelope takes the time it is given and ends', () => {
  const envelope = new Envelope(rate)
  envelope.shape(0.1, 0.1, 0.5, 0.2)
  const run = (seconds: number) => {
    for (let i = 0; i < seconds * rate; i++) envelope.next()
    return envelope.value
  }
  envelope.start()
  expect(run(0.099)).toBeLessThan(1)
  expect(run(0.002)).toBeGreaterThan(0.9)
  expect(run(0.3)).toBeCloseTo(0.5, 4)
  envelope.stop()
  run(0.1)
  expect(envelope.idle).toBe(false)
  run(0.1)
  expect(envelope.idle).toBe(true)
})

test('an envelope gives whole blocks as it gives one value after the other', () => {
  const single = new Envelope(rate)
  const whole = new Envelope(rate)
  const block = new Float32Array(128)
  for (const envelope of [single, whole]) {
    envelope.shape(0.00301, 0.00402, 0.5, 0.00503)
    envelope.start()
  }
  for (let i = 0; i < 12; i++) {
    if (i === 6) for (const envelope of [single, whole]) envelope.stop()
    whole.fill(block, 100)
    for (const value of block.subarray(0, 100)) expect(value).toBeCloseTo(single.next(), 6)
  }
  expect([single.idle, whole.idle]).toEqual([true, true])
})

test('a smoothed value goes straight and arrives exactly', () => {
  const value = new SmoothedValue(rate, 0, 0.01)
  value.glideTo(0.3)
  expect(value.skip(120)).toBeCloseTo(0.075, 9)
  value.glideTo(Number.NaN)
  expect(value.skip(120)).toBeCloseTo(0.15, 9)
  expect([value.skip(500), value.still]).toEqual([0.3, true])
})

test.each([128, 512, 2048])('a transform of %i frames lets two blocks answer each other', (frames) => {
  const transform = new BlockTransform(frames)
  const values = new Float64Array(2 * frames)
  const blocks = [3, 7].map((pace) => Float32Array.from({ length: frames }, (_, i) => Math.sin(i * i * pace)))
  const [a, b] = blocks as [Float32Array, Float32Array]
  const [inA, inB] = blocks.map((block) => {
    const spectrum = new Float32Array(2 * frames)
    for (let step = 0; step < transform.steps; step++) transform.forward(step, block, values, spectrum)
    return spectrum
  }) as [Float32Array, Float32Array]
  const product = Float64Array.from(inA, (value, i) =>
    i % 2 === 0
      ? value * (inB[i] as number) - (inA[i + 1] as number) * (inB[i + 1] as number)
      : value * (inB[i - 1] as number) + (inA[i - 1] as number) * (inB[i] as number),
  )
  const first = new Float32Array(frames)
  const rest = new Float32Array(frames).fill(1)
  for (let step = 0; step < transform.steps; step++) transform.inverse(step, product, values, first, rest)
  for (const at of [0, 1, 50, frames - 1, frames, frames + 77, 2 * frames - 1]) {
    const expected = a.reduce((sum, sample, i) => sum + sample * (b[at - i] ?? 0), 0)
    const found = at < frames ? (first[at] as number) - 1 : rest[at - frames]
    expect(found).toBeCloseTo(expected, 4)
  }
})

describe('Oscillator', () => {
  const size = 65536
  const spectrum = (frequency: number, next: (oscillator: Oscillator) => number, waveform: Waveform) => {
    const oscillator = new Oscillator(rate, waveform)
    oscillator.tune(frequency)
    const samples = Float32Array.from(
      { length: size },
      (_, i) =>
        next(oscillator) *
        (0.42 - 0.5 * Math.cos((2 * Math.PI * i) / size) + 0.08 * Math.cos((4 * Math.PI * i) / size)),
    )
    const levels = magnitudes(samples)
    return (at: number) => (levels[Math.round((at * size) / rate)] as number) / (0.42 * (size / 2))
  }

  test.each<[string, Waveform, number[]]>([
    ['sine', sine, [1, 0, 0]],
    ['saw', saw, [2 / Math.PI, 1 / Math.PI, 2 / (3 * Math.PI)]],
    ['square', square, [4 / Math.PI, 0, 4 / (3 * Math.PI)]],
    ['triangle', triangle, [8 / Math.PI ** 2, 0, 8 / (9 * Math.PI ** 2)]],
  ])('%s has its harmonics and nothing that folds back', (_, waveform, levels) => {
    // A whole number of bins, so that no harmonic leaks; no folded one may fall on these.
    const frequency = (rate / size) * 4101
    const level = spectrum(frequency, (oscillator) => oscillator.next(), waveform)
    levels.forEach((expected, i) => void expect(level(frequency * (i + 1))).toBeCloseTo(expected, 2))
    for (const stray of [500, 1500, 4500, 7500, 10000, 13000]) expect(level(stray)).toBeLessThan(1e-4)
  })

  test('a pulse of a quarter lacks every fourth harmonic', () => {
    const frequency = (rate / size) * 410
    const level = spectrum(frequency, (oscillator) => oscillator.nextPulse(0.25), saw)
    expect(level(frequency)).toBeGreaterThan(0.5)
    expect(level(frequency * 4)).toBeLessThan(0.001)
  })
})
