import { type Codec, object, text } from '@quavella/qutils/codecs'
import { decodeWithExtraLogs, encodeJson, type Json } from '@quavella/qutils/json'

// biome-ignore lint/suspicious/noExplicitAny: a codec both takes and gives its value, so only any covers all
type Fields = Readonly<Record<string, Codec<any>>>

/** Codecs for members of a type of the contract, so that no name can be mistaken. */
export type MembersOf<Wire> = { readonly [Name in keyof Wire]?: Fields[string] }

type Values<Members extends Fields> = {
  readonly [Name in keyof Members]: Members[Name] extends Codec<infer Value> ? Value : never
}

/** What a codec reads. */
export type ReadBy<Reading> = Reading extends Codec<infer Value> ? Value : never

/** An object with a codec for each member; further members are passed over. */
export const record = <Members extends Fields>(members: Members): Codec<Values<Members>> => ({
  read(json) {
    const found = object.read(json)
    return mapMembers(members, (codec, name) => codec.read(found[name])) as Values<Members>
  },
  write: (values) => mapMembers(members, (codec, name) => codec.write(values[name])),
})

const mapMembers = <From, To>(
  members: Readonly<Record<string, From>>,
  change: (member: From, name: string) => To,
): Record<string, To> =>
  Object.fromEntries(Object.entries(members).map(([name, member]) => [name, change(member, name)]))

/** An object whose members are of one kind and named freely. */
export const dictionary = <Value>(codec: Codec<Value>): Codec<Readonly<Record<string, Value>>> => ({
  read: (json) => mapMembers(object.read(json), codec.read),
  write: (values) => mapMembers(values, codec.write),
})

/** Reads null and a missing member as `fallback`. */
export const or = <Value>(codec: Codec<Value>, fallback: Value): Codec<Value> => ({
  write: codec.write,
  read: (json) => (json === undefined || json === null ? fallback : codec.read(json)),
})

/** Any value in its text form; the service has sent numbers where texts are now. */
export const textForm: Codec<string> = {
  write: text.write,
  read: (json) => (typeof json === 'string' ? json : encodeJson(json ?? null)),
}

/** Milliseconds since the epoch, or an ISO 8601 text. */
export const time: Codec<Date> = {
  write: (date) => date.getTime(),
  read(json) {
    const date = typeof json === 'number' || typeof json === 'string' ? new Date(json) : undefined
    if (!date || Number.isNaN(date.getTime())) throw new TypeError(`Not a time: ${JSON.stringify(json)}`)
    return date
  },
}

/** JSON inside a JSON text. */
export const encoded = <Value>(codec: Codec<Value>): Codec<Value> => ({
  write: (value) => encodeJson(codec.write(value)),
  read: (json) => codec.read(decodeWithExtraLogs(text.read(json))),
})

/** A value that is looked up rather than carried: an unknown or missing one reads as `fallback`. */
export const oneOf = <Value extends Json>(values: readonly Value[], fallback: Value): Codec<Value> => ({
  write: (value) => value,
  read: (json) => values.find((value) => value === json) ?? fallback,
})
