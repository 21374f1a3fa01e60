import { decodeWithExtraLogs, encodeJson, isObject, type Json, type JsonObject } from './json.ts'

/**
 * Writes a value of one kind as JSON, and reads it back; what does not fit throws. One vocabulary reads stored
 * projects, journals, requests and answers.
 */
export interface Codec<Value> {
  write(value: Value): Json
  read(json: Json | undefined): Value
}

/** What a codec reads. */
export type ReadBy<Reading> = Reading extends Codec<infer Value> ? Value : never

/** Something that does not fit. The message shows it; `expected` does not, so it may be told to strangers. */
export class Misfit extends TypeError {
  /** What would have fitted: "a text". */
  readonly expected: string

  constructor(expected: string, message: string) {
    super(message)
    this.expected = expected
  }
}

const misfit = (expected: string, json: unknown) => {
  const shown = typeof json === 'number' ? String(json) : String(JSON.stringify(json))
  return new Misfit(expected, `Not ${expected}: ${shown.slice(0, 200)}`)
}

/** A JSON value of one kind that stands for itself. */
const plain = <Value extends Json>(kind: string, fits: (json: unknown) => boolean): Codec<Value> => {
  const check = (json: unknown): Value => {
    if (!fits(json)) throw misfit(kind, json)
    return json as Value
  }
  return { write: check, read: check }
}

export const text = plain<string>('a text', (json) => typeof json === 'string')
export const flag = plain<boolean>('a truth value', (json) => typeof json === 'boolean')
/** Finite: JSON has no other numbers, and would write null. */
export const number = plain<number>('a number', Number.isFinite)
export const integer = plain<number>('an integer', Number.isInteger)
export const object = plain<JsonObject>('an object', isObject)

/** One of a few values; any other is refused. */
export const oneOf = <const Values extends readonly (string | number | boolean | null)[]>(
  ...values: Values
): Codec<Values[number]> =>
  plain(`one of ${values.map((value) => JSON.stringify(value)).join(', ')}`, (json) =>
    values.includes(json as Values[number]),
  )

/** Refuses more when it reads: `only(text, 'a name', (name) => name !== '')`. */
export const only = <Value>(
  codec: Codec<Value>,
  kind: string,
  fits: (value: Value) => boolean,
): Codec<Value> => ({
  write: codec.write,
  read(json) {
    const value = codec.read(json)
    if (!fits(value)) throw misfit(kind, json)
    return value
  },
})

export const textUpTo = (length: number): Codec<string> =>
  only(text, `a text of at most ${length} characters`, (value) => value.length <= length)

export const listUpTo = <Value>(length: number, codec: Codec<Value>): Codec<readonly Value[]> =>
  only(list(codec), `a list of at most ${length}`, (values) => values.length <= length)

/** An absent value is written as null; null and a missing key both read as absent. */
export const optional = <Value>(codec: Codec<Value>): Codec<Value | undefined> => ({
  write: (value) => (value === undefined ? null : codec.write(value)),
  read: (json) => (json === undefined || json === null ? undefined : codec.read(json)),
})

/** Reads null and a missing key as `fallback`. */
export const or = <Value>(codec: Codec<Value>, fallback: Value): Codec<Value> => ({
  write: codec.write,
  read: (json) => (json === undefined || json === null ? fallback : codec.read(json)),
})

export const list = <Value>(codec: Codec<Value>): Codec<readonly Value[]> => ({
  write: (values) => values.map(codec.write),
  read(json) {
    if (!Array.isArray(json)) throw misfit('a list', json)
    return json.map((element: Json) => codec.read(element))
  },
})

// biome-ignore lint/suspicious/noExplicitAny: a codec both takes and gives its value, so only any covers all
type AnyCodec = Codec<any>
export type Codecs = Readonly<Record<string, AnyCodec>>

/** A list with a codec for each place; further ones are passed over. */
export const tuple = <const Places extends readonly AnyCodec[]>(
  ...places: Places
): Codec<{ readonly [Place in keyof Places]: ReadBy<Places[Place]> }> => ({
  write: (values) => places.map((codec, place) => codec.write(values[place])),
  read(json) {
    if (!Array.isArray(json)) throw misfit('a list', json)
    return places.map((codec, place) => codec.read(json[place])) as never
  },
})

/** Codecs for members of a known type, so that no name can be mistaken: `{ … } satisfies MembersOf<User1>`. */
export type MembersOf<Known> = { readonly [Name in keyof Known]?: AnyCodec }

export type Values<Members extends Codecs> = { readonly [Name in keyof Members]: ReadBy<Members[Name]> }

/** The members of a record that do not fit, all of them. */
export class Misfits extends Misfit {
  /** What would have fitted, by the names of the members. */
  readonly members: Readonly<Record<string, string>>

  constructor(misfits: readonly (readonly [name: string, misfit: Misfit])[]) {
    const members = misfits.map(([name, { expected }]) => [name, expected] as const)
    super(
      `an object with ${members.map(([name, expected]) => `${expected} as "${name}"`).join(', ')}`,
      misfits.map(([name, { message }]) => `"${name}": ${message}`).join(', '),
    )
    this.members = Object.fromEntries(members)
  }
}

/** An object with a codec for each member; further members are passed over. */
export const record = <Members extends Codecs>(members: Members): Codec<Values<Members>> => ({
  write: (values) => mapMembers(members, (codec, name) => codec.write(values[name])),
  read(json) {
    const found = object.read(json)
    const misfits: [string, Misfit][] = []
    const values = mapMembers(members, (codec, name) => {
      try {
        return codec.read(found[name])
      } catch (error) {
        if (!(error instanceof Misfit)) throw error
        return misfits.push([name, error])
      }
    })
    if (misfits.length > 0) throw new Misfits(misfits)
    return values as Values<Members>
  },
})

const mapMembers = <From, To>(
  members: Readonly<Record<string, From>>,
  change: (member: From, name: string) => To,
): Record<string, To> =>
  Object.fromEntries(Object.entries(members).map(([name, member]) => [name, change(member, name)]))

/** An object whose members are of one kind and named freely. */
export const dictionary = <Value>(codec: Codec<Value>): Codec<Readonly<Record<string, Value>>> => ({
  write: (values) => mapMembers(values, codec.write),
  read: (json) => mapMembers(object.read(json), codec.read),
})

/** Milliseconds since the epoch, or an ISO 8601 text. */
export const time: Codec<Date> = {
  write: (date) => date.getTime(),
  read(json) {
    const date = typeof json === 'number' || typeof json === 'string' ? new Date(json) : undefined
    if (!date || Number.isNaN(date.getTime())) throw misfit('a time', json)
    return date
  },
}

/** JSON inside a JSON text. */
export const encoded = <Value>(codec: Codec<Value>): Codec<Value> => ({
  write: (value) => encodeJson(codec.write(value)),
  read: (json) => codec.read(decodeWithExtraLogs(text.read(json))),
})

/** Any value in its text form; what others store may have numbers where texts belong. */
export const textForm: Codec<string> = {
  write: text.write,
  read: (json) => (typeof json === 'string' ? json : encodeJson(json ?? null)),
}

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
