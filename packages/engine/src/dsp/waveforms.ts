import { RealFft } from './RealFft.ts'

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

const fft = new RealFft(tableFrames)
const cosines = new Float32Array(tableFrames / 2 + 1)

/** `level` gives the amplitude of each harmonic, a sine. */
const waveTable = (harmonics: number, level: (n: number) => number): WaveTable => {
  const sines = new Float32Array(tableFrames / 2 + 1)
  for (let n = 1; n <= harmonics; n++) sines[n] = (-level(n) * tableFrames) / 2
  // One sample more, so that interpolation never wraps.
  const table = new Float32Array(tableFrames + 1)
  fft.inverse(cosines, sines, table)
  table[tableFrames] = table[0] as number
  return table
}

const waveform = (level: (n: number) => number): Waveform =>
  Array.from({ length: tableCount }, (_, index) => {
    const highestShare = lowestShare * 2 ** (index / tablesPerOctave)
    const harmonics = Math.min(tableFrames / 2 - 1, Math.max(1, Math.floor(0.5 / highestShare)))
    return waveTable(harmonics, level)
  })

const odd = (n: number) => n % 2 === 1

export const sine: Waveform = new Array(tableCount).fill(waveTable(1, () => 1))
/** Falls from 1 to -1 within each period. */
export const saw: Waveform = waveform((n) => 2 / (Math.PI * n))
export const square: Waveform = waveform((n) => (odd(n) ? 4 / (Math.PI * n) : 0))
export const triangle: Waveform = waveform((n) => (odd(n) ? (n % 4 === 1 ? 8 : -8) / (Math.PI * n) ** 2 : 0))
