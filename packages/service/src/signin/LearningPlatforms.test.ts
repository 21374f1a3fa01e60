/*
 * Follows launches from the signed form to the signed-in user. `platforms` makes the forms from
 * the studio's own database and folder, so the key files it writes there are the ones to check
 * them by. The helper posts a form as a visitor and, if that succeeds, asks as the same visitor
 * who is signed in.
 */
import { accountCalls as calls } from '@quavella/qv_api_client/contract/account'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { afterAll, expect, test } from 'vitest'
import { administer } from '../main/administer.ts'
import { TestStudio } from '../testing/TestStudio.ts'
import { LearningPlatforms } from './LearningPlatforms.ts'

const studio = new TestStudio()
afterAll(() => studio.close())

const platforms = new LearningPlatforms(studio.database, studio.folder)
const student = { user: '7', name: 'Hana Å', path: '/studio/song?tab=1' }

const launch = async (form: string, type = 'school') => {
  const visitor = await studio.visitor()
  const response = await visitor.request({
    method: 'POST',
    url: pathTo(calls.launch.path, { type }),
    payload: form,
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
  })
  const me = response.statusCode === 200 ? (await visitor.get(calls.me.path)).json() : undefined
  return { status: response.statusCode, location: response.headers.location, me }
}

test('a launch signs the student in, each time as the same user', async () => {
  const first = await launch(platforms.launch('school', student))
  expect(first).toMatchObject({
    status: 200,
    location: 'http://localhost:4400/studio/song?tab=1',
    me: { fullName: 'Hana Å', email: '', country: null },
  })
  // A second form has a nonce of its own, so it isn't taken for a repetition of the first.
  const second = await launch(platforms.launch('school', student))
  expect(second.me.id).toBe(first.me.id)
  // The same number elsewhere is somebody else.
  const elsewhere = await launch(platforms.launch('college', student), 'college')
  expect(elsewhere.me.id).not.toBe(first.me.id)
})

test('a launch works once, for ten minutes, as it was signed, on its own platform', async () => {
  const form = platforms.launch('school', student)
  // Makes the college known by writing its key. The form of the school is then refused there for
  // its signature (403), not for an unknown platform (404).
  platforms.launch('college', student)
  const change = (name: string, value: string) => {
    const fields = new URLSearchParams(form)
    fields.set(name, value)
    return fields.toString()
  }
  expect(await launch(change('user', '8'))).toMatchObject({ status: 403 })
  // Five seconds ahead is well within the 600 allowed, so only the signature can be what refuses
  // it.
  expect(await launch(change('time', `${Math.floor(Date.now() / 1000) + 5}`))).toMatchObject({ status: 403 })
  expect(await launch(change('sig', ''))).toMatchObject({ status: 403 })
  expect(await launch('')).toMatchObject({ status: 403 })
  expect(await launch(form, 'college')).toMatchObject({ status: 403 })
  expect(await launch(form, 'unknown')).toMatchObject({ status: 404 })
  // The refusals before this haven't used the form up: the signature is checked before the nonce
  // is stored. This launch stores it, and the next one finds it taken.
  expect(await launch(form)).toMatchObject({ status: 200 })
  expect(await launch(form)).toMatchObject({ status: 403 })
})

// These paths are signed correctly, so the refusal is for the path itself. Browsers read a
// backslash as a slash and drop a tab, which turns such paths into the address of another host.
test.each(['//evil.test/', '/\\evil.test', '/\t/evil.test', 'https://evil.test', ''])(
  'a launch never leads to "%s"',
  async (path) => {
    expect(await launch(platforms.launch('school', { ...student, path }))).toMatchObject({ status: 403 })
  },
)

test('a link made by command brings a student in', async () => {
  const settings = { port: 4400, hosts: [], dataFolder: studio.folder, appFolder: '' }
  const link = /http:\S+/.exec(await administer(['launch', 'academy', 'ida'], settings))?.[0] ?? ''
  const { loginType, token } = JSON.parse(new URL(link).searchParams.get('sessionData') ?? '')
  expect(await launch(token, loginType)).toMatchObject({ status: 200, me: { fullName: 'ida' } })
  // The platform's name becomes part of the key's file name, as in launch-academy.key, so one with
  // a path in it must be refused.
  await expect(administer(['launch', '../academy', 'ida'], settings)).rejects.toThrow('letters')
})
