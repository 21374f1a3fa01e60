/*
 * Checks the limit on long texts from both sides: requests whose bodies never arrive, and answers
 * that nobody reads. In each round one user leaves eight of them hanging on real connections until
 * her next request is refused. Another user of the same project must still be served, and once the
 * hanging ones are destroyed the first user must be served again.
 */
import { type ClientRequest, request } from 'node:http'
import { csrfHeader } from '@quavella/qv_api_client/contract/account'
import { journalCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { afterAll, expect, test } from 'vitest'
import { Journal } from '../journal/Journal.ts'
import { Projects } from '../projects/Projects.ts'
import { TestStudio, type Visitor } from '../testing/TestStudio.ts'

const studio = new TestStudio()
afterAll(() => studio.close())

/**
 * Just below the 8,000,000 bytes that one text may have. Eight make 63,200,000, which fits into
 * the 64,000,000 for a user; a ninth would make 71,100,000 and is refused.
 */
const length = 7_900_000
const entries = pathTo(journalCalls.entries.path, { projectId: 'song' })
const first = { minSequenceNo: '1', maxSequenceNo: '1', count: '1' }

test('whoever leaves many long texts on their way is refused more, and nobody else is', async () => {
  const { port } = new URL(await studio.service.listen({ port: 0 }))
  const [eve, ada] = [await studio.signIn('eve'), await studio.signIn('ada')]
  const projects = new Projects(studio.database)
  projects.create('song', 'Song', eve.user)
  projects.join('song', ada.user.id, '')
  new Journal(studio.database).begin('song', eve.user, `["${'x'.repeat(length)}"]`)

  const open = (method: string, path: string): ClientRequest => {
    const cookie = Array.from(eve.cookies, ([name, value]) => `${name}=${value}`).join('; ')
    const headers = { cookie, [csrfHeader]: eve.authToken, 'content-type': 'application/json' }
    // Without a listener the answer would be thrown away.
    return request({ port, path, method, headers, agent: false }, () => {}).on('error', () => {})
  }
  const unfinished = () =>
    open('POST', pathTo(journalCalls.save.path, { projectId: 'song' })).setHeader('content-length', length)
  const unread = () => open('GET', `${entries}?${new URLSearchParams(first)}`)
  const statusFor = async (visitor: Visitor) => (await visitor.get(entries, first)).statusCode
  for (const start of [unfinished, unread]) {
    const left = Array.from({ length: 8 }, start)
    // Sends the headers without ending the request: a POST then waits for its body, while a GET is
    // already complete and gets its answer.
    for (const request of left) request.flushHeaders()
    await expect.poll(() => statusFor(eve)).toBe(403)
    expect(await statusFor(ada)).toBe(200)
    for (const request of left) request.destroy()
    // The service gives the bytes back when a connection closes, which it notices a little later,
    // hence the polling.
    await expect.poll(() => statusFor(eve)).toBe(200)
  }
})
