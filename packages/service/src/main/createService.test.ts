/*
 * Tests the assembled service from outside, by injected requests and, where connections matter,
 * over a real port. The tests of paths, encodings and hosts share one service whose app folder is
 * also its data folder. The app files hold their own paths as text, so a body tells which file was
 * sent. The other tests make a TestStudio each and close it themselves, since they stop the
 * service or disturb its surroundings.
 */
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { Agent, request } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { accountCalls, csrfHeader } from '@quavella/qv_api_client/contract/account'
import { uploadCalls } from '@quavella/qv_api_client/contract/content'
import { afterAll, expect, test, vi } from 'vitest'
import { Database } from '../storage/Database.ts'
import { TestStudio } from '../testing/TestStudio.ts'
import { createService } from './createService.ts'

const appFolder = mkdtempSync(join(tmpdir(), 'quavella-'))
mkdirSync(join(appFolder, 'immutable'))
for (const file of ['index.html', 'service-worker.js', 'immutable/main-4f.js']) {
  writeFileSync(join(appFolder, file), file)
}
const service = createService({ port: 0, hosts: ['localhost'], dataFolder: appFolder, appFolder })
afterAll(() => rmSync(appFolder, { recursive: true }))

/**
 * One year in seconds, 365 * 24 * 60 * 60 = 31536000. It must match the header in serveApp word
 * for word.
 */
const lasting = 'public, max-age=31536000, immutable'

test.each([
  ['/app/', 'index.html', 'no-cache'],
  ['/app/studio/some-project?from=home', 'index.html', 'no-cache'],
  ['/app/service-worker.js', 'service-worker.js', 'no-cache'],
  ['/app/immutable/main-4f.js', 'immutable/main-4f.js', lasting],
])('serves %s', async (url, body, caching) => {
  const response = await service.inject(url)
  expect([response.statusCode, response.body, response.headers['cache-control']]).toEqual([
    200,
    body,
    caching,
  ])
})

// Of the script only a brotli copy exists beside the plain file, so whoever accepts just gzip gets
// the plain file and no encoding header.
test.each([
  ['gzip, deflate, br', 'br', 'brotli'],
  ['gzip', undefined, 'immutable/main-4f.js'],
  ['', undefined, 'immutable/main-4f.js'],
])('to who accepts "%s" it sends a script encoded as %s', async (accepted, encoding, body) => {
  // Plain text will do for the copy, as inject hands out the body without decoding it.
  writeFileSync(join(appFolder, 'immutable/main-4f.js.br'), 'brotli')
  const url = '/app/immutable/main-4f.js'
  const response = await service.inject({ url, headers: { 'accept-encoding': accepted } })
  expect(response.body).toBe(body)
  // The type must stay that of the script although the file sent ends in .br, and vary keeps a
  // cache from giving the compressed copy to clients that can't read it.
  expect(response.headers).toMatchObject({
    'content-type': 'application/javascript; charset=utf-8',
    'cache-control': lasting,
    vary: 'accept-encoding',
  })
  expect(response.headers['content-encoding']).toBe(encoding)
})

test('only large answers are compressed', async () => {
  const studio = new TestStudio()
  const ada = await studio.signIn('ada')
  const ask = async (length: number) => {
    const property = { propertyKey: 'notes', propertyValue: 'a'.repeat(length) }
    await ada.put(accountCalls.setUserProperty.path, property)
    const url = `${accountCalls.userProperty.path}?propertyKey=notes`
    // The raw bytes are needed, because turning gzip data into a string would spoil it.
    const { headers, rawPayload } = await ada.request({ url, headers: { 'accept-encoding': 'gzip' } })
    const isCompressed = headers['content-encoding'] === 'gzip'
    const body = isCompressed ? gunzipSync(rawPayload) : rawPayload
    expect(JSON.parse(String(body))).toEqual(property)
    return isCompressed
  }
  // The threshold in createService is 20,000 bytes: the first answer stays well below it, the
  // second is far above. The calls run one after the other, which matters as both write the same
  // property.
  expect([await ask(1000), await ask(100_000)]).toEqual([false, true])
  await studio.close()
})

test('nothing is logged of a client that breaks off what it sends', async () => {
  const studio = new TestStudio()
  const { port } = new URL(await studio.service.listen({ port: 0, host: 'localhost' }))
  const ada = await studio.signIn('ada')
  const { headers } = await ada.request({
    method: 'POST',
    url: `${uploadCalls.open.path}?uploadType=resumable&name=take`,
    headers: { 'x-upload-content-length': '1000' },
  })
  // Watched only from here on, so that what the preparation logs doesn't count.
  const logged = vi.spyOn(console, 'error')
  const sending = request({
    port,
    method: 'PUT',
    path: new URL(String(headers.location)).pathname,
    headers: {
      cookie: Array.from(ada.cookies, (pair) => pair.join('=')).join('; '),
      [csrfHeader]: ada.authToken,
      'content-length': 1000,
      'content-range': 'bytes 0-999/1000',
    },
  })
  // Destroying the request makes it emit an error, which would be thrown if nobody listened.
  sending.on('error', () => {})
  sending.write('half')
  const files = () =>
    readdirSync(studio.folder, { recursive: true }).map((name) => join(studio.folder, `${name}`))
  // Waits until the 4 bytes of "half" are on the disk, of 1000 announced. Broken off sooner, the
  // request might never reach the code that stores it.
  await expect.poll(() => files().some((file) => statSync(file).size === 'half'.length)).toBe(true)
  sending.destroy()
  // The service waits for its answers before it ends.
  await studio.close()
  expect(logged).not.toHaveBeenCalled()
  logged.mockRestore()
})

test('a service that stops waits for the last answer, and not for clients that keep their connections', async () => {
  const studio = new TestStudio()
  const { port } = new URL(await studio.service.listen({ port: 0, host: 'localhost' }))
  const agent = new Agent({ keepAlive: true })
  // The two bytes are "{" and "}", sent apart, so the service holds a request that it can't answer
  // yet.
  const headers = { 'content-length': 2, 'content-type': 'application/json' }
  const asking = request({ agent, port, method: 'POST', path: accountCalls.csrfToken.path, headers })
  asking.write('{')
  // The event comes once the headers are read, so the stop surely finds a request under way.
  await once(studio.service.server, 'request')
  // Not awaited here: the stop can't finish before the second byte is sent below.
  const stopped = studio.close()
  asking.end('}')
  const [answer] = await once(asking, 'response')
  answer.resume()
  const answered = performance.now()
  await stopped
  // Ended only after the stop, so the client keeps its connection open all the while.
  agent.destroy()
  expect(answer.statusCode).toBe(200)
  expect(performance.now() - answered).toBeLessThan(10_000)
})

// An unknown host is refused before the path counts, hence 400 for "/nothing" at a foreign host
// but 404 at localhost. In the last row a URL would take "localhost:4400" for a user name and
// "elsewhere.example" for the host.
test.each([
  ['/app', 'localhost:4400', 302, undefined],
  ['/app/immutable/main-00.js', 'localhost:4400', 404, 'NotFoundException'],
  ['/nothing', 'localhost:4400', 404, 'NotFoundException'],
  ['/app/%zz', 'localhost:4400', 400, 'BadRequestException'],
  ['/app/..%2f..%2fpackage.json', 'localhost:4400', 400, 'BadRequestException'],
  ['/app/', 'elsewhere.example', 400, 'BadRequestException'],
  ['/nothing', 'elsewhere.example', 400, 'BadRequestException'],
  ['/app/', 'localhost:4400@elsewhere.example', 400, 'BadRequestException'],
])('answers %s at %s with %i %s', async (url, host, status, name) => {
  const response = await service.inject({ url, headers: { host } })
  expect(response.statusCode).toBe(status)
  if (name) expect(response.json()).toEqual({ name, message: expect.any(String) })
  else expect(response.headers.location).toBe('/app/')
})

test('a full disk does not end the service at its daily cleaning', async () => {
  // Set before the studio is made, so that its intervals run on the fake clock. Timeouts stay
  // real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const complaints = vi.spyOn(console, 'error').mockReturnValue()
  const studio = new TestStudio()
  // Replaced on the prototype, so it holds for the database that the studio has already opened.
  const deleting = vi.spyOn(Database.prototype, 'all').mockImplementation(() => {
    throw Object.assign(new Error('database or disk is full'), { errcode: 13 })
  })
  await vi.advanceTimersByTimeAsync(24 * 60 * 60 * 1000)
  // Closing the service relies on an interval of its own, which must run on the real clock.
  vi.useRealTimers()
  await expect.poll(() => complaints).toHaveBeenCalled()
  deleting.mockRestore()
  await studio.close()
  complaints.mockRestore()
})
