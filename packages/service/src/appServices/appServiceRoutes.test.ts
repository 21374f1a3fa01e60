/*
 * Tests the app's service calls from outside: settings, permissions, flags, accounts made by
 * command, logs and push subscriptions. The tests share one studio with its data folder and
 * database, so what one leaves there is seen by those after it. Commands work on the same folder
 * while the service runs, and the next request must show their effect.
 */
import { createPublicKey, verify } from 'node:crypto'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { apiKeyHeader, appServiceCalls as calls } from '@quavella/qv_api_client/contract/appServices'
import { afterAll, expect, test, vi } from 'vitest'
import { administer } from '../main/administer.ts'
import { TestStudio } from '../testing/TestStudio.ts'

const studio = new TestStudio()
afterAll(() => studio.close())

const command = (...words: string[]) =>
  administer(words, { port: 0, hosts: [], dataFolder: studio.folder, appFolder: '' })
/**
 * The trim takes away the last line break, after which an empty line would fail to parse.
 */
const readLog = (name: string) =>
  readFileSync(join(studio.folder, name), 'utf8')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))

test('the app learns the origin by which it was called', async () => {
  const { body } = await studio.service.inject({
    url: calls.settings.path,
    headers: { host: '127.0.0.1:5000' },
  })
  expect(JSON.parse(body)).toMatchObject({
    webOrigin: 'http://127.0.0.1:5000',
    staticOrigin: 'http://127.0.0.1:5000/static',
    // Its paths begin with "/upload/".
    storageOrigin: 'http://127.0.0.1:5000',
    realtime: { endpoint: '127.0.0.1', port: 5000, tls: false },
    staffEmailDomain: '@staff.invalid',
  })
})

test('whoever runs the service may choose some of it', async () => {
  const ask = async (url: string) =>
    (await studio.service.inject({ url, headers: { host: 'localhost' } })).json()
  const file = join(studio.folder, 'settings.json')
  // Written while the service runs: the next request must already follow it, without a restart.
  writeFileSync(file, '{"staffEmailDomain": "@school.example", "minimumVersion": "2.0.0"}')
  // The file doesn't set communityUrl, so that still follows the host of the request.
  expect(await ask(calls.settings.path)).toMatchObject({
    staffEmailDomain: '@school.example',
    communityUrl: 'http://localhost/community',
  })
  expect(await ask(calls.minimumVersion.path)).toEqual({ android: '2.0.0' })
  // Keeps the expected complaint out of the test's output and counts it.
  const complaints = vi.spyOn(console, 'error').mockReturnValue()
  // An empty domain isn't accepted, and the values read before stay in force.
  writeFileSync(file, '{"staffEmailDomain": ""}')
  // Without an answer the app would open for nobody.
  expect(await ask(calls.settings.path)).toMatchObject({ staffEmailDomain: '@school.example' })
  expect(complaints).toHaveBeenCalledOnce()
  complaints.mockRestore()
  // The folder is shared, so the faulty file would otherwise be there for the later tests.
  rmSync(file)
})

test('permissions are signed with the key whose public half the app has', async () => {
  const ada = await studio.signIn('ada')
  const { permissionsPublicKey } = (await ada.get(calls.settings.path)).json()
  const ask = async () => {
    const response = await ada.post(calls.permissions.path, {
      permissions: ['PENDING_AND_DELETED_CONTENT_VIEW'],
    })
    const [header, claims, signature] = response.json().split('.')
    // The signature covers the first two parts as they were sent, still encoded and with the dot
    // between them. Decoding and writing them again could change bytes and make it fail.
    const signed = Buffer.from(`${header}.${claims}`)
    const key = createPublicKey(permissionsPublicKey)
    expect(verify('sha256', signed, key, Buffer.from(signature, 'base64url'))).toBe(true)
    return JSON.parse(Buffer.from(claims, 'base64url').toString())
  }
  // A permission that the user lacks is left out of the signed list; asking for it is no error.
  expect(await ask()).toEqual({ userId: ada.user.id, permissions: [], exp: expect.any(Number) })
  await command('moderator', 'ada', 'on')
  // The same session gets it now: ada needn't sign in again.
  expect(await ask()).toMatchObject({ permissions: ['PENDING_AND_DELETED_CONTENT_VIEW'] })
})

test('flags are for the app alone, and can be switched while the service runs', async () => {
  const visitor = await studio.visitor()
  // The app's key comes from the service itself, and this visitor never signs in.
  const { fidelio } = (await visitor.get(calls.secrets.path)).json()
  const ask = (key: string) =>
    visitor.request({
      method: 'POST',
      url: calls.flags.path,
      payload: { context: {} },
      headers: { [apiKeyHeader]: key },
    })
  await command('flag', 'mobile-studio-jam-feature', 'off')
  // Compares the whole answer, so it also shows that the other flag stays on.
  expect((await ask(fidelio.api_key)).json()).toEqual({
    'mobile-studio-jam-feature': { enabled: false },
    'mobile-studio-loop-onboarding': { enabled: true },
  })
  expect((await ask('other')).statusCode).toBe(403)
  await expect(command('flag', 'jam', 'on')).rejects.toThrow('There are: mobile-studio-jam-feature, ')
})

test('an account made by command works with the printed password', async () => {
  // The password must be the last word of the printed line; if the wording changes, this finds
  // undefined and the log-in fails.
  const password = /password (\S+)$/.exec(await command('user', 'new@example.org'))?.[1]
  const visitor = await studio.visitor()
  expect((await visitor.logIn('new@example.org', password)).statusCode).toBe(200)
  await expect(command('user', 'new@example.org')).rejects.toThrow('has an account')
})

test('error reports and usage events are written down', async () => {
  const visitor = await studio.visitor()
  const report = {
    version: 'studio-android-1.2.3',
    message: 'Broken\nhere?code=***',
    os: 'Android',
    uptime: 7,
  }
  // The report is sent with a code that must reach the file as ***, while the line break stays.
  const message = 'Broken\nhere?code=secret'
  await visitor.post(calls.reportBug.path, { ...report, message, severity: 'ERROR', details: null })
  // An exact comparison: severity and details were sent but must not be in the record.
  expect(readLog('errors.log')).toEqual([{ time: expect.any(String), ...report }])

  // An event is a list whose values count by their place: the name comes first, the label third,
  // the value fourth. The sixth says when it happened, in milliseconds relative to sending, here a
  // minute earlier.
  const event = ['Enter Studio', null, 'label', 3, '{"a":1}', -60_000, null]
  expect((await visitor.post(calls.logEvents.path, [event, event])).json()).toEqual({})
  const events = readLog('events.log')
  expect(events).toHaveLength(2)
  expect(events[0]).toMatchObject({ event: 'Enter Studio', label: 'label', value: 3 })
  // The precision of -2 allows a difference of less than 50 milliseconds, for the time between
  // working out the two times.
  expect(Date.parse(events[0].time) - Date.parse(events[0].at)).toBeCloseTo(60_000, -2)
  expect((await visitor.post(calls.logEvents.path, [[7]])).statusCode).toBe(400)
})

test('a device belongs to the user who signed in on it last', async () => {
  const device = { uuid: 'device-1', token: 'token-1', os: 'android', deviceType: 'phone' }
  const subscribers = () => studio.database.all('SELECT user_id AS id FROM push_subscriptions')
  const [bob, cleo] = [await studio.signIn('bob'), await studio.signIn('cleo')]
  // One after the other, so that cleo is surely the last.
  for (const user of [bob, cleo]) await user.post(calls.createPushSubscription.path, device)
  // The second subscription replaces the first, as both have the same uuid.
  expect(subscribers()).toEqual([{ id: cleo.user.id }])
  await cleo.post(calls.deletePushSubscription.path, { uuid: device.uuid })
  expect(subscribers()).toEqual([])
})
