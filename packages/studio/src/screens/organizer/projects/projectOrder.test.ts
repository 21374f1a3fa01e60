/*
 * Checks where one age label ends and the next begins, and how a folder orders its projects.
 */
import { hour } from '@quavella/qutils/durations'
import { expect, test } from 'vitest'
import { groupProjectsByAge, inOrderOf } from './projectOrder.ts'

/**
 * One moment for the dates and for the grouping: were the clock read again, a date exactly 24
 * hours ahead would be less than a day ahead and count as this week.
 */
const now = Date.now()
const song = (id: string, hoursAgo = 0) => ({
  id,
  title: id,
  lastUpdated: new Date(now - hoursAgo * hour),
})

// An hour ahead is cut to 0 days and so week 0, a whole day ahead gives -1 and so week -1, which
// is neither this week nor the last.
test.each([
  ['a clock that is a little ahead', -1, 'This week'],
  ['a date that cannot be', -24, 'Older'],
  ['the seventh day', 7 * 24 - 1, 'This week'],
  ['a week', 7 * 24, 'Last week'],
  ['two weeks, but for an hour', 14 * 24 - 1, 'Last week'],
  ['two weeks', 14 * 24, 'Older'],
])('%s', (_, hoursAgo, label) => {
  expect(groupProjectsByAge([song('a', hoursAgo)], now)).toEqual([{ label, projects: [song('a', hoursAgo)] }])
})

test('a folder has its own order, without songs that are gone and with new ones at the end', () => {
  const songs = ['a', 'b', 'c', 'd'].map((id) => song(id))
  expect(inOrderOf(['d', 'gone', 'b'], songs).map(({ id }) => id)).toEqual(['d', 'b', 'a', 'c'])
})
