/** To a whole number; never −0. */
export const roundHalfAway = (value: number): number => Math.sign(value) * Math.round(Math.abs(value)) + 0

/** Rounded to whole parts of one, 10 decimal places if not said otherwise; half away from zero. */
export const roundToPrecision = (value: number, partsOfOne = 1e10): number =>
  roundHalfAway(value * partsOfOne) / partsOfOne

/** `low` where the limits cross. */
export const clamp = (value: number, low: number, high: number): number =>
  Math.max(low, Math.min(value, high))

/** Reads a whole decimal number and nothing else: no blanks, fractions or trailing text. */
export const parseInteger = (text: string): number => parse(text, /^[+-]?\d+$/, 'an integer')

/** Reads a decimal number and nothing else: no empty text, hexadecimal digits or trailing text. */
export const parseNumber = (text: string): number =>
  parse(text, /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i, 'a number')

function parse(text: string, form: RegExp, kind: string): number {
  const value = Number(text)
  // Digits can say more than a number holds: 1e999.
  if (!form.test(text) || !Number.isFinite(value)) throw new SyntaxError(`Not ${kind}: ${text}`)
  return value
}

/** A real number's text, which shows a fraction even for whole values: 2.0. */
export function formatReal(value: number): string {
  const text = String(value)
  // From 1e21 on, whole numbers have an exponent.
  return Number.isInteger(value) && !text.includes('e') ? `${text}.0` : text
}
