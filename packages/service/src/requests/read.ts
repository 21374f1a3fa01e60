import { isObject } from '@quavella/qutils/json'
import { type FieldErrors, ServiceError } from '../ServiceError.ts'

/** Reads one field of a request, or throws a `Refusal`. An absent field is `undefined`. */
export type Reader<Value> = (value: unknown) => Value

/** Why a field is refused; its message is answered. */
export class Refusal extends Error {}

type Values<Fields extends Record<string, Reader<unknown>>> = {
  [Name in keyof Fields]: Fields[Name] extends Reader<infer Value> ? Value : never
}

/** Reads a body, a query or path parameters; all refused fields are answered at once. Other fields are passed over. */
export function read<Fields extends Record<string, Reader<unknown>>>(
  source: unknown,
  fields: Fields,
): Values<Fields> {
  if (!isObject(source)) {
    throw new ServiceError('BadRequestException', 'An object is expected.')
  }
  const values: Record<string, unknown> = {}
  const errors: Record<string, string[]> = {}
  for (const [name, reader] of Object.entries(fields)) {
    try {
      values[name] = reader(Object.hasOwn(source, name) ? source[name] : undefined)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      errors[name] = [error.message]
    }
  }
  refuse(errors)
  return values as Values<Fields>
}

/** Refuses a request when any field has an error. */
export function refuse(errors: FieldErrors) {
  const names = Object.keys(errors)
  if (names.length === 0) return
  throw new ServiceError('ApiValidationException', `Refused: ${names.join(', ')}.`, errors)
}

/** A text of at most `length` characters, by default a line. */
export const textUpTo =
  (length: number): Reader<string> =>
  (value) => {
    if (typeof value !== 'string') throw new Refusal('A text is expected.')
    if (value.length > length) throw new Refusal(`At most ${length} characters are allowed.`)
    return value
  }
export const text = textUpTo(1000)

/** The id of a project, an instrument, a journal entry … as clients make them. */
export const id: Reader<string> = (value) => {
  if (typeof value === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(value)) return value
  throw new Refusal('An id is expected.')
}

/** A whole number or, since queries and forms have nothing else, its decimal text. */
export const integer: Reader<number> = (value) => {
  const number = typeof value === 'string' && /^-?\d+$/.test(value) ? Number(value) : value
  if (Number.isSafeInteger(number)) return number as number
  throw new Refusal('A whole number is expected.')
}

export const flag: Reader<boolean> = (value) => {
  if (typeof value === 'boolean') return value
  throw new Refusal('True or false is expected.')
}

/** A field that may be absent or null. */
export const optional =
  <Value>(reader: Reader<Value>): Reader<Value | undefined> =>
  (value) =>
    value === undefined || value === null ? undefined : reader(value)

export const oneOf =
  <const Value extends string>(...values: Value[]): Reader<Value> =>
  (value) => {
    if (values.includes(value as Value)) return value as Value
    throw new Refusal(`One of these is expected: ${values.join(', ')}.`)
  }

/** A list of at most `length` items. */
export const listUpTo =
  <Value>(length: number, reader: Reader<Value>): Reader<Value[]> =>
  (value) => {
    if (!Array.isArray(value)) throw new Refusal('A list is expected.')
    if (value.length > length) throw new Refusal(`At most ${length} items are allowed.`)
    return value.map((item) => reader(item))
  }

/** An object inside a field. */
export const object =
  <Fields extends Record<string, Reader<unknown>>>(fields: Fields): Reader<Values<Fields>> =>
  (value) => {
    try {
      return read(value, fields)
    } catch (error) {
      throw error instanceof ServiceError ? new Refusal(error.message) : error
    }
  }
