/*
 * Checks the reader against real files in the browser's private file system: with no file, with
 * one that SQLite has written, and with bytes that are no database. Both a missing and an
 * unreadable store have to come out as undefined, not as an error.
 */
import startSqlite from '@sqlite.org/sqlite-wasm'
import { afterEach, expect, test } from 'vitest'
import { readReactNativeAsyncStorage } from './readReactNativeAsyncStorage.ts'

const openFolder = async () =>
  (await navigator.storage.getDirectory()).getDirectoryHandle('databases', { create: true })

async function store(content: Uint8Array<ArrayBuffer>) {
  const file = await (await openFolder()).getFileHandle('RKStorage', { create: true })
  const stream = await file.createWritable()
  await stream.write(content)
  await stream.close()
}

// The folder outlives a test, so a file left in it would spoil the first expectation of the next
// run.
afterEach(async () => (await openFolder()).removeEntry('RKStorage').catch(() => {}))

test('reads what the previous app left, and nothing else', async () => {
  expect(await readReactNativeAsyncStorage('InstallationUUID')).toBeUndefined()
  const { oo1, capi } = await startSqlite()
  const database = new oo1.DB()
  database.exec('CREATE TABLE catalystLocalStorage (key TEXT PRIMARY KEY, value TEXT NOT NULL)')
  // The quote would break a query that had the key pasted into its text.
  const rows = { InstallationUUID: 'u-1', "it's": 'x'.repeat(20_000) }
  for (const bind of Object.entries(rows)) {
    database.exec({ sql: 'INSERT INTO catalystLocalStorage VALUES (?, ?)', bind })
  }
  await store(new Uint8Array(capi.sqlite3_js_db_export(database)))
  for (const [key, value] of Object.entries(rows)) expect(await readReactNativeAsyncStorage(key)).toBe(value)
  // Bound as a parameter, this is just a key that no row has. Pasted in, it would match each row.
  expect(await readReactNativeAsyncStorage("' OR 1 = 1 --")).toBeUndefined()

  await store(new TextEncoder().encode('Not a database, but long enough to look like one'))
  expect(await readReactNativeAsyncStorage('InstallationUUID')).toBeUndefined()
})
