/*
 * Compares pairs of values in both orders, so that `equals` has to be symmetric as well as right.
 * The pairs meet its branches in turn: identity, a class's own method, arrays, and the refusal of
 * everything else.
 */
import { expect, test } from 'vitest'
import { data } from './data.ts'
import { equals, sameFields } from './equals.ts'
import { SortedMap } from './SortedMap.ts'

class Pitch extends data<{ midi: number; name?: string | undefined }>() {
  equals(other: unknown): boolean {
    return sameFields(this, other)
  }
}
/**
 * Has the same fields as a `Pitch`, so only the constructor check in `sameFields` tells them
 * apart.
 */
class Note extends Pitch {}
const c4 = () => new Pitch({ midi: 60 })

// Clearing `name` leaves a key that holds undefined; it equals a missing key because `sameFields`
// looks up the names of both sides.
test.each<[string, unknown, unknown, boolean]>([
  ['values that compare themselves', c4(), c4(), true],
  ['a cleared field and a missing one', c4(), c4().copy({ name: undefined }), true],
  ['another field', c4(), c4().copy({ name: 'C4' }), false],
  ['another class', c4(), new Note({ midi: 60 }), false],
  ['lists of values', [c4(), [1]], [c4(), [1]], true],
  ['lists of another length', [c4()], [c4(), c4()], false],
  ['sorted maps of values', SortedMap.of([['a', c4()]]), SortedMap.of([['a', c4()]]), true],
  ['sorted maps with other keys', SortedMap.of([['a', c4()]]), SortedMap.of([['b', c4()]]), false],
  ['not-a-number', Number.NaN, Number.NaN, true],
  ['zeros of either sign', 0, -0, true],
  ['plain objects, which only identity makes equal', {}, {}, false],
  ['buffers, which are never walked', new Uint8Array(1), new Uint8Array(1), false],
  ['a value and nothing', c4(), undefined, false],
])('%s', (_, a, b, expected) => {
  expect([equals(a, b), equals(b, a)]).toEqual([expected, expected])
})
