import { formatReal, parseNumber } from '@quavella/qutils/numbers'

/** A number that is stored as a text, where 1 and 1.0 are kept apart. They are equal all the same. */
export class Numeral {
  readonly value: number
  private readonly text: string

  private constructor(value: number, text: string) {
    this.value = value
    this.text = text
  }

  static integer(value: number): Numeral {
    return new Numeral(value, String(value))
  }

  static real(value: number): Numeral {
    return new Numeral(value, formatReal(value))
  }

  static parse(text: string): Numeral {
    const value = parseNumber(text)
    return /^[+-]?\d+$/.test(text) ? Numeral.integer(value) : Numeral.real(value)
  }

  equals(other: unknown): boolean {
    return other instanceof Numeral && other.value === this.value
  }

  toString(): string {
    return this.text
  }
}
