/*
 * Checks the website by its answers, without a browser: who may open a page, what a form does and
 * where it leads, and what is refused with which status. Requests go straight into the service,
 * mostly through visitors that keep a session and its token. `send` posts a form, and
 * `createProject` makes a song with an invite link. Where a page alone would not prove an effect,
 * the tests look at the API, the database or the files in the folder of the studio.
 */
import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import { appServiceCalls } from '@quavella/qv_api_client/contract/appServices'
import { loopCalls } from '@quavella/qv_api_client/contract/catalogue'
import { collaborationCalls } from '@quavella/qv_api_client/contract/collaboration'
import { folderCalls, projectCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, describe, expect, test } from 'vitest'
import { makeTone } from '../testing/makeTone.ts'
import { TestStudio, testPassword, type Visitor } from '../testing/TestStudio.ts'

/**
 * The tests share this studio with its database, outbox and log, so they use different names and
 * must not expect to start from nothing.
 */
const studio = new TestStudio()
afterAll(() => studio.close())

/** Sends a form of a page; gives where it leads, or its status when it is refused. */
async function send(visitor: Visitor, url: string, fields: Record<string, string>): Promise<string | number> {
  // The visitor's own token comes first and the fields after it, so a test can put another
  // `authtoken` in its place. A status of 303 means that the form was taken.
  const { statusCode, headers } = await visitor.post(url, { authtoken: visitor.authToken, ...fields })
  return statusCode === 303 ? String(headers.location) : statusCode
}

const openPages = [
  '/',
  '/musicmakers',
  '/content',
  '/edu',
  '/login',
  '/signup',
  '/forgotpassword',
  '/legal/privacy/world',
  '/legal/terms/creator/us',
  '/legal/terms/creator/world',
  '/survey/rating',
  '/survey/leave',
  '/community',
  '/update',
]
const ownPages = ['projects', 'messages', 'invites', 'loops', 'settings'].map(
  (name) => `/home/creator/${name}`,
)

test.each(openPages)('%s is for everybody', async (url) => {
  // Injected directly and without a visitor, so there is no session at all. The host has to be
  // given by hand.
  const { statusCode, headers, body } = await studio.service.inject({ url, headers: { host: 'localhost' } })
  expect(statusCode).toBe(200)
  expect(headers['content-type']).toBe('text/html; charset=utf-8')
  expect(headers['content-security-policy']).toMatch("default-src 'none'; script-src 'self'")
  expect(body).toMatch(/<h1/)
})

test('the other pages ask who one is, and then open', async () => {
  const ada = await studio.signIn('ada')
  const visitor = await studio.visitor()
  for (const url of ownPages) {
    // The address is encoded within the query, so that one with a query of its own would stay in
    // one piece.
    expect((await visitor.get(url)).headers.location).toBe(`/login?next=${encodeURIComponent(url)}`)
    expect((await ada.get(url)).statusCode).toBe(200)
  }
  // Reads the target that the log-in page hands to its script. Undefined means that the page took
  // none over.
  const nextOf = async (next: string) =>
    /data-next="([^"]*)"/.exec((await visitor.get('/login', { next })).body)?.[1]
  expect(await nextOf('/studio/song/?a=1')).toBe('/studio/song/?a=1')
  // Browsers would leave the site for these. They read a backslash as a slash and drop a tab, so
  // the second and third also become '//evil.test'. The next one names another site outright, and
  // the last would run as a script.
  for (const next of [
    '//evil.test',
    '/\\evil.test',
    '/\t/evil.test',
    'https://evil.test',
    'javascript:alert(1)',
  ]) {
    expect(await nextOf(next), next).toBeUndefined()
  }
})

test('a form is taken from its own page only', async () => {
  const [bea, other] = [await studio.signIn('bea'), await studio.visitor()]
  const rename = { form: 'name', name: 'Bea B. Berg' }
  const nameOf = async () => (await bea.get(accountCalls.me.path)).json().fullName
  // Once without a token, and once with one that is real but belongs to another session.
  for (const authtoken of ['', other.authToken]) {
    expect(await send(bea, '/home/creator/settings', { ...rename, authtoken })).toBe(403)
  }
  // The status alone doesn't prove that nothing was changed, so the name is read back.
  expect(await nameOf()).toBe('bea')
  expect(await send(bea, '/home/creator/settings', rename)).toBe('/home/creator/settings?saved')
  expect(await nameOf()).toBe('Bea B. Berg')
})

describe('a forgotten password', () => {
  const outbox = join(studio.folder, 'outbox')
  // Sorted, because `at(-1)` below takes the last name as the newest letter.
  const mails = () => readdirSync(outbox).sort()
  const linkIn = (mail: string) =>
    /\/resetpassword\?token=\S+/.exec(readFileSync(join(outbox, mail), 'utf8'))?.[0] ?? ''
  const password = 'new-pass-1'

  test('is replaced by a link that works once', async () => {
    const cai = await studio.signIn('cai')
    // Somebody else who is already logged in to this account. The new password has to end that
    // session too.
    const thief = await studio.visitor()
    await thief.logIn('cai')
    const visitor = await studio.visitor()
    const ask = (email: string) => send(visitor, '/forgotpassword', { email })
    // An unknown address gets the same answer.
    expect([await ask('cai@example.org'), await ask('nobody@example.org')]).toEqual([
      '/forgotpassword?sent',
      '/forgotpassword?sent',
    ])
    // Both addresses were answered alike, but only the known one got a letter.
    expect(mails()).toHaveLength(1)
    // The mask leaves the bits for permissions and drops those for the kind of file. 0o600 lets
    // only the owner read and write the letter, which holds a working link.
    expect(statSync(join(outbox, mails()[0] ?? '')).mode & 0o777).toBe(0o600)
    const link = linkIn(mails()[0] ?? '')

    // A refused password must not use up the link, as it is needed again right below.
    expect(await send(visitor, link, { password: 'short' })).toBe(400)
    // Sent at the same time, so that checking and using up the link can't be two separate steps.
    // Either may win; sorting makes the order certain, since '/' comes before '4'.
    const uses = await Promise.all([send(visitor, link, { password }), send(visitor, link, { password })])
    expect(uses.map(String).sort()).toEqual(['/home/creator/projects', '404'])
    // Whoever uses the link is logged in by it.
    expect((await visitor.get(accountCalls.me.path)).json().id).toBe(cai.user.id)
    expect((await thief.get(accountCalls.me.path)).statusCode).toBe(401)
    await cai.refreshToken()
    // The old password has stopped working, and the new one works.
    expect((await cai.logIn('cai')).statusCode).toBe(401)
    expect((await cai.logIn('cai', password)).statusCode).toBe(200)
    expect((await visitor.get(link)).statusCode).toBe(404)
  })

  test('its only link leads to this service, whatever a request or the name of an account says', async () => {
    // A studio of its own, for two reasons: it has to listen on a port to have an address, and the
    // update below changes all its users.
    const served = new TestStudio()
    const { port } = new URL(await served.service.listen({ port: 0, host: 'localhost' }))
    const [ann, visitor] = [await served.createUser('ann'), await served.visitor()]
    // Anybody may have made the account, since a sign-up doesn't prove whose address it is.
    served.database.run("UPDATE users SET first_name = 'Confirm at http://evil.example'")
    const payload = { authtoken: visitor.authToken, email: ann.email }
    // Claims another port than the real one. A link built from this header would show it.
    const headers = { host: 'localhost:6666' }
    await visitor.request({ method: 'POST', url: '/forgotpassword', payload, headers })
    const folder = join(served.folder, 'outbox')
    const letter = readFileSync(join(folder, readdirSync(folder)[0] ?? ''), 'utf8')
    // Finds the start of each web address in the letter. There may be just one, with the real
    // port, so neither the claimed host nor the address in the name got through.
    expect(letter.match(/http:\/\/[^/]*/g)).toEqual([`http://localhost:${port}`])
    await served.close()
  })

  test('the link ends after an hour, and few are written', async () => {
    const dee = await studio.createUser('dee')
    const visitor = await studio.visitor()
    // The outbox already has letters from the tests before, so only the growth counts: seven
    // requests, five letters.
    const before = mails().length
    for (let count = 0; count < 7; count++) await send(visitor, '/forgotpassword', { email: dee.email })
    expect(mails()).toHaveLength(before + 5)
    const link = linkIn(mails().at(-1) ?? '')
    expect((await visitor.get(link)).statusCode).toBe(200)
    // Makes the requests 3600000 milliseconds older, which is an hour, instead of waiting. The
    // same link worked just before.
    studio.database.run('UPDATE password_resets SET created = created - 3600000')
    expect((await visitor.get(link)).statusCode).toBe(404)
  })
})

test('a password is changed by who knows the old one, which ends all other log-ins', async () => {
  const eli = await studio.signIn('eli')
  const other = await studio.visitor()
  await other.logIn('eli')
  // The new password is always the same, and only the one given as the old differs. The second
  // call would fail if the first had changed anything.
  const change = (password: string) =>
    send(eli, '/home/creator/settings', { form: 'password', password, newPassword: 'new-pass-1' })
  expect(await change('wrong')).toBe(400)
  expect(await change(testPassword)).toBe('/home/creator/settings?saved')
  // The session that made the change goes on, while the other one of the same user has ended.
  expect((await eli.get(accountCalls.me.path)).statusCode).toBe(200)
  expect((await other.get(accountCalls.me.path)).statusCode).toBe(401)
})

/**
 * Makes the project and then asks for its public link, whose `url` the tests use. The id of the
 * project goes into the query here, not into the body.
 */
const createProject = async (owner: Visitor, id: string, title = id) => {
  await owner.post(projectCalls.create.path, { id, title, opData: '[]' })
  return (
    await owner.request({
      method: 'POST',
      url: collaborationCalls.publicInvite.path,
      query: { project_id: id },
    })
  ).json()
}

test('a link lets anybody see what they are invited to, and users join', async () => {
  const [fay, gus] = [await studio.signIn('fay'), await studio.signIn('gus')]
  const { url } = await createProject(fay, 'faysong', 'Fay’s <i>song</i>')
  const path = new URL(url).pathname
  const visitor = await studio.visitor()
  // A visitor without an account can see who invites and to what. The title shows as text: '<' is
  // replaced, while '>' may stay as it is.
  const page = (await visitor.get(path)).body
  expect(page).toContain('fay invited you to')
  expect(page).toContain('Fay’s &lt;i>song&lt;/i>')
  // Joining needs an account, so the form leads to the log-in, which remembers the invite.
  expect(await send(visitor, path, {})).toBe(`/login?next=${encodeURIComponent(path)}`)

  // Checked before joining, so that the page afterwards is known to come from it.
  expect((await gus.get('/studio/faysong')).statusCode).toBe(403)
  expect(await send(gus, path, {})).toBe('/studio/faysong/')
  expect((await gus.get('/studio/faysong/')).body).toContain('Open the studio')
  // Both names of somebody are shown only when they differ.
  const namesOfGus = async () => (await gus.get('/studio/faysong/')).body.match(/(?<=">)(Gus G\.|gus)(?=<)/g)
  expect(await namesOfGus()).toEqual(['gus'])
  await send(gus, '/home/creator/settings', { form: 'name', name: 'Gus G.' })
  expect(await namesOfGus()).toEqual(['Gus G.', 'gus'])
  // The app would open in itself.
  const framed = await gus.request({ url: '/studio/faysong/', headers: { 'sec-fetch-dest': 'iframe' } })
  expect(framed.body).not.toContain('Open the studio')
  expect((await gus.get('/home/creator/projects')).body).toContain('Fay’s &lt;i>song&lt;/i>')
  expect((await gus.get('/invite/other')).statusCode).toBe(404)
  // The encoded slashes are part of the id here, and it is refused for its form, before anybody
  // looks for a project.
  expect((await gus.get('/studio/..%2f..%2fsecret')).statusCode).toBe(400)
})

test('invites are answered by those who got them', async () => {
  const [hal, ivy, joe] = [await studio.signIn('hal'), await studio.signIn('ivy'), await studio.signIn('joe')]
  await createProject(hal, 'halsong')
  const sent = { id: 'halsong', recipients: '["ivy","joe"]', roles: '' }
  await hal.post(collaborationCalls.inviteGroup.path, sent)
  // Reads the number of the invite from the form on the user's own page, as a browser would send
  // it.
  const inviteOf = async (user: Visitor) =>
    /name="form" value="(\d+)"/.exec((await user.get('/home/creator/invites')).body)?.[1] ?? ''
  const form = await inviteOf(ivy)
  // The number is right but the user is not. The invite has to survive this, since ivy accepts it
  // next.
  expect(await send(joe, '/home/creator/invites', { form, answer: 'accept' })).toBe(403)
  expect(await send(ivy, '/home/creator/invites', { form, answer: 'accept' })).toBe('/home/creator/projects')
  // An answered invite is gone, so the second answer finds nothing.
  expect(await send(ivy, '/home/creator/invites', { form, answer: 'accept' })).toBe(404)
  await send(joe, '/home/creator/invites', { form: await inviteOf(joe), answer: 'decline' })
  // Gives the ids of the projects in the first folder. Only accepting has added one.
  const titlesOf = async (user: Visitor) =>
    (await user.get(folderCalls.searchSkeleton.path)).json()[0].projects.map(({ id }: { id: string }) => id)
  expect([await titlesOf(ivy), await titlesOf(joe)]).toEqual([['halsong'], []])
})

test('people write to each other while they share a project', async () => {
  const [kim, lea, mia] = [await studio.signIn('kim'), await studio.signIn('lea'), await studio.signIn('mia')]
  const { url } = await createProject(kim, 'kimsong')
  await send(lea, new URL(url).pathname, {})
  const messages = '/home/creator/messages'
  // Kim and Mia share no project, so no conversation can begin.
  expect(await send(kim, messages, { form: `${mia.user.id}` })).toBe(403)
  const talk = String(await send(kim, messages, { form: `${lea.user.id}` }))
  // Started from the other side, it is the same conversation and not a second one.
  expect(await send(lea, messages, { form: `${kim.user.id}` })).toBe(talk)

  const unreadOf = async (user: Visitor) =>
    (await user.get(appServiceCalls.conversationStatus.path)).json().numUnread
  const text = 'Hello <b>Lea</b>\n& good bye'
  expect(await send(kim, talk, { text })).toBe(talk)
  expect(await send(kim, talk, { text: ' ' })).toBe(400)
  // A message is unread for the one who gets it, not for the one who wrote it.
  expect([await unreadOf(kim), await unreadOf(lea), await unreadOf(mia)]).toEqual([0, 1, 0])
  // The order matters: the list marks the conversation as unread and leaves it so, while opening
  // it on the next line is what counts as reading.
  expect((await lea.get(messages)).body).toContain('class="unread"')
  expect((await lea.get(talk)).body).toContain('Hello &lt;b>Lea&lt;/b>\n&amp; good bye')
  expect(await unreadOf(lea)).toBe(0)

  // To somebody outside it, the conversation doesn't seem to exist: 404 and not 403.
  expect((await mia.get(talk)).statusCode).toBe(404)
  expect(await send(mia, talk, { text })).toBe(404)
  // After this the two share no project. What was written can still be read, but nothing can be
  // added.
  await lea.delete(projectCalls.delete.path, { id: 'kimsong' })
  expect(await send(lea, talk, { text })).toBe(403)
  expect((await lea.get(talk)).statusCode).toBe(200)
})

test('what people think is kept for whoever runs the studio', async () => {
  const visitor = await studio.visitor()
  expect(await send(visitor, '/survey/rating', { stars: '4', text: 'More cowbell' })).toBe(
    '/survey/rating?sent',
  )
  // The whole file is parsed as one value, which works because no other test here sends an
  // opinion. The stars were sent as text and are kept as a number.
  expect(JSON.parse(readFileSync(join(studio.folder, 'opinions.log'), 'utf8'))).toMatchObject({
    page: '/survey/rating',
    stars: 4,
    text: 'More cowbell',
  })
  expect(await send(visitor, '/survey/rating', { stars: '6', text: '' })).toBe(400)
})

test('a recording becomes a loop of one’s own', async () => {
  const noa = await studio.signIn('noa')
  // `send` can't carry a file, so the form is built here. The changes come last and can replace
  // any field, even the token.
  const add = async (file: Blob, changes: Record<string, string> = {}) => {
    const form = new FormData()
    const fields = { name: 'Hum', tempo: '120', beats: '2', key: 'Am', synth: 'on', ...changes }
    for (const [name, value] of Object.entries({ authtoken: noa.authToken, ...fields })) form.set(name, value)
    // The name of the file tries to lead out of its folder. The loop is still found under its own
    // id below.
    form.set('file', file, '../../hum.wav')
    // `Response` encodes the form. Header and body must come from the same one, because the header
    // names the boundary between the parts.
    const { headers, body } = new Response(form)
    const response = await noa.request({
      method: 'POST',
      url: '/home/creator/loops',
      headers: { 'content-type': headers.get('content-type') ?? '' },
      payload: Buffer.from(await new Response(body).arrayBuffer()),
    })
    return response.statusCode
  }
  expect(await add(new Blob(['no sound at all']))).toBe(400)
  // '1e3' would count as 1000 in JavaScript, but the field doesn't take it.
  expect(await add(await makeTone(), { tempo: '1e3' })).toBe(400)
  expect(await add(await makeTone(), { authtoken: '' })).toBe(403)
  expect(await add(await makeTone())).toBe(303)
  // The first loop of the user, split into its id and the rest. The refused tries left nothing
  // before it.
  const [[id, ...row]] = (await noa.get(loopCalls.search.path, { view: 'user' })).json()
  expect(row.slice(0, 9)).toEqual(['Hum', 1, 'Am', 120, 2, '', 0, 0, ['synth']])
  // The sound is served from an address made of the id, so it was stored and not only listed.
  expect((await noa.get(`/user-assets/loop/${id}/100_C.ogg`)).headers['content-type']).toBe('audio/ogg')
  expect((await noa.get('/home/creator/loops')).body).toContain('120 bpm, 2 beats')
})

test('what is missing or broken is said on a page', async () => {
  const ola = await studio.signIn('ola')
  // Ola is logged in, so this is the answer about the project and not the way to the log-in.
  const { statusCode, body } = await ola.get('/studio/nothing')
  expect(statusCode).toBe(404)
  expect(body).toContain('There is no such project.')
  // Says that a page is wanted, as browsers do, so that even a path that nothing serves is
  // answered with one.
  const headers = { host: 'localhost', accept: 'text/html,*/*' }
  const missing = await studio.service.inject({ url: '/nothing', headers })
  expect([missing.statusCode, missing.headers['content-type']]).toEqual([404, 'text/html; charset=utf-8'])
})
