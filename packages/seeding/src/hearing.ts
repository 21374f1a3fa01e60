import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { loudnessOf } from '@quavella/service/sound/measuring'
import { cut, lowPass, toMono } from './shaping.ts'

/** Decibels of the mean power. */
export const levelOf = (samples: Float32Array): number =>
  10 * Math.log10(samples.reduce((sum, sample) => sum + sample * sample, 1e-12) / samples.length)

/** Seconds in which the ear tells how loud a note is. */
const heard = 0.4

/** LUFS of the loudest moment soon after a note's start. */
export function loudestOf(sound: BufferAudioBlob): number {
  const moments = Math.min(3, Math.max(1, Math.floor(sound.duration / heard)))
  const loudness = (_: unknown, i: number) => loudnessOf(cut(sound, i * heard, (i + 1) * heard))
  return Math.max(...Array.from({ length: moments }, loudness))
}

/** Seconds until a plucked string has found its pitch. */
const settled = 0.1
/** Seconds over which a wave is compared with itself. */
const compared = 0.025
const widest = 60
/** Hertz up to which partials tell ears the pitch; of a high tone its lowest one does. */
const telling = 600
/** The least correlation of a wave that comes again. */
const alike = 0.9
/** With more, a vibrato would have moved on. */
const mostPeriods = 6

/** By how many cents a tone is sharp, told by when its wave comes again, as ears do. 0 where it never does. */
export function centsSharp(sound: BufferAudioBlob, frequency: number): number {
  const { sampleRate } = sound
  const [all] = toMono(sound).channels as readonly [Float32Array]
  const border = Math.max(telling, 1.2 * frequency)
  const side = [1, 2, 3, 4].reduce((samples) => lowPass(samples, border, sampleRate), all)
  const period = sampleRate / frequency
  const periods = Math.min(mostPeriods, Math.max(1, Math.round(0.02 * frequency)))
  const frames = Math.round(Math.max(compared * sampleRate, 2 * period))
  const [shortest, longest] = [-widest, widest].map((cents) =>
    Math.round(periods * period * 2 ** (cents / 1200)),
  )
  let [sum, weight] = [0, 0]
  for (
    let at = Math.round(settled * sampleRate);
    at + frames + (longest as number) + 2 < side.length;
    at += frames
  ) {
    const found = mostAlike(side, at, frames, shortest as number, longest as number)
    if (!found) continue
    sum += found.power * 1200 * Math.log2((periods * period) / found.lag)
    weight += found.power
  }
  return weight === 0 ? 0 : sum / weight
}

/** None when nothing between the two lags is much like the wave. */
function mostAlike(side: Float32Array, at: number, frames: number, shortest: number, longest: number) {
  const likeness = Array.from({ length: longest - shortest + 3 }, (_, i) =>
    compare(side, at, at + shortest - 1 + i, frames),
  )
  const best = likeness.reduce((best, { value }, i) => (value > (likeness[best]?.value ?? 0) ? i : best), 0)
  const [before, top, after] = [likeness[best - 1], likeness[best], likeness[best + 1]]
  if (!(before && top && after) || top.value < alike) return undefined
  if (top.value < before.value || top.value < after.value) return undefined
  const bend = before.value - 2 * top.value + after.value
  return { lag: shortest - 1 + best + (before.value - after.value) / (2 * bend || 1), power: top.power }
}

function compare(side: Float32Array, a: number, b: number, frames: number) {
  let [product, powerA, powerB] = [0, 1e-12, 1e-12]
  for (let i = 0; i < frames; i++) {
    const [x, y] = [side[a + i] as number, side[b + i] as number]
    product += x * y
    powerA += x * x
    powerB += y * y
  }
  return { value: product / Math.sqrt(powerA * powerB), power: powerA }
}
