import type { Stock } from '../Stock.ts'
import type { Curve } from './curves.ts'

/** Beyond it a curve stays level. */
const reach = 8
/** A curve is straight from one step to the next. */
export const stepsPerUnit = 256
const lastStep = 2 * reach * stepsPerUnit
/** Where silence stands. */
export const middleStep = reach * stepsPerUnit

/**
 * A curve ready for use. What is kept of it is the area under the area under it: for each step the four coefficients of a
 * cubic, from which the area and the curve itself follow.
 */
export type Bend = Float64Array<ArrayBuffer>

export const bendFrom = (stock: Stock, curve: Curve): Bend =>
  stock.table(`bend ${curve.id}`, () => {
    const bend = new Float64Array(4 * (lastStep + 1))
    // The first and the last step are level, so that they go on for ever.
    const valueAt = (step: number) => curve(Math.max(1, Math.min(lastStep, step)) / stepsPerUnit - reach)
    let area = 0
    let areaOfArea = 0
    for (let step = 0; step <= lastStep; step++) {
      const value = valueAt(step)
      const next = valueAt(step + 1)
      bend.set([areaOfArea, area, value / 2, (next - value) / 6], 4 * step)
      areaOfArea += area + value / 3 + next / 6
      area += (value + next) / 2
    }
    return bend
  })

/** What becomes of a sample. */
export function bendSample(bend: Bend, sample: number): number {
  const place = Math.max(0, Math.min(lastStep, sample * stepsPerUnit + middleStep))
  const step = Math.floor(place)
  return 2 * (bend[4 * step + 2] as number) + 6 * (bend[4 * step + 3] as number) * (place - step)
}
