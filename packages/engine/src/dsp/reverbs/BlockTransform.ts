// Passes written out by hand take at most two fifths of the time of plain loops: `npm run bench -- BlockTransform`.

/**
 * A Fourier transform for convolution: what two blocks of real samples make of each other is as long as both together,
 * and comes out whole although the transform is only as long as one. Each frequency is a real number and an imaginary
 * one, and they stand in the order of their height.
 */
export class BlockTransform {
  /** In so many steps, each about as long as the others, it is done. Between them `values` keeps twice the frames. */
  readonly steps: number
  /** For each pass its turns: complex numbers for each value of a group that belongs to three others. */
  private readonly outerTurns: Float64Array
  /**
   * The largest group comes first. `forward` walks the list from its start and `inverse` from its
   * end.
   */
  private readonly innerTurns: readonly Float64Array[]
  /** Where each frequency stands in a spectrum, in the order in which the passes leave them. */
  private readonly spots: Uint32Array

  /** `frames` is eight times a power of four. */
  constructor(frames: number) {
    // The outer pass also turns each sample by a share of a quarter, which keeps both halves of an answer apart.
    this.outerTurns = turnsFor(frames / 4, [0.25, 1.25, 2.25, 3.25])
    const innerTurns: Float64Array[] = []
    // Stops at groups of eight, which the last pass takes whole: 128 frames give one inner pass
    // with groups of 8, and 2048 give three, with 128, 32 and 8.
    for (let group = frames / 16; group >= 8; group /= 4) innerTurns.push(turnsFor(group, [1, 2, 3]))
    this.innerTurns = innerTurns
    // The two others are the pass over the samples and the one over the eights: 32 frames take 2
    // steps, 128 take 3 and 8192 take 6.
    this.steps = innerTurns.length + 2
    this.spots = new Uint32Array(frames)
    for (let i = 0; i < frames; i++) {
      // The quarter turn moves frequency `k` to k + 1/4, so those counted from the top down are
      // the negative ones at 3/4, 7/4 and so on. Sorted by height, 0 is followed by frames - 1,
      // then 1, then frames - 2.
      const frequency = i % 2 === 0 ? i / 2 : frames - (i + 1) / 2
      // Doubled, as a spectrum holds two numbers for each frequency. With 128 frames, frequency 6
      // is at i = 12 and the passes leave it at place 72, so `spots[72]` is 24.
      this.spots[placeOf(frequency, frames)] = 2 * i
    }
  }

  /**
   * The steps have to run from 0 to `steps - 1` on the same `values`. The samples are read in step
   * 0 alone and the spectrum is written in the last step alone. The object itself keeps nothing
   * but tables, so several transforms may be under way at once if each has its own `values`.
   */
  forward(step: number, samples: Float32Array, values: Float64Array, spectrum: Float32Array): void {
    if (step === 0) splitSamples(samples, values, this.outerTurns)
    else if (step < this.steps - 1) split(values, this.innerTurns[step - 1] as Float64Array)
    else splitEights(values, spectrum, this.spots)
  }

  /** Adds to the first half of what came together what the one before has left, and leaves the second half. */
  inverse(
    step: number,
    spectrum: Float64Array,
    values: Float64Array,
    first: Float32Array,
    rest: Float32Array,
  ): void {
    // The passes are undone in reverse order, so the inner ones begin with the smallest group.
    // `spectrum` is read in step 0 alone, and `first` and `rest` are touched in the last step
    // alone. `rest` has to survive from block to block, and to be zero before the first one.
    const { innerTurns, steps } = this
    if (step === 0) joinEights(spectrum, values, this.spots)
    else if (step < steps - 1) join(values, innerTurns[innerTurns.length - step] as Float64Array)
    else joinSamples(values, first, rest, this.outerTurns)
  }
}

/**
 * Lays out a cosine and a sine for each speed in turn, then goes on to the next value, so that a
 * pass reads the table straight through. Three speeds and a group of 8 make 48 numbers.
 */
function turnsFor(group: number, speeds: readonly number[]): Float64Array {
  const turns = new Float64Array(2 * group * speeds.length)
  for (let i = 0, at = 0; i < group; i++)
    for (const speed of speeds) {
      // A full circle is four groups long, as a pass joins four of them: in a group of 8, value 4
      // at speed 2 is turned by π · 4 · 2 / 16, a quarter of a circle.
      const angle = (Math.PI * i * speed) / (2 * group)
      turns[at++] = Math.cos(angle)
      turns[at++] = Math.sin(angle)
    }
  return turns
}

/** Each pass sorts the frequencies by what is left of them when they are divided by four. */
function placeOf(frequency: number, frames: number): number {
  // The last pass leaves its eight frequencies in their natural order.
  if (frames === 8) return frequency
  const rest = frequency % 4
  // With 128 frames, frequency 6 leaves a rest of 2 and goes to 64; then 1 of 32 leaves 1 and adds
  // 8; then 0 of 8 adds nothing, which makes 72.
  return (rest * frames) / 4 + placeOf((frequency - rest) / 4, frames / 4)
}

/**
 * The quarter turn spread over a block amounts to an eighth of π from one quarter of the block to
 * the next. So the second quarter needs this angle, the third twice as much, and the fourth three
 * times as much, where cosine and sine change places.
 */
const cosine = Math.cos(Math.PI / 8)
const sine = Math.sin(Math.PI / 8)
const diagonal = Math.SQRT1_2

/** The first pass, which makes complex numbers of samples. */
function splitSamples(samples: Float32Array, values: Float64Array, turns: Float64Array): void {
  // `values` has two numbers for each frame, so this is a quarter of the frames.
  const group = values.length / 8
  for (let i = 0, turn = 0; i < group; i++, turn += 8) {
    const a = samples[i] as number
    const b = samples[i + group] as number
    // At an angle of π/4 cosine and sine are equal, so one product serves for the real and the
    // imaginary part.
    const c = (samples[i + 2 * group] as number) * diagonal
    const d = samples[i + 3 * group] as number
    // The samples have no imaginary part, so `b` and `d` are turned and added in one go. These two
    // sums serve the even outputs, and the two differences below serve the odd ones.
    const reB = cosine * b + sine * d
    const imB = sine * b + cosine * d
    const reD = cosine * b - sine * d
    const imD = cosine * d - sine * b
    const re0 = a + c + reB
    const im0 = -c - imB
    const re1 = a - c + imD
    const im1 = c - reD
    const re2 = a + c - reB
    const im2 = imB - c
    const re3 = a - c - imD
    const im3 = c + reD
    const cos0 = turns[turn] as number
    const sin0 = turns[turn + 1] as number
    const cos1 = turns[turn + 2] as number
    const sin1 = turns[turn + 3] as number
    const cos2 = turns[turn + 4] as number
    const sin2 = turns[turn + 5] as number
    const cos3 = turns[turn + 6] as number
    const sin3 = turns[turn + 7] as number
    const at0 = 2 * i
    const at1 = at0 + 2 * group
    const at2 = at1 + 2 * group
    const at3 = at2 + 2 * group
    // Turns backwards by the angle in the table; `joinSamples` turns forwards by the same one.
    // Output 0 is turned too, at speed 0.25, unlike in the inner passes.
    values[at0] = re0 * cos0 + im0 * sin0
    values[at0 + 1] = im0 * cos0 - re0 * sin0
    values[at1] = re1 * cos1 + im1 * sin1
    values[at1 + 1] = im1 * cos1 - re1 * sin1
    values[at2] = re2 * cos2 + im2 * sin2
    values[at2 + 1] = im2 * cos2 - re2 * sin2
    values[at3] = re3 * cos3 + im3 * sin3
    values[at3 + 1] = im3 * cos3 - re3 * sin3
  }
}

/** Undoes `splitSamples`. */
function joinSamples(
  values: Float64Array,
  first: Float32Array,
  rest: Float32Array,
  turns: Float64Array,
): void {
  const group = values.length / 8
  // Makes up for all passes at once: the eights come back times 8, each inner pass times 4 and
  // this one times 4. With 128 frames that is 8 · 4 · 4 = 128.
  const scale = 1 / (4 * group)
  for (let i = 0, turn = 0; i < group; i++, turn += 8) {
    const at0 = 2 * i
    const at1 = at0 + 2 * group
    const at2 = at1 + 2 * group
    const at3 = at2 + 2 * group
    const cos0 = turns[turn] as number
    const sin0 = turns[turn + 1] as number
    const cos1 = turns[turn + 2] as number
    const sin1 = turns[turn + 3] as number
    const cos2 = turns[turn + 4] as number
    const sin2 = turns[turn + 5] as number
    const cos3 = turns[turn + 6] as number
    const sin3 = turns[turn + 7] as number
    // The turns have to be taken back before the four values are joined, as `splitSamples` applied
    // them last.
    const re0 = (values[at0] as number) * cos0 - (values[at0 + 1] as number) * sin0
    const im0 = (values[at0 + 1] as number) * cos0 + (values[at0] as number) * sin0
    const re1 = (values[at1] as number) * cos1 - (values[at1 + 1] as number) * sin1
    const im1 = (values[at1 + 1] as number) * cos1 + (values[at1] as number) * sin1
    const re2 = (values[at2] as number) * cos2 - (values[at2 + 1] as number) * sin2
    const im2 = (values[at2 + 1] as number) * cos2 + (values[at2] as number) * sin2
    const re3 = (values[at3] as number) * cos3 - (values[at3 + 1] as number) * sin3
    const im3 = (values[at3 + 1] as number) * cos3 + (values[at3] as number) * sin3
    // The values for `b`, `c` and `d` still carry the fixed turns by one, two and three eighths of
    // π, which are taken back as they are written below.
    const reB = re0 - re2 - (im1 - im3)
    const imB = im0 - im2 + (re1 - re3)
    const reC = (re0 + re2 - (re1 + re3)) * diagonal
    const imC = (im0 + im2 - (im1 + im3)) * diagonal
    const reD = re0 - re2 + (im1 - im3)
    const imD = im0 - im2 - (re1 - re3)
    const b = i + group
    const c = b + group
    const d = c + group
    // What reaches past the end of the block has wrapped round to its start, multiplied by -i
    // through the quarter turn. So the real part is the first half of the answer and the negated
    // imaginary part is the second. `rest` has to be read here before the next line overwrites it.
    first[i] = (rest[i] as number) + (re0 + re2 + (re1 + re3)) * scale
    rest[i] = -(im0 + im2 + (im1 + im3)) * scale
    first[b] = (rest[b] as number) + (reB * cosine - imB * sine) * scale
    rest[b] = -(imB * cosine + reB * sine) * scale
    // `diagonal` is already in `reC` and `imC`, so their difference and sum complete the turn by
    // π/4.
    first[c] = (rest[c] as number) + (reC - imC) * scale
    rest[c] = -(imC + reC) * scale
    first[d] = (rest[d] as number) + (reD * sine - imD * cosine) * scale
    rest[d] = -(imD * sine + reD * cosine) * scale
  }
}

/**
 * Splits every run of four groups into four shorter transforms, in place: the first gets the
 * frequencies divisible by four, the others those that leave 1, 2 and 3.
 */
function split(values: Float64Array, turns: Float64Array): void {
  // Counts numbers rather than complex values, so it is twice the `group` given to `turnsFor`: a
  // table of 48 makes 16.
  const group = turns.length / 3
  for (let start = 0; start < values.length; start += 4 * group)
    for (let a = start, turn = 0; turn < turns.length; a += 2, turn += 6) {
      const b = a + group
      const c = b + group
      const d = c + group
      // All eight numbers are read before any is written, because the results take the same
      // places.
      const reA = values[a] as number
      const imA = values[a + 1] as number
      const reB = values[b] as number
      const imB = values[b + 1] as number
      const reC = values[c] as number
      const imC = values[c + 1] as number
      const reD = values[d] as number
      const imD = values[d + 1] as number
      // A quarter turn needs no multiplication: it exchanges the real and imaginary parts and
      // flips one sign.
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
      // This output would turn at speed 0, so the table holds no entry for it.
      values[a] = reA + reC + (reB + reD)
      values[a + 1] = imA + imC + (imB + imD)
      values[b] = re1 * cos1 + im1 * sin1
      values[b + 1] = im1 * cos1 - re1 * sin1
      values[c] = re2 * cos2 + im2 * sin2
      values[c + 1] = im2 * cos2 - re2 * sin2
      values[d] = re3 * cos3 + im3 * sin3
      values[d + 1] = im3 * cos3 - re3 * sin3
    }
}

/** Undoes `split`, times four. */
function join(values: Float64Array, turns: Float64Array): void {
  const group = turns.length / 3
  for (let start = 0; start < values.length; start += 4 * group)
    for (let a = start, turn = 0; turn < turns.length; a += 2, turn += 6) {
      const b = a + group
      const c = b + group
      const d = c + group
      const cos1 = turns[turn] as number
      const sin1 = turns[turn + 1] as number
      const cos2 = turns[turn + 2] as number
      const sin2 = turns[turn + 3] as number
      const cos3 = turns[turn + 4] as number
      const sin3 = turns[turn + 5] as number
      const re0 = values[a] as number
      const im0 = values[a + 1] as number
      // Turns forwards where `split` turned backwards, and before the sums rather than after them.
      const re1 = (values[b] as number) * cos1 - (values[b + 1] as number) * sin1
      const im1 = (values[b + 1] as number) * cos1 + (values[b] as number) * sin1
      const re2 = (values[c] as number) * cos2 - (values[c + 1] as number) * sin2
      const im2 = (values[c + 1] as number) * cos2 + (values[c] as number) * sin2
      const re3 = (values[d] as number) * cos3 - (values[d + 1] as number) * sin3
      const im3 = (values[d + 1] as number) * cos3 + (values[d] as number) * sin3
      // Nothing is scaled here. The factor of four stays in `values` until `joinSamples` divides
      // by the number of frames.
      values[a] = re0 + re2 + (re1 + re3)
      values[a + 1] = im0 + im2 + (im1 + im3)
      values[b] = re0 - re2 - (im1 - im3)
      values[b + 1] = im0 - im2 + (re1 - re3)
      values[c] = re0 + re2 - (re1 + re3)
      values[c + 1] = im0 + im2 - (im1 + im3)
      values[d] = re0 - re2 + (im1 - im3)
      values[d + 1] = im0 - im2 - (re1 - re3)
    }
}

/** The last pass, eight values at once, which puts each frequency where it belongs. */
function splitEights(values: Float64Array, spectrum: Float32Array, spots: Uint32Array): void {
  // Sixteen numbers are eight complex values, and they take eight entries of `spots`.
  for (let i = 0, spot = 0; i < values.length; i += 16, spot += 8) {
    // Sums of values four apart give the even frequencies, and the differences further down give
    // the odd ones.
    const reA = (values[i] as number) + (values[i + 8] as number)
    const imA = (values[i + 1] as number) + (values[i + 9] as number)
    const reB = (values[i + 2] as number) + (values[i + 10] as number)
    const imB = (values[i + 3] as number) + (values[i + 11] as number)
    const reC = (values[i + 4] as number) + (values[i + 12] as number)
    const imC = (values[i + 5] as number) + (values[i + 13] as number)
    const reD = (values[i + 6] as number) + (values[i + 14] as number)
    const imD = (values[i + 7] as number) + (values[i + 15] as number)
    // Offsets into `spots` count the frequencies of this group in natural order, so 0, 4, 2 and 6
    // can be written in whatever order the sums are ready.
    write(spectrum, spots[spot] as number, reA + reC + (reB + reD), imA + imC + (imB + imD))
    write(spectrum, spots[spot + 4] as number, reA + reC - (reB + reD), imA + imC - (imB + imD))
    write(spectrum, spots[spot + 2] as number, reA - reC + (imB - imD), imA - imC - (reB - reD))
    write(spectrum, spots[spot + 6] as number, reA - reC - (imB - imD), imA - imC + (reB - reD))
    const reE = (values[i] as number) - (values[i + 8] as number)
    const imE = (values[i + 1] as number) - (values[i + 9] as number)
    const reF = (values[i + 2] as number) - (values[i + 10] as number)
    const imF = (values[i + 3] as number) - (values[i + 11] as number)
    const reG = (values[i + 4] as number) - (values[i + 12] as number)
    const imG = (values[i + 5] as number) - (values[i + 13] as number)
    const reH = (values[i + 6] as number) - (values[i + 14] as number)
    const imH = (values[i + 7] as number) - (values[i + 15] as number)
    // The second and fourth differences need turns by odd multiples of π/4. As cosine and sine
    // have the same size there, the parts are added first and multiplied once.
    const re1 = (reF + imH + (imF - reH)) * diagonal
    const im1 = (imF - reH - (reF + imH)) * diagonal
    const re3 = (imF + reH - (reF - imH)) * diagonal
    const im3 = -(reF - imH + (imF + reH)) * diagonal
    // Frequencies 1 and 5 share all their terms and differ in the sign of the turned part; so do 3
    // and 7.
    write(spectrum, spots[spot + 1] as number, reE + imG + re1, imE - reG + im1)
    write(spectrum, spots[spot + 5] as number, reE + imG - re1, imE - reG - im1)
    write(spectrum, spots[spot + 3] as number, reE - imG + re3, imE + reG + im3)
    write(spectrum, spots[spot + 7] as number, reE - imG - re3, imE + reG - im3)
  }
}

function write(spectrum: Float32Array, spot: number, real: number, imaginary: number): void {
  spectrum[spot] = real
  spectrum[spot + 1] = imaginary
}

/** Undoes `splitEights`, times eight. */
function joinEights(spectrum: Float64Array, values: Float64Array, spots: Uint32Array): void {
  for (let i = 0, spot = 0; i < values.length; i += 16, spot += 8) {
    // Gathers the eight frequencies from their places by height, by the same table with which
    // `splitEights` scattered them.
    const a = spots[spot] as number
    const b = spots[spot + 1] as number
    const c = spots[spot + 2] as number
    const d = spots[spot + 3] as number
    const e = spots[spot + 4] as number
    const f = spots[spot + 5] as number
    const g = spots[spot + 6] as number
    const h = spots[spot + 7] as number
    const reA = (spectrum[a] as number) + (spectrum[e] as number)
    const imA = (spectrum[a + 1] as number) + (spectrum[e + 1] as number)
    const reB = (spectrum[b] as number) + (spectrum[f] as number)
    const imB = (spectrum[b + 1] as number) + (spectrum[f + 1] as number)
    const reC = (spectrum[c] as number) + (spectrum[g] as number)
    const imC = (spectrum[c + 1] as number) + (spectrum[g + 1] as number)
    const reD = (spectrum[d] as number) + (spectrum[h] as number)
    const imD = (spectrum[d + 1] as number) + (spectrum[h + 1] as number)
    // Here the places in `values` are in natural order, two numbers apart: sums of frequencies
    // four apart give values 0, 2, 4 and 6, and the differences give 1, 3, 5 and 7.
    values[i] = reA + reC + (reB + reD)
    values[i + 1] = imA + imC + (imB + imD)
    values[i + 8] = reA + reC - (reB + reD)
    values[i + 9] = imA + imC - (imB + imD)
    // The signs of the quarter turn are opposite to those in `splitEights`, as this goes
    // backwards.
    values[i + 4] = reA - reC - (imB - imD)
    values[i + 5] = imA - imC + (reB - reD)
    values[i + 12] = reA - reC + (imB - imD)
    values[i + 13] = imA - imC - (reB - reD)
    const reE = (spectrum[a] as number) - (spectrum[e] as number)
    const imE = (spectrum[a + 1] as number) - (spectrum[e + 1] as number)
    const reF = (spectrum[b] as number) - (spectrum[f] as number)
    const imF = (spectrum[b + 1] as number) - (spectrum[f + 1] as number)
    const reG = (spectrum[c] as number) - (spectrum[g] as number)
    const imG = (spectrum[c + 1] as number) - (spectrum[g + 1] as number)
    const reH = (spectrum[d] as number) - (spectrum[h] as number)
    const imH = (spectrum[d + 1] as number) - (spectrum[h + 1] as number)
    // The same turns by odd multiples of π/4 as in `splitEights`, the other way round, again with
    // one multiplication for each part.
    const re1 = (reF - imH - (imF + reH)) * diagonal
    const im1 = (imF + reH + (reF - imH)) * diagonal
    const re3 = -(imF - reH + (reF + imH)) * diagonal
    const im3 = (reF + imH - (imF - reH)) * diagonal
    values[i + 2] = reE - imG + re1
    values[i + 3] = imE + reG + im1
    values[i + 10] = reE - imG - re1
    values[i + 11] = imE + reG - im1
    values[i + 6] = reE + imG + re3
    values[i + 7] = imE - reG + im3
    values[i + 14] = reE + imG - re3
    values[i + 15] = imE - reG - im3
  }
}
