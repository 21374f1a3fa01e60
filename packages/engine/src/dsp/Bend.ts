import type { Curve } from './curves.ts'
import type { Stock } from './Stock.ts'

/** Beyond it a curve stays level. */
const reach = 8
/** A curve is straight from one step to the next. */
export const stepsPerUnit = 256
export const lastStep = 2 * reach * stepsPerUnit
/** Where silence stands. */
export const middleStep = reach * stepsPerUnit

/**
 * A curve ready for use. For each step: its value, its rise to the next step, the area under it up to here, and the area
 * under that area.
 */
export type Bend = Float64Array<ArrayBuffer>

export const bendFrom = (stock: Stock, curve: Curve): Bend =>
  stock.table(`bend ${curve.id}`, () => {
    const bend = new Float64Array(4 * (lastStep + 1))
    let value = curve(-reach)
    let area = 0
    let areaOfArea = 0
    for (let step = 0; step <= lastStep; step++) {
      const next = curve(Math.min(reach, (step + 1) / stepsPerUnit - reach))
      bend.set([value, next - value, area, areaOfArea], 4 * step)
      areaOfArea += area + value / 3 + next / 6
      area += (value + next) / 2
      value = next
    }
    return bend
  })

/** What becomes of a sample. */
export function bendSample(bend: Bend, sample: number): number {
  const place = Math.max(0, Math.min(lastStep, sample * stepsPerUnit + middleStep))
  const step = Math.floor(place)
  return (bend[4 * step] as number) + (bend[4 * step + 1] as number) * (place - step)
}
