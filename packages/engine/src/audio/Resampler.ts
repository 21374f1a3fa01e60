// Written out by hand, it takes four fifths of the time of plain loops, and half in stereo: `npm run bench -- Resampler`.

import { sincCurve } from '../dsp/sincCurve.ts'
import { type AudioContent, sectionFrames } from './AudioContent.ts'

/** Zero crossings of the interpolation curve on each side. */
const reach = 8
const slowTaps = 2 * reach
/** So many places between two samples have weights of their own. What lies between is 70 dB away at the most. */
const placeBits = 11
const places = 1 << placeBits

interface Kernel {
  /** The highest speed at which nothing folds back. */
  readonly speed: number
  /** A multiple of four. */
  readonly taps: number
  readonly weights: Float32Array
}

/** `cutoff` keeps what is played faster from folding back. */
function makeKernel(speed: number, taps: number, cutoff: number): Kernel {
  const curve = sincCurve(taps / 2, cutoff, 7)
  const weights = new Float32Array(places * taps)
  for (let place = 0; place < places; place++) {
    const row = Float64Array.from({ length: taps }, (_, tap) => curve(tap - taps / 2 + 1 - place / places))
    const sum = row.reduce((total, weight) => total + weight)
    for (let tap = 0; tap < taps; tap++) weights[place * taps + tap] = (row[tap] as number) / sum
  }
  return { speed, taps, weights }
}

const kernels = [1, 1.06, 1.125, 1.19, 1.26, 1.41, 1.68, 2].map((speed) =>
  makeKernel(speed, 4 * Math.ceil((reach * speed - 1) / 2), 0.94 / speed),
)
/** Most sounds have next to nothing in the highest octave of their rate: half the work is enough for them. */
const dull = makeKernel(1.26, 8, 1)

function kernelFor(speed: number): Kernel {
  let index = 0
  while (index < kernels.length - 1 && (kernels[index] as Kernel).speed < speed) index++
  return kernels[index] as Kernel
}

/** A sample at half the rate follows from so many on each side, of which every other counts for nothing. */
const halfReach = 15
const [h1, h3, h5, h7, h9, h11, h13, h15] = (() => {
  const halfCurve = sincCurve(halfReach + 1, 0.5, 7)
  const raw = [1, 3, 5, 7, 9, 11, 13, 15].map(halfCurve)
  const sum = 4 * raw.reduce((total, weight) => total + weight)
  return raw.map((weight) => weight / sum) as [number, number, number, number, number, number, number, number]
})()
const mostHalvings = 3
const windowFrames = 2048

/**
 * Reads audio at any speed; up to sixteen times its own, nothing folds back. One serves all that sound in one thread:
 * it keeps nothing from call to call.
 */
export class Resampler {
  private readonly left = new Float32Array(windowFrames)
  private readonly right = new Float32Array(windowFrames)

  /**
   * Writes `count` samples to `left` and `right` from index `at` on, beginning at frame `position` of the content
   * and going on by `speed` frames a sample. Mono goes to both sides.
   */
  read(
    content: AudioContent,
    position: number,
    speed: number,
    count: number,
    left: Float32Array,
    right: Float32Array,
    at: number,
  ): void {
    if (speed === 1 && Number.isInteger(position)) {
      content.read(0, position, count, left, at)
      content.read(content.channels - 1, position, count, right, at)
      return
    }
    // What is played much faster leaves less of the treble: at half the rate it takes half the work.
    let halvings = 0
    while (speed >= 2 ** (halvings + 1) && halvings < mostHalvings) halvings++
    const step = speed / 2 ** halvings
    const sharp = kernelFor(step)
    const margin = sharp.taps + 2 * halfReach + 2
    const longest = Math.max(1, ((windowFrames / 2 ** halvings - margin) / step) | 0)
    for (let done = 0, part = 0; done < count; done += part) {
      part = Math.min(count - done, longest)
      let isDull = false
      if (speed <= dull.speed) {
        const place = position + done * speed
        const section = Math.floor(place / sectionFrames)
        part = Math.min(part, Math.ceil(((section + 1) * sectionFrames - place) / speed))
        isDull = content.isDull(section)
      }
      const from = (position + done * speed) / 2 ** halvings
      const frame = Math.floor(from)
      const first = frame - sharp.taps / 2 + 1
      const span = ((part * step) | 0) + sharp.taps + 1
      fetch(content, 0, halvings, first, span, this.left)
      const isStereo = content.channels > 1
      if (isStereo) fetch(content, 1, halvings, first, span, this.right)
      const kernel = isDull ? dull : sharp
      const start = (from - frame + (sharp.taps - kernel.taps) / 2) * places + 0.5
      const pace = step * places
      if (isStereo && !isDull)
        interpolateBoth(this.left, this.right, kernel, start, pace, part, left, right, at + done)
      else interpolate(this.left, kernel, start, pace, part, left, at + done)
      if (isStereo && isDull) interpolate(this.right, kernel, start, pace, part, right, at + done)
      if (!isStereo) for (let i = at + done; i < at + done + part; i++) right[i] = left[i] as number
    }
  }
}

/** Reads a part of the content as it is at a half, a quarter or an eighth of its rate. */
function fetch(
  content: AudioContent,
  channel: number,
  halvings: number,
  start: number,
  count: number,
  into: Float32Array,
): void {
  let first = start
  let frames = count
  for (let i = 0; i < halvings; i++) {
    first = 2 * first - halfReach
    frames = 2 * (frames + halfReach)
  }
  content.read(channel, first, frames, into)
  for (let i = 0; i < halvings; i++) {
    frames = frames / 2 - halfReach
    halve(into, frames)
  }
}

/** Leaves `count` samples at half the rate; the first of them lies where the sample `halfReach` did. */
function halve(samples: Float32Array, count: number): void {
  for (let at = 0, i = halfReach; at < count; at++, i += 2)
    samples[at] =
      (samples[i] as number) / 2 +
      ((samples[i - 1] as number) + (samples[i + 1] as number)) * h1 +
      ((samples[i - 3] as number) + (samples[i + 3] as number)) * h3 +
      ((samples[i - 5] as number) + (samples[i + 5] as number)) * h5 +
      ((samples[i - 7] as number) + (samples[i + 7] as number)) * h7 +
      ((samples[i - 9] as number) + (samples[i + 9] as number)) * h9 +
      ((samples[i - 11] as number) + (samples[i + 11] as number)) * h11 +
      ((samples[i - 13] as number) + (samples[i + 13] as number)) * h13 +
      ((samples[i - 15] as number) + (samples[i + 15] as number)) * h15
}

// Places are counted in whole numbers: fractions would take up to a third longer.

function interpolate(
  input: Float32Array,
  kernel: Kernel,
  start: number,
  step: number,
  count: number,
  into: Float32Array,
  at: number,
): void {
  if (kernel === dull) interpolateDull(input, kernel, start, step, count, into, at)
  else if (kernel.taps === slowTaps) interpolateSlowly(input, kernel, start, step, count, into, at)
  else interpolateFast(input, kernel, start, step, count, into, at)
}

/** For the kernels of 16 taps. Most samples are needed again at once, so they stay at hand. */
function interpolateSlowly(
  input: Float32Array,
  { weights }: Kernel,
  start: number,
  step: number,
  count: number,
  into: Float32Array,
  at: number,
): void {
  let last = -2
  let a = 0
  let b = 0
  let c = 0
  let d = 0
  let e = 0
  let f = 0
  let g = 0
  let h = 0
  let i = 0
  let j = 0
  let k = 0
  let l = 0
  let m = 0
  let n = 0
  let o = 0
  let p = 0
  for (let done = 0; done < count; done++) {
    const place = (start + done * step) | 0
    const frame = place >> placeBits
    if (frame === last + 1) {
      a = b
      b = c
      c = d
      d = e
      e = f
      f = g
      g = h
      h = i
      i = j
      j = k
      k = l
      l = m
      m = n
      n = o
      o = p
      p = input[frame + 15] as number
    } else if (frame !== last) {
      a = input[frame] as number
      b = input[frame + 1] as number
      c = input[frame + 2] as number
      d = input[frame + 3] as number
      e = input[frame + 4] as number
      f = input[frame + 5] as number
      g = input[frame + 6] as number
      h = input[frame + 7] as number
      i = input[frame + 8] as number
      j = input[frame + 9] as number
      k = input[frame + 10] as number
      l = input[frame + 11] as number
      m = input[frame + 12] as number
      n = input[frame + 13] as number
      o = input[frame + 14] as number
      p = input[frame + 15] as number
    }
    last = frame
    const row = (place & (places - 1)) * 16
    into[at + done] =
      a * (weights[row] as number) +
      b * (weights[row + 1] as number) +
      c * (weights[row + 2] as number) +
      d * (weights[row + 3] as number) +
      (e * (weights[row + 4] as number) +
        f * (weights[row + 5] as number) +
        g * (weights[row + 6] as number) +
        h * (weights[row + 7] as number)) +
      (i * (weights[row + 8] as number) +
        j * (weights[row + 9] as number) +
        k * (weights[row + 10] as number) +
        l * (weights[row + 11] as number)) +
      (m * (weights[row + 12] as number) +
        n * (weights[row + 13] as number) +
        o * (weights[row + 14] as number) +
        p * (weights[row + 15] as number))
  }
}

/** For the kernel of eight taps. */
function interpolateDull(
  input: Float32Array,
  { weights }: Kernel,
  start: number,
  step: number,
  count: number,
  into: Float32Array,
  at: number,
): void {
  for (let i = 0; i < count; i++) {
    const place = (start + i * step) | 0
    const frame = place >> placeBits
    const row = (place & (places - 1)) * 8
    into[at + i] =
      (weights[row] as number) * (input[frame] as number) +
      (weights[row + 1] as number) * (input[frame + 1] as number) +
      ((weights[row + 2] as number) * (input[frame + 2] as number) +
        (weights[row + 3] as number) * (input[frame + 3] as number)) +
      ((weights[row + 4] as number) * (input[frame + 4] as number) +
        (weights[row + 5] as number) * (input[frame + 5] as number) +
        ((weights[row + 6] as number) * (input[frame + 6] as number) +
          (weights[row + 7] as number) * (input[frame + 7] as number)))
  }
}

function interpolateFast(
  input: Float32Array,
  { taps, weights }: Kernel,
  start: number,
  step: number,
  count: number,
  into: Float32Array,
  at: number,
): void {
  for (let i = 0; i < count; i++) {
    const place = (start + i * step) | 0
    const frame = place >> placeBits
    // Four sums at once: a single one would wait for itself at every sample.
    let a = 0
    let b = 0
    let c = 0
    let d = 0
    for (let j = frame, end = frame + taps, k = (place & (places - 1)) * taps; j < end; j += 4, k += 4) {
      a += (weights[k] as number) * (input[j] as number)
      b += (weights[k + 1] as number) * (input[j + 1] as number)
      c += (weights[k + 2] as number) * (input[j + 2] as number)
      d += (weights[k + 3] as number) * (input[j + 3] as number)
    }
    into[at + i] = a + b + (c + d)
  }
}

/** Two channels share their weights. */
function interpolateBoth(
  inLeft: Float32Array,
  inRight: Float32Array,
  { taps, weights }: Kernel,
  start: number,
  step: number,
  count: number,
  left: Float32Array,
  right: Float32Array,
  at: number,
): void {
  for (let i = 0; i < count; i++) {
    const place = (start + i * step) | 0
    const frame = place >> placeBits
    let l = 0
    let r = 0
    let nextL = 0
    let nextR = 0
    for (let j = frame, end = frame + taps, k = (place & (places - 1)) * taps; j < end; j += 2, k += 2) {
      const weight = weights[k] as number
      const nextWeight = weights[k + 1] as number
      l += weight * (inLeft[j] as number)
      r += weight * (inRight[j] as number)
      nextL += nextWeight * (inLeft[j + 1] as number)
      nextR += nextWeight * (inRight[j + 1] as number)
    }
    left[at + i] = l + nextL
    right[at + i] = r + nextR
  }
}
