/*
 * Times the "me" call of a signed-in user beside a small static file, so that the difference shows
 * what the look-up costs.
 */
import { Agent, request } from 'node:http'
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import { afterAll, test } from 'vitest'
import { TestStudio } from '../testing/TestStudio.ts'

const studio = new TestStudio()
afterAll(() => studio.close())

/** Over one open connection, as browsers do. */
function get(url: string, cookie: string, agent: Agent): Promise<void> {
  return new Promise((resolve, reject) => {
    // Unless the body is drained, "end" never comes and the connection isn't free for the next
    // request.
    request(url, { agent, headers: { cookie } }, (response) => response.resume().on('end', resolve))
      .on('error', reject)
      .end()
  })
}

test('who am I', { timeout: 60_000 }, async ({ bench }) => {
  const ada = await studio.signIn('ada')
  const cookie = Array.from(ada.cookies, (pair) => pair.join('=')).join('; ')
  const origin = await studio.service.listen({ port: 0 })
  // One socket that stays open keeps the cost of connecting out of both measurements.
  const agent = new Agent({ keepAlive: true, maxSockets: 1 })
  await bench.compare(
    bench('answer without a look-up', () =>
      get(`${origin}/static/mobile-studio/minimum-version.json`, '', agent),
    ),
    bench('getMe1', () => get(origin + accountCalls.me.path, cookie, agent)),
    { time: 1000 },
  )
  agent.destroy()
})
