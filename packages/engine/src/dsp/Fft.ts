/** Fourier transform of a power-of-two number of complex values, in place, without scaling. */
export class Fft {
  readonly size: number
  private readonly cosines: Float64Array
  private readonly sines: Float64Array
  private readonly swaps: Uint32Array

  constructor(size: number) {
    this.size = size
    this.cosines = Float64Array.from({ length: size / 2 }, (_, i) => Math.cos((2 * Math.PI * i) / size))
    this.sines = Float64Array.from({ length: size / 2 }, (_, i) => Math.sin((2 * Math.PI * i) / size))
    const bits = Math.log2(size)
    const swaps: number[] = []
    for (let i = 0; i < size; i++) {
      let mirrored = 0
      for (let bit = 0; bit < bits; bit++) if (i & (1 << bit)) mirrored |= 1 << (bits - 1 - bit)
      if (mirrored > i) swaps.push(i, mirrored)
    }
    this.swaps = Uint32Array.from(swaps)
  }

  forward(real: Float32Array, imaginary: Float32Array): void {
    this.reorder(real)
    this.reorder(imaginary)
    const { size, cosines, sines } = this
    for (let half = 1, stride = size / 2; half < size; half *= 2, stride /= 2)
      for (let start = 0; start < size; start += 2 * half)
        for (let i = 0, turn = 0; i < half; i++, turn += stride) {
          const a = start + i
          const b = a + half
          const cos = cosines[turn] as number
          const sin = sines[turn] as number
          const re = (real[b] as number) * cos + (imaginary[b] as number) * sin
          const im = (imaginary[b] as number) * cos - (real[b] as number) * sin
          const reA = real[a] as number
          const imA = imaginary[a] as number
          real[b] = reA - re
          imaginary[b] = imA - im
          real[a] = reA + re
          imaginary[a] = imA + im
        }
  }

  /** Undoes `forward`, times `size`. */
  inverse(real: Float32Array, imaginary: Float32Array): void {
    this.forward(imaginary, real)
  }

  private reorder(values: Float32Array): void {
    const { swaps } = this
    for (let i = 0; i < swaps.length; i += 2) {
      const a = swaps[i] as number
      const b = swaps[i + 1] as number
      const kept = values[a] as number
      values[a] = values[b] as number
      values[b] = kept
    }
  }
}
