import { Log } from '@quavella/qlogger/Log'

/** A JSON value. The order of an object's members means nothing: those with number-like names come first. */
export type Json = null | boolean | number | string | readonly Json[] | JsonObject

export interface JsonObject {
  readonly [name: string]: Json
}

/** Whether a value from outside is a JSON object. A map is none: it would read as an object without members. */
export const isObject = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Map)

/**
 * Whether it has more levels, by itself more than anything needs. What is nested thousands of times can be read, but never
 * be written again.
 */
export const isDeeper = (value: unknown, levels = 100): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((member) => isDeeper(member, levels - 1)))

/** The JSON text of a value. What JSON cannot hold is refused, not turned into null or left out. */
export const encodeJson = (value: Json): string =>
  JSON.stringify(value, (_name, member: unknown) => {
    const isBroken = typeof member === 'number' && !Number.isFinite(member)
    if (isBroken || member === undefined || member instanceof Map) {
      throw new TypeError(`Not a JSON value: ${member}`)
    }
    return member
  })

/** Decodes a JSON text; one that is broken, or nested too deep, is logged whole before the failure goes on. */
export function decodeWithExtraLogs(text: string): Json {
  try {
    const json: Json = JSON.parse(text)
    if (isDeeper(json)) throw new TypeError('Nested too deep')
    return json
  } catch (error) {
    Log.debug(`Failed parsing: ${text}`, error)
    throw error
  }
}
