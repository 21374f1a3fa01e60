/*
 * Runs the service as a real child process, since its exit code, its output and its handling of
 * signals show only from outside. The test first adds a user straight to the data folder, then
 * starts the service there, logs in over HTTP and sends the stop signal while that answer is still
 * being made. All steps share one temporary folder, which is what makes a second start collide
 * with the first.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { accountCalls, csrfHeader } from '@quavella/qv_api_client/contract/account'
import { afterAll, expect, test } from 'vitest'
import { administer } from './administer.ts'

const folder = mkdtempSync(join(tmpdir(), 'quavella-'))
afterAll(() => rmSync(folder, { recursive: true }))

function start() {
  // Port 0 lets the system pick a free port, so the real one has to be read from the output.
  const service = spawn(process.execPath, [join(import.meta.dirname, 'main.ts')], {
    env: { ...process.env, QUAVELLA_PORT: '0', QUAVELLA_DATA: folder },
  })
  let output = ''
  for (const stream of [service.stdout, service.stderr]) stream.on('data', (text) => (output += text))
  return { service, ended: once(service, 'close'), output: () => output }
}

test('a service finishes its answers before it stops, and has the data folder for itself', async () => {
  const settings = { port: 0, hosts: [], dataFolder: folder, appFolder: '' }
  const password = /password (\S+)/.exec(await administer(['user', 'ada@example.org'], settings))?.[1]
  const { service, ended, output } = start()
  await expect.poll(output, { timeout: 10_000 }).toMatch(/port \d+/)
  const origin = `http://localhost:${/port (\d+)/.exec(output())?.[1]}`

  const second = start()
  // The pair is the exit code and the signal: the second process ends by itself with 1.
  expect(await second.ended).toEqual([1, null])
  expect(second.output()).toMatch(/^Another service already runs .*\n$/)

  const { headers } = await fetch(origin + accountCalls.csrfToken.path, { method: 'POST' })
  // Checking a password takes long enough for the stop to come between.
  const answer = fetch(origin + accountCalls.login.path, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      cookie: String(headers.get('set-cookie')?.split(';')[0]),
      [csrfHeader]: String(headers.get(csrfHeader)),
    },
    body: JSON.stringify({ email: 'ada', password }),
  })
  // Gives the request time to arrive; a signal sent right away could close the port before it.
  await new Promise((resolve) => setTimeout(resolve, 40))
  service.kill('SIGINT')
  expect((await answer).status).toBe(200)
  // A null signal shows that the process handled SIGINT and was not ended by it.
  expect(await ended).toEqual([0, null])
  expect(output()).toMatch(/^The service listens .*\nThe service has stopped\.\n$/)
})
