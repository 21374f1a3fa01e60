import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'

const sampleRate = 48000

interface Sound {
  /** Frequency and level of each partial at C3. */
  readonly partials: readonly (readonly [frequency: number, level: number])[]
  readonly noise: number
  /** Seconds until the sound has fallen by 60 dB. */
  readonly decay: number
}

/** In the order of the metronome's styles. */
const sounds: readonly Sound[] = [
  {
    partials: [
      [800, 0.7],
      [1610, 0.2],
    ],
    noise: 0.1,
    decay: 0.06,
  },
  {
    partials: [
      [1050, 0.5],
      [2730, 0.3],
    ],
    noise: 0.2,
    decay: 0.025,
  },
  { partials: [[7300, 0.15]], noise: 0.8, decay: 0.08 },
  {
    partials: [
      [1250, 0.8],
      [3430, 0.15],
    ],
    noise: 0.05,
    decay: 0.11,
  },
]

/** The click of each metronome style, as it sounds at C3. */
export const makeMetronomeSounds = (): readonly BufferAudioBlob[] =>
  sounds.map((sound) => new BufferAudioBlob([makeSamples(sound)], sampleRate))

/** The values of a sine, one by one. Each follows from the two before it: the app makes these sounds as it starts. */
function openWave(frequency: number, level: number): () => number {
  const step = (2 * Math.PI * frequency) / sampleRate
  const turn = 2 * Math.cos(step)
  let before = -level * Math.sin(step)
  let next = 0
  return () => {
    const value = next
    next = turn * value - before
    before = value
    return value
  }
}

function makeSamples({ partials, noise, decay }: Sound): Float32Array {
  const samples = new Float32Array(Math.ceil(decay * sampleRate))
  const waves = partials.map(([frequency, level]) => openWave(frequency, level))
  const fall = 10 ** (-3 / (decay * sampleRate))
  let loudness = 1
  let seed = 1
  let last = 0
  for (let frame = 0; frame < samples.length; frame++) {
    seed = (seed * 48271) % 2147483647
    const white = seed / 1073741823.5 - 1
    let sum = (noise * (white - last)) / 2
    last = white
    for (const wave of waves) sum += wave()
    // The last samples lead to silence, so that the end doesn't click.
    const end = Math.min(1, (samples.length - frame) / 48)
    samples[frame] = sum * loudness * end
    loudness *= fall
  }
  return samples
}
