import type { RealFft } from './RealFft.ts'

class Complex {
  readonly real: Float32Array
  readonly imaginary: Float32Array

  constructor(bins: number, memory: Float32Array) {
    this.real = memory.subarray(0, bins)
    this.imaginary = memory.subarray(bins, 2 * bins)
  }

  powerAt(bin: number): number {
    return (this.real[bin] as number) ** 2 + (this.imaginary[bin] as number) ** 2
  }
}

/** The spectra of two channels, from 0 Hz up. */
export class StereoSpectrum {
  /** How many of the lowest frequencies matter; the others are taken for silent. */
  bins: number
  private readonly left: Complex
  private readonly right: Complex

  static sizeFor(bins: number): number {
    return 4 * bins
  }

  /** Uses the first `sizeFor(bins)` places of the memory. */
  constructor(bins: number, memory: Float32Array, audibleBins = bins) {
    this.bins = audibleBins
    this.left = new Complex(bins, memory)
    this.right = new Complex(bins, memory.subarray(2 * bins))
  }

  transformLeft(fft: RealFft, samples: Float32Array): void {
    fft.forward(samples, this.left.real, this.left.imaginary)
  }

  transformRight(fft: RealFft, samples: Float32Array): void {
    fft.forward(samples, this.right.real, this.right.imaginary)
  }

  restoreLeft(fft: RealFft, samples: Float32Array): void {
    fft.inverse(this.left.real, this.left.imaginary, samples)
  }

  restoreRight(fft: RealFft, samples: Float32Array): void {
    fft.inverse(this.right.real, this.right.imaginary, samples)
  }

  /** Adds the sounds `a` and `b` as the spaces `inA` and `inB` answer them: two at once take little longer than one. */
  addProducts(a: StereoSpectrum, inA: StereoSpectrum, b: StereoSpectrum, inB: StereoSpectrum): void {
    const bins = Math.max(inA.bins, inB.bins)
    multiply(this.left, a.left, inA.left, b.left, inB.left, bins)
    multiply(this.right, a.right, inA.right, b.right, inB.right, bins)
  }

  /** Leaves out the high frequencies that stay below `level` in both channels. */
  trim(level: number): void {
    const { left, right } = this
    while (
      this.bins > 0 &&
      Math.max(left.powerAt(this.bins - 1), right.powerAt(this.bins - 1)) < level * level
    )
      this.bins--
  }

  clear(): void {
    for (const { real, imaginary } of [this.left, this.right]) {
      real.fill(0)
      imaginary.fill(0)
    }
  }
}

function multiply(sum: Complex, a: Complex, inA: Complex, b: Complex, inB: Complex, bins: number): void {
  const { real, imaginary } = sum
  const { real: aReal, imaginary: aImaginary } = a
  const { real: inAReal, imaginary: inAImaginary } = inA
  const { real: bReal, imaginary: bImaginary } = b
  const { real: inBReal, imaginary: inBImaginary } = inB
  for (let i = 0; i < bins; i++) {
    const ar = aReal[i] as number
    const ai = aImaginary[i] as number
    const inAr = inAReal[i] as number
    const inAi = inAImaginary[i] as number
    const br = bReal[i] as number
    const bi = bImaginary[i] as number
    const inBr = inBReal[i] as number
    const inBi = inBImaginary[i] as number
    real[i] = (real[i] as number) + (ar * inAr - ai * inAi + (br * inBr - bi * inBi))
    imaginary[i] = (imaginary[i] as number) + (ar * inAi + ai * inAr + (br * inBi + bi * inBr))
  }
}
