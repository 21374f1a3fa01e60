/*
 * Drives invitations, membership, realtime channels and their tokens through a listening service,
 * by HTTP requests, Ably clients and bare WebSockets. The people, the port and the database are
 * shared by the whole file, so the order of the tests matters: the first one leaves the project
 * 'band' with ada and bob as members and eve outside, and later ones build on that. Inviting and
 * accepting lead to a membership; join then opens a live client whose messages gather in a list.
 */
import { once } from 'node:events'
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import {
  type Collaborators,
  collaborationCalls as calls,
  realtimeCalls,
} from '@quavella/qv_api_client/contract/collaboration'
import { journalCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { Realtime } from 'ably'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket } from 'ws'
import { TestStudio, testPassword, type Visitor } from '../testing/TestStudio.ts'
import { testClientOptions } from '../testing/testClientOptions.ts'

type Person = Awaited<ReturnType<TestStudio['signIn']>>

const studio = new TestStudio()
let ada: Person
let bob: Person
let eve: Person
let port = 0

beforeAll(async () => {
  ada = await studio.signIn('ada')
  bob = await studio.signIn('bob')
  eve = await studio.signIn('eve')
  // Port 0 lets the system pick a free one, so the number is read back from the address that
  // listen gives.
  port = Number(new URL(await studio.service.listen({ port: 0 })).port)
})
afterAll(() => studio.close())

const create = (id: string) => ada.post(projectCalls.create.path, { id, title: `Song ${id}`, opData: '[]' })

const postForm = (person: Person, url: string, form: Record<string, string>) =>
  person.request({
    method: 'POST',
    url,
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    payload: new URLSearchParams(form).toString(),
  })
/**
 * The names travel as JSON text within one form field. With the default roles the invited may not
 * invite others in turn. A refusal is parsed like a success, so callers look for either failed or
 * name.
 */
const invite = async (by: Person, id: string, names: string[], roles = '') =>
  (await postForm(by, calls.inviteGroup.path, { id, recipients: JSON.stringify(names), roles })).json()
const collaborators = async (id: string): Promise<Collaborators> =>
  (await ada.get(calls.collaborators.path, { id })).json()

/**
 * Answers the first invite in the list. Without an open invite the destructuring throws, so invite
 * has to come before.
 */
async function accept(person: Person) {
  const [{ id }] = (await person.get(calls.myInvites.path)).json()
  return postForm(person, calls.acceptInvite.path, { invite_id: String(id) })
}

test('people are invited, answer once and become members', async () => {
  await create('band')
  expect(await invite(ada, 'band', ['bob', 'eve', 'ada', 'nobody'])).toEqual({ failed: ['ada', 'nobody'] })
  expect(await invite(ada, 'band', ['bob'])).toEqual({ failed: [] })
  // Fifty unknown names of 37 or 38 characters go in one form and come back in their order. Names
  // past the attempt limit would fail just the same, so the result does not depend on it.
  const crowd = Array.from({ length: 50 }, (_, index) => `musician.with.a.very.very.long.name.${index}`)
  expect(await invite(ada, 'band', crowd)).toEqual({ failed: crowd })
  const { invited } = await collaborators('band')
  expect(invited).toMatchObject([{ invited: { username: 'bob' } }, { invited: { username: 'eve' } }])

  const invites = (await bob.get(calls.myInvites.path)).json()
  expect(invites).toMatchObject([
    { id: expect.any(Number), inviter: { fullName: 'ada', id: ada.user.id }, project: { id: 'band' } },
  ])
  // An invite is bound to its person and can be answered once: eve gets 403 for bob's, and after
  // he has accepted it, rejecting it gives 404.
  const answer = { invite_id: String(invites[0].id) }
  expect((await postForm(eve, calls.acceptInvite.path, answer)).statusCode).toBe(403)
  expect((await postForm(bob, calls.acceptInvite.path, answer)).json()).toEqual({})
  expect((await postForm(bob, calls.rejectInvite.path, answer)).statusCode).toBe(404)
  const [{ id }] = (await eve.get(calls.myInvites.path)).json()
  await postForm(eve, calls.rejectInvite.path, { invite_id: String(id) })

  const { collaborators: members, invited: open } = await collaborators('band')
  expect(members).toMatchObject([
    { user: { username: 'ada', email: '' }, roles: 'i' },
    { user: { username: 'bob' }, roles: '' },
  ])
  expect(open).toEqual([])
  // Two ways to be refused: bob is a member without the role 'i', so the request succeeds and
  // lists the name as failed; eve is no member, so the whole request is denied.
  expect(await invite(bob, 'band', ['eve'])).toEqual({ failed: ['eve'] })
  expect((await invite(eve, 'band', ['eve'])).name).toBe('AccessDeniedException')
})

test('recent collaborators outlive the project', async () => {
  const [dan, fay] = [await studio.signIn('dan'), await studio.signIn('fay')]
  for (const [project, person] of Object.entries({ duo: dan, trio: fay })) {
    await create(project)
    await invite(ada, project, [person.user.username], 'i')
    await accept(person)
    // Moves the rows back by 1000 in each round, so dan's ends 2000 back and fay's 1000. Without
    // this both could bear the same time, and their order would be left to chance.
    studio.database.run('UPDATE companions SET since = since - 1000')
  }
  await ada.delete(projectCalls.delete.path, { id: 'duo' })
  const names = async (person: Person) =>
    (await person.get(calls.recentCollaborators.path))
      .json()
      .map(({ user }: { user: Person['user'] }) => user.username)
  // Only the first two are compared, because ada also has bob from the earlier test.
  expect((await names(ada)).slice(0, 2)).toEqual(['fay', 'dan'])
  expect(await names(dan)).toEqual(['ada'])
})

test('a link is given to those who may invite, always the same', async () => {
  const ask = (person: Person) =>
    person.request({
      method: 'POST',
      url: calls.publicInvite.path,
      query: { project_id: 'band' },
      headers: { 'content-type': 'application/json' },
      payload: 'null',
    })
  const link = (await ask(ada)).json()
  expect(link).toEqual({ ref: expect.any(String), url: `http://localhost:4400/invite/${link.ref}` })
  expect((await ask(ada)).json()).toEqual(link)
  expect((await ask(bob)).statusCode).toBe(403)
  // This call takes its project from a header, not from the query or body, and a missing header is
  // a bad request.
  const threads = (headers: Record<string, string>) => ada.request({ url: calls.threads.path, headers })
  expect((await threads({ 'project-id': 'band' })).json()).toEqual([])
  expect((await threads({})).statusCode).toBe(400)
})

/**
 * Opens a live client for this person on the channel of a project. Gives the client, the list of
 * what it hears, and a function that saves a journal entry in its name.
 */
async function join(person: Person, projectId: string) {
  const options = testClientOptions(port, String(person.user.id), async (_, answer) => {
    const { statusCode, body } = await person.get(pathTo(realtimeCalls.authenticate.path, { projectId }), {
      clientId: String(person.user.id),
    })
    // A refusal is handed on with its status, since Ably's client gives up for good on a 403 and
    // moves to 'failed' rather than trying again.
    if (statusCode === 200) answer(null, JSON.parse(body))
    else answer({ name: 'refused', message: body, code: 40300, statusCode }, null)
  })
  const client = new Realtime(options)
  client.connect()
  const key = (await person.get(pathTo(realtimeCalls.key.path, { projectId }))).json()
  const heard: [string | undefined, unknown][] = []
  const channel = client.channels.get(projectId, { cipher: { key } })
  // Subscribing also attaches the channel, and waiting for that means that nothing published after
  // join has returned is missed.
  await channel.subscribe(({ name, data }) => heard.push([name, data]))
  // Names the connection that saves, so that the sender can be left out when others are told.
  // Saving the same clientUuid again stands for a repeated request.
  const save = (clientUuid: string, publish: boolean, opData = '[{"type":"Step"}]') =>
    person.post(pathTo(journalCalls.save.path, { projectId }), {
      connectionKey: client.connection.id,
      publish,
      entries: [
        {
          projectId,
          sequenceNo: 0,
          opData,
          clientUuid,
          name: 'Step',
          externalUserId: person.user.id,
        },
      ],
    })
  return { client, heard, save }
}

test('members hear of each other’s edits while they are members', async () => {
  await create('live')
  await invite(ada, 'live', ['bob'])
  await accept(bob)
  const [one, other] = [await join(ada, 'live'), await join(bob, 'live')]
  // The repeated save must reach bob once only. His own save asks not to be published, so ada
  // hears a bare 'resync' instead of the entry.
  await one.save('e1', true)
  await one.save('e1', true)
  await other.save('e2', false)
  await expect.poll(() => one.heard).toEqual([['resync', '']])
  // What arrives is built by the service: the entry was sent with sequenceNo 0 and is heard with
  // 2, and the text in opData has become a list of ops.
  const entry = {
    id: 'e1',
    originator: { userId: ada.user.id, name: 'ada' },
    name: 'Step',
    ops: [{ type: 'Step' }],
    sequenceNumber: 2,
    locallyCreated: expect.stringMatching(/^\d{4}-.*Z$/),
  }
  // What is too long for a message is looked for.
  await one.save('e3', true, JSON.stringify([{ type: 'x'.repeat(100_000) }]))
  const heard = [
    ['journal_entry', entry],
    ['resync', ''],
  ]
  await expect.poll(() => other.heard).toEqual(heard)

  // The token alone opens the occupancy: eve, who is no member, may read it with ada's token. It
  // holds for its own channel only, so 'band' refuses it although ada is a member there too.
  const token = (await ada.get(pathTo(realtimeCalls.authenticate.path, { projectId: 'live' }))).json()
  const occupancy = (projectId: string, authorization: string) =>
    eve.request({ url: pathTo(realtimeCalls.channel.path, { projectId }), headers: { authorization } })
  const { status } = (await occupancy('live', `Bearer ${token}`)).json()
  expect(status).toMatchObject({ isActive: true, occupancy: { metrics: { connections: 2 } } })
  expect((await occupancy('band', `Bearer ${token}`)).statusCode).toBe(401)
  expect((await occupancy('live', `Bearer ${token.slice(0, -2)}AA`)).statusCode).toBe(401)

  // When bob deletes a project that ada made, only his own part in it ends: his client fails for
  // good, and hers stays connected.
  await bob.delete(projectCalls.delete.path, { id: 'live' })
  await other.client.connection.once('failed')
  expect(one.client.connection.state).toBe('connected')
  one.client.close()
})

test.each<[string, (person: Person, elsewhere: Visitor) => Promise<unknown>]>([
  ['a log-out', (person) => person.post(accountCalls.logout.path)],
  [
    'a new password, chosen elsewhere',
    (_, elsewhere) =>
      elsewhere.post('/home/creator/settings', {
        authtoken: elsewhere.authToken,
        form: 'password',
        password: testPassword,
        newPassword: 'new-pass-1',
      }),
  ],
])('%s ends what is live there, at once', async (way, end) => {
  // The length of the title keeps the cases apart in the shared database: 'a log-out' gives live9
  // and own9, the other one live32 and own32.
  const person = await studio.signIn(`live${way.length}`)
  const { user } = person
  const id = `own${way.length}`
  await person.post(projectCalls.create.path, { id, title: 'Song', opData: '[]' })
  // A second session of the same user. The user is added to the visitor so that join and
  // fetchToken can take it as a Person.
  const elsewhere = Object.assign(await studio.visitor(), { user })
  await elsewhere.logIn(user.username)
  const [here, there] = [await join(person, id), await join(elsewhere, id)]
  const fetchToken = async (by: Person) =>
    (await by.get(pathTo(realtimeCalls.authenticate.path, { projectId: id }))).json()
  const countConnections = async (token: string) => {
    const headers = { authorization: `Bearer ${token}` }
    const url = pathTo(realtimeCalls.channel.path, { projectId: id })
    // A refused token brings an answer without a status, which ends as undefined here instead of
    // throwing.
    return (await eve.request({ url, headers })).json().status?.occupancy.metrics.connections
  }
  const token = await fetchToken(person)
  expect(await countConnections(token)).toBe(2)

  // Listened for before the session ends, as the event may come while that request is still under
  // way.
  const ended = here.client.connection.once('disconnected')
  await end(person, elsewhere)
  expect(await countConnections(token)).toBeUndefined()
  await ended
  here.client.close()
  // Whoever is still signed in goes on, or comes back by themselves.
  await expect.poll(async () => countConnections(await fetchToken(elsewhere))).toBe(1)
  expect(there.client.connection.state).toBe('connected')
  there.client.close()
})

// The requests are wrapped in functions because this table is built before beforeAll has signed
// anyone in.
test.each([
  [() => ada.get(pathTo(realtimeCalls.authenticate.path, { projectId: 'band' }), { clientId: '999' }), 403],
  [() => eve.get(pathTo(realtimeCalls.authenticate.path, { projectId: 'band' })), 403],
  [() => eve.get(pathTo(realtimeCalls.key.path, { projectId: 'band' })), 403],
])('keys and tokens are for members (%#)', async (request, status) => {
  expect((await request()).statusCode).toBe(status)
})

// An upgrade without an origin or from another port of localhost is heard. A foreign origin, the
// origin 'null' and a foreign host are not, and a forwarded host does not make up for the last.
test.each([
  ['elsewhere', {}, false],
  ['', {}, true],
  ['', { origin: 'http://localhost:5000' }, true],
  ['', { origin: 'https://evil.test' }, false],
  ['', { origin: 'null' }, false],
  ['', { host: 'evil.test' }, false],
  ['', { host: 'evil.test', 'x-forwarded-host': 'localhost' }, false],
])('an upgrade at "/%s" with %o is heard: %s', async (path, headers, isHeard) => {
  const socket = new WebSocket(`ws://localhost:${port}/${path}`, { headers })
  // The promise from once rejects when the socket emits an error, as it does for a refused
  // upgrade, so a refusal becomes false instead of a wait without end.
  const heard = once(socket, 'message')
  expect(
    await heard.then(
      () => true,
      () => false,
    ),
  ).toBe(isHeard)
})
