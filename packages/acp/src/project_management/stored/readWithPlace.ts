import { object } from '@quavella/qutils/codecs'
import type { Json, JsonObject } from '@quavella/qutils/json'

/**
 * What `read` makes of a stored value. When it fails, the error begins with the path of the member that does not
 * fit: the one that the reader looked at last, which a second reading finds out.
 */
export function readWithPlace<Value>(stored: JsonObject, read: (stored: JsonObject) => Value): Value {
  try {
    return read(stored)
  } catch (error) {
    const place = findPlace(stored, read)
    throw new TypeError(`${place}: ${error instanceof Error ? error.message : error}`, { cause: error })
  }
}

function findPlace(stored: JsonObject, read: (stored: JsonObject) => unknown): string {
  let place = ''
  const watch = (json: Json, path: string): Json => {
    if (typeof json !== 'object' || json === null) return json
    return new Proxy(json, {
      get(target, name) {
        // Errors show the value: writing it out is not reading on.
        if (name === 'toJSON') return () => target
        const value = Reflect.get(target, name)
        if (typeof name === 'symbol' || name in Object.getPrototypeOf(target)) return value
        place = path ? `${path}.${name}` : name
        return watch(value, place)
      },
    })
  }

  try {
    read(watch(stored, '') as JsonObject)
  } catch {
    // It failed before.
  }
  return place
}

/** Looks at each member of a stored object just before it is read, so that `readWithPlace` finds it. */
export function readEach<Value>(
  stored: Json | undefined,
  read: (member: Json, name: string) => Value,
): Value[] {
  const members = object.read(stored)
  return Object.keys(members).map((name) => read(members[name] as Json, name))
}
