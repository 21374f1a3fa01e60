/*
 * Computes each effect sample by sample from curves over its length, running from 0 to almost 1.
 * The two channels use different noise seeds but the same tone, so the noise is wide and the tone
 * stays in the middle. Nothing is rendered until an entry's function is called.
 */
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { noise } from '../drumMachine.ts'

/** What leads from one part of a song to the next: noise and tones that rise, fall or strike. */
const sampleRate = 44100

interface Sweep {
  readonly seconds: number
  /** How loud it is and how high the noise and the tone lie, at a share of its length. */
  readonly level: (share: number) => number
  readonly noiseAt: (share: number) => number
  readonly toneAt?: (share: number) => number
  readonly toneLevel?: number
}

function sweep({ seconds, level, noiseAt, toneAt, toneLevel = 0.5 }: Sweep): BufferAudioBlob {
  const side = (seed: number) => {
    const grain = noise(seed)
    let [low, band, phase] = [0, 0, 0]
    return Float32Array.from({ length: seconds * sampleRate }, (_, i) => {
      const share = i / (seconds * sampleRate)
      // Tuning of a state variable filter. The cap at 7000 Hz holds g below about 0.96, as the
      // filter becomes unstable when g grows too large.
      const g = 2 * Math.sin((Math.PI * Math.min(noiseAt(share), 7000)) / sampleRate)
      low += g * band
      band += g * (grain() - low - 0.5 * band)
      // Adding up the frequency keeps the wave continuous while the pitch glides.
      phase += (toneAt?.(share) ?? 0) / sampleRate
      const tone = toneAt ? toneLevel * Math.sin(2 * Math.PI * phase) : 0
      // The last factor falls below 1 in the final 5 ms (1/200 s), so the sound ends at nearly
      // zero without a click.
      return (band + tone) * level(share) * Math.min(1, (1 - share) * seconds * 200)
    })
  }
  return new BufferAudioBlob([side(21), side(22)], sampleRate)
}

const exponential = (from: number, to: number) => (share: number) => from * (to / from) ** share

export const transitions: readonly (readonly [name: string, sound: () => BufferAudioBlob])[] = [
  [
    'Riser',
    () =>
      sweep({
        seconds: 7.5,
        level: (t) => t ** 1.6,
        noiseAt: exponential(300, 6500),
        toneAt: exponential(110, 880),
        toneLevel: 0.25,
      }),
  ],
  ['Downlifter', () => sweep({ seconds: 5, level: (t) => (1 - t) ** 1.5, noiseAt: exponential(6500, 180) })],
  [
    'Sub Drop',
    () =>
      sweep({
        seconds: 3,
        level: (t) => (1 - t) ** 1.2,
        noiseAt: () => 90,
        toneAt: exponential(170, 30),
        toneLevel: 2.4,
      }),
  ],
  ['Reverse Cymbal', () => sweep({ seconds: 2.4, level: (t) => t ** 3, noiseAt: () => 6800 })],
  ['Noise Hit', () => sweep({ seconds: 2.6, level: (t) => (1 - t) ** 5, noiseAt: exponential(5000, 900) })],
]
