import { Noise } from '../dsp/Noise.ts'
import { PitchDetector } from '../dsp/pitch/PitchDetector.ts'
import { freshStock } from '../dsp/Stock.ts'
import { levelAt, sampleRate } from './EngineRun.ts'

/** The level of each harmonic. */
export type Voice = (frequency: number, harmonic: number) => number

export const saw: Voice = (_, harmonic) => 1 / harmonic

/** An "a" with a little breath. */
export const singer: Voice = (frequency, harmonic) => {
  const near = (formant: number, width: number) => 1 / (1 + ((frequency - formant) / width) ** 2)
  return (near(650, 120) + 0.6 * near(1100, 150) + 0.2 * near(2700, 250) + 0.02) / Math.sqrt(harmonic)
}

const frequencyAt = (pitch: number) => 440 * 2 ** ((pitch - 69) / 12)

/** `pitch` gives a MIDI pitch for each second. */
export const sing = (voice: Voice, seconds: number, pitch: (time: number) => number) => {
  const noise = new Noise(9)
  let phase = 0
  return Float32Array.from({ length: seconds * sampleRate }, (_, i) => {
    const frequency = frequencyAt(pitch(i / sampleRate))
    phase += frequency / sampleRate
    let sample = voice === singer ? noise.next() * 0.002 : 0
    for (let n = 1; n * frequency < 9000 && n <= 40; n++)
      sample += 0.2 * voice(n * frequency, n) * Math.sin(2 * Math.PI * n * phase)
    return sample
  })
}

/** What is heard every 5 ms. */
export function periodsOf(samples: Float32Array): number[] {
  const detector = new PitchDetector(freshStock, sampleRate)
  const periods: number[] = []
  let heard = detector.hear(samples, samples, 0, samples.length)
  while (heard < samples.length) {
    periods.push(detector.period)
    heard = detector.hear(samples, samples, heard + 1, samples.length)
  }
  return periods
}

/** From half a second on. */
export const pitchesOf = (samples: Float32Array) =>
  periodsOf(samples)
    .slice(100)
    .map((period) => 69 + 12 * Math.log2(sampleRate / period / 440))

/**
 * By how many decibels the harmonics of a pitch stray on average from those of `singer` whose formants lie `higher`
 * semitones higher, up to 4 kHz.
 */
export const formantsOff = (samples: Float32Array, pitch: number, higher = 0) => {
  const steady = samples.subarray(sampleRate / 2, (3 * sampleRate) / 2)
  const windowed = steady.map((sample, i) => 2 * sample * Math.sin((Math.PI * i) / steady.length) ** 2)
  const fundamental = frequencyAt(pitch)
  const strays: number[] = []
  for (let n = 1; n * fundamental < 4000; n++) {
    const meant = 0.2 * singer((n * fundamental) / 2 ** (higher / 12), n)
    strays.push(Math.abs(20 * Math.log10(levelAt(n * fundamental, windowed) / meant)))
  }
  return strays.reduce((sum, stray) => sum + stray, 0) / strays.length
}
