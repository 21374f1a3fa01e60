import { linearToDb } from '@quavella/qutils/DbConversionHelpers'

/** The short text that a control shows for a value. */
export type Formatter = (value: number) => string

const fixed =
  (decimals: number, unit = ''): Formatter =>
  (value) =>
    value.toFixed(decimals) + unit

export const formatter0 = fixed(0)
export const formatter1 = fixed(1)
export const formatter2 = fixed(2)
export const formatter3 = fixed(3)
export const formatter03: Formatter = (value) => value.toFixed(Math.abs(value) >= 10 ? 0 : 3)

const formatterPercent0Raw: Formatter = (value) => formatter0(value * 100)
export const formatterPercent0: Formatter = (value) => `${formatterPercent0Raw(value)} %`
export const formatterPercent1: Formatter = (value) => `${formatter1(value * 100)} %`

export const formatterDb = fixed(1, ' dB')
export const formatterVolDb: Formatter = (value) => (value > 0 ? '+' : '') + formatterDb(value)
export const formatterLinearGainToDb: Formatter = (gain) => formatterDb(linearToDb(gain))

/** From 0, hard left, to 1, hard right. */
export const formatterPan: Formatter = (value) => {
  if (value === 0.5) return '0'
  return `${Math.round(Math.abs(value - 0.5) * 200)} ${value < 0.5 ? 'L' : 'R'}`
}

export const formatterBool: Formatter = (value) => (value === 1 ? 'on' : 'off')

export const formatterHz0 = fixed(0, ' Hz')
export const formatterHz1 = fixed(1, ' Hz')
const formatterHz2 = fixed(2, ' Hz')
export const formatterHz: Formatter = (value) => {
  if (value >= 10_000) return `${formatter1(value / 1000)} kHz`
  if (value >= 100) return formatterHz0(value)
  return value >= 10 ? formatterHz1(value) : formatterHz2(value)
}
/** A filter at the end of its range lets everything pass. */
export const formatterHzWithTolerance: Formatter = (value) =>
  value <= 22 || value >= 200_000 / 11 ? 'OFF' : formatterHz(value)

export const formatterPosition = fixed(0, '°')
/** Takes seconds. */
export const formatterMs: Formatter = (value) =>
  `${(value * 1000).toFixed(Math.abs(value) >= 0.01 ? 0 : 1)} ms`
export const formatter0Semitones = fixed(0, ' st')
export const formatter1Semitones = fixed(1, ' st')
export const formatterRatio: Formatter = (value) => `${value.toFixed(value >= 10 ? 0 : 1)} : 1`
export const formatterMultiplier = fixed(0, 'x')
export const formatterBit = fixed(0, ' bit')
export const formatter2Beats = fixed(2, ' beats')

const shareOf =
  (formatter: Formatter) =>
  (min: number, max: number): Formatter =>
  (value) =>
    formatter((value - min) / (max - min))

export const formatterFromMinMax = shareOf(formatter2)
export const formatterFromMinMaxPercent0 = shareOf(formatterPercent0)
export const formatterFromMinMaxPercent1 = shareOf(formatterPercent1)

/** The share of the way from `min` to +6 dB, the top of the channel faders. */
export const getNormalizedFormatter = (min: number): Formatter => formatterFromMinMaxPercent0(min, 6)

/** For a parameter kept as a position 0 to 1 that stands for a value between `min` and `max`. */
export const getDenormalizedFormatter =
  (formatter: Formatter, min: number, max: number): Formatter =>
  (position) =>
    formatter(min + position * (max - min))
