import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { KeySample } from './keyMaps.ts'
import { blendLoop, cut, findLoop, readBetween, toMono } from './shaping.ts'

/** How somebody holds a note on an instrument that sounds as long as one plays. */
export interface Expression {
  /** Cents to each side, once the vibrato has set in. */
  readonly vibrato: number
  /** Times a second. */
  readonly rate: number
  /** Decibels by which the vibrato is louder and softer. */
  readonly pulse: number
  /** Decibels by which level and colour swell and sink while a note is held. */
  readonly breath: number
}

/** Seconds until the vibrato begins and until it is there in full. Then the loop begins. */
const calm = 0.35
const settled = 1.25
const loopSeconds = 3
/** Until then a note finds its pitch as it was recorded. */
const onset = [0.1, 0.35] as const
const hop = 0.0025
/** Hertz above which a partial may swing further between two looks than can be told. */
const highest = 2800

/**
 * Holds a recorded note as a person would: without the swinging that it was recorded with, which is the same in each
 * round, and with a vibrato that sets in late and a breath of change in level and colour. Its loop is long.
 */
export function holdNote(
  recorded: BufferAudioBlob,
  frequency: number,
  expression: Expression,
): Pick<KeySample, 'sound' | 'loop'> {
  const [samples] = toMono(recorded).channels as readonly [Float32Array]
  const { sampleRate } = recorded
  const swinging = followPitch(samples, frequency, sampleRate)
  const level = followLevel(samples, sampleRate)
  const frames = Math.floor((settled + loopSeconds + 0.12) * sampleRate)
  const held = new Float32Array(frames)
  const follow = 1 - Math.exp((-2 * Math.PI * Math.min(4 * frequency, 5000)) / sampleRate)
  let [place, low] = [0, 0]
  for (let i = 0; i < frames; i++) {
    const seconds = i / sampleRate
    const { cents, decibels, colour } = play(expression, seconds)
    const steady = ramp(seconds, ...onset)
    const at = place / sampleRate / hop
    const sample = readBetween(samples, place) * 10 ** ((decibels - steady * valueAt(level, at)) / 20)
    low += (sample - low) * follow
    held[i] = low + (sample - low) * 10 ** (colour / 20)
    place += 2 ** ((cents - steady * valueAt(swinging, at)) / 1200)
  }
  const sound = new BufferAudioBlob([held], sampleRate)
  const period = 1 / frequency
  const [from, to] = [settled - 2 * period, settled + loopSeconds]
  const loop = blendLoop(findLoop(sound, from, to, loopSeconds - 2 * period))
  return { sound: cut(sound, 0, loop.end + 0.05), loop }
}

/** Everything in it comes again after the loop's length, so that nobody hears the seam. */
function play({ vibrato, rate, pulse, breath }: Expression, seconds: number) {
  const turn = (2 * Math.PI * (seconds - settled)) / loopSeconds
  const swing = Math.sin(
    Math.round(rate * loopSeconds) * turn + 0.7 * Math.sin(turn) + 0.4 * Math.sin(2 * turn + 1),
  )
  const depth = ramp(seconds, calm, settled) * (1 + 0.22 * Math.sin(turn + 2) + 0.12 * Math.sin(3 * turn))
  const swell = breath * ramp(seconds, 0.2, settled) * (0.65 * Math.sin(turn + 4) + 0.35 * Math.sin(2 * turn))
  return {
    cents: vibrato * depth * swing + 1.2 * Math.sin(2 * turn + 3) * ramp(seconds, ...onset),
    decibels: pulse * depth * swing + swell,
    colour: 1.5 * (pulse * depth * swing + swell),
  }
}

function ramp(value: number, from: number, to: number): number {
  const share = Math.min(Math.max((value - from) / (to - from), 0), 1)
  return share * share * (3 - 2 * share)
}

/** By how many cents the tone is sharp, each few milliseconds, told by how the phases of its partials turn. */
function followPitch(samples: Float32Array, frequency: number, sampleRate: number): number[] {
  const partials = [1, 2, 3, 4]
    .filter((n) => n === 1 || n * frequency < highest)
    .map((n) => ({ n, waves: wavesOf(samples, n * frequency, sampleRate) }))
  return Array.from({ length: Math.floor(samples.length / sampleRate / hop) }, (_, i) => {
    let [cents, weight] = [0, 1e-12]
    for (const { n, waves } of partials) {
      const [x1, y1] = waves[Math.max(i - 1, 0)] as readonly [number, number]
      const [x2, y2] = waves[Math.min(i + 1, waves.length - 1)] as readonly [number, number]
      const [re, im] = [x2 * x1 + y2 * y1, y2 * x1 - x2 * y1]
      const power = Math.hypot(re, im)
      cents += power * 1200 * Math.log2(1 + Math.atan2(im, re) / (4 * Math.PI * hop * n * frequency))
      weight += power
    }
    return cents / weight
  })
}

/** The phase and the strength of a partial against a steady tone. */
function wavesOf(
  samples: Float32Array,
  frequency: number,
  sampleRate: number,
): (readonly [number, number])[] {
  const step = (2 * Math.PI * frequency) / sampleRate
  const half = Math.round(sampleRate * Math.max(0.016, 2 / frequency))
  return Array.from({ length: Math.floor(samples.length / sampleRate / hop) }, (_, index) => {
    const centre = Math.round(index * hop * sampleRate)
    let [x, y] = [0, 0]
    for (let i = -half; i <= half; i++) {
      const sample = (samples[centre + i] ?? 0) * (1 + Math.cos((Math.PI * i) / half))
      x += sample * Math.cos(step * (centre + i))
      y -= sample * Math.sin(step * (centre + i))
    }
    return [x, y]
  })
}

/** Decibels against the mean of the half second around, each few milliseconds. */
function followLevel(samples: Float32Array, sampleRate: number): number[] {
  const window = Math.round(0.04 * sampleRate)
  const levels = Array.from({ length: Math.floor(samples.length / sampleRate / hop) }, (_, index) => {
    const start = Math.max(0, Math.round(index * hop * sampleRate) - window / 2)
    const part = samples.subarray(start, start + window)
    return part.reduce((sum, x) => sum + x * x, 1e-9) / part.length
  })
  const around = Math.round(0.25 / hop)
  return levels.map((level, i) => {
    const near = levels.slice(Math.max(0, i - around), i + around)
    return 10 * Math.log10((level * near.length) / near.reduce((sum, x) => sum + x, 0))
  })
}

function valueAt(values: readonly number[], place: number): number {
  const index = Math.min(Math.floor(place), values.length - 2)
  const share = Math.min(place - index, 1)
  return (values[index] ?? 0) * (1 - share) + (values[index + 1] ?? 0) * share
}
