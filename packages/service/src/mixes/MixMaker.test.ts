import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MixMaker } from './MixMaker.ts'

let folder: string
let maker: MixMaker
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quavella-'))
  maker = new MixMaker(folder)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
})
afterEach(async () => {
  vi.useRealTimers()
  await maker.close()
  rmSync(folder, { recursive: true })
})

/** Seconds. */
const pass = (time: number) => vi.advanceTimersByTime(time * 1000)

test('a song that is left again and again is mixed once, a minute after the last time', () => {
  const request = vi.spyOn(maker, 'request')
  for (let time = 0; time < 10; time++) {
    maker.plan('song')
    pass(6)
  }
  expect([maker.isPlanned('song'), maker.isAtWork('song')]).toEqual([true, false])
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
  maker.plan('song')
  pass(31)
  expect(maker.isAtWork('song')).toBe(true)
  maker.plan('other')
  maker.request('other')
  expect([maker.isPlanned('other'), maker.isAtWork('other')]).toEqual([false, true])
})
