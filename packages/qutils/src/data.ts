import { sameFields } from './equals.ts'

interface Copyable<Fields> {
  /** The same value with the given fields replaced; a field given as `undefined` is cleared. */
  copy(changes: Partial<Fields>): this
}

abstract class Data {
  constructor(fields: object) {
    Object.assign(this, fields)
  }

  copy(changes: object): this {
    return new (this.constructor as new (fields: object) => this)({ ...this, ...changes })
  }
}

type DataClass = abstract new (fields: object) => object

/** The base class of an immutable value with these fields; `base` adds what a family of values shares. */
export const data = <Fields extends object>(base: DataClass = Data) =>
  base as unknown as abstract new (
    fields: Fields,
  ) => Readonly<Fields> & Copyable<Fields>

/** Values that are equal when all their fields are. */
export abstract class ValueData extends Data {
  equals(other: unknown): boolean {
    return sameFields(this, other)
  }
}

/** As `data`, for values that are equal when all their fields are. */
export const valueData = <Fields extends object>() =>
  data<Fields>(ValueData) as abstract new (
    fields: Fields,
  ) => Readonly<Fields> & Copyable<Fields> & ValueData
