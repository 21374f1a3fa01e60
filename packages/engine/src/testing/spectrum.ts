import { sampleRate } from './EngineRun.ts'

const size = 32768

/** How much of each frequency is in the samples, from 0 Hz to half the sample rate. Their number is a power of two. */
export function magnitudes(samples: Float32Array): Float32Array {
  const real = Float64Array.from(samples)
  const imaginary = new Float64Array(samples.length)
  transform(real, imaginary)
  return Float32Array.from({ length: samples.length / 2 + 1 }, (_, i) =>
    Math.hypot(real[i] as number, imaginary[i] as number),
  )
}

/** The Fourier transform of complex values, in place. */
function transform(real: Float64Array, imaginary: Float64Array): void {
  const half = real.length / 2
  if (half < 1) return
  const everyOther = (values: Float64Array, first: number) => values.filter((_, i) => i % 2 === first)
  const evenRe = everyOther(real, 0)
  const evenIm = everyOther(imaginary, 0)
  const oddRe = everyOther(real, 1)
  const oddIm = everyOther(imaginary, 1)
  transform(evenRe, evenIm)
  transform(oddRe, oddIm)
  for (let i = 0; i < half; i++) {
    const cos = Math.cos((Math.PI * i) / half)
    const sin = Math.sin((Math.PI * i) / half)
    const re = (oddRe[i] as number) * cos + (oddIm[i] as number) * sin
    const im = (oddIm[i] as number) * cos - (oddRe[i] as number) * sin
    real[i] = (evenRe[i] as number) + re
    imaginary[i] = (evenIm[i] as number) + im
    real[i + half] = (evenRe[i] as number) - re
    imaginary[i + half] = (evenIm[i] as number) - im
  }
}

/** Levels of the first 0.7 seconds from 0 Hz up, so many hertz apart. */
function spectrum(samples: Float32Array) {
  const angle = (i: number) => (2 * Math.PI * i) / size
  // A window that leaves nothing above -90 dB beside a partial.
  const windowed = Float32Array.from({ length: size }, (_, i) => {
    const a = angle(i)
    const level = 0.35875 - 0.48829 * Math.cos(a) + 0.14128 * Math.cos(2 * a) - 0.01168 * Math.cos(3 * a)
    return (samples[i] ?? 0) * level
  })
  return { levels: magnitudes(windowed), spacing: sampleRate / size }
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
