/**
 * A Fourier transform for convolution: what two blocks of real samples make of each other is as long as both together,
 * and comes out whole although the transform is only as long as one. Frequencies stand in the order of their height.
 */
export class BlockTransform {
  readonly frames: number
  private readonly cosines: Float64Array
  private readonly sines: Float64Array
  /** For each pass its turns: three complex numbers for each value of a group that belongs to three others. */
  private readonly passes: readonly Float64Array[]
  /** Whether values are joined by twos in the end. */
  private readonly odd: boolean
  /** Where the passes leave each frequency. */
  private readonly order: Uint32Array
  private readonly real: Float64Array
  private readonly imaginary: Float64Array

  /** `frames` is a power of two. */
  constructor(frames: number) {
    const angle = (frame: number) => (Math.PI * frame) / (2 * frames)
    this.frames = frames
    this.cosines = Float64Array.from({ length: frames }, (_, i) => Math.cos(angle(i)))
    this.sines = Float64Array.from({ length: frames }, (_, i) => Math.sin(angle(i)))
    this.odd = Math.log2(frames) % 2 === 1
    const passes: Float64Array[] = []
    for (let group = frames / 4; group >= 1; group /= 4) passes.push(turnsFor(group))
    this.passes = passes
    this.order = orderOf(frames)
    this.real = new Float64Array(frames)
    this.imaginary = new Float64Array(frames)
  }

  /** Writes as many frequencies as the arrays have places. */
  forward(samples: Float32Array, toReal: Float32Array, toImaginary: Float32Array): void {
    const { real, imaginary, cosines, sines, passes, order } = this
    for (let i = 0; i < real.length; i++) {
      const sample = samples[i] as number
      real[i] = sample * (cosines[i] as number)
      imaginary[i] = -sample * (sines[i] as number)
    }
    for (let pass = 0; pass < passes.length; pass++) split(real, imaginary, passes[pass] as Float64Array)
    if (this.odd) joinTwos(real, imaginary)
    for (let i = 0; i < toReal.length; i++) {
      const place = order[i] as number
      toReal[i] = real[place] as number
      toImaginary[i] = imaginary[place] as number
    }
  }

  /**
   * Adds to the first half of what came together what the one before has left, and leaves the second half. Frequencies
   * that the arrays don't have are silent.
   */
  inverse(
    fromReal: Float64Array,
    fromImaginary: Float64Array,
    first: Float32Array,
    rest: Float32Array,
  ): void {
    const { real, imaginary, cosines, sines, passes, order } = this
    if (fromReal.length < real.length) {
      real.fill(0)
      imaginary.fill(0)
    }
    for (let i = 0; i < fromReal.length; i++) {
      const place = order[i] as number
      real[place] = fromReal[i] as number
      imaginary[place] = fromImaginary[i] as number
    }
    if (this.odd) joinTwos(real, imaginary)
    for (let pass = passes.length - 1; pass >= 0; pass--) join(real, imaginary, passes[pass] as Float64Array)
    const scale = 1 / real.length
    for (let i = 0; i < real.length; i++) {
      const re = (real[i] as number) * scale
      const im = (imaginary[i] as number) * scale
      const cos = cosines[i] as number
      const sin = sines[i] as number
      first[i] = (rest[i] as number) + re * cos - im * sin
      rest[i] = -(re * sin + im * cos)
    }
  }
}

function turnsFor(group: number): Float64Array {
  const values: number[] = []
  for (let i = 0; i < group; i++)
    for (const times of [1, 2, 3]) {
      const angle = (Math.PI * i * times) / (2 * group)
      values.push(Math.cos(angle), Math.sin(angle))
    }
  return Float64Array.from(values)
}

/** The places of the frequencies from the lowest up, whichever way they turn. */
const orderOf = (frames: number): Uint32Array =>
  Uint32Array.from({ length: frames }, (_, i) => placeOf(i % 2 === 0 ? i / 2 : frames - (i + 1) / 2, frames))

/** Each pass sorts the frequencies by what is left of them when they are divided by four. */
function placeOf(frequency: number, frames: number): number {
  if (frames < 4) return frequency
  const rest = frequency % 4
  return (rest * frames) / 4 + placeOf((frequency - rest) / 4, frames / 4)
}

function joinTwos(real: Float64Array, imaginary: Float64Array): void {
  for (let i = 0; i < real.length; i += 2) {
    const reA = real[i] as number
    const imA = imaginary[i] as number
    const reB = real[i + 1] as number
    const imB = imaginary[i + 1] as number
    real[i] = reA + reB
    imaginary[i] = imA + imB
    real[i + 1] = reA - reB
    imaginary[i + 1] = imA - imB
  }
}

function split(real: Float64Array, imaginary: Float64Array, turns: Float64Array): void {
  const group = turns.length / 6
  for (let start = 0; start < real.length; start += 4 * group)
    for (let i = 0, turn = 0; i < group; i++, turn += 6) {
      const a = start + i
      const b = a + group
      const c = b + group
      const d = c + group
      const reA = real[a] as number
      const imA = imaginary[a] as number
      const reB = real[b] as number
      const imB = imaginary[b] as number
      const reC = real[c] as number
      const imC = imaginary[c] as number
      const reD = real[d] as number
      const imD = imaginary[d] as number
      const re1 = reA - reC + (imB - imD)
      const im1 = imA - imC - (reB - reD)
      const re2 = reA + reC - (reB + reD)
      const im2 = imA + imC - (imB + imD)
      const re3 = reA - reC - (imB - imD)
      const im3 = imA - imC + (reB - reD)
      const cos1 = turns[turn] as number
      const sin1 = turns[turn + 1] as number
      const cos2 = turns[turn + 2] as number
      const sin2 = turns[turn + 3] as number
      const cos3 = turns[turn + 4] as number
      const sin3 = turns[turn + 5] as number
      real[a] = reA + reC + (reB + reD)
      imaginary[a] = imA + imC + (imB + imD)
      real[b] = re1 * cos1 + im1 * sin1
      imaginary[b] = im1 * cos1 - re1 * sin1
      real[c] = re2 * cos2 + im2 * sin2
      imaginary[c] = im2 * cos2 - re2 * sin2
      real[d] = re3 * cos3 + im3 * sin3
      imaginary[d] = im3 * cos3 - re3 * sin3
    }
}

/** Undoes `split`, times four. */
function join(real: Float64Array, imaginary: Float64Array, turns: Float64Array): void {
  const group = turns.length / 6
  for (let start = 0; start < real.length; start += 4 * group)
    for (let i = 0, turn = 0; i < group; i++, turn += 6) {
      const a = start + i
      const b = a + group
      const c = b + group
      const d = c + group
      const cos1 = turns[turn] as number
      const sin1 = turns[turn + 1] as number
      const cos2 = turns[turn + 2] as number
      const sin2 = turns[turn + 3] as number
      const cos3 = turns[turn + 4] as number
      const sin3 = turns[turn + 5] as number
      const re0 = real[a] as number
      const im0 = imaginary[a] as number
      const re1 = (real[b] as number) * cos1 - (imaginary[b] as number) * sin1
      const im1 = (imaginary[b] as number) * cos1 + (real[b] as number) * sin1
      const re2 = (real[c] as number) * cos2 - (imaginary[c] as number) * sin2
      const im2 = (imaginary[c] as number) * cos2 + (real[c] as number) * sin2
      const re3 = (real[d] as number) * cos3 - (imaginary[d] as number) * sin3
      const im3 = (imaginary[d] as number) * cos3 + (real[d] as number) * sin3
      real[a] = re0 + re2 + (re1 + re3)
      imaginary[a] = im0 + im2 + (im1 + im3)
      real[b] = re0 - re2 - (im1 - im3)
      imaginary[b] = im0 - im2 + (re1 - re3)
      real[c] = re0 + re2 - (re1 + re3)
      imaginary[c] = im0 + im2 - (im1 + im3)
      real[d] = re0 - re2 + (im1 - im3)
      imaginary[d] = im0 - im2 - (re1 - re3)
    }
}
