/** Rounded to 10 decimal places, half away from zero; never −0. */
export const roundToPrecision = (value: number): number =>
  (Math.sign(value) * Math.round(Math.abs(value) * 1e10)) / 1e10 + 0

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
