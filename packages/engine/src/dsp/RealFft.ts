/*
 * Splits real samples into even and odd ones and transforms both at once, as the real and
 * imaginary part of a complex transform of half the size. `forward` then pulls the two spectra
 * apart and joins them with the tables of cosines and sines, and `inverse` takes the same path
 * backwards. `realFft` hands out one shared instance for each size.
 */
import { Fft } from './Fft.ts'

/** Fourier transform of real samples: `size` of them give `size / 2 + 1` complex values. */
export class RealFft {
  private readonly size: number
  private readonly half: Fft
  /**
   * Work space that each call overwrites. Results go to the caller's arrays, so an instance can be
   * shared.
   */
  private readonly even: Float32Array
  private readonly odd: Float32Array
  private readonly cosines: Float64Array
  private readonly sines: Float64Array

  constructor(size: number) {
    this.size = size
    const half = size / 2
    this.half = new Fft(half)
    this.even = new Float32Array(half)
    this.odd = new Float32Array(half)
    this.cosines = Float64Array.from({ length: half + 1 }, (_, i) => Math.cos((2 * Math.PI * i) / size))
    this.sines = Float64Array.from({ length: half + 1 }, (_, i) => Math.sin((2 * Math.PI * i) / size))
  }

  forward(samples: Float32Array, real: Float32Array, imaginary: Float32Array): void {
    const { even, odd, cosines, sines } = this
    const half = this.size / 2
    for (let i = 0; i < half; i++) {
      even[i] = samples[2 * i] as number
      odd[i] = samples[2 * i + 1] as number
    }
    this.half.forward(even, odd)
    for (let i = 0; i <= half; i++) {
      // The half transform repeats after `half` bins, so bin `half` reads bin 0, and so does the
      // mirror of bin 0. With size 8, i = 1 pairs bins 1 and 3, and i = 4 takes bin 0 twice.
      const a = i === half ? 0 : i
      const b = i === 0 ? 0 : half - i
      const reE = ((even[a] as number) + (even[b] as number)) / 2
      const imE = ((odd[a] as number) - (odd[b] as number)) / 2
      const reO = ((odd[a] as number) + (odd[b] as number)) / 2
      const imO = ((even[b] as number) - (even[a] as number)) / 2
      const cos = cosines[i] as number
      const sin = sines[i] as number
      real[i] = reE + cos * reO + sin * imO
      imaginary[i] = imE + cos * imO - sin * reO
    }
  }

  /** Undoes `forward`, scaling included. */
  inverse(real: Float32Array, imaginary: Float32Array, samples: Float32Array): void {
    const { even, odd, cosines, sines } = this
    const half = this.size / 2
    // Holds two factors: 1/2 for each sum of mirrored bins, and 1 / half for the transform there
    // and back.
    const scale = 1 / this.size
    for (let i = 0; i < half; i++) {
      const re = real[i] as number
      const im = imaginary[i] as number
      // For i = 0 this reads bin `half`, so all `half + 1` values must be filled in.
      const mirroredRe = real[half - i] as number
      const mirroredIm = imaginary[half - i] as number
      const reO = re - mirroredRe
      const imO = im + mirroredIm
      const cos = cosines[i] as number
      const sin = sines[i] as number
      even[i] = (re + mirroredRe - (imO * cos + reO * sin)) * scale
      odd[i] = (im - mirroredIm + (reO * cos - imO * sin)) * scale
    }
    this.half.inverse(even, odd)
    for (let i = 0; i < half; i++) {
      samples[2 * i] = even[i] as number
      samples[2 * i + 1] = odd[i] as number
    }
  }
}

const made = new Map<number, RealFft>()

/** One for all who need this size: its tables take a while, and it keeps nothing from call to call. */
export function realFft(size: number): RealFft {
  const known = made.get(size)
  if (known) return known
  const fft = new RealFft(size)
  made.set(size, fft)
  return fft
}
