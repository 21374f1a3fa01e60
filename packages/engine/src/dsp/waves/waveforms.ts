/** One period of a wave, without harmonics above what its frequency range can carry. */
export type WaveTable = Float32Array
/** Tables for rising frequencies, a third of an octave apart. */
export type Waveform = readonly WaveTable[]

/** A power of two. */
export const tableFrames = 4096
const tablesPerOctave = 3
const lowestShare = 2 ** -12

/** The table for a frequency given as a share of the sample rate. */
export const tableIndex = (share: number): number =>
  Math.max(0, Math.min(tableCount - 1, Math.ceil(Math.log2(share / lowestShare) * tablesPerOctave)))

const tableCount = 1 + tablesPerOctave * 11

const sines = Float64Array.from({ length: tableFrames }, (_, i) => Math.sin((2 * Math.PI * i) / tableFrames))

/** `level` gives the amplitude of each harmonic, a sine. */
const waveform = (level: (n: number) => number): Waveform => {
  const middle = tableFrames / 2
  const sum = new Float64Array(middle + 1)
  const tables: WaveTable[] = []
  let harmonics = 0
  // Each lower range adds some harmonics to the one above it.
  for (let index = tableCount - 1; index >= 0; index--) {
    const highestShare = lowestShare * 2 ** (index / tablesPerOctave)
    const most = Math.min(middle - 1, Math.max(1, Math.floor(0.5 / highestShare)))
    while (harmonics < most) addHarmonic(sum, ++harmonics, level(harmonics))
    // One sample more, so that interpolation never wraps.
    const table = new Float32Array(tableFrames + 1)
    table.set(sum)
    for (let i = 0; i < middle; i++) table[tableFrames - i] = -(sum[i] as number)
    tables[index] = table
  }
  return tables
}

function addHarmonic(sum: Float64Array, n: number, level: number): void {
  if (level === 0) return
  for (let i = 0; i < sum.length; i++)
    sum[i] = (sum[i] as number) + level * (sines[(n * i) & (tableFrames - 1)] as number)
}

const odd = (n: number) => n % 2 === 1

export const sine: Waveform = new Array(tableCount).fill(waveform((n) => (n === 1 ? 1 : 0))[0])
/** Falls from 1 to -1 within each period. */
export const saw: Waveform = waveform((n) => 2 / (Math.PI * n))
export const square: Waveform = waveform((n) => (odd(n) ? 4 / (Math.PI * n) : 0))
export const triangle: Waveform = waveform((n) => (odd(n) ? (n % 4 === 1 ? 8 : -8) / (Math.PI * n) ** 2 : 0))
