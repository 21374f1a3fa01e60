/*
 * Tests push streams over real HTTP: a visitor subscribes a device, opens its stream with `listen`
 * and reads events with `next`, while invites from another user produce the messages. The tests
 * share one service and its database, so each signs in users of its own. `listen` reads `origin`
 * at the moment of the call, which lets the last test point it at a second service.
 */
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import { appServiceCalls as calls, pushStreamPath } from '@quavella/qv_api_client/contract/appServices'
import { collaborationCalls } from '@quavella/qv_api_client/contract/collaboration'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestStudio, type Visitor } from '../testing/TestStudio.ts'

const studio = new TestStudio()
let origin = ''
beforeAll(async () => {
  // Port 0 lets the system pick a free one.
  origin = await studio.service.listen({ port: 0 })
})
afterAll(() => studio.close())

/** What an open stream brings, event by event. */
async function listen(visitor: Visitor, token: string, headers: Record<string, string> = {}) {
  // `fetch` keeps no cookies here, so the visitor's session is sent by hand.
  const cookie = Array.from(visitor.cookies, (pair) => pair.join('=')).join('; ')
  const response = await fetch(`${origin}${pushStreamPath}?token=${token}`, {
    headers: { cookie, ...headers },
  })
  const chunks = response.body?.pipeThrough(new TextDecoderStream()).getReader()
  // What has arrived but wasn't handed out yet: a chunk may end within an event or bring several.
  let text = ''
  return {
    status: response.status,
    async next() {
      while (!text.includes('\n\n')) {
        const { value, done } = (await chunks?.read()) ?? { done: true }
        if (done) return undefined
        text += value
      }
      const [event = ''] = text.split('\n\n', 1)
      text = text.slice(event.length + 2)
      // A beat has no data line and gives null, which differs from the undefined of a stream that
      // has ended.
      return JSON.parse(/^data: (.*)$/m.exec(event)?.[1] ?? 'null')
    },
    close: () => chunks?.cancel(),
  }
}

const device = (name: string) => ({
  uuid: `uuid-${name}`,
  token: `token-${name}`,
  os: 'android',
  deviceType: 'phone',
})

async function inviteTo(title: string, inviter: Visitor, ...recipients: string[]) {
  // 'First' gets 17 times 'x' behind it. Equal titles would give equal ids, so each project needs
  // its own.
  const id = title.padEnd(22, 'x')
  await inviter.post(projectCalls.create.path, { id, title, opData: '[]' })
  const sent = { id, recipients: JSON.stringify(recipients), roles: '' }
  await inviter.post(collaborationCalls.inviteGroup.path, sent)
  return id
}

test('an invite reaches the devices of the invited, at once or when they are back', async () => {
  const [ada, bob] = [await studio.signIn('ada'), await studio.signIn('bob')]
  await bob.post(calls.createPushSubscription.path, device('bob'))
  // No stream is open yet, so this one waits in the database until `listen` fetches it.
  const first = await inviteTo('First', ada, 'bob')
  const stream = await listen(bob, 'token-bob')
  const message = await stream.next()
  expect(message).toEqual({
    id: expect.any(String),
    notification: { title: 'First', body: 'ada invited you.' },
    data: { projectId: first, inviteId: expect.any(String) },
  })
  await inviteTo('Second', ada, 'bob')
  expect(await stream.next()).toMatchObject({ notification: { title: 'Second' } })
  await stream.close()

  // The second one was lost on the way; the first one was not.
  const again = await listen(bob, 'token-bob', { 'last-event-id': message.id })
  // Both were marked as taken when they were written to the first stream. The second comes again
  // only because its id is higher than the one in the header.
  expect(await again.next()).toMatchObject({ notification: { title: 'Second' } })
  await again.close()
  // Without the header nothing that was taken is repeated, so the next event has to be the third.
  const anew = await listen(bob, 'token-bob')
  await inviteTo('Third', ada, 'bob')
  expect(await anew.next()).toMatchObject({ notification: { title: 'Third' } })

  // To sign in again on the same device changes nothing, to sign out ends it.
  await bob.post(calls.createPushSubscription.path, device('bob'))
  await inviteTo('Fourth', ada, 'bob')
  // The same user, device and token leave the subscription as it is, and its stream open.
  expect(await anew.next()).toMatchObject({ notification: { title: 'Fourth' } })
  await bob.post(calls.deletePushSubscription.path, { uuid: 'uuid-bob' })
  expect(await anew.next()).toBeUndefined()
})

test('a stream ends with its session, and what comes then waits', async () => {
  const [fay, gus] = [await studio.signIn('fay'), await studio.signIn('gus')]
  await gus.post(calls.createPushSubscription.path, device('gus'))
  const stream = await listen(gus, 'token-gus')
  await gus.post(accountCalls.logout.path)
  // Signing out ended the stream but kept the subscription, so the invite is stored for the
  // device.
  await inviteTo('Fifth', fay, 'gus')
  expect(await stream.next()).toBeUndefined()
  await gus.refreshToken()
  await gus.logIn('gus')
  const again = await listen(gus, 'token-gus')
  expect(await again.next()).toMatchObject({ notification: { title: 'Fifth' } })
  await again.close()
})

test('nobody else listens', async () => {
  const [cleo, dora] = [await studio.signIn('cleo'), await studio.signIn('dora')]
  await cleo.post(calls.createPushSubscription.path, device('cleo'))
  const statusOf = async (...given: Parameters<typeof listen>) => {
    const { status, close } = await listen(...given)
    // An accepted stream would otherwise stay open after its status is known.
    await close()
    return status
  }
  expect(await statusOf(cleo, 'token-other')).toBe(403)
  // A device is looked up by user and token together, so another user's valid token finds nothing.
  expect(await statusOf(dora, 'token-cleo')).toBe(403)
  expect(await statusOf(await studio.visitor(), 'token-cleo')).toBe(401)
  expect(await statusOf(cleo, 'token-cleo', { 'sec-fetch-site': 'same-site' })).toBe(403)
  // The same call without the header passes, which shows that the header alone caused the refusal
  // before.
  expect(await statusOf(cleo, 'token-cleo')).toBe(200)
})

test('open streams do not hold up the end of the service', async () => {
  // A studio of its own, since this test closes it while the others still need theirs.
  const closing = new TestStudio()
  const [place, before] = [await closing.service.listen({ port: 0 }), origin]
  origin = place
  const eve = await closing.signIn('eve')
  await eve.post(calls.createPushSubscription.path, device('eve'))
  const stream = await listen(eve, 'token-eve')
  // The open stream keeps its connection, so the shared address can come back at once.
  origin = before
  // If closing waited for the stream, the test would run out of time here.
  await closing.close()
  expect(await stream.next()).toBeUndefined()
})
