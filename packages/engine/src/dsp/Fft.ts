/** Fourier transform of a power-of-two number of complex values, in place, without scaling. */
export class Fft {
  /**
   * Indices two by two: the values at each pair trade places. Indices that mirror to themselves
   * are absent.
   */
  private readonly swaps: Uint32Array
  /** Whether values are joined by twos before they are joined by fours. */
  private readonly odd: boolean
  /** For each pass its turns: three complex numbers for each value of a group that is joined with three others. */
  private readonly passes: readonly Float64Array[]

  /**
   * `size` must be a power of two, and the arrays given later must be exactly that long, since the
   * passes run over their whole length.
   */
  constructor(size: number) {
    const bits = Math.log2(size)
    const swaps: number[] = []
    for (let i = 0; i < size; i++) {
      let mirrored = 0
      for (let bit = 0; bit < bits; bit++) if (i & (1 << bit)) mirrored |= 1 << (bits - 1 - bit)
      // Kept from the lower index only, as a second swap would undo the first. With 8 values, 1
      // (001) trades with 4 (100) and 3 with 6, while 0, 2, 5 and 7 stay.
      if (mirrored > i) swaps.push(i, mirrored)
    }
    this.swaps = Uint32Array.from(swaps)
    this.odd = bits % 2 === 1
    const passes: Float64Array[] = []
    // Groups grow fourfold and must end at `size`: 16 takes passes for 1 and 4, while 8 joins twos
    // first and then takes one pass for 2.
    for (let group = this.odd ? 2 : 1; group < size; group *= 4) passes.push(turnsFor(group))
    this.passes = passes
  }

  forward(real: Float32Array, imaginary: Float32Array): void {
    this.reorder(real)
    this.reorder(imaginary)
    if (this.odd) {
      joinTwos(real)
      joinTwos(imaginary)
    }
    for (let pass = 0; pass < this.passes.length; pass++)
      joinFours(real, imaginary, this.passes[pass] as Float64Array)
  }

  /** Undoes `forward`, times `size`. */
  inverse(real: Float32Array, imaginary: Float32Array): void {
    // Exchanging the two parts before and after a forward transform reverses its direction;
    // passing them the other way round does both without a copy.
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

function turnsFor(group: number): Float64Array {
  const values: number[] = []
  for (let i = 0; i < group; i++)
    for (const times of [2, 1, 3]) {
      const angle = (Math.PI * i * times) / (2 * group)
      values.push(Math.cos(angle), Math.sin(angle))
    }
  return Float64Array.from(values)
}

/**
 * Groups of one need no turn, so the real and imaginary parts never mix and can be joined
 * separately.
 */
function joinTwos(values: Float32Array): void {
  for (let i = 0; i < values.length; i += 2) {
    const a = values[i] as number
    const b = values[i + 1] as number
    values[i] = a + b
    values[i + 1] = a - b
  }
}

/** Takes half as many ways through the memory as twos would. */
function joinFours(real: Float32Array, imaginary: Float32Array, turns: Float64Array): void {
  const group = turns.length / 6
  for (let start = 0; start < real.length; start += 4 * group)
    for (let i = 0, turn = 0; i < group; i++, turn += 6) {
      const a = start + i
      const b = a + group
      const c = b + group
      const d = c + group
      const bCos = turns[turn] as number
      const bSin = turns[turn + 1] as number
      const cCos = turns[turn + 2] as number
      const cSin = turns[turn + 3] as number
      const dCos = turns[turn + 4] as number
      const dSin = turns[turn + 5] as number
      // All four values are read before any is written, because the results take their places.
      const reA = real[a] as number
      const imA = imaginary[a] as number
      // Multiplies by cos - i sin, the forward direction.
      const reB = (real[b] as number) * bCos + (imaginary[b] as number) * bSin
      const imB = (imaginary[b] as number) * bCos - (real[b] as number) * bSin
      const reC = (real[c] as number) * cCos + (imaginary[c] as number) * cSin
      const imC = (imaginary[c] as number) * cCos - (real[c] as number) * cSin
      const reD = (real[d] as number) * dCos + (imaginary[d] as number) * dSin
      const imD = (imaginary[d] as number) * dCos - (real[d] as number) * dSin
      real[a] = reA + reB + (reC + reD)
      imaginary[a] = imA + imB + (imC + imD)
      // The difference of c and d is turned by -i here and by +i for d, which merely exchanges its
      // parts and one sign.
      real[b] = reA - reB + (imC - imD)
      imaginary[b] = imA - imB - (reC - reD)
      real[c] = reA + reB - (reC + reD)
      imaginary[c] = imA + imB - (imC + imD)
      real[d] = reA - reB - (imC - imD)
      imaginary[d] = imA - imB + (reC - reD)
    }
}
