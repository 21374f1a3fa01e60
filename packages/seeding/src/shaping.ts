import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { peakOf } from '@quavella/service/sound/measuring'
import type { SampleLoop } from './keyMaps.ts'

export const scale = ({ channels, sampleRate }: BufferAudioBlob, gain: number): BufferAudioBlob =>
  new BufferAudioBlob(
    channels.map((samples) => samples.map((sample) => sample * gain)),
    sampleRate,
  )

/** With its highest peak at this level. */
export const normalize = (sound: BufferAudioBlob, peak = 0.89): BufferAudioBlob =>
  scale(sound, peak / (peakOf(sound) || 1))

/** The part between two seconds. */
export const cut = (
  { channels, sampleRate }: BufferAudioBlob,
  from: number,
  to = Number.POSITIVE_INFINITY,
): BufferAudioBlob =>
  new BufferAudioBlob(
    channels.map((samples) =>
      samples.slice(Math.max(0, Math.round(from * sampleRate)), Math.round(to * sampleRate)),
    ),
    sampleRate,
  )

/** With its last seconds falling to silence, as a string rings out. */
export function fadeOut({ channels, sampleRate }: BufferAudioBlob, seconds: number): BufferAudioBlob {
  const frames = seconds * sampleRate
  const faded = channels.map((samples) =>
    samples.map((sample, i) => sample * Math.min(1, (samples.length - 1 - i) / frames) ** 2),
  )
  return new BufferAudioBlob(faded, sampleRate)
}

export const toMono = ({ channels, sampleRate }: BufferAudioBlob): BufferAudioBlob => {
  const [first, ...others] = channels as readonly [Float32Array, ...Float32Array[]]
  const mixed = first.map(
    (sample, i) => others.reduce((sum, side) => sum + (side[i] as number), sample) / channels.length,
  )
  return new BufferAudioBlob([mixed], sampleRate)
}

/** With its highest peaks rounded off, as tape does, so that a drum may be louder. */
export const roundOff = ({ channels, sampleRate }: BufferAudioBlob, drive: number): BufferAudioBlob =>
  new BufferAudioBlob(
    channels.map((samples) => samples.map((sample) => Math.tanh(drive * sample) / Math.tanh(drive))),
    sampleRate,
  )

/** What lies below a frequency, and gently less and less of the rest. */
export function lowPass(samples: Float32Array, frequency: number, sampleRate: number): Float32Array {
  const follow = 1 - Math.exp((-2 * Math.PI * frequency) / sampleRate)
  let low = 0
  return samples.map((sample) => {
    low += (sample - low) * follow
    return low
  })
}

/** What lies above a frequency, and gently less and less of the rest. */
export function highPass(samples: Float32Array, frequency: number, sampleRate: number): Float32Array {
  const low = lowPass(samples, frequency, sampleRate)
  return samples.map((sample, i) => sample - (low[i] as number))
}

/** Hertz at which dull recordings end. */
const dullFrom = 4500

/**
 * Gives back to a recording what it was cut off at: the octaves of its upper partials, which come and go as those do.
 */
export function withAir({ channels, sampleRate }: BufferAudioBlob, decibels: number): BufferAudioBlob {
  const gain = 10 ** (decibels / 20)
  const above = (samples: Float32Array, frequency: number) =>
    [1, 2, 3, 4].reduce((rest) => highPass(rest, frequency, sampleRate), samples)
  const brighten = (samples: Float32Array) => {
    const octaves = above(above(samples, dullFrom / 3).map(Math.abs), dullFrom)
    return samples.map((sample, i) => sample + gain * (octaves[i] as number))
  }
  return new BufferAudioBlob(channels.map(brighten), sampleRate)
}

/** Where small loudspeakers ring, in hertz, and how narrowly. */
const nose = { frequency: 2700, q: 0.9 }

/** So many decibels less where voices and guitars sound through their noses. */
export function lessNasal({ channels, sampleRate }: BufferAudioBlob, decibels: number): BufferAudioBlob {
  const g = Math.tan((Math.PI * nose.frequency) / sampleRate)
  const k = 1 / nose.q
  const removed = 1 - 10 ** (-decibels / 20)
  const clear = (samples: Float32Array) => {
    let [a, b] = [0, 0]
    return samples.map((sample) => {
      const band = (a + g * (sample - b)) / (1 + g * (g + k))
      const low = b + g * band
      a = 2 * band - a
      b = 2 * low - b
      return sample - removed * k * band
    })
  }
  return new BufferAudioBlob(channels.map(clear), sampleRate)
}

/** Below what any loudspeaker plays. */
const lowest = 12

/** Without the constant that cheap converters add, and what else moves too slowly to be heard. */
export function withoutConstant({ channels, sampleRate }: BufferAudioBlob): BufferAudioBlob {
  const follow = 1 - Math.exp((-2 * Math.PI * lowest) / sampleRate)
  const level = (samples: Float32Array) => {
    let constant = samples[0] ?? 0
    return samples.map((sample) => {
      constant += (sample - constant) * follow
      return sample - constant
    })
  }
  return new BufferAudioBlob(channels.map(level), sampleRate)
}

/** One channel, when both hold nearly the same. */
export function thinOut(sound: BufferAudioBlob): BufferAudioBlob {
  const [left, right] = sound.channels as readonly [Float32Array, Float32Array | undefined]
  if (!right) return sound
  let side = 0
  let all = 0
  for (let i = 0; i < left.length; i++) {
    const [l, r] = [left[i] as number, right[i] as number]
    side += (l - r) ** 2
    all += (l + r) ** 2
  }
  return side < 0.002 * all ? toMono(sound) : sound
}

/** One side alone, when both would cancel each other on a single loudspeaker. */
export function withoutCancelling(sound: BufferAudioBlob): BufferAudioBlob {
  const power = (samples: Float32Array) => samples.reduce((sum, sample) => sum + sample * sample, 0)
  const [mixed] = toMono(sound).channels as readonly [Float32Array]
  const [first = mixed, ...others] = sound.channels.toSorted((a, b) => power(b) - power(a))
  const isHeard = others.length === 0 || power(mixed) > power(first) / 4
  return isHeard ? sound : new BufferAudioBlob([first], sound.sampleRate)
}

/** Peaks below this share of the highest don't count as sound. */
const silence = 0.002
const leadSeconds = 0.0015
const tailSeconds = 0.03

/** Without the silence before and behind it. `onset` and `end` are the shares of the highest peak at which it does both. */
export function trim(sound: BufferAudioBlob, onset = silence, end = silence): BufferAudioBlob {
  const { channels, sampleRate, frames } = sound
  const peak = peakOf(sound)
  const isHeard = (i: number, share: number) =>
    channels.some((samples) => Math.abs(samples[i] as number) > share * peak)
  let first = 0
  while (first < frames && !isHeard(first, onset)) first++
  let last = frames - 1
  while (last > first && !isHeard(last, end)) last--
  const part = cut(sound, first / sampleRate - leadSeconds, last / sampleRate + tailSeconds)
  const lead = leadSeconds * sampleRate
  for (const samples of part.channels)
    for (let i = 0; i < lead && first > lead; i++) samples[i] = (samples[i] as number) * (i / lead)
  return fadeOut(part, tailSeconds)
}

/** Bends the beginning of what was cut out of something longer, which would click. */
export function fromSilence({ channels, sampleRate }: BufferAudioBlob): BufferAudioBlob {
  const lead = leadSeconds * sampleRate
  const bend = (samples: Float32Array) =>
    samples.map((sample, i) => sample - (samples[0] ?? 0) * Math.max(0, 1 - i / lead) ** 2)
  return new BufferAudioBlob(channels.map(bend), sampleRate)
}

/** Samples to each side that a value between two is told by. */
const reach = 16

/** The value at a place between two samples. */
export function readBetween(samples: Float32Array, place: number): number {
  const index = Math.floor(place)
  const share = place - index
  if (share < 1e-9) return samples[index] ?? 0
  const sine = Math.sin(Math.PI * share) / Math.PI
  let sum = 0
  for (let i = 1 - reach; i <= reach; i++) {
    const distance = share - i
    const weight = (0.5 + 0.5 * Math.cos((Math.PI * distance) / (reach + 1))) / distance
    sum += (i % 2 === 0 ? 1 : -1) * weight * (samples[index + i] ?? 0)
  }
  return sum * sine
}

/** Played faster, and so higher. */
export function speedUp({ channels, sampleRate }: BufferAudioBlob, speed: number): BufferAudioBlob {
  const read = (samples: Float32Array) =>
    Float32Array.from({ length: Math.floor(samples.length / speed) }, (_, i) => {
      const at = Math.floor(i * speed)
      const share = i * speed - at
      return (samples[at] ?? 0) * (1 - share) + (samples[at + 1] ?? 0) * share
    })
  return new BufferAudioBlob(channels.map(read), sampleRate)
}

interface SeamlessLoop {
  readonly start: number
  readonly end: number
  /** How alike both ends are, 1 for the same. */
  readonly likeness: number
}

/** Frames that are compared around both ends of a loop, and the stride of the first search. */
const window = 1536
const stride = 3

/**
 * The loop between two seconds whose ends resemble each other most. It is at least `shortest` seconds long, so that
 * nobody hears it go round.
 */
export function findLoop(sound: BufferAudioBlob, from: number, to: number, shortest: number): SeamlessLoop {
  const { sampleRate } = sound
  const samples = toMono(sound).channels[0] as Float32Array
  const end = Math.round(to * sampleRate)
  const first = Math.round(from * sampleRate)
  const last = end - Math.round(shortest * sampleRate)
  let best = { place: first, likeness: -1 }
  const search = (low: number, high: number, step: number, detail: number) => {
    for (let place = Math.max(first, low); place <= Math.min(last, high); place += step) {
      const likeness = compare(samples, place, end, detail)
      if (likeness > best.likeness) best = { place, likeness }
    }
  }
  search(first, last, stride, 6)
  best = { ...best, likeness: -1 }
  search(best.place - 2 * stride, best.place + 2 * stride, 1, 1)
  return { start: best.place / sampleRate, end: end / sampleRate, likeness: best.likeness }
}

/** The better its ends match, the shorter the blend between them may be. */
export function blendLoop({ start, end, likeness }: SeamlessLoop): SampleLoop {
  if (likeness > 0.985) return { start, end, crossfade: 0.02 }
  if (likeness > 0.8) return { start, end, crossfade: 0.07 }
  return { start, end, crossfade: Math.min(0.7, 0.5 * (end - start), start), isUnlike: true }
}

/** Correlation, less for unlike levels. */
function compare(samples: Float32Array, a: number, b: number, step: number): number {
  let product = 0
  let powerA = 1e-12
  let powerB = 1e-12
  for (let i = -window; i < window; i += step) {
    const x = samples[a + i] ?? 0
    const y = samples[b + i] ?? 0
    product += x * y
    powerA += x * x
    powerB += y * y
  }
  return (2 * product) / (powerA + powerB)
}
