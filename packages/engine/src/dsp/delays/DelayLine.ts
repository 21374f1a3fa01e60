// Reading, written out by hand, takes two thirds of the time of a plain loop: `npm run bench -- DelayLine`.

import type { Stock } from '../Stock.ts'
import { sincCurve } from '../sincCurve.ts'

/** Samples on either side that a place between two of them is read from. */
export const reach = 5
const taps = 2 * reach
/** So many places between two samples have weights of their own. What lies between is 70 dB away at the most. */
const placeBits = 11
const places = 1 << placeBits

const weights = (() => {
  const curve = sincCurve(reach, 1, 5)
  const table = new Float64Array((places + 1) * taps)
  for (let place = 0; place <= places; place++) {
    const row = table.subarray(place * taps, (place + 1) * taps)
    let sum = 0
    for (let tap = 0; tap < taps; tap++) sum += row[tap] = curve(tap - reach + 1 - place / places)
    for (let tap = 0; tap < taps; tap++) row[tap] = (row[tap] as number) / sum
  }
  return table
})()

/** The latest sound of one channel. Delays are frames, counted from the block that is written next. */
export class DelayLine {
  readonly maxFrames: number
  private readonly samples: Float32Array
  private readonly mask: number
  /** Counts from the latest reset on, then from `size` to twice that: what is older than a reset is never read. */
  private position = 0

  constructor(stock: Stock, maxFrames: number) {
    const spare = 256
    const size = 1 << Math.ceil(Math.log2(maxFrames + spare))
    this.maxFrames = size - spare
    this.samples = stock.memory(size)
    this.mask = size - 1
  }

  /** Adds what came a whole number of frames ago, at least a block, times a gain that moves in a straight line. */
  addTo(block: Float32Array, delay: number, frames: number, from: number, to: number): void {
    const { samples, mask, position } = this
    const start = position - delay
    if (from === to) {
      for (let i = Math.max(0, -start); i < frames; i++)
        block[i] = (block[i] as number) + (samples[(start + i) & mask] as number) * to
      return
    }
    const slope = (to - from) / frames
    for (let i = Math.max(0, -start); i < frames; i++)
      block[i] = (block[i] as number) + (samples[(start + i) & mask] as number) * (from + slope * (i + 1))
  }

  /** Fills a part of the block with what came `delays` and `more` frames ago; `more` is a whole number. */
  read(block: Float32Array, delays: Float32Array, from: number, to: number, more = 0): void {
    const { samples, mask } = this
    // With a number that might be a fraction, the loop takes a tenth more time.
    const start = (this.position - more + reach) | 0
    // One after the other is mostly read from the same samples but for one: they stay at hand, up to `last`.
    let last = 0
    let a = 0
    let b = 0
    let c = 0
    let d = 0
    let e = 0
    let f = 0
    let g = 0
    let h = 0
    let j = 0
    let k = 0
    for (let i = from; i < to; i++) {
      // In whole numbers, which take less time.
      const place = ((i - from) << placeBits) - (((delays[i] as number) * places + 0.5) | 0)
      const end = (start + (place >> placeBits)) | 0
      if (end < reach) {
        block[i] = 0
        continue
      }
      if (end === last + 1) {
        a = b
        b = c
        c = d
        d = e
        e = f
        f = g
        g = h
        h = j
        j = k
        k = samples[end & mask] as number
      } else if (end !== last) {
        a = samples[(end - 9) & mask] as number
        b = samples[(end - 8) & mask] as number
        c = samples[(end - 7) & mask] as number
        d = samples[(end - 6) & mask] as number
        e = samples[(end - 5) & mask] as number
        f = samples[(end - 4) & mask] as number
        g = samples[(end - 3) & mask] as number
        h = samples[(end - 2) & mask] as number
        j = samples[(end - 1) & mask] as number
        k = samples[end & mask] as number
      }
      last = end
      const row = (place & (places - 1)) * taps
      block[i] =
        a * (weights[row] as number) +
        b * (weights[row + 1] as number) +
        c * (weights[row + 2] as number) +
        d * (weights[row + 3] as number) +
        e * (weights[row + 4] as number) +
        f * (weights[row + 5] as number) +
        g * (weights[row + 6] as number) +
        h * (weights[row + 7] as number) +
        j * (weights[row + 8] as number) +
        k * (weights[row + 9] as number)
    }
  }

  write(block: Float32Array, from: number, to: number): void {
    const { samples, mask, position } = this
    for (let i = from, at = position; i < to; i++, at++) samples[at & mask] = block[i] as number
    const next = position + to - from
    this.position = next > 2 * mask + 1 ? next - mask - 1 : next
  }

  /** Takes no longer for a long line. */
  reset(): void {
    this.position = 0
    // The first sample is read together with those before it.
    this.samples.fill(0, this.samples.length - reach)
  }

  /** The same for those who may run ahead of the sound, to where the oldest lies. */
  clear(): void {
    this.position = 0
    this.samples.fill(0)
  }
}
