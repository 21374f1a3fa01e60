import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { peakOf } from '@quavella/service/sound/measuring'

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

/** Mono sounds of one length, the later ones a little to the sides. */
export function mixTogether(sounds: readonly BufferAudioBlob[]): BufferAudioBlob {
  const [first] = sounds as readonly [BufferAudioBlob]
  if (sounds.length === 1) return first
  const mixed = BufferAudioBlob.create(first.frames, 2, first.sampleRate)
  sounds.forEach(({ channels }, index) => {
    const place = index === 0 ? 0 : index % 2 === 0 ? 0.5 : -0.5
    const [left, right] = mixed.channels as readonly [Float32Array, Float32Array]
    channels[0]?.forEach((sample, i) => {
      left[i] = (left[i] ?? 0) + sample * (1 - place)
      right[i] = (right[i] ?? 0) + sample * (1 + place)
    })
  })
  return mixed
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

/** Peaks below this share of the highest don't count as sound. */
const silence = 0.002
const leadSeconds = 0.0015
const tailSeconds = 0.03

/** Without the silence before and behind it. `onset` is the share of the highest peak at which it begins. */
export function trim(sound: BufferAudioBlob, onset = silence): BufferAudioBlob {
  const { channels, sampleRate, frames } = sound
  const peak = peakOf(sound)
  const isHeard = (i: number, share: number) =>
    channels.some((samples) => Math.abs(samples[i] as number) > share * peak)
  let first = 0
  while (first < frames && !isHeard(first, onset)) first++
  let last = frames - 1
  while (last > first && !isHeard(last, silence)) last--
  const part = cut(sound, first / sampleRate - leadSeconds, last / sampleRate + tailSeconds)
  const lead = leadSeconds * sampleRate
  for (const samples of part.channels)
    for (let i = 0; i < lead && first > lead; i++) samples[i] = (samples[i] as number) * (i / lead)
  return fadeOut(part, tailSeconds)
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
