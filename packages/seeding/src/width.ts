import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { loudnessOf } from '@quavella/service/sound/measuring'
import { lowPass, toMono } from './shaping.ts'

/** When the walls of a small room answer, in seconds, and how loud. Signs and times follow no pattern that rings. */
const echoes = [
  [0.0043, 0.9],
  [0.0071, -0.8],
  [0.0092, 0.75],
  [0.0127, 0.7],
  [0.0149, -0.66],
  [0.0187, -0.6],
  [0.0213, 0.55],
  [0.0251, -0.5],
  [0.0279, 0.42],
  [0.0322, 0.36],
  [0.0361, -0.3],
] as const
const echoPower = 2 * echoes.reduce((sum, [, level]) => sum + level * level, 0)
/** Below it, sounds stay in the middle. */
const spreadsFrom = 220
/** Seconds in which the answer comes. */
const answerIn = 0.006

/**
 * A mono sound in a small room, whose answer is so many decibels softer. It comes from both sides with opposite signs: a
 * single loudspeaker plays the sound as it was. Each echo has its opposite as long before the sound as it comes behind it:
 * so both sides hear every held note equally loud, whatever its pitch.
 */
export function spreadOut(sound: BufferAudioBlob, decibels: number): BufferAudioBlob {
  const { sampleRate } = sound
  const [middle] = toMono(sound).channels as readonly [Float32Array]
  const gain = 10 ** (decibels / 20) / Math.sqrt(echoPower)
  const taps = echoes.map(([seconds, level]) => [Math.round(seconds * sampleRate), level * gain] as const)
  const answer = middle.map((_, i) =>
    taps.reduce(
      (sum, [delay, level]) => sum + level * ((middle[i - delay] ?? 0) - (middle[i + delay] ?? 0)),
      0,
    ),
  )
  // Back and forth, since a filter that is late would upset the balance.
  const once = lowPass(answer, spreadsFrom, sampleRate).reverse()
  const low = lowPass(once, spreadsFrom, sampleRate).reverse()
  const sides = answer.map(
    (sample, i) => (sample - (low[i] as number)) * Math.min(1, i / (answerIn * sampleRate)),
  )
  return join(middle, sides, sampleRate)
}

const join = (middle: Float32Array, sides: Float32Array, sampleRate: number) =>
  new BufferAudioBlob(
    [
      middle.map((sample, i) => sample + (sides[i] as number)),
      middle.map((sample, i) => sample - (sides[i] as number)),
    ],
    sampleRate,
  )

/** Microphones that stand apart hear a sound up to so many seconds after each other. */
const furthest = 0.0015
/** The share of the middle's power that the sides may have. */
const widest = 0.4

/**
 * A stereo recording of which a single loudspeaker loses little: both sides hear the sound at the same moment and equally
 * loud, and what only sets them apart is not too loud.
 */
export function withFirmMiddle(sound: BufferAudioBlob): BufferAudioBlob {
  const [left, right] = sound.channels as readonly [Float32Array, Float32Array | undefined]
  if (!right) return sound
  const late = delayBetween(left, right, Math.round(furthest * sound.sampleRate))
  const moved = right.map((_, i) => right[i + late] ?? 0)
  const middle = left.map((sample, i) => (sample + (moved[i] as number)) / 2)
  const apart = left.map((sample, i) => (sample - (moved[i] as number)) / 2)
  const lean = productOf(middle, apart) / (powerOf(middle) + 1e-12)
  const sides = apart.map((sample, i) => sample - lean * (middle[i] as number))
  const gain = Math.min(1, Math.sqrt((widest * powerOf(middle)) / (powerOf(sides) + 1e-12)))
  return join(
    middle,
    sides.map((sample) => sample * gain),
    sound.sampleRate,
  )
}

/** LU that a single loudspeaker may lose of a recording. */
const mostLost = 2.5

/** A recording that a single loudspeaker plays as well, left as it is where it does. */
export const heardAlone = (sound: BufferAudioBlob): BufferAudioBlob =>
  loudnessOf(sound) - loudnessOf(toMono(sound)) > mostLost ? withFirmMiddle(sound) : sound

const productOf = (a: Float32Array, b: Float32Array) =>
  a.reduce((sum, sample, i) => sum + sample * (b[i] as number), 0)
const powerOf = (samples: Float32Array) => productOf(samples, samples)

/** By how many frames the right side is late. */
function delayBetween(left: Float32Array, right: Float32Array, most: number): number {
  const frames = Math.min(left.length, 48_000) - most
  let best = { late: 0, product: 0 }
  for (let late = -most; late <= most; late++) {
    let product = 0
    for (let i = most; i < frames; i++) product += (left[i] as number) * (right[i + late] as number)
    // Those that are far apart only for a little more likeness are not worth it.
    product *= 1 - (0.1 * Math.abs(late)) / most
    if (product > best.product) best = { late, product }
  }
  return best.late
}
