/*
 * Runs the provider against a service that listens on a local port, so tokens, sockets and
 * messages take their real way. Before the tests, two users get one project in common; provide
 * wires up a provider that records what its streams emit, and join also fetches the cipher key and
 * subscribes. Each test then compares these records, mostly by polling, since messages arrive
 * after the calls that cause them. The service, users and project are shared, and the last test
 * deletes the project, so tests that need it must come before that one.
 */
import type { Socket } from 'node:net'
import type { Message } from '@quavella/acp/sync/RealtimeProvider'
import { Origins } from '@quavella/qapirequest/Origins'
import { ignored } from '@quavella/qutils/promises'
import { realtimeCalls } from '@quavella/qv_api_client/contract/collaboration'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { DefaultJournalApi } from '@quavella/qv_api_client/journals/DefaultJournalApi'
import { Projects } from '@quavella/service/projects/Projects'
import { clientOf, TestStudio } from '@quavella/service/testing/TestStudio'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { AblyRealtimeProvider } from './AblyRealtimeProvider.ts'

const projectId = 'duet'
const studio = new TestStudio()
/**
 * Kept from the service's side, so that a test can break connections without the clients having
 * asked for it.
 */
const sockets = new Set<Socket>()
const providers: AblyRealtimeProvider[] = []
let ada: Awaited<ReturnType<TestStudio['signIn']>>
let ben: typeof ada
let port = 0

beforeAll(async () => {
  studio.service.server.on('connection', (socket) => sockets.add(socket))
  // Port 0 lets the system choose a free one, which is then read from the address that listen
  // returns.
  port = Number(new URL(await studio.service.listen({ port: 0 })).port)
  // The provider asks for its tokens at this origin, so it must be set before the first
  // subscription.
  Origins.web = `http://localhost:${port}`
  ada = await studio.signIn('ada')
  ben = await studio.signIn('ben')
  await ada.post(projectCalls.create.path, { id: projectId, title: 'Duet', opData: '[]' })
  new Projects(studio.database).join(projectId, ben.user.id, '')
})
afterEach(async () => {
  // Taking them out with splice keeps later tests from ending them again. Those that a test has
  // already ended do no harm here, as leaving twice closes nothing twice.
  for (const provider of providers.splice(0)) await provider.unsubscribe()
})
afterAll(() => studio.close())

/**
 * Subscribes to the streams before anything connects, because a Subject doesn't repeat earlier
 * values to those who come late.
 */
function provide({ user, ...visitor }: typeof ada) {
  const http = clientOf(visitor as typeof ada)
  const host = { endpoint: 'localhost', port, tls: false }
  const provider = new AblyRealtimeProvider(host, http, () => String(user.id))
  providers.push(provider)
  const heard: Message[] = []
  provider.channelMessageStream.subscribe((message) => heard.push(message))
  const presence: Message[] = []
  provider.presenceMessageStream.subscribe((message) => presence.push(message))
  const states: string[] = []
  provider.connectionStateStream.subscribe((state) => states.push(state))
  // Passes the connection id along with the entry. The tests expect whoever saves not to hear
  // their own entry.
  const save = (clientUuid: string) => {
    const entry = {
      projectId,
      sequenceNo: 0,
      opData: '[{"type":"Ü"}]',
      clientUuid,
      name: 'Step',
      externalUserId: user.id,
    }
    return new DefaultJournalApi(http).saveJournalEntries(
      projectId,
      provider.connectionId ?? '',
      [entry],
      true,
    )
  }
  return { provider, heard, presence, states, save }
}

async function join(visitor: typeof ada) {
  const key: string = (await visitor.get(pathTo(realtimeCalls.key.path, { projectId }))).json()
  const joined = provide(visitor)
  const id = await joined.provider.subscribeToProject(projectId, key)
  return { ...joined, id, key }
}

test('two users see each other and what they do, also after a broken connection', async () => {
  const a = await join(ada)
  expect(a.id).toBe(a.provider.connectionId)
  expect(a.states).toEqual(['connecting', 'connected'])
  expect(await a.provider.channelHasMultipleConnections(projectId)).toBe(false)
  await a.provider.enterChannel('{"senderName":"Ada"}')
  const b = await join(ben)
  expect(await a.provider.channelHasMultipleConnections(projectId)).toBe(true)
  const sender = { userId: String(ada.user.id), connectionId: a.id }
  // Ada entered before Ben came, so he learns of her as 'present' and not as 'enter'.
  await expect.poll(() => b.presence).toEqual([{ name: 'present', data: '{"senderName":"Ada"}', sender }])

  await a.save('first')
  await b.save('second')
  await expect.poll(() => a.heard).toHaveLength(1)
  expect(b.heard).toMatchObject([{ name: 'journal_entry', data: { id: 'first', ops: [{ type: 'Ü' }] } }])
  // Her own 'first' would stand before 'second' here if it came back to her.
  expect(a.heard).toMatchObject([{ name: 'journal_entry', data: { id: 'second' } }])

  for (const socket of sockets) socket.destroy()
  // The whole record since the start: two states from joining, then three from the break, after
  // which the client connects again by itself.
  const states = ['connecting', 'connected', 'disconnected', 'connecting', 'connected']
  await expect.poll(() => [a.states, b.states]).toEqual([states, states])
  // Polled, since 'connected' tells of the connection and not yet of the channel.
  await expect.poll(() => b.provider.channelHasMultipleConnections(projectId)).toBe(true)
  await a.save('third')
  await expect.poll(() => b.heard.at(-1)).toMatchObject({ data: { id: 'third' } })

  await a.provider.unsubscribe()
  // The provider keeps its client after leaving, so the final state can still be read.
  expect(a.provider.connectionState).toBe('closed')
  // Nobody called leaveChannel: closing the connection is enough, and the message repeats the data
  // given on entering.
  await expect.poll(() => b.presence.at(-1)).toMatchObject({ name: 'leave', data: '{"senderName":"Ada"}' })
  await b.save('fourth')
  expect(a.heard).toHaveLength(1)
  // Skips the five states compared above.
  expect(a.states.slice(5)).toEqual(['closing', 'closed'])
})

test('a new subscription ends the one before it, and leaving ends one that is still being made', async () => {
  const a = await join(ada)
  const b = await join(ben)
  // Subscribing leaves first, which closes the earlier client. That was less than two seconds ago,
  // so a new client is opened and not the old one again.
  await a.provider.subscribeToProject(projectId, a.key)
  await a.save('once')
  await expect.poll(() => b.heard).toHaveLength(1)
  await b.save('again')
  // Exactly one message: a first subscription that still forwarded would make it two.
  await expect.poll(() => a.heard).toMatchObject([{ data: { id: 'again' } }])
  await b.provider.unsubscribe()
  await expect.poll(() => a.provider.channelHasMultipleConnections(projectId)).toBe(false)

  // The different waits let the leaving fall into different stages of the subscription, which then
  // rejects, hence the ignored promise.
  for (const wait of [0, 1, 2, 4, 8]) {
    const left = ignored(a.provider.subscribeToProject(projectId, a.key))
    await new Promise((resolve) => setTimeout(resolve, wait))
    await a.provider.unsubscribe()
    await left
    // Must resolve without doing anything, as leaving has taken the channel away.
    await a.provider.enterChannel('nowhere')
  }
  // Counts on the service's side: a connection left over from one of the five rounds would make
  // two with this one.
  const alone = await join(ben)
  expect(await alone.provider.channelHasMultipleConnections(projectId)).toBe(false)
})

test('who opens another song is let into that one', async () => {
  await ada.post(projectCalls.create.path, { id: 'solo', title: 'Solo', opData: '[]' })
  const a = await join(ada)
  await a.provider.unsubscribe()
  // What the client still hears of its end has to be over.
  await new Promise((resolve) => setTimeout(resolve, 2100))
  const key: string = (await ada.get(pathTo(realtimeCalls.key.path, { projectId: 'solo' }))).json()
  // The wait above exceeds the provider's farewell of 2000 ms, so the closed client is used again.
  // It has to fetch a token for 'solo' first, as the one it holds is for 'duet'.
  expect(await a.provider.subscribeToProject('solo', key)).toBe(a.provider.connectionId)
  expect(a.states.slice(2)).toEqual(['closing', 'closed', 'connecting', 'connected'])
  expect(await a.provider.channelHasMultipleConnections('solo')).toBe(false)
  await a.provider.enterChannel('alone')
  // One's own entering is heard, although the client's own messages are not echoed.
  await expect.poll(() => a.presence).toMatchObject([{ name: 'enter', data: 'alone' }])
})

test('whoever leaves while they enter fails nowhere', async () => {
  const { provider, key } = await join(ada)
  // Vitest counts failures that nobody catches.
  for (const wait of [undefined, 0, 1]) {
    // Covers the failure of this promise alone; one from attaching the channel again within the
    // client would still fail the run.
    const entered = ignored(provider.enterChannel('hardly there'))
    if (wait !== undefined) await new Promise((resolve) => setTimeout(resolve, wait))
    await provider.unsubscribe()
    // Entering may stay unsettled once the client is closed, so the wait ends after 50 ms.
    await Promise.race([entered, new Promise((resolve) => setTimeout(resolve, 50))])
    await provider.subscribeToProject(projectId, key)
  }
})

test('a user without access is refused once, and nothing secret is logged', async () => {
  // The spies record the calls and still let them through.
  const lines = vi.spyOn(console, 'log')
  const errors = vi.spyOn(console, 'error')
  const stranger = provide(await studio.signIn('eve'))
  expect(stranger.provider.connectionState).toBe('uninitialized')
  await stranger.provider.enterChannel('nobody listens')
  await expect(stranger.provider.subscribeToProject(projectId, '')).rejects.toMatchObject({ statusCode: 403 })
  // A single 'connecting' shows that the client didn't try again after the refusal.
  expect(stranger.states).toEqual(['connecting', 'failed'])
  expect(await stranger.provider.channelHasMultipleConnections(projectId)).toBe(false)
  await expect(stranger.provider.subscribeToProject('../me', '')).rejects.toThrow()

  const a = await join(ada)
  // Takes the project away under an open connection, which must end as 'failed' and not in endless
  // retries.
  await ada.delete(projectCalls.delete.path, { id: projectId })
  await expect.poll(() => a.provider.connectionState).toBe('failed')
  const written = [...lines.mock.calls, ...errors.mock.calls].join('\n')
  // Proves that the refusal was recorded at all; without it, the absences below would say nothing.
  expect(written).toContain('403')
  for (const secret of [a.key, ada.authToken, 'access_token', `${ada.user.id}.${projectId}.`]) {
    expect(written).not.toContain(secret)
  }
})
