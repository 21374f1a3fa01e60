/*
 * Tests when planned mixes start, on a clock that moves only when `pass` is called. The projects
 * are shared, while each test gets a new maker, so no plan is carried over.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { Projects } from '../projects/Projects.ts'
import { TestStudio } from '../testing/TestStudio.ts'
import { MixMaker } from './MixMaker.ts'

const studio = new TestStudio()
let maker: MixMaker
beforeAll(async () => {
  const ada = await studio.createUser('ada')
  for (const id of ['song', 'other']) new Projects(studio.database).create(id, id, ada)
})
beforeEach(() => {
  maker = new MixMaker(studio.database, studio.folder)
  // `Date` has to move along with the timers, because a plan compares its age with the longest
  // delay.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
})
afterEach(async () => {
  // Comes first, so that closing doesn't depend on a clock that stands still.
  vi.useRealTimers()
  await maker.close()
})
afterAll(() => studio.close())

/** Seconds. */
const pass = (time: number) => vi.advanceTimersByTime(time * 1000)

test('a song that is left again and again is mixed once, a minute after the last time', () => {
  const request = vi.spyOn(maker, 'request')
  for (let time = 0; time < 10; time++) {
    maker.plan('song')
    pass(6)
  }
  expect([maker.isPlanned('song'), maker.isAtWork('song')]).toEqual([true, false])
  // The last plan was made at second 54 and the clock is at 60, so the mix is due at 114, which is
  // just reached.
  pass(54)
  expect([maker.isPlanned('song'), maker.isAtWork('song')]).toEqual([false, true])
  pass(600)
  expect(request).toHaveBeenCalledTimes(1)
})

test('a song that is never left alone is mixed all the same, and at once when somebody wants that', () => {
  for (let time = 0; time < 20; time++) {
    maker.plan('song')
    pass(30)
  }
  expect(maker.isAtWork('song')).toBe(false)
  // At second 600 the plan is too old to be put off again. The timer set at 570 stays and fires at
  // 630; otherwise it would be 660.
  maker.plan('song')
  pass(31)
  expect(maker.isAtWork('song')).toBe(true)
  maker.plan('other')
  // Asking directly drops the plan, so its timer can't order a second mix later.
  maker.request('other')
  expect([maker.isPlanned('other'), maker.isAtWork('other')]).toEqual([false, true])
})
