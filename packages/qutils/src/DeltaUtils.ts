import { Log } from '@quavella/qlogger/Log'
import { encodeJson, type Json, type JsonObject } from './json.ts'
import { parseInteger } from './numbers.ts'

/** A JSON object that may be changed in place. */
export type MutableJsonObject = { [name: string]: Json }

/**
 * The members of `before` that `after` holds with another value, nested objects and lists as deltas in turn.
 * Members that only one of the two holds are left out.
 */
export function generateMapDelta(before: JsonObject, after: JsonObject): MutableJsonObject {
  const delta: MutableJsonObject = {}
  for (const [name, value] of Object.entries(after)) {
    if (Object.hasOwn(before, name)) recordChange(delta, name, before[name] as Json, value)
  }
  return delta
}

/** The whole new list when it is shorter than the old one, else its changed and added elements by index. */
function generateListDelta(before: readonly Json[], after: readonly Json[]): Json {
  if (after.length < before.length) return after
  const delta: MutableJsonObject = {}
  for (const [index, value] of after.entries()) {
    if (index < before.length) recordChange(delta, String(index), before[index] as Json, value)
    else delta[index] = value
  }
  return delta
}

/** Changes the target in place. */
export function applyDeltaToMap(delta: JsonObject, target: MutableJsonObject): void {
  for (const [name, value] of Object.entries(delta)) {
    if (Object.hasOwn(target, name) && isCollection(value)) {
      applyDeltaToCollection(value, target[name] as Json)
    } else target[name] = value
  }
}

function recordChange(delta: MutableJsonObject, name: string, before: Json, after: Json): void {
  if (before === after) return
  const change = generateCollectionDelta(before, after) ?? after
  // An object without members says that nothing changed; an empty list, that the list was emptied.
  if (!isObject(change) || Object.keys(change).length > 0) delta[name] = change
}

function generateCollectionDelta(before: Json, after: Json): Json | undefined {
  if (isObject(before) && isObject(after)) return generateMapDelta(before, after)
  if (isList(before) && isList(after)) return generateListDelta(before, after)
  return undefined
}

function applyDeltaToCollection(delta: MutableJsonObject | Json[], target: Json): void {
  if (isObject(delta) && isObject(target)) applyDeltaToMap(delta, target)
  else if (isList(target)) applyDeltaToList(delta, target)
  else {
    Log.warn(
      `Type mismatch: Attempting to applyDeltaToMap with delta ${encodeJson(delta)}, which is a ${typeName(delta)}, ` +
        `into the target, which is a ${typeName(target)}.`,
    )
  }
}

/** Of a delta by index, null removes an element, and an index behind the end appends. */
function applyDeltaToList(delta: JsonObject | readonly Json[], target: Json[]): void {
  if (isList(delta)) {
    target.splice(0, target.length, ...delta)
    return
  }
  for (const [key, value] of Object.entries(delta)) {
    const index = parseInteger(key)
    if (index < 0) throw new RangeError(`Not a list index: ${key}`)
    if (index >= target.length) {
      if (value !== null) target.push(value)
    } else if (value === null) target.splice(index, 1)
    else if (isCollection(value)) applyDeltaToCollection(value, target[index] as Json)
    else target[index] = value
  }
}

const isList = (value: Json | JsonObject | readonly Json[]): value is Json[] => Array.isArray(value)
const isCollection = (value: Json): value is MutableJsonObject | Json[] => isList(value) || isObject(value)
const isObject = (value: Json): value is MutableJsonObject =>
  typeof value === 'object' && value !== null && !isList(value)
const typeName = (value: Json): string =>
  isList(value) ? 'list' : isObject(value) ? 'map' : value === null ? 'null' : typeof value
