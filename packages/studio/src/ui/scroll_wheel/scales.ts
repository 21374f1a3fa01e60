import { equals } from '@quavella/qutils/equals'
import { clamp, roundHalfAway, roundToPrecision } from '@quavella/qutils/numbers'
import type { WheelScale } from './Wheel.ts'

/** The pixels from one tick of a number wheel to the next. */
export const tickWidth = 7
/** Every so many ticks there is a label. */
export const ticksPerLabel = 10

export function itemScale<Item>(items: readonly Item[], itemWidth: number): WheelScale<Item> {
  const last = items.length - 1
  const indexOf = (value: Item) =>
    Math.max(
      items.findIndex((item) => equals(item, value)),
      0,
    )
  const itemAt = (index: number) => items[clamp(index, 0, last)] as Item
  return {
    extent: last * itemWidth,
    offsetOf: (value) => indexOf(value) * itemWidth,
    valueAt: (offset) => itemAt(roundHalfAway(offset / itemWidth)),
    step: (value, steps) => itemAt(indexOf(value) + steps),
    clicks: () => true,
    snaps: true,
    reportsRest: false,
  }
}

interface NumberRange {
  min: number
  max: number
  step: number
  /** Values between the steps count too. */
  continuous: boolean
}

export function numberScale({ min, max, step, continuous }: NumberRange): WheelScale<number> {
  const within = (value: number) => roundToPrecision(clamp(value, min, max))
  const toStep = (value: number) => within(roundHalfAway(value / step) * step)
  return {
    extent: ((max - min) / step) * tickWidth,
    offsetOf: (value) => ((clamp(value, min, max) - min) / step) * tickWidth,
    valueAt(offset) {
      const value = within(min + (offset * step) / tickWidth)
      return continuous ? value : toStep(value)
    },
    step: (value, steps) => toStep(value + steps * step),
    clicks: (from, to) => Math.trunc(from) !== Math.trunc(to),
    snaps: !continuous,
    reportsRest: true,
  }
}

/** With so many digits after the point, halves rounded away from zero, and no "-0". */
export function formatDecimals(value: number, decimals: number): string {
  const unit = 10 ** decimals
  return (roundHalfAway(roundToPrecision(value * unit)) / unit + 0).toFixed(decimals)
}
