import { sincCurve } from '../dsp/sincCurve.ts'
import type { AudioContent } from './AudioContent.ts'

/** Zero crossings of the interpolation curve on each side. */
const reach = 8
const windowFrames = 2048

const curve = sincCurve(reach, 0.94, 7)

/** Ready weights for places between two samples; what lies between two places takes a mean of theirs. */
interface Kernel {
  /** The highest speed at which nothing folds back. */
  readonly speed: number
  /** An even number. */
  readonly taps: number
  readonly places: number
  readonly weights: Float64Array
}

const kernels = [1, 1.06, 1.125, 1.19, 1.26, 1.41, 1.68, 2, 2.83, 4, 5.66, 8].map((speed): Kernel => {
  const taps = 2 * Math.ceil(reach * speed)
  // The wider the curve, the less it changes from place to place.
  const places = 256 >> Math.log2(speed)
  const weights = new Float64Array((places + 1) * taps)
  for (let place = 0; place <= places; place++) {
    const row = weights.subarray(place * taps, (place + 1) * taps)
    let sum = 0
    for (let tap = 0; tap < taps; tap++)
      sum += row[tap] = curve((tap - taps / 2 + 1 - place / places) / speed)
    for (let tap = 0; tap < taps; tap++) row[tap] = (row[tap] as number) / sum
  }
  return { speed, taps, places, weights }
})

function kernelFor(speed: number): Kernel {
  let index = 0
  while (index < kernels.length - 1 && (kernels[index] as Kernel).speed < speed) index++
  return kernels[index] as Kernel
}

/**
 * Reads audio at any speed; up to eight times its own, nothing folds back. One serves all that sound in one thread:
 * it keeps nothing from call to call.
 */
export class Resampler {
  private readonly window = new Float32Array(windowFrames)
  // Real numbers of one size spare a conversion for each weight.
  private readonly left = new Float64Array(windowFrames)
  private readonly right = new Float64Array(windowFrames)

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
    const kernel = kernelFor(speed)
    const longest = Math.max(1, ((windowFrames - kernel.taps - 2) / speed) | 0)
    for (let done = 0; done < count; done += longest) {
      const part = Math.min(count - done, longest)
      const from = position + done * speed
      const frame = Math.floor(from)
      const first = frame - kernel.taps / 2 + 1
      const span = ((part * speed) | 0) + kernel.taps + 1
      this.fetch(content, 0, first, span, this.left)
      if (content.channels > 1) {
        this.fetch(content, 1, first, span, this.right)
        interpolate(this.left, this.right, kernel, from - frame, speed, part, left, right, at + done)
      } else interpolateMono(this.left, kernel, from - frame, speed, part, left, right, at + done)
    }
  }

  private fetch(
    content: AudioContent,
    channel: number,
    start: number,
    count: number,
    into: Float64Array,
  ): void {
    content.read(channel, start, count, this.window)
    for (let i = 0; i < count; i++) into[i] = this.window[i] as number
  }
}

// Both loops compute indices as integers: with numbers that may be fractions they take five times as long.

function interpolate(
  inLeft: Float64Array,
  inRight: Float64Array,
  { taps, places, weights }: Kernel,
  position: number,
  speed: number,
  count: number,
  left: Float32Array,
  right: Float32Array,
  at: number,
): void {
  for (let i = 0; i < count; i++) {
    const frame = (position + i * speed) | 0
    const place = (position + i * speed - frame) * places
    const row = place | 0
    const share = place - row
    let l = 0
    let r = 0
    let nextL = 0
    let nextR = 0
    for (let j = frame, end = frame + taps, k = row * taps; j < end; j += 2, k += 2) {
      const a = weights[k] as number
      const b = weights[k + 1] as number
      const weight = a + share * ((weights[k + taps] as number) - a)
      const nextWeight = b + share * ((weights[k + taps + 1] as number) - b)
      l += weight * (inLeft[j] as number)
      r += weight * (inRight[j] as number)
      nextL += nextWeight * (inLeft[j + 1] as number)
      nextR += nextWeight * (inRight[j + 1] as number)
    }
    left[at + i] = l + nextL
    right[at + i] = r + nextR
  }
}

function interpolateMono(
  input: Float64Array,
  { taps, places, weights }: Kernel,
  position: number,
  speed: number,
  count: number,
  left: Float32Array,
  right: Float32Array,
  at: number,
): void {
  for (let i = 0; i < count; i++) {
    const frame = (position + i * speed) | 0
    const place = (position + i * speed - frame) * places
    const row = place | 0
    const share = place - row
    let sum = 0
    let next = 0
    for (let j = frame, end = frame + taps, k = row * taps; j < end; j += 2, k += 2) {
      const a = weights[k] as number
      const b = weights[k + 1] as number
      sum += (a + share * ((weights[k + taps] as number) - a)) * (input[j] as number)
      next += (b + share * ((weights[k + taps + 1] as number) - b)) * (input[j + 1] as number)
    }
    left[at + i] = sum + next
    right[at + i] = sum + next
  }
}
