import { Fft } from './Fft.ts'

/** One period of a wave, without harmonics above what its frequency range can carry. */
export type WaveTable = Float32Array
/** Tables for rising frequencies, a third of an octave apart. */
export type Waveform = readonly WaveTable[]

export const tableFrames = 4096
const tablesPerOctave = 3
const lowestShare = 2 ** -12

/** The table for a frequency given as a share of the sample rate. */
export const tableIndex = (share: number): number =>
  Math.max(0, Math.min(tableCount - 1, Math.ceil(Math.log2(share / lowestShare) * tablesPerOctave)))

const tableCount = 1 + tablesPerOctave * 11

const waveform = (harmonic: (n: number) => { sine: number } | { cosine: number }): Waveform => {
  const fft = new Fft(tableFrames)
  return Array.from({ length: tableCount }, (_, index) => {
    const real = new Float32Array(tableFrames)
    const imaginary = new Float32Array(tableFrames)
    const highestShare = lowestShare * 2 ** (index / tablesPerOctave)
    const harmonics = Math.min(tableFrames / 2 - 1, Math.max(1, Math.floor(0.5 / highestShare)))
    for (let n = 1; n <= harmonics; n++) {
      const part = harmonic(n)
      if ('sine' in part) imaginary[n] = -part.sine
      else real[n] = part.cosine
    }
    fft.inverse(real, imaginary)
    // One sample more, so that interpolation never wraps.
    const table = new Float32Array(tableFrames + 1)
    table.set(real)
    table[tableFrames] = real[0] as number
    return table
  })
}

const odd = (n: number) => n % 2 === 1

export const sine: Waveform = waveform((n) => ({ sine: n === 1 ? 1 : 0 }))
/** Falls from 1 to -1 within each period. */
export const saw: Waveform = waveform((n) => ({ sine: 2 / (Math.PI * n) }))
export const square: Waveform = waveform((n) => ({ sine: odd(n) ? 4 / (Math.PI * n) : 0 }))
export const triangle: Waveform = waveform((n) => ({
  sine: odd(n) ? (n % 4 === 1 ? 8 : -8) / (Math.PI * n) ** 2 : 0,
}))
