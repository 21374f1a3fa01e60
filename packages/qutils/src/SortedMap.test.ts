/*
 * Checks SortedMap against plain maps and hand-written results: its order, long runs of edits, and
 * the promise that an edit without effect returns the very same object. The shared `map` is built
 * once and used by several tests, which works because no edit changes it.
 */
import { expect, test } from 'vitest'
import { SortedMap } from './SortedMap.ts'

const entries: [string, number][] = [
  ['b', 2],
  ['a', 1],
  ['é', 5],
  ['B', 0],
  ['z', 4],
  ['b', 3],
]
const map = SortedMap.of(entries)

test('orders by code units; the later of two entries with one key wins', () => {
  expect([...map]).toEqual([
    ['B', 0],
    ['a', 1],
    ['b', 3],
    ['z', 4],
    ['é', 5],
  ])
})

// 97 keys never outgrow one piece of 512, so edits copy the whole map; 9973 keys grow far beyond
// it, so edits go through pieces that are split and emptied.
test.each([
  ['few', 500, 97],
  ['thousands of', 20_000, 9973],
])('edits of %s keys agree with a plain map after every step', (_, steps, keys) => {
  const plain = new Map<string, number>()
  let sorted: SortedMap<number> = SortedMap.empty
  for (let step = 0; step < steps; step++) {
    // 7919 shares no factor with either key count, so each key comes up once before any repeats,
    // in scattered order.
    const key = String((step * 7919) % keys)
    // First there are more and more, then less and less.
    if (step % 3 === 2 || step > 0.7 * steps) {
      plain.delete(key)
      sorted = sorted.delete(key)
    } else {
      plain.set(key, step)
      sorted = sorted.set(key, step)
    }
    if (sorted.get(key) !== plain.get(key) || sorted.has(key) !== plain.has(key)) expect.fail(key)
    if (step % 1000 === 0)
      expect([sorted.size, sorted.equals(SortedMap.of(plain))]).toEqual([plain.size, true])
  }
  expect(sorted.equals(SortedMap.of(plain))).toBe(true)
})

test('an edit that changes nothing gives the same map, any other a new one', () => {
  expect(map.set('a', 1)).toBe(map)
  expect(map.delete('c')).toBe(map)
  expect(map.mapValues((value) => value)).toBe(map)
  expect(map.filter(() => true)).toBe(map)

  expect(map.set('a', 9).delete('b').get('a')).toBe(9)
  expect(map.mapValues((value, key) => (key === 'a' ? 9 : value)).get('a')).toBe(9)
  expect([...map.filter((value, key) => value > 3 || key === 'B').keys]).toEqual(['B', 'z', 'é'])
  expect(map.get('a')).toBe(1)
})

// "a" is there already and comes twice, so 9 must win over 7; "c" is new and takes the path that
// rebuilds the map.
test('many entries at once do the same as one after the other', () => {
  const changes = [
    ['a', 7],
    ['c', 8],
    ['a', 9],
  ] as const
  const one = changes.reduce((changed, [key, value]) => changed.set(key, value), map)
  expect(map.setAll(changes).equals(one)).toBe(true)
  expect(map.setAll([['a', 1]])).toBe(map)
})
