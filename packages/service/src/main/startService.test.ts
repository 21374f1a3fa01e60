/*
 * Runs main.ts as a process of its own and judges it by exit code, output and answers. Each start
 * takes port 0, so helpers read the real port from the output before they send anything. One
 * folder serves the healthy runs and the refused settings, the other is for damage. Within a test
 * the steps build on each other, since a folder admits one service at a time.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  closeSync,
  copyFileSync,
  mkdtempSync,
  openSync,
  readdirSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { accountCalls, csrfHeader } from '@quavella/qv_api_client/contract/account'
import { afterAll, expect, test } from 'vitest'
import { administer } from './administer.ts'

const folders = ['', ''].map(() => mkdtempSync(join(tmpdir(), 'quavella-')))
const [folder, damaged] = folders as [string, string]
afterAll(() => {
  for (const folder of folders) rmSync(folder, { recursive: true })
})

function start(folder: string) {
  const service = spawn(process.execPath, [join(import.meta.dirname, 'main.ts')], {
    env: { ...process.env, QUAVELLA_PORT: '0', QUAVELLA_DATA: folder },
  })
  let output = ''
  for (const stream of [service.stdout, service.stderr]) stream.on('data', (text) => (output += text))
  // The wait for the end begins at once, so a process that ends early isn't missed. The close
  // event comes after both streams are finished, hence the output is complete by then; it yields
  // the exit code and the signal.
  return { service, ended: once(service, 'close'), output: () => output }
}

async function startAndListen(folder: string) {
  const studio = start(folder)
  await expect.poll(studio.output).toMatch(/port \d+/)
  return { ...studio, origin: `http://localhost:${/port (\d+)/.exec(studio.output())?.[1]}` }
}

/**
 * Fetches token and cookie beforehand, so that the function it answers sends nothing but the
 * log-in itself. This keeps the timing of the first test simple.
 */
async function prepareLogIn(origin: string) {
  const { headers } = await fetch(origin + accountCalls.csrfToken.path, { method: 'POST' })
  return (password = '') =>
    fetch(origin + accountCalls.login.path, {
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        cookie: String(headers.get('set-cookie')?.split(';')[0]),
        [csrfHeader]: String(headers.get(csrfHeader)),
      },
      body: JSON.stringify({ email: 'ada', password }),
    })
}

/** Writes over the first page of a table or index. */
function damage(file: string, name: string) {
  const database = new DatabaseSync(file)
  // Moves the pages in the write-ahead log into the file. Otherwise a newer page in the log could
  // hide the damage.
  database.exec('PRAGMA wal_checkpoint(TRUNCATE)')
  const page = Number(
    database.prepare('SELECT rootpage FROM sqlite_schema WHERE name = ?').get(name)?.rootpage,
  )
  database.close()
  // Opened with "r+", which leaves the rest of the file as it is. Pages count from 1, so page 3
  // begins at byte 4096 * 2 = 8192.
  const disk = openSync(file, 'r+')
  writeSync(disk, Buffer.alloc(4096, 7), 0, 4096, 4096 * (page - 1))
  closeSync(disk)
}

test('a service finishes its answers before it stops, and has the data folder for itself', async () => {
  const settings = { port: 0, hosts: [], dataFolder: folder, appFolder: '' }
  const password = /password (\S+)/.exec(await administer(['user', 'ada@example.org'], settings))?.[1]
  const { service, ended, output, origin } = await startAndListen(folder)

  const second = start(folder)
  expect(await second.ended).toEqual([1, null])
  expect(second.output()).toMatch(/^Another service already runs .*\n$/)

  const logIn = await prepareLogIn(origin)
  // Checking a password takes long enough for the stop to come between.
  const answer = logIn(password)
  await new Promise((resolve) => setTimeout(resolve, 40))
  service.kill('SIGINT')
  expect((await answer).status).toBe(200)
  expect(await ended).toEqual([0, null])
  // The pattern spans the whole output, so any further line, such as an error, fails the test.
  expect(output()).toMatch(/^The service listens .*\nThe service has stopped\.\n$/)
})

test('a wrong setting is told at the start', async () => {
  const file = join(folder, 'settings.json')
  // The key file is settings.json itself: it exists, but what it holds is no key.
  const appleClient = { id: 'studio', team: 'TEAM', keyId: 'KEY', keyFile: 'settings.json' }
  for (const [choices, sentence] of [
    [{ mailServer: { host: 'mail.example.org' } }, /^The file .* cannot be used: "mailServer" must be .*\n$/],
    [{ appleClient }, /^The file settings\.json.* holds no key of Apple\.\n$/],
  ] as const) {
    writeFileSync(file, JSON.stringify(choices))
    const refused = start(folder)
    expect(await refused.ended).toEqual([1, null])
    expect(refused.output()).toMatch(sentence)
  }
  // Left in place, the refused settings would stop later starts in this folder.
  rmSync(file)
})

test('a damaged database is noticed at the start and later, and a copy of it goes on', async () => {
  const file = join(damaged, 'quavella.db')
  const copies = () =>
    readdirSync(damaged, { recursive: true, encoding: 'utf8' }).filter((name) => /copies.*\d\.db$/.test(name))
  const first = await startAndListen(damaged)
  // The copy is made while the service runs, and all that follows needs it, so the stop waits for
  // it.
  await expect.poll(copies).toHaveLength(1)
  first.service.kill('SIGINT')
  await first.ended

  damage(file, 'journal')
  const refused = start(damaged)
  expect(await refused.ended).toEqual([1, null])
  const [copy = ''] = copies()
  expect(refused.output()).toMatch(/^The file .*quavella\.db is damaged \(table journal\)\./)
  expect(refused.output()).toContain(`Copy ${join(damaged, copy)} to ${file}.`)

  // The log files beside the database go too, as they don't belong to the copy that takes its
  // place. The start in between shows that a missing database is refused, not replaced by an empty
  // one.
  for (const name of readdirSync(damaged)) if (name.startsWith('quavella.db')) rmSync(join(damaged, name))
  const emptied = start(damaged)
  expect(await emptied.ended).toEqual([1, null])
  expect(emptied.output()).toContain('it is missing')
  copyFileSync(join(damaged, copy), file)
  const second = await startAndListen(damaged)
  const logIn = await prepareLogIn(second.origin)
  // Damaged only after the start, whose check it would not pass. The log-in comes upon it, gets a
  // 500, and the service then ends by itself with code 1.
  damage(file, 'sqlite_autoindex_users_2')
  expect((await logIn()).status).toBe(500)
  expect(await second.ended).toEqual([1, null])
  expect(second.output()).toContain('is damaged')
})
