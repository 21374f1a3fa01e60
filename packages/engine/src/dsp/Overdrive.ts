/** Weights of the samples beside the middle of a half-band filter, from the nearest on; those in between are 0. */
const weights = (() => {
  const raw = [1, 3, 5, 7].map((n) => (Math.sin((Math.PI * n) / 2) / n) * Math.cos((Math.PI * n) / 18) ** 2)
  const sum = raw.reduce((total, weight) => total + weight)
  return raw.map((weight) => weight / sum / 2)
})()
const [w0 = 0, w1 = 0, w2 = 0, w3 = 0] = weights
const reach = 2 * weights.length
const mostFrames = 128

/**
 * Presses one channel against the limits of the curve x / √(1 + x²). It works at twice the sample rate, and on the way
 * between two samples instead of the samples themselves, so that little of what the curve adds folds back. The sound
 * comes seven samples late.
 */
export class Overdrive {
  /** Before the limits. */
  gain = 1
  private readonly input = new Float64Array(reach + mostFrames)
  private readonly even = new Float64Array(reach + mostFrames)
  private readonly odd = new Float64Array(reach + mostFrames)
  /** The latest value half-way between two samples, and its √(1 + x²). */
  private middle = 0
  private root = 1

  process(samples: Float32Array, frames: number): void {
    const { input, even, odd, gain } = this
    let { middle, root } = this
    for (let i = 0, j = reach; i < frames; i++, j++) {
      input[j] = (samples[i] as number) * gain
      const sample = input[j - 4] as number
      const sampleRoot = Math.sqrt(1 + sample * sample)
      even[j] = (middle + sample) / (root + sampleRoot)
      middle = between(input, j - 3)
      root = Math.sqrt(1 + middle * middle)
      odd[j] = (sample + middle) / (sampleRoot + root)
      samples[i] = ((even[j - 3] as number) + between(odd, j - 3)) / 2
    }
    this.middle = middle
    this.root = root
    input.copyWithin(0, frames, frames + reach)
    even.copyWithin(0, frames, frames + reach)
    odd.copyWithin(0, frames, frames + reach)
  }

  reset(): void {
    this.middle = 0
    this.root = 1
    for (const values of [this.input, this.even, this.odd]) values.fill(0)
  }
}

/** The value half-way between index `next` and the one before it. */
const between = (values: Float64Array, next: number): number =>
  w0 * ((values[next - 1] as number) + (values[next] as number)) +
  w1 * ((values[next - 2] as number) + (values[next + 1] as number)) +
  w2 * ((values[next - 3] as number) + (values[next + 2] as number)) +
  w3 * ((values[next - 4] as number) + (values[next + 3] as number))
