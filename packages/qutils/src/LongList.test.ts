/*
 * Drives a LongList and a plain array through the same 300 edits of their ends, keeps both after
 * each step, and compares the kept pairs only when all edits are done. An edit that altered a
 * piece shared with an earlier list would therefore show up.
 */
import { expect, test } from 'vitest'
import { LongList } from './LongList.ts'

test('a list whose end changes again and again agrees with a plain array, and earlier ones stay as they were', () => {
  let [plain, list]: [readonly number[], LongList<number>] = [[], LongList.empty]
  const steps: (readonly [typeof plain, typeof list])[] = []
  for (let step = 0; step < 300; step++) {
    // Every seventh step first drops about a tenth of the elements, so `endWith` also has to cut
    // inside a piece.
    const start = Math.ceil(plain.length * (step % 7 === 0 ? 0.9 : 1))
    const end = Array.from({ length: (step * 37) % 50 }, (_, index) => step * 100 + index)
    plain = [...plain.slice(0, start), ...end]
    list = list.endWith(end, start)
    steps.push([plain, list])
  }
  for (const [expected, found] of steps) {
    const { length } = expected
    expect([...found]).toEqual(expected)
    expect(found.slice(length >> 2, length >> 1)).toEqual(expected.slice(length >> 2, length >> 1))
    for (const index of [0, length >> 1, -1, length]) expect(found.get(index)).toBe(expected[index])
    expect(found.last).toBe(expected.at(-1))
    for (const sought of [expected[length >> 1], -1]) {
      const isSought = (value: number) => value === sought
      const look = (each: typeof plain | typeof list) => [
        each.find(isSought),
        each.findLast(isSought),
        each.findLastIndex(isSought),
      ]
      expect(look(found)).toEqual(look(expected))
    }
  }
  // Beyond 1000 elements the list spans at least two pieces of 512.
  expect(list.length).toBeGreaterThan(1000)
})
