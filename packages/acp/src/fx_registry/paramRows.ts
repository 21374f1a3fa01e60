import {
  type Formatter,
  formatter2Beats,
  formatterDb,
  formatterFromMinMax,
  formatterFromMinMaxPercent1,
  formatterHz,
  formatterMs,
  formatterPercent0,
  formatterVolDb,
  getDenormalizedFormatter,
} from '@quavella/qparam/formatters'
import { ParamFactory } from '@quavella/qparam/ParamFactory'
import { paramSlopeExpFrom, paramSlopeExpFromBase } from '@quavella/qparam/ParamSlope'

type ParamRow = NonNullable<ConstructorParameters<typeof ParamFactory>[1]>

/** Parameters by name, in their order. What a row leaves out is as in `ParamFactory`: 0 to 1, from 0. */
export type ParamRows = Readonly<Record<string, ParamRow>>

export const toParams = (rows: ParamRows): ParamFactory[] =>
  Object.entries(rows).map(([name, row]) => new ParamFactory(name, row))

const shown = (formatter: Formatter) => (min: number, max: number, value: number) => ({
  min,
  max,
  value,
  formatter,
})

export const decibels = shown(formatterDb)
/** Decibels with their sign. */
export const volume = shown(formatterVolDb)
export const hertz = shown(formatterHz)
export const seconds = shown(formatterMs)

/** Hertz of which equal travel gives equal ratios. */
export const rate = (min: number, max: number, value: number) => ({
  ...hertz(min, max, value),
  slope: paramSlopeExpFrom(min, max),
})

/** 0 to 1 as a percentage. */
export const share = (value: number) => ({ value, formatter: formatterPercent0 })

/** Shown by its place in the range: as 0.00 to 1.00, or as a percentage. */
export const fraction = (min: number, max: number, value: number) =>
  shown(formatterFromMinMax(min, max))(min, max, value)
export const percentage = (min: number, max: number, value: number) =>
  shown(formatterFromMinMaxPercent1(min, max))(min, max, value)

/** Kept as a position 0 to 1 and shown as what lies there between `min` and `max`. */
export const position = (formatter: Formatter, min: number, max: number, value = 0.5) => ({
  value,
  formatter: getDenormalizedFormatter(formatter, min, max),
})

export const toggle = (on: boolean) => ({ type: 'Bool' as const, value: on ? 1 : 0 })

/** The index of one of the names, which only the sound engine knows. */
export const indexOf = (names: readonly string[], name: string) => ({
  max: names.length - 1,
  value: names.indexOf(name),
})

/** The index of one of the labels. */
export const choice = (...labels: string[]) => ({
  max: labels.length - 1,
  options: new Map(labels.map((label, index) => [label, index])),
})

/** Shows the label of the option that equals the value as a whole number, or else the first label. */
export const byLabel = (options: ReadonlyMap<string, number>, toWhole = Math.round) => ({
  options,
  formatter: (value: number) => {
    const labels = [...options.keys()]
    return labels.find((label) => options.get(label) === toWhole(value)) ?? (labels[0] as string)
  },
})

/** As `choice`, and shows the label. */
export function labelled(...labels: string[]) {
  const { max, options } = choice(...labels)
  return { max, ...byLabel(options) }
}

/** The time of a glide between notes, in beats. */
export const glideBeats = {
  min: 1 / 64,
  max: 4,
  value: 0.25,
  formatter: formatter2Beats,
  slope: paramSlopeExpFromBase(1 / 64, 4, 2),
}
