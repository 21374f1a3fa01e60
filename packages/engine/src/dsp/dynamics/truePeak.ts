import { sincCurve } from '../sincCurve.ts'

/** So many samples on either side have to be known. */
export const peakReach = 8

/** Of the samples on either side, from the nearest on, for the sound half-way between two. */
const weights = (() => {
  const curve = sincCurve(peakReach, 1, 5)
  const side = Float64Array.from({ length: peakReach }, (_, i) => curve(i + 0.5))
  const sum = 2 * side.reduce((total, weight) => total + weight)
  return side.map((weight) => weight / sum)
})()

/** How much too low the guess may be. */
const guessError = 1.3

/**
 * Raises the first number of `peak` to how far the sound itself goes on a short stretch of samples, if that is beyond it: a
 * wave may be higher between its samples than at any. A rough guess tells where, a closer look how high. To hand numbers
 * back and forth would leave waste behind with every block that anybody hears.
 */
export function findTruePeak(samples: Float32Array, from: number, to: number, peak: Float64Array): void {
  let highest = peak[0] as number
  let highestGuess = 0
  let place = from
  let before = samples[from - 1] as number
  let a = samples[from] as number
  let b = samples[from + 1] as number
  for (let i = from; i < to; i++) {
    const after = samples[i + 2] as number
    const guess = Math.abs(0.66 * (a + b) - 0.16 * (before + after))
    const here = Math.abs(a)
    if (here > highest) highest = here
    if (guess > highestGuess) {
      highestGuess = guess
      place = i
    }
    before = a
    a = b
    b = after
  }
  peak[0] = highest
  if (highestGuess * guessError > highest) lookBehind(samples, place, peak)
}

/** The top of the parabola through a sample, the sound half-way to the next one, and that, if it lies there. */
function lookBehind(samples: Float32Array, index: number, peak: Float64Array): void {
  const a = samples[index] as number
  const b = samples[index + 1] as number
  let middle = 0
  for (let i = 0; i < peakReach; i++)
    middle += (weights[i] as number) * ((samples[index - i] as number) + (samples[index + 1 + i] as number))
  const bend = 2 * middle - a - b
  const top = Math.abs(Math.abs(b - a) < 2 * Math.abs(bend) ? middle + (b - a) ** 2 / (8 * bend) : middle)
  if (top > (peak[0] as number)) peak[0] = top
}
