import { sincCurve } from '../dsp/sincCurve.ts'

/** Gives a recording at half its rate, without what has no place there. */
interface Halver {
  /** A sample at half the rate follows from so many on each side, of which every other counts for nothing. */
  readonly reach: number
  /** Writes `count` samples. The first lies at index `origin + reach` of `from`, which `into` may be too. */
  halve(from: Float32Array, origin: number, into: Float32Array, count: number): void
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

function halveSharply(from: Float32Array, origin: number, into: Float32Array, count: number): void {
  const w1 = sharpWeights[0] as number
  const w3 = sharpWeights[1] as number
  const w5 = sharpWeights[2] as number
  const w7 = sharpWeights[3] as number
  const w9 = sharpWeights[4] as number
  const w11 = sharpWeights[5] as number
  const w13 = sharpWeights[6] as number
  const w15 = sharpWeights[7] as number
  let a = from[origin] as number
  let b = from[origin + 2] as number
  let c = from[origin + 4] as number
  let d = from[origin + 6] as number
  let e = from[origin + 8] as number
  let f = from[origin + 10] as number
  let g = from[origin + 12] as number
  let h = from[origin + 14] as number
  let i = from[origin + 16] as number
  let j = from[origin + 18] as number
  let k = from[origin + 20] as number
  let l = from[origin + 22] as number
  let m = from[origin + 24] as number
  let n = from[origin + 26] as number
  let o = from[origin + 28] as number
  for (let done = 0, middle = origin + 15; done < count; done++, middle += 2) {
    const p = from[middle + 15] as number
    into[done] =
      (from[middle] as number) / 2 +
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

function halveGently(from: Float32Array, origin: number, into: Float32Array, count: number): void {
  const w1 = gentleWeights[0] as number
  const w3 = gentleWeights[1] as number
  const w5 = gentleWeights[2] as number
  const w7 = gentleWeights[3] as number
  const w9 = gentleWeights[4] as number
  let a = from[origin] as number
  let b = from[origin + 2] as number
  let c = from[origin + 4] as number
  let d = from[origin + 6] as number
  let e = from[origin + 8] as number
  let f = from[origin + 10] as number
  let g = from[origin + 12] as number
  let h = from[origin + 14] as number
  let i = from[origin + 16] as number
  for (let done = 0, middle = origin + 9; done < count; done++, middle += 2) {
    const j = from[middle + 9] as number
    into[done] =
      (from[middle] as number) / 2 +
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
