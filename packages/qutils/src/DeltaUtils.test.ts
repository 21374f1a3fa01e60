/*
 * Checks deltas in both directions: a table of document pairs fixes what generateMapDelta yields,
 * and applying that delta to the first document must give the second. Hand-written deltas then
 * cover application alone, such as mismatched kinds and refused list indexes. Console output is
 * mocked for the whole run, so the logged warning can be read back.
 */
import { afterEach, describe, expect, test, vi } from 'vitest'
import { applyDeltaToMap, generateMapDelta, type MutableJsonObject } from './DeltaUtils.ts'
import type { JsonObject } from './json.ts'

const written = vi.spyOn(console, 'log').mockImplementation(() => {})
// Clears the recorded calls but keeps the mock in place, so `lastCall` can only come from the
// running test.
afterEach(() => {
  written.mockClear()
})

const applied = (delta: JsonObject, target: MutableJsonObject) => {
  applyDeltaToMap(delta, target)
  return target
}

describe('a delta and its application', () => {
  // Each row holds name, before, after and delta. From [1, 2] to [1, 5, 7], index 1 differs and
  // index 2 is new, hence { 1: 5, 2: 7 }; a shorter list comes whole.
  test.each<[string, JsonObject, JsonObject, JsonObject]>([
    ['equal documents', { a: [1, { b: [] }] }, { a: [1, { b: [] }] }, {}],
    [
      'a changed leaf two levels deep',
      { a: { b: 1, c: { d: 2, e: 3 } } },
      { a: { b: 1, c: { d: 2, e: 4 } } },
      { a: { c: { e: 4 } } },
    ],
    ['a shorter list', { a: [1, 2, 3] }, { a: [1, 2] }, { a: [1, 2] }],
    ['an emptied list', { a: [1, 2, 3] }, { a: [] }, { a: [] }],
    ['a longer list', { a: [1, 2] }, { a: [1, 5, 7] }, { a: { 1: 5, 2: 7 } }],
    ['an element within a list', { a: [{ b: 1, c: 1 }] }, { a: [{ b: 2, c: 1 }] }, { a: { 0: { b: 2 } } }],
    ['a member set to null', { a: 'id' }, { a: null }, { a: null }],
  ])('%s', (_, before, after, delta) => {
    expect(generateMapDelta(before, after)).toEqual(delta)
    // Application works in place, so the clone keeps the row's own document unchanged.
    expect(applied(delta, structuredClone(before))).toEqual(after)
  })

  test('members that only one document has are left out', () => {
    expect(generateMapDelta({ a: 1, b: 2 }, { b: 3, c: 4 })).toEqual({ b: 3 })
  })
})

describe('applying', () => {
  test.each<[string, JsonObject, MutableJsonObject, JsonObject]>([
    ['null removes an element', { a: { 0: null } }, { a: [1, 2] }, { a: [2] }],
    ['null behind the end does nothing', { a: { 5: null } }, { a: [1] }, { a: [1] }],
    ['a missing member is added', { b: { c: 1 } }, { a: 1 }, { a: 1, b: { c: 1 } }],
  ])('%s', (_, delta, target, expected) => {
    expect(applied(delta, target)).toEqual(expected)
  })

  test('a collection for a scalar changes nothing and is logged', () => {
    expect(applied({ x: { y: 1 } }, { x: 3 })).toEqual({ x: 3 })
    expect(written.mock.lastCall?.[0]).toContain(
      'WARN   Type mismatch: Attempting to applyDeltaToMap with delta {"y":1}, which is a map, into the target, which is a number.',
    )
  })

  test.each(['first', '1.5', '-1', ''])('refuses the list index "%s"', (index) => {
    expect(() => applied({ a: { [index]: 1 } }, { a: [1] })).toThrow(index)
  })

  test('a received delta cannot reach the prototype of all objects', () => {
    // JSON.parse makes "__proto__" an own member, which an object literal would not, so
    // Object.entries yields it. The target has no own member of that name, so the assignment
    // replaces the prototype of this one target only.
    applied(JSON.parse('{"__proto__":{"polluted":1},"constructor":{"prototype":{"polluted":1}}}'), {})
    expect(Object.hasOwn(Object.prototype, 'polluted')).toBe(false)
  })
})
