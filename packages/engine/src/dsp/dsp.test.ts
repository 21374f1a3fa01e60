import { describe, expect, test } from 'vitest'
import { Biquad } from './Biquad.ts'
import { DelayLine } from './DelayLine.ts'
import { Envelope } from './Envelope.ts'
import { Oscillator } from './Oscillator.ts'
import { RealFft } from './RealFft.ts'
import { SmoothedValue } from './SmoothedValue.ts'
import { freshStock } from './Stock.ts'
import { saw, sine, square, triangle, type Waveform } from './waveforms.ts'

const rate = 48000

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
  test.each<[string, (filter: Biquad) => void, [number, number][]]>([
    [
      'lowpass',
      (f) => f.lowpass(1000),
      [
        [50, 0],
        [1000, -3.01],
        [10000, -42.8],
      ],
    ],
    [
      'highpass',
      (f) => f.highpass(1000),
      [
        [100, -40],
        [1000, -3.01],
        [15000, 0],
      ],
    ],
    [
      'bandpass',
      (f) => f.bandpass(1000, 2),
      [
        [100, -26],
        [1000, 0],
        [10000, -27.3],
      ],
    ],
    [
      'peak',
      (f) => f.peak(1000, 2, 9),
      [
        [50, 0],
        [1000, 9],
        [18000, 0],
      ],
    ],
    [
      'low shelf',
      (f) => f.lowShelf(1000, -6),
      [
        [50, -6],
        [1000, -3],
        [15000, 0],
      ],
    ],
    [
      'high shelf',
      (f) => f.highShelf(1000, 6),
      [
        [50, 0],
        [1000, 3],
        [15000, 6],
      ],
    ],
  ])('%s', (_, shape, expected) => {
    for (const [frequency, gain] of expected) {
      const filter = new Biquad(rate)
      shape(filter)
      expect(response(frequency, (sample) => filter.next(sample))).toBeCloseTo(gain, 0)
    }
  })

  test('filters both channels alike, in blocks as sample by sample', () => {
    const [blocks, single] = [new Biquad(rate), new Biquad(rate)]
    for (const filter of [blocks, single]) filter.peak(1000, 2, 9)
    const left = Float32Array.from({ length: 480 }, (_, i) => Math.sin(i / 7))
    const right = left.slice()
    const expected = left.map((sample) => single.next(sample))
    blocks.process(left, right, 480)
    expect(left).toEqual(expected)
    expect(right).toEqual(expected)
  })
})

test('a delay line reads between its samples', () => {
  const line = new DelayLine(freshStock, 100)
  for (let i = 0; i <= 200; i++) line.write(Math.sin(i / 10))
  for (const frames of [1, 7.25, 50.5, 99.9])
    expect(line.read(frames)).toBeCloseTo(Math.sin((200 - frames) / 10), 4)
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

test('a smoothed value goes straight and arrives exactly', () => {
  const value = new SmoothedValue(rate, 0, 0.01)
  value.glideTo(0.3)
  expect(value.skip(120)).toBeCloseTo(0.075, 9)
  expect(value.skip(120)).toBeCloseTo(0.15, 9)
  expect([value.skip(500), value.still]).toEqual([0.3, true])
})

test('a real Fourier transform finds its sine and comes back', () => {
  const fft = new RealFft(64)
  const samples = Float32Array.from(
    { length: 64 },
    (_, i) => Math.cos((2 * Math.PI * 5 * i) / 64) + (i % 7) / 7,
  )
  const real = new Float32Array(33)
  const imaginary = new Float32Array(33)
  fft.forward(samples, real, imaginary)
  for (const bin of [0, 5, 17, 32]) {
    let re = 0
    let im = 0
    samples.forEach((sample, i) => {
      re += sample * Math.cos((2 * Math.PI * bin * i) / 64)
      im -= sample * Math.sin((2 * Math.PI * bin * i) / 64)
    })
    expect(real[bin]).toBeCloseTo(re, 4)
    expect(imaginary[bin]).toBeCloseTo(im, 4)
  }
  const back = new Float32Array(64)
  fft.inverse(real, imaginary, back)
  back.forEach((sample, i) => void expect(sample).toBeCloseTo(samples[i] as number, 5))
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
    const real = new Float32Array(size / 2 + 1)
    const imaginary = new Float32Array(size / 2 + 1)
    new RealFft(size).forward(samples, real, imaginary)
    return (at: number) => {
      const bin = Math.round((at * size) / rate)
      return Math.hypot(real[bin] as number, imaginary[bin] as number) / (0.42 * (size / 2))
    }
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
