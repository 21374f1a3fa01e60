import { formatReal, parseNumber } from '@quavella/qutils/numbers'

/** A number that is stored as a text, where 1 and 1.0 are kept apart. They are equal all the same. */
export class Numeral {
  readonly value: number
  private readonly isReal: boolean

  private constructor(value: number, isReal: boolean) {
    this.value = value
    this.isReal = isReal
  }

  static integer(value: number): Numeral {
    return new Numeral(value, false)
  }

  static real(value: number): Numeral {
    return new Numeral(value, true)
  }

  static parse(text: string): Numeral {
    return new Numeral(parseNumber(text), !/^[+-]?\d+$/.test(text))
  }

  equals(other: unknown): boolean {
    return other instanceof Numeral && other.value === this.value
  }

  toString(): string {
    return this.isReal ? formatReal(this.value) : String(this.value)
  }
}
