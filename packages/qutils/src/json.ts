import { Log } from '@quavella/qlogger/Log'

/**
 * A JSON value. Objects whose member order counts are maps: a plain object would move members
 * with number-like names to the front.
 */
export type Json = null | boolean | number | string | readonly Json[] | JsonObject | ReadonlyMap<string, Json>

export interface JsonObject {
  readonly [name: string]: Json
}

/** Whether a value from outside is a JSON object. */
export const isObject = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The JSON text of a value, with the members in their order. What JSON cannot hold is refused, not turned into null. */
export function encodeJson(value: Json): string {
  if (typeof value === 'number' && !Number.isFinite(value))
    throw new RangeError(`Not a JSON number: ${value}`)
  if (value === undefined) throw new TypeError('Not a JSON value: undefined')
  if (value === null || typeof value !== 'object') return JSON.stringify(value)
  if (Array.isArray(value)) return `[${value.map(encodeJson).join(',')}]`
  const members = value instanceof Map ? [...value] : Object.entries(value)
  return `{${members.map(([name, member]) => `${JSON.stringify(name)}:${encodeJson(member)}`).join(',')}}`
}

/** Decodes a JSON text; one that is broken is logged whole before the failure goes on. */
export function decodeWithExtraLogs(text: string): Json {
  try {
    return JSON.parse(text)
  } catch (error) {
    Log.debug(`Failed parsing: ${text}`, error)
    throw error
  }
}
