/*
 * Tests the database and the folder lock on real files, because versions, file rights, log size
 * and damage exist only there. Each test gets an empty folder of its own, and reopening it with a
 * shorter or longer list of steps plays an older or newer service.
 */
import { mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { Database } from './Database.ts'
import { lockFolder } from './lockFolder.ts'

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quavella-'))
})
afterEach(() => rmSync(folder, { recursive: true }))

const steps = [
  'CREATE TABLE notes (text TEXT NOT NULL) STRICT',
  "ALTER TABLE notes ADD COLUMN author TEXT NOT NULL DEFAULT 'nobody'",
]

test('brings an older data folder up to date once, and leaves a newer one alone', () => {
  const old = new Database(folder, steps.slice(0, 1))
  old.run('INSERT INTO notes VALUES (?)', 'kept')
  old.close()
  // The second opening finds version 2 and runs no step; adding the column again would fail.
  for (let opening = 0; opening < 2; opening++) {
    const database = new Database(folder, steps)
    expect(database.all('SELECT * FROM notes')).toEqual([{ text: 'kept', author: 'nobody' }])
    database.close()
  }
  expect(() => new Database(folder, steps.slice(0, 1))).toThrow('newer version')
})

test('a step that fails changes nothing', () => {
  // The third step fails after two have worked, and the rollback must take back both the table and
  // the version. Otherwise the next opening, with one step, would throw.
  expect(() => new Database(folder, [...steps, 'CREATE TABLE notes (a)'])).toThrow('already exists')
  const database = new Database(folder, steps.slice(0, 1))
  expect(database.all('SELECT * FROM notes')).toEqual([])
  database.close()
})

test('says so when the file holds something else', () => {
  writeFileSync(join(folder, 'quavella.db'), 'x'.repeat(5000))
  expect(() => new Database(folder)).toThrow('is damaged')
})

test('reads no more at once than there is memory for', () => {
  const database = new Database(folder)
  // Each row holds 10,000,000 characters, two for each zero byte, and a null that counts as 0. Two
  // rows make 20 million, below the limit of 64 million; the seventh reaches 70 million and
  // throws.
  const read = (count: number) =>
    database.all(
      'SELECT hex(zeroblob(5000000)) AS text, value FROM json_each(?)',
      JSON.stringify(Array(count)),
    )
  expect(read(2)).toHaveLength(2)
  expect(() => read(7)).toThrow('at once')
  // The same prepared statement must work again after a read that was broken off.
  expect(read(2)).toHaveLength(2)
  database.close()
})

test('a transaction happens as a whole or not at all, with those inside it', () => {
  const database = new Database(folder, steps)
  const add = (text: string) =>
    database.transaction(() => void database.run('INSERT INTO notes (text) VALUES (?)', text))
  expect(() =>
    database.transaction(() => {
      // `add` opens a transaction too, but joins the outer one, so its row goes when that one
      // fails.
      add('inside')
      throw new Error('halt')
    }),
  ).toThrow('halt')
  add('after')
  expect(database.all('SELECT text FROM notes')).toEqual([{ text: 'after' }])
  // Checked while the database is open, when SQLite's side files are there as well: group and
  // others have no rights.
  for (const file of readdirSync(folder)) expect(statSync(join(folder, file)).mode & 0o77).toBe(0)
  database.close()
})

test('what waits is committed at once, and what fails takes nothing else along', async () => {
  const database = new Database(folder, steps)
  const add = (text: string | null) =>
    database.transactionWithOthers(() => database.run('INSERT INTO notes (text) VALUES (?)', text).id)
  const logSize = () => statSync(join(folder, 'quavella.db-wal')).size
  const before = logSize()
  // All 100 calls are made before the commit runs, so they share it. A commit for each would add
  // at least 100 pages to the log, far above the 10 allowed below.
  const ids = await Promise.all(Array.from({ length: 100 }, (_, index) => add(`${index}`)))
  expect(ids).toEqual(ids.map((_, index) => index + 1))
  // Each commit writes at least a page of its own.
  expect(logSize() - before).toBeLessThan(10 * 4096)

  // The null breaks NOT NULL and rolls back the shared transaction; then each work runs again in
  // its own, and only this one is rejected.
  const outcomes = await Promise.allSettled([add('before'), add(null), add('behind')])
  expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled'])
  expect(database.all('SELECT text FROM notes WHERE rowid > 100')).toEqual([
    { text: 'before' },
    { text: 'behind' },
  ])
  database.close()
})

test('a folder has one service at a time', () => {
  const unlock = lockFolder(folder)
  expect(() => lockFolder(folder)).toThrow('Another service')
  unlock()
  // Locking again works only if `unlock` has really released the folder.
  lockFolder(folder)()
  // As on a full disk, nobody else is in the way.
  writeFileSync(join(folder, 'running.lock'), 'x'.repeat(5000))
  expect(() => lockFolder(folder)).toThrow('cannot be used (file is not a database)')
})
