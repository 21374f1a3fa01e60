/*
 * Compares two small states and notes each visit, to check the order of the visits, which state
 * each one receives, and that a failure stops those still to come.
 */
import { expect, test } from 'vitest'
import { SortedMap } from './SortedMap.ts'
import { VisitingStateDifference } from './VisitingStateDifference.ts'

const before = SortedMap.of([
  ['a', 1],
  ['b', 2],
])
const after = SortedMap.of([
  ['b', 2],
  ['c', 3],
])

test('visits the added, the removed and the kept keys in turn', async () => {
  const visited: unknown[] = []
  const difference = new VisitingStateDifference({
    select: (state: SortedMap<number>) => state,
    added: async (state, key, value) => visited.push(['added', state === after, key, value]),
    removed: async (state, key, value) => visited.push(['removed', state === before, key, value]),
    // The key b has the same value in both states and is visited all the same.
    kept: async (key, old, current) => visited.push(['kept', key, old, current]),
  })
  await difference.process(before, after)
  expect(visited).toEqual([
    ['added', true, 'c', 3],
    ['removed', true, 'a', 1],
    ['kept', 'b', 2, 2],
  ])
})

test('a failing visit ends the others', async () => {
  const visited: string[] = []
  const difference = new VisitingStateDifference({
    select: (state: Map<string, number>) => state,
    added: async (_, key) => {
      visited.push(key)
      throw new Error(key)
    },
    kept: (key) => visited.push(key),
  })
  // The key a is in both states and would be visited last; b is added first and throws, so neither
  // c nor a follows.
  await expect(difference.process(new Map([['a', 1]]), new Map([...before, ...after]))).rejects.toThrow('b')
  expect(visited).toEqual(['b'])
})
