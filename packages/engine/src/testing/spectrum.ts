import { RealFft } from '../dsp/RealFft.ts'
import { sampleRate } from './EngineRun.ts'

const size = 32768

/** Levels of the first 0.7 seconds from 0 Hz up, so many hertz apart. */
function spectrum(samples: Float32Array) {
  const angle = (i: number) => (2 * Math.PI * i) / size
  // A window that leaves nothing above -90 dB beside a partial.
  const windowed = Float32Array.from({ length: size }, (_, i) => {
    const a = angle(i)
    const level = 0.35875 - 0.48829 * Math.cos(a) + 0.14128 * Math.cos(2 * a) - 0.01168 * Math.cos(3 * a)
    return (samples[i] ?? 0) * level
  })
  const real = new Float32Array(size / 2 + 1)
  const imaginary = new Float32Array(size / 2 + 1)
  new RealFft(size).forward(windowed, real, imaginary)
  return { levels: real.map((re, i) => Math.hypot(re, imaginary[i] as number)), spacing: sampleRate / size }
}

/** In decibels, by how much the loudest partial that is no harmonic lies below the loudest of all, up to 16 kHz. */
export function strayLevel(samples: Float32Array, fundamental: number): number {
  const { levels, spacing } = spectrum(samples)
  const strays = levels.filter((_, i) => {
    const frequency = i * spacing
    const away = Math.abs(frequency - Math.round(frequency / fundamental) * fundamental)
    return away > 15 && frequency < 16_000
  })
  return 20 * Math.log10(Math.max(...strays) / Math.max(...levels))
}

/** By the times at which the samples rise through 0. */
export function frequencyOf(samples: Float32Array): number {
  let first = 0
  let last = 0
  let periods = -1
  for (let i = 1; i < samples.length; i++) {
    const before = samples[i - 1] as number
    const now = samples[i] as number
    if (before >= 0 || now < 0) continue
    last = i - now / (now - before)
    if (++periods === 0) first = last
  }
  return (periods * sampleRate) / (last - first)
}

export const cents = (frequency: number, pitch: number): number =>
  1200 * Math.log2(frequency / 440) - 100 * (pitch - 69)

/** The effective level of a stretch of seconds, in decibels. */
export function loudness(samples: Float32Array, from: number, to: number): number {
  const part = samples.subarray(from * sampleRate, to * sampleRate)
  return 10 * Math.log10(part.reduce((sum, x) => sum + x * x, 0) / part.length)
}
