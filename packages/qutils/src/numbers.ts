/** To a whole number; never −0. */
export const roundHalfAway = (value: number): number => Math.sign(value) * Math.round(Math.abs(value)) + 0

/** Rounded to whole parts of one, 10 decimal places if not said otherwise; half away from zero. */
export const roundToPrecision = (value: number, partsOfOne = 1e10): number =>
  roundHalfAway(value * partsOfOne) / partsOfOne

/** `low` where the limits cross. */
export const clamp = (value: number, low: number, high: number): number =>
  Math.max(low, Math.min(value, high))

/** Reads a whole decimal number and nothing else: no blanks, fractions or trailing text. */
export function parseInteger(text: string): number {
  if (!/^[+-]?\d+$/.test(text)) throw new SyntaxError(`Not an integer: ${text}`)
  return Number(text)
}

/** Reads a decimal number and nothing else: no empty text, hexadecimal digits or trailing text. */
export function parseNumber(text: string): number {
  if (!/^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i.test(text)) throw new SyntaxError(`Not a number: ${text}`)
  return Number(text)
}

/** A real number's text, which shows a fraction even for whole values: 2.0. */
export const formatReal = (value: number): string => (Number.isInteger(value) ? `${value}.0` : String(value))
