/*
 * Runs RealtimeHost behind a real HTTP server and drives it in two ways: with Ably's own client,
 * to show that messages, presence and renewal work for it, and with bare WebSockets, for frames
 * and timing that the client would not produce. makeToken puts grants into a map that the host
 * reads through readToken. The tests share the server and one channel name, and several count
 * connections, so earlier ones have to be gone. Clients are closed after each test, while a bare
 * socket ends within its own.
 */
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { type ConnectionState, type PresenceMessage, Realtime } from 'ably'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { testClientOptions } from '../testing/testClientOptions.ts'
import type { RealtimeGrant } from './RealtimeConnection.ts'
import { RealtimeHost } from './RealtimeHost.ts'

const key = randomBytes(32)
const grants = new Map<string, RealtimeGrant>()
/**
 * An unknown token gives undefined and one past its time gives 'expired', the two refusals that
 * the host tells apart.
 */
const readToken = (token: string) => {
  const grant = grants.get(token)
  return grant && grant.expiresAt <= Date.now() ? 'expired' : grant
}
/**
 * The upgrade listener reads this variable at each request, so a test can put another host in its
 * place for a while.
 */
let host = new RealtimeHost(readToken)
const server = createServer()
const sockets = new Set<Socket>()
const clients: Realtime[] = []
let port = 0
let tokens = 0

beforeAll(async () => {
  server.on('connection', (socket) => sockets.add(socket))
  server.on('upgrade', (request, socket, head) => host.accept(request, socket, head))
  server.listen(0)
  await once(server, 'listening')
  port = (server.address() as AddressInfo).port
})

afterEach(() => {
  for (const client of clients.splice(0)) client.close()
})

afterAll(() => {
  host.close()
  server.close()
  for (const socket of sockets) socket.destroy()
})

/**
 * A life below zero makes a token that is expired from the start. The token is its own session id,
 * so no two tokens share a session.
 */
function makeToken(userId: string, channel = 'song', life = 3_600_000) {
  const token = `token-${++tokens}`
  grants.set(token, { userId, channel, sessionId: token, expiresAt: Date.now() + life })
  return token
}

function clientOf(userId: string, giveToken: () => string = () => makeToken(userId)) {
  const options = testClientOptions(port, userId, (_, answer) => {
    try {
      answer(null, giveToken())
    } catch {
      // Status 403 makes the client fail for good instead of trying again.
      answer({ name: 'refused', message: 'not a member', code: 40300, statusCode: 403 }, null)
    }
  })
  const client = new Realtime(options)
  clients.push(client)
  const states: ConnectionState[] = []
  client.connection.on(({ current }) => states.push(current))
  return { client, states }
}

/**
 * Resolves once the client is connected and attached, since subscribing attaches the channel and
 * is awaited. Updates are left out of the presence list, so a test that needs them asks for the
 * present members.
 */
async function join(userId: string, giveToken?: () => string) {
  const { client, states } = clientOf(userId, giveToken)
  client.connect()
  await client.connection.once('connected')
  const channel = client.channels.get('song')
  await channel.setOptions({ cipher: { key } })
  const heard: [string | undefined, unknown, string | undefined][] = []
  await channel.subscribe(({ name, data, clientId }) => heard.push([name, data, clientId]))
  const presence: [string, string, unknown][] = []
  await channel.presence.subscribe(
    ['enter', 'leave', 'present'],
    ({ action, clientId, data }: PresenceMessage) => presence.push([action, clientId, data]),
  )
  return { client, states, channel, heard, presence, id: client.connection.id ?? '' }
}

test('messages reach everybody but the connection they come from', async () => {
  const ann = await join('1')
  const ben = await join('2')
  const entry = { id: 'e1', ops: [{ type: 'SetTitle', title: 'Ünïcode 🎵' }] }
  host.publish('song', key, { name: 'journal_entry', data: entry, userId: '1', connectionId: ann.id })
  // The connection is Ann's but the author is not, so nobody is left out. It also proves that the
  // first message was withheld and not just late, as frames of one socket keep their order.
  host.publish('song', key, { name: 'resync', data: '', userId: '2', connectionId: ann.id })
  await expect.poll(() => ann.heard).toHaveLength(1)
  expect(ben.heard).toEqual([
    ['journal_entry', entry, '1'],
    ['resync', '', '2'],
  ])
  expect(ann.heard).toEqual([['resync', '', '2']])
  expect(host.occupancy('song').connections).toBe(2)
  await expect(ben.channel.publish('journal_entry', 'made up')).rejects.toMatchObject({ code: 40160 })
})

test('members see each other come, change and go', async () => {
  const ann = await join('1')
  await ann.channel.presence.enter('Ann')
  const ben = await join('2')
  // Ben came after Ann had entered, so he learns of her from the sync frame, as present and not as
  // enter.
  await expect.poll(() => ben.presence).toEqual([['present', '1', 'Ann']])
  await ben.channel.presence.enter('Ben')
  await expect.poll(() => ann.presence).toContainEqual(['enter', '2', 'Ben'])
  await ben.channel.presence.update('Benny')
  const findPresent = async () =>
    (await ann.channel.presence.get()).map(({ clientId, data }) => `${clientId} ${data}`)
  await expect.poll(findPresent).toEqual(['1 Ann', '2 Benny'])
  await ben.channel.presence.leave()
  await expect.poll(() => ann.presence.at(-1)?.slice(0, 2)).toEqual(['leave', '2'])

  await ben.channel.presence.enter('Ben again')
  // Ben does not leave by himself here: the host has to tell the others when he detaches.
  await ben.channel.detach()
  await expect.poll(() => ann.presence.slice(-2).map(([action]) => action)).toEqual(['enter', 'leave'])
  expect(host.occupancy('song')).toEqual({ connections: 1, members: 1 })

  ann.client.close()
  await ann.client.connection.once('closed')
  await expect.poll(() => host.occupancy('song').connections).toBe(0)
})

test('a broken connection comes back, with its presence', async () => {
  const ann = await join('1')
  const ben = await join('2')
  await ben.channel.presence.enter('Ben')
  await expect.poll(() => ann.presence).toHaveLength(1)
  // Cuts the sockets without a closing handshake. The host forgets a member with its connection,
  // so Ben is present again because his client enters anew.
  for (const socket of sockets) socket.destroy()
  await ben.client.connection.once('connected')
  await expect.poll(() => ann.client.connection.state).toBe('connected')
  await expect.poll(() => host.occupancy('song')).toEqual({ connections: 2, members: 1 })
  await expect.poll(() => ann.channel.presence.get()).toMatchObject([{ clientId: '2', data: 'Ben' }])
  host.publish('song', key, { name: 'resync', data: '', userId: '1', connectionId: '' })
  await expect.poll(() => [ann.heard.length, ben.heard.length]).toEqual([1, 1])
})

test('a message that cannot be sent makes its readers connect anew', async () => {
  const errors = vi.spyOn(console, 'error').mockReturnValue()
  const ann = await join('1')
  // Five bytes are no cipher key, so encrypting throws; publish logs that and ends the channel
  // instead of passing the error on.
  host.publish('song', Buffer.from('short'), { name: 'resync', data: '', userId: '2', connectionId: '' })
  await ann.client.connection.once('connected')
  expect(errors.mock.calls).toEqual([[expect.stringContaining('Invalid key length')]])
  errors.mockRestore()
})

test('an expired token is renewed, a refused one ends the attempts', async () => {
  // The first token is expired at birth, the second lives an hour. An empty list afterwards shows
  // that the client asked twice.
  const lives = [-1, 3_600_000]
  const ann = await join('1', () => makeToken('1', 'song', lives.shift()))
  expect(ann.states).toContain('connected')
  expect(lives).toEqual([])

  const renewed = vi.fn(() => makeToken('2'))
  const ben = await join('2', renewed)
  host.end('song', '2')
  await ben.client.connection.once('connected')
  expect(renewed).toHaveBeenCalledTimes(2)
  renewed.mockImplementation(() => {
    throw new Error('not a member')
  })
  host.end('song', '2')
  await ben.client.connection.once('failed')
  expect(ann.client.connection.state).toBe('connected')
  expect(host.occupancy('song').connections).toBe(1)
})

test('a token opens the channel of its project only', async () => {
  const { client } = clientOf('1')
  client.connect()
  await expect(client.channels.get('another-song').attach()).rejects.toMatchObject({ code: 40160 })
  expect(client.connection.state).toBe('connected')
})

const connect = (token: string, more = '', options: object = {}) =>
  new WebSocket(`ws://localhost:${port}/?access_token=${token}&echo=false${more}`, options)

async function open(token: string, more = '') {
  const socket = connect(token, more)
  const frames: { action: number; [field: string]: unknown }[] = []
  socket.on('message', (text) => frames.push(JSON.parse(String(text))))
  socket.on('error', () => {})
  await expect.poll(() => frames).not.toHaveLength(0)
  return { socket, frames }
}

// The host takes 65,536 bytes. The nested frame has 60,018, so it is refused for its depth with
// 1003, while 70,000 letters go over the limit and give 1009.
test.each([
  ['a frame that is no JSON', 'hello', 1003],
  ['a binary frame', Buffer.from('{"action":0}'), 1003],
  ['a frame too deep to be written', `{"action":0,"id":${'['.repeat(30_000)}${']'.repeat(30_000)}}`, 1003],
  ['a frame that is too large', JSON.stringify({ action: 0, id: 'x'.repeat(70_000) }), 1009],
])('%s ends the connection', async (_, frame, code) => {
  const { socket } = await open(makeToken('1'))
  socket.send(frame)
  expect(await once(socket, 'close')).toMatchObject([code, expect.anything()])
})

test('odd frames harm nobody', async () => {
  const { socket, frames } = await open(makeToken('1'))
  const odd = [
    { action: 99 },
    { action: 14, channel: 'song', msgSerial: 0, presence: [{ action: 2 }] },
    { action: 10, channel: { toString: 1 } },
    { action: 10, channel: 'song' },
    { action: 14, channel: 'song', msgSerial: 1 },
    { action: 14, channel: 'song', msgSerial: 2, presence: [null, 3] },
    { action: 14, channel: 'song', msgSerial: 3, presence: [{ action: 3 }] },
    { action: 0, id: 'end' },
  ]
  for (const frame of odd) socket.send(JSON.stringify(frame))
  await expect.poll(() => frames.at(-1)).toEqual({ action: 0, id: 'end' })
  // Connected comes first. Action 99 gets no answer, presence before attaching is refused, the odd
  // channel gives an error, and the real one attaches. The next three are acknowledged though they
  // change nothing, and the heartbeat ends the row.
  expect(frames.map(({ action }) => action)).toEqual([4, 2, 9, 11, 1, 1, 1, 0])
  expect(host.occupancy('song')).toEqual({ connections: 1, members: 0 })
  socket.close()
})

test('a user has a bounded number of connections, and a lost one makes room', async () => {
  const first = await Promise.all(Array.from({ length: 32 }, () => open(makeToken('7'))))
  const refused = await open(makeToken('7'))
  expect(refused.frames).toMatchObject([{ action: 6, error: { statusCode: 429 } }])
  const lost = first[0]?.frames[0]?.connectionDetails as { connectionKey: string }
  // The user still has 32 connections here. The key names one of them, which the host ends, so the
  // new one fits.
  const back = await open(makeToken('7'), `&resume=${lost.connectionKey}`)
  expect(back.frames).toMatchObject([{ action: 4 }])
  for (const { socket } of [...first, back]) socket.terminate()
})

test('beats keep connections alive, and end those that expire or no longer answer', async () => {
  const usualHost = host
  // setTimeout stays real, as wait needs it. The host is made after this line so that its interval
  // runs on the fake clock.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] })
  host = new RealtimeHost(readToken)
  const living = await open(makeToken('1'), '&heartbeats=true')
  // Expires after 12 seconds and is ended by the beat at 15.
  const expiring = await open(makeToken('2', 'song', 12_000))
  // Answers no ping. Four beats pass without a pong, and the fifth, at 25 seconds, cuts it off
  // with 1006.
  const dead = connect(makeToken('3'), '', { autoPong: false })
  await once(dead, 'open')
  const end = once(dead, 'close')
  for (let beat = 1; beat <= 6; beat++) {
    vi.advanceTimersByTime(5000)
    // Real time for the pongs to come back before the next beat.
    await wait(20)
  }
  expect(await end).toMatchObject([1006, expect.anything()])
  expect(expiring.frames).toMatchObject([{ action: 4 }, { action: 6, error: { code: 40142 } }])
  expect(living.frames.map(({ action }) => action)).toEqual([4, 0, 0, 0, 0, 0, 0])

  host.close()
  const late = connect(makeToken('1'))
  expect(await once(late, 'error')).toHaveLength(1)
  await expect.poll(() => living.frames.at(-1)).toMatchObject({ action: 6, error: { code: 80003 } })
  host = usualHost
  vi.useRealTimers()
})

test('a reader that does not keep up is cut off', async () => {
  const slow = await open(makeToken('1'))
  slow.socket.send(JSON.stringify({ action: 10, channel: 'song' }))
  await expect.poll(() => host.occupancy('song').connections).toBe(1)
  // Unread data fills the system's buffers first and then the host's backlog. Once more than 4 MiB
  // wait, the next send ends the connection, which also stops the loop.
  slow.socket.pause()
  const data = 'x'.repeat(1_000_000)
  for (let count = 0; count < 60 && host.occupancy('song').connections; count++) {
    host.publish('song', key, { name: 'journal_entry', data, userId: '2', connectionId: '' })
    await wait(1)
  }
  await expect.poll(() => host.occupancy('song').connections).toBe(0)
  slow.socket.terminate()
})
