import { sincCurve } from '../dsp/sincCurve.ts'
import { kernelSamples } from '../kernels/kernels.ts'

/** So many places between two samples have weights of their own. What lies between is 70 dB away at the most. */
export const places = 2048

/** Weights by which samples between those of a recording follow from their neighbours. */
export interface Curve {
  /** The highest speed at which nothing folds back. */
  readonly speed: number
  /** Four, eight, twelve and so on. */
  readonly taps: number
  /** A row for each place. */
  readonly weights: Float32Array
}

/** As far before a sample as after one, the weights are the same the other way round. */
function makeCurve(speed: number, taps: number, weigh: (place: number) => Float64Array): Curve {
  const weights = kernelSamples(places * taps)
  for (let place = 0; place <= places / 2; place++) {
    const row = weigh(place / places)
    weights.set(row, place * taps)
    if (place > 0) weights.set(row.reverse(), (places - place) * taps)
  }
  return { speed, taps, weights }
}

/** `cutoff` keeps what is played faster from folding back. */
const bySinc = (taps: number, cutoff: number, steepness: number) => {
  const curve = sincCurve(taps / 2, cutoff, steepness)
  return (place: number) => {
    // The engine starts with 200,000 of them: `Float64Array.from` would take twice as long.
    const weights = new Float64Array(taps)
    let sum = 0
    for (let tap = 0; tap < taps; tap++) sum += weights[tap] = curve(tap - taps / 2 + 1 - place)
    for (let tap = 0; tap < taps; tap++) weights[tap] = (weights[tap] as number) / sum
    return weights
  }
}

/** The cubic curve through four samples. */
const byCubic = (place: number) =>
  Float64Array.of(
    (-place * (place - 1) * (place - 2)) / 6,
    ((place + 1) * (place - 1) * (place - 2)) / 2,
    (-(place + 1) * place * (place - 2)) / 2,
    ((place + 1) * place * (place - 1)) / 6,
  )

/** Zero crossings of the interpolation curve on each side. */
const reach = 8

/** Good enough for every sound, up to the speed of each. */
export const sharpCurves = [1, 1.06, 1.125, 1.19, 1.26, 1.41, 1.68, 2].map((speed) => {
  const taps = 4 * Math.ceil((reach * speed - 1) / 2)
  return makeCurve(speed, taps, bySinc(taps, 0.94 / speed, 7))
})

/** Most sounds have so little in their highest octaves that less work is enough for them. */
const weighLightly = [byCubic, bySinc(8, 1, 8)]
export const lightCurves = weighLightly.map((weigh) => makeCurve(1.26, weigh(0).length, weigh))

/** What each of them gets wrong in the middle between two samples, where it errs the most: weights for one side. */
const errors = weighLightly.map((weigh) => {
  const exact = bySinc(2 * reach, 1, 8)(0.5).subarray(reach)
  const middle = weigh(0.5)
  return exact.map((weight, i) => weight - (middle[middle.length / 2 + i] ?? 0))
})
const greatestError = 0.0005
const inaudible = 0.00001

/** Tries out whether the light curve `index` is good enough for samples `from` up to `to`. */
export function isEnough(index: number, samples: Float32Array, from: number, to: number): boolean {
  const weights = errors[index] as Float64Array
  let loudest = 0
  let worst = 0
  // Each try hears the samples around it: no click hides between two of them.
  for (let i = from + reach - 1; i < to - reach; i += 2 * reach + 1) {
    let error = 0
    for (let j = 0; j < reach; j++)
      error += (weights[j] as number) * ((samples[i - j] as number) + (samples[i + 1 + j] as number))
    worst = Math.max(worst, Math.abs(error))
    loudest = Math.max(loudest, Math.abs(samples[i] as number))
  }
  return worst <= greatestError * loudest + inaudible
}
