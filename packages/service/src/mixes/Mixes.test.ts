/*
 * Exercises the store of mixes against a real database and real files in a temporary folder: which
 * files survive, when a mix counts as whole and when its files are given up. Most tests write
 * small files, register them through keep and hand its result to clean, so what the database
 * retains and what is deleted on disk are checked together.
 */
import { mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { day } from '@quavella/qutils/durations'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Accounts } from '../accounts/Accounts.ts'
import { Projects } from '../projects/Projects.ts'
import { Database } from '../storage/Database.ts'
import { Mixes } from './Mixes.ts'

let folder: string
let database: Database
let mixes: Mixes
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quavella-'))
  database = new Database(folder)
  mixes = new Mixes(database, folder)
  const user = new Accounts(database).add({
    email: 'ada@example.org',
    country: 'SE',
    birthDate: '2000-01-01',
  })
  if (user) new Projects(database).create('song', 'Song', user)
})
afterEach(() => {
  database.close()
  rmSync(folder, { recursive: true })
})

const write = (name: string, minutesAgo = 0) => {
  const file = join(mixes.folder, name)
  writeFileSync(file, 'sound')
  // File times are in seconds, so 90 minutes ago is 5400 less than now: beyond the hour for which
  // clean spares files of unknown mixes.
  const time = Date.now() / 1000 - minutesAgo * 60
  utimesSync(file, time, time)
}
const filesOf = (name: string) => ['mp3', 'ogg', 'wav'].map((format) => `${name}.${format}`)
const finish = (projectId: string, number: number, files: string) => {
  for (const name of filesOf(files)) write(name)
  // The names that keep returns are deleted whatever their age, unlike strangers in the folder.
  return mixes.clean(mixes.keep(projectId, { number, files, duration: 1 }))
}

test('only the latest mixes stay, and what others are writing', async () => {
  // The service was killed over these.
  for (const name of ['lost.ogg', 'lost.wav.part']) write(name, 90)
  for (const name of ['other.ogg', 'other.wav.part']) write(name)
  await finish('song', 1, 'first')
  // Age alone must not delete anything: the row of the first mix still names these files, so clean
  // passes over them.
  for (const name of filesOf('first')) write(name, 90)
  await finish('song', 2, 'second')
  const others = ['other.ogg', 'other.wav.part']
  expect(readdirSync(mixes.folder).sort()).toEqual(
    [...filesOf('first'), ...others, ...filesOf('second')].sort(),
  )
  await finish('song', 3, 'third')
  expect(readdirSync(mixes.folder).sort()).toEqual(
    [...others, ...filesOf('second'), ...filesOf('third')].sort(),
  )
})

test('a mix that lacks any format is not whole', async () => {
  await finish('song', 1, 'first')
  expect(mixes.isWhole('first')).toBe(true)
  for (const name of filesOf('first')) {
    rmSync(join(mixes.folder, name))
    expect(mixes.isWhole('first')).toBe(false)
    write(name)
  }
})

test('a song that was deleted while it was mixed leaves nothing behind', async () => {
  // No such project exists, so keep inserts no row and returns the mix's own name, and clean
  // removes files written a moment ago.
  await finish('deleted', 1, 'gone')
  expect(readdirSync(mixes.folder)).toEqual([])
})

test('mixes that nobody has wanted for long are put aside, and those of which the files are gone', async () => {
  const now = Date.now()
  await finish('song', 1, 'first')
  await finish('song', 2, 'second')
  // A use is noted only when the last one is over a day old, so the clock moves two days.
  vi.useFakeTimers({ toFake: ['Date'], now: now + 2 * day })
  mixes.noteUse('song', 2)
  vi.useRealTimers()
  expect(await mixes.archive(now - day)).toBe(0)
  // The limit lies between the first mix, wanted about now, and the second, wanted two days later.
  expect(await mixes.archive(now + day)).toBe(1)
  expect(readdirSync(mixes.folder).sort()).toEqual(filesOf('second'))
  expect(mixes.find('song', 1)).toEqual({ number: 1, files: null, duration: 1 })

  for (const name of filesOf('second')) rmSync(join(mixes.folder, name))
  // Nothing is named as unneeded: clean itself finds that the files are gone, and keeps number and
  // duration.
  await mixes.clean([])
  expect(mixes.newest('song')).toEqual({ number: 2, files: null, duration: 1 })
})
