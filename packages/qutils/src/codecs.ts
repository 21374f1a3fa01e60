import { isObject, type Json, type JsonObject } from './json.ts'

/** Writes a value of one kind as JSON, and reads it back; what does not fit throws, either way. */
export interface Codec<Value> {
  write(value: Value): Json
  read(json: Json | undefined): Value
}

/** A JSON value of one kind that stands for itself. */
const plain = <Value extends Json>(kind: string, fits: (json: unknown) => boolean): Codec<Value> => {
  const check = (json: unknown): Value => {
    if (!fits(json))
      throw new TypeError(`Not ${kind}: ${typeof json === 'number' ? json : JSON.stringify(json)}`)
    return json as Value
  }
  return { write: check, read: check }
}

export const text = plain<string>('a text', (json) => typeof json === 'string')
export const flag = plain<boolean>('a truth value', (json) => typeof json === 'boolean')
/** Finite: JSON has no other numbers, and would write null. */
export const number = plain<number>('a number', Number.isFinite)
export const integer = plain<number>('an integer', Number.isInteger)

/** An absent value is written as null; null and a missing key both read as absent. */
export const optional = <Value>(codec: Codec<Value>): Codec<Value | undefined> => ({
  write: (value) => (value === undefined ? null : codec.write(value)),
  read: (json) => (json === undefined || json === null ? undefined : codec.read(json)),
})

export const list = <Value>(codec: Codec<Value>): Codec<readonly Value[]> => ({
  write: (values) => values.map(codec.write),
  read(json) {
    if (!Array.isArray(json)) throw new TypeError(`Not a list: ${JSON.stringify(json)}`)
    return json.map((element: Json) => codec.read(element))
  },
})

export const object = plain<JsonObject>('an object', isObject)

/** Writes a value as members of an object of its own choosing, and reads it from them. */
export interface Members<Value> {
  toMembers(value: Value): JsonObject
  fromMembers(form: JsonObject): Value
}

/** A value under another name than its field's. */
export const named = <Value>(name: string, codec: Codec<Value>): Members<Value> => ({
  toMembers: (value) => ({ [name]: codec.write(value) }),
  fromMembers: (form) => codec.read(form[name]),
})
