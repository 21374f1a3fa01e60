import { isObject, type Json } from '@quavella/qutils/json'

const numbers = [Number.MAX_VALUE, -Number.MAX_VALUE, 2 ** 53, 5e-324, 0, -1]
const texts = ['', '__proto__', 'a.b', '9', 'r']

/** A form once for each of its values and each that a broken client might send in its place. */
export function* spoil(json: Json): Generator<Json> {
  if (typeof json === 'number' || json === null) yield* numbers
  if (typeof json === 'string' || json === null) yield* texts
  if (Array.isArray(json)) {
    for (const [index, element] of json.entries()) {
      for (const spoilt of spoil(element)) yield json.with(index, spoilt)
    }
  }
  if (!isObject(json)) return
  for (const [name, member] of Object.entries(json)) {
    if (name !== 'type') for (const spoilt of spoil(member)) yield { ...json, [name]: spoilt }
  }
}
