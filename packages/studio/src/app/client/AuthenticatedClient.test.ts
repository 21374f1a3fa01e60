/*
 * Runs AuthenticatedClient against a started AppService, with one cookie jar standing in for a
 * browser whose windows share it. Each window is a client whose interceptor sends the jar's
 * cookies and stores those that come back, so a log-in in one window changes what the next one
 * sees. The helpers turn a log-in or a change into a plain value to compare. Tests share the
 * service and so use different user names; the last one points Origins.web elsewhere and has to
 * stay last.
 */
import { Origins } from '@quavella/qapirequest/Origins'
import { answerFrom } from '@quavella/qapirequest/testing/answerFrom'
import { accountCalls, csrfHeader } from '@quavella/qv_api_client/contract/account'
import { signedInCookie } from '@quavella/qv_api_client/contract/cookies'
import { testPassword } from '@quavella/service/testing/TestStudio'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { AppService } from '../../testing/AppService.ts'
import { AuthClient } from '../authentication/AuthClient.ts'
import { PushNotificationClient } from '../push/PushNotificationClient.ts'
import { AuthenticatedClient } from './AuthenticatedClient.ts'

const service = new AppService()
beforeAll(() => service.start())
afterAll(() => service.close())

/** Shared by all windows. */
class Browser {
  readonly cookies = new Map<string, string>()
  /** Takes the place of all answers while it is there. */
  failure: Response | undefined
  /** When the answers to these requests arrive, by the ends of their addresses. */
  readonly arrivals = new Map<string, Promise<unknown>>()

  async openWindow(): Promise<AuthenticatedClient> {
    const client = this.openEarlyWindow()
    await client.refreshCSRFToken()
    return client
  }

  /** It has not heard of the session yet. */
  openEarlyWindow(): AuthenticatedClient {
    const { cookies } = this
    const sessionCookies = {
      // A getter, since the client must see at once what another window has done to the jar.
      get userId() {
        return cookies.get(signedInCookie)?.replace('userId=', '')
      },
    }
    const client = new AuthenticatedClient({ sessionCookies })
    client.httpClient.addInterceptor(async (request, send) => {
      request.headers.set('cookie', Array.from(cookies, (cookie) => cookie.join('=')).join('; '))
      const response = this.failure?.clone() ?? (await send(request))
      // An address ends with a slash, so '/api/auth/getCSRFToken1/' gives 'getCSRFToken1'. The
      // wait comes before the cookies are stored, so a late answer also overwrites the jar late.
      await this.arrivals.get(request.url.split('/').at(-2) ?? '')
      for (const cookie of response.headers.getSetCookie()) {
        // 'a=userId=7; Path=/' gives the name 'a' and the value 'userId=7'. An empty value deletes
        // the cookie.
        const [, name = '', value = ''] = /^(.+?)=(.*?);/.exec(cookie) ?? []
        if (value) cookies.set(name, value)
        else cookies.delete(name)
      }
      return response
    })
    return client
  }
}

/**
 * The restore fetches a new token, and only with that does the client take over the new user's id.
 */
async function logIn(client: AuthenticatedClient, name: string) {
  await new AuthClient(client.httpClient).login2(`${name}@example.org`, testPassword)
  return client.restoreSession()
}

/** Something that only the session's user may do. */
const change = ({ httpClient }: AuthenticatedClient) =>
  new PushNotificationClient(httpClient)
    .createMobilePushSubscription1({ token: 'a', uuid: 'a', deviceType: 'phone' })
    .then(
      () => 'done',
      (error) => error.name,
    )

test('a log-in in another window does not strand this one, unless it is somebody else’s', async () => {
  await Promise.all(['ada', 'bob'].map((name) => service.createUser(name)))
  const browser = new Browser()
  const [first, second] = [await browser.openWindow(), await browser.openWindow()]
  expect([await logIn(first, 'ada'), first.hasOtherSession, second.hasOtherSession]).toEqual([
    true,
    false,
    true,
  ])
  // This leaves the first window with the token of the session before. On a 403 its changes fetch
  // a new one, sharing a request that is under way, and are sent again.
  await logIn(second, 'ada')
  expect(await Promise.all([change(first), change(first)])).toEqual(['done', 'done'])

  // The first window's owner stays ada, so its 403 is not retried. The second is ada's too, but
  // its own log-in has already fetched bob's token.
  await logIn(second, 'bob')
  expect(first.hasOtherUser).toBe(true)
  expect(await change(first)).toBe('AccessDeniedException')
  expect(await change(second)).toBe('done')
})

test('a session ends when the service says so, and not for want of an answer', async () => {
  const { user } = await service.signIn('cleo')
  const browser = new Browser()
  const client = await browser.openWindow()
  expect(await client.restoreSession()).toBe(false)
  await logIn(client, 'cleo')
  // The failure sets no cookie, so the jar keeps the session while the call rejects.
  browser.failure = new Response('Not here', { status: 404 })
  await expect(client.restoreSession()).rejects.toThrow()
  expect(client.hasAuthenticatedCookie()).toBe(true)
  browser.failure = undefined
  expect(await client.restoreSession()).toBe(true)

  const endSession = () => service.database.run('DELETE FROM sessions WHERE user_id = ?', user.id)
  endSession()
  expect([await client.restoreSession(), client.hasAuthenticatedCookie()]).toEqual([false, false])

  await logIn(client, 'cleo')
  endSession()
  expect(await change(client)).toBe('LoginRequiredException')
  await expect.poll(() => client.hasAuthenticatedCookie()).toBe(false)
})

test('nobody’s work goes to the one who logs in after their session has ended', async () => {
  const { user } = await service.signIn('dina')
  await service.createUser('emil')
  const browser = new Browser()
  const [first, second] = [await browser.openWindow(), await browser.openWindow()]
  await logIn(first, 'dina')
  const ended = vi.fn()
  first.onSessionEnd(ended)
  service.database.run('DELETE FROM sessions WHERE user_id = ?', user.id)
  expect(await change(first)).toBe('LoginRequiredException')
  expect(ended).toHaveBeenCalledOnce()

  // The refresh after the 401 cleared the user's id but not the owner's, so emil's session still
  // counts as somebody else's.
  await logIn(second, 'emil')
  expect(await change(first)).toBe('AccessDeniedException')
  await logIn(second, 'dina')
  expect(await change(first)).toBe('done')
})

test('a log-in holds, however late the answer to an earlier question for the token is', async () => {
  await service.createUser('fred')
  const browser = new Browser()
  const client = await browser.openWindow()
  browser.arrivals.set('getCSRFToken1', new Promise((resolve) => setTimeout(resolve, 300)))
  // The refresh is called first, so the log-in finds it under way and waits. Otherwise its
  // cookies, 300 ms late, would replace those of the log-in.
  const [, isSignedIn] = await Promise.all([client.refreshCSRFToken(), logIn(client, 'fred')])
  expect([isSignedIn, await change(client)]).toEqual([true, 'done'])
})

test('a visitor can ask for the picture of the sign-up before their session has begun', async () => {
  // No token is held yet, so a 403 to this read fetches the first one and repeats the request.
  const { httpClient } = new Browser().openEarlyWindow()
  const { data } = await httpClient.request(Origins.web + accountCalls.captcha.path, {
    responseType: 'bytes',
  })
  expect(data.byteLength).toBeGreaterThan(0)
})

test('changes take the session’s token along, and nobody but the service learns it', async () => {
  const told: Record<string, unknown> = {}
  const listen = () =>
    answerFrom(({ url = '', headers }, response) => {
      told[url] = headers[csrfHeader]
      response.setHeader(csrfHeader, 'secret').end()
    })
  Origins.web = await listen()
  const stranger = await listen()
  const { httpClient } = new AuthenticatedClient({ sessionCookies: { userId: undefined } })
  // The change waits for a token, which replaces its empty header; the read leaves at once without
  // one.
  await Promise.all([
    httpClient.request(`${Origins.web}/change`, { method: 'POST', headers: { [csrfHeader]: '' } }),
    httpClient.request(`${Origins.web}/read`),
  ])
  // Sent when the client already holds 'secret', so a missing header shows that it was withheld.
  await httpClient.request(`${stranger}/foreign`, { method: 'POST' })
  expect(told).toEqual({
    '/api/auth/getCSRFToken1/': undefined,
    '/read': undefined,
    '/change': 'secret',
    '/foreign': undefined,
  })
})
