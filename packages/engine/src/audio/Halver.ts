import { sincCurve } from '../dsp/sincCurve.ts'

/** Gives a recording at half its rate, without what has no place there. */
interface Halver {
  /** A sample at half the rate follows from so many on each side, of which every other counts for nothing. */
  readonly reach: number
  /** Puts `count` samples in the place of twice as many, and as many more on each side as it reaches. */
  halve(samples: Float32Array, count: number): void
}

const sharpWeights = halfWeights(15, 16, 7)
const gentleWeights = halfWeights(9, 10.6, 8.25)

function halfWeights(reach: number, curveEnd: number, steepness: number): Float64Array {
  const curve = sincCurve(curveEnd, 0.5, steepness)
  const raw = Float64Array.from({ length: (reach + 1) / 2 }, (_, i) => curve(2 * i + 1))
  const sum = 4 * raw.reduce((total, weight) => total + weight)
  return raw.map((weight) => weight / sum)
}

export const sharpHalver: Halver = { reach: 15, halve: halveSharply }
/** For all halvings but the last, which takes away what this one leaves close to the edge. */
export const gentleHalver: Halver = { reach: 9, halve: halveGently }

// Each sample is read once and stays at hand as long as it counts: that takes two thirds of the time.

function halveSharply(samples: Float32Array, count: number): void {
  const w1 = sharpWeights[0] as number
  const w3 = sharpWeights[1] as number
  const w5 = sharpWeights[2] as number
  const w7 = sharpWeights[3] as number
  const w9 = sharpWeights[4] as number
  const w11 = sharpWeights[5] as number
  const w13 = sharpWeights[6] as number
  const w15 = sharpWeights[7] as number
  let a = samples[0] as number
  let b = samples[2] as number
  let c = samples[4] as number
  let d = samples[6] as number
  let e = samples[8] as number
  let f = samples[10] as number
  let g = samples[12] as number
  let h = samples[14] as number
  let i = samples[16] as number
  let j = samples[18] as number
  let k = samples[20] as number
  let l = samples[22] as number
  let m = samples[24] as number
  let n = samples[26] as number
  let o = samples[28] as number
  for (let done = 0, middle = 15; done < count; done++, middle += 2) {
    const p = samples[middle + 15] as number
    samples[done] =
      (samples[middle] as number) / 2 +
      (h + i) * w1 +
      (g + j) * w3 +
      ((f + k) * w5 + (e + l) * w7) +
      ((d + m) * w9 + (c + n) * w11 + ((b + o) * w13 + (a + p) * w15))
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
  }
}

function halveGently(samples: Float32Array, count: number): void {
  const w1 = gentleWeights[0] as number
  const w3 = gentleWeights[1] as number
  const w5 = gentleWeights[2] as number
  const w7 = gentleWeights[3] as number
  const w9 = gentleWeights[4] as number
  let a = samples[0] as number
  let b = samples[2] as number
  let c = samples[4] as number
  let d = samples[6] as number
  let e = samples[8] as number
  let f = samples[10] as number
  let g = samples[12] as number
  let h = samples[14] as number
  let i = samples[16] as number
  for (let done = 0, middle = 9; done < count; done++, middle += 2) {
    const j = samples[middle + 9] as number
    samples[done] =
      (samples[middle] as number) / 2 +
      (e + f) * w1 +
      (d + g) * w3 +
      ((c + h) * w5 + (b + i) * w7 + (a + j) * w9)
    a = b
    b = c
    c = d
    d = e
    e = f
    f = g
    g = h
    h = i
    i = j
  }
}
