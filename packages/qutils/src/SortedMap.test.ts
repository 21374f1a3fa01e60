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

test('edits agree with a plain map after every step', () => {
  const plain = new Map<string, number>()
  let sorted: SortedMap<number> = SortedMap.empty
  for (let step = 0; step < 500; step++) {
    const key = String((step * 7919) % 97)
    if (step % 3 === 2) {
      plain.delete(key)
      sorted = sorted.delete(key)
    } else {
      plain.set(key, step)
      sorted = sorted.set(key, step)
    }
    expect(sorted.get(key)).toBe(plain.get(key))
    expect(sorted.has(key)).toBe(plain.has(key))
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
