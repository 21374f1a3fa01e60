import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { levelOf } from './hearing.ts'
import type { KeySample } from './keyMaps.ts'
import { blendLoop, cut, fadeOut, findLoop, lowPass, readBetween, toMono } from './shaping.ts'

type Ringing = Pick<KeySample, 'sound' | 'loop'>

/** Decibels below its loudest at which nobody misses a sound that ends. */
const inaudible = -64
/** Decibels a second by which strings fall at least, and by which share of their mean towards their end. */
const slowest = 2.2
const slower = 0.35
const steps = 20

/**
 * A struck sound that is kept for so many seconds and rings on: from then on its last part goes round, and falls as fast
 * as the string does. What is silent by then just ends.
 */
export function letRing(sound: BufferAudioBlob, seconds: number): Ringing {
  const levels = levelsOf(sound)
  const loudest = Math.max(...levels)
  const end = levels.findLastIndex((level) => level > loudest + inaudible) / steps
  if (end < seconds + 0.1) return { sound: fadeOut(cut(sound, 0, end + 0.1), Math.min(0.4, end / 4)) }
  const from = 0.62 * seconds
  const mean = Math.max(slowest, slopeOf(levels, 0.3, seconds))
  const fall = Math.min(mean, Math.max(slowest, slower * mean, slopeOf(levels, from, seconds)))
  const even = risen(sound, from, fall)
  const ends = Array.from({ length: 7 }, (_, i) => seconds * (1 - 0.025 * i))
  const loops = ends.map((end) => findLoop(even, from, end, 0.16 * seconds))
  const loop = blendLoop(loops.reduce((best, loop) => (loop.likeness > best.likeness ? loop : best)))
  return {
    sound: cut(risen(sound, loop.start, fall), 0, loop.end + 0.03),
    loop: { ...loop, diesIn: 60 / fall },
  }
}

/** A string swings in two directions, one of which is so many cents higher and has this share. */
const otherSwing = { cents: 0.9, share: 0.4, from: 0.5 }
/** Decibels a second by which the upper partials die sooner. */
const darkens = 2.5

/**
 * Gives back to a string what a recording lost of which the bank soon repeats a single period: its partials beat slowly,
 * each in its own time, and the upper ones die first.
 */
export function wakeString({ channels, sampleRate }: BufferAudioBlob, frequency: number): BufferAudioBlob {
  const speed = 2 ** (otherSwing.cents / 1200)
  const wake = (samples: Float32Array) => {
    const beating = samples.map((sample, i) => {
      const share = otherSwing.share * (1 - Math.exp(-i / sampleRate / otherSwing.from))
      return sample + share * readBetween(samples, i * speed)
    })
    const low = lowPass(beating, 3 * frequency, sampleRate)
    return low.map(
      (sample, i) => sample + ((beating[i] as number) - sample) * 10 ** ((-darkens * i) / sampleRate / 20),
    )
  }
  return new BufferAudioBlob(channels.map(wake), sampleRate)
}

/** Decibels of each twentieth of a second. */
function levelsOf(sound: BufferAudioBlob): number[] {
  const [side] = toMono(sound).channels as readonly [Float32Array]
  const frames = Math.round(sound.sampleRate / steps)
  return Array.from({ length: Math.floor(side.length / frames) }, (_, i) =>
    levelOf(side.subarray(i * frames, (i + 1) * frames)),
  )
}

/** By how many decibels a second the sound falls between two times. */
function slopeOf(levels: readonly number[], from: number, to: number): number {
  const part = levels.slice(Math.floor(from * steps), Math.ceil(to * steps))
  const middle = (part.length - 1) / 2
  const mean = part.reduce((sum, level) => sum + level, 0) / part.length
  const product = part.reduce((sum, level, i) => sum + (i - middle) * (level - mean), 0)
  const square = part.reduce((sum, _, i) => sum + (i - middle) ** 2, 0)
  return (-steps * product) / square
}

/** Falls by so many decibels a second less from one time on. */
export function risen(
  { channels, sampleRate }: BufferAudioBlob,
  from: number,
  fall: number,
): BufferAudioBlob {
  const first = Math.round(from * sampleRate)
  const factor = 10 ** (fall / 20 / sampleRate)
  const raise = (samples: Float32Array) => {
    let gain = 1
    return samples.map((sample, i) => {
      if (i > first) gain *= factor
      return sample * gain
    })
  }
  return new BufferAudioBlob(channels.map(raise), sampleRate)
}
