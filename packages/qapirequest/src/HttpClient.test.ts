/*
 * Runs the client against local servers whose handlers play the service, and checks what arrives
 * there and what the caller gets back. Where only the client's own steps matter, an interceptor
 * answers in place of the network. Handlers and tests keep in step through promises that one side
 * resolves and the other awaits. Each test gets a new client, because interceptors and the 64
 * places for running requests belong to the instance.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { beforeEach, describe, expect, test } from 'vitest'
import { HttpClient } from './HttpClient.ts'
import { Origins } from './Origins.ts'
import { OfflineException, RemoteLimboException } from './RemoteException.ts'
import { ForeverRetry, NoRetry } from './Retry.ts'
import type { Span } from './Tracer.ts'
import { answerFrom, bodyOf } from './testing/answerFrom.ts'

let client: HttpClient
beforeEach(() => {
  client = new HttpClient()
})

/**
 * Turns a rejection into a value, so that several properties of one error can be checked. A
 * request that succeeds gives `undefined`, which then fails the expectation.
 */
const failure = (request: Promise<unknown>) =>
  request.then(
    () => undefined,
    (error) => error,
  )

test('sends method, query, headers and body, and gives status, headers and body', async () => {
  const origin = await answerFrom(async (request, response) => {
    const { method, url, headers } = request
    response.writeHead(201, { 'X-Answer': 'yes' })
    response.end(JSON.stringify([method, url, headers['content-type'], headers.extra, await bodyOf(request)]))
  })
  const response = await client.request(`${origin}/a`, {
    method: 'PUT',
    queryParams: { name: 'a & b', count: 0 },
    headers: { Extra: '1' },
    sendData: '{"title":"Ü"}',
    responseType: 'json',
  })
  // The query shows form encoding, with a space as `+` and `&` as `%26`, and that a count of 0 is
  // not dropped. The content type was not given: a text body gets JSON by default.
  expect(response).toMatchObject({
    status: 201,
    data: ['PUT', '/a?name=a+%26+b&count=0', 'application/json', '1', '{"title":"Ü"}'],
  })
  expect(response.headers.get('x-answer')).toBe('yes')
})

test('reports progress by bytes', async () => {
  const reported = Promise.withResolvers<void>()
  const origin = await answerFrom(async (_, response) => {
    response.writeHead(200, { 'Content-Length': 4 })
    response.write('ab')
    // Holds back the second half until the first is reported. Otherwise both could arrive as one
    // chunk, and 2 / 4 = 0.5 would never be seen.
    await reported.promise
    response.end('cd')
  })
  const ratios: number[] = []
  const onProgress = (ratio: number) => {
    ratios.push(ratio)
    reported.resolve()
  }
  const { data } = await client.request(origin, { responseType: 'bytes', onProgress })
  expect(data).toEqual(new TextEncoder().encode('abcd'))
  expect(ratios).toEqual([0.5, 1])
})

/**
 * The body of a failure that names its own exception. `message` may be anything, to try one that
 * is not a text.
 */
const named = (name: string, message: unknown = 'x') => JSON.stringify({ name, message })

// A known name in the body wins over the status: 404 with `ConflictException` is a conflict. An
// unknown name leaves the choice to the status but keeps its message. A body that is not an object
// with a text as name becomes the message as a whole, and a message that is not a text becomes an
// empty one. A 503 counts as the service's own word only if it carries the name; bare, it is taken
// for something on the way.
test.each([
  [404, 'gone', 'NotFoundException', 'gone'],
  [400, '', 'BadRequestException', ''],
  [401, '', 'LoginRequiredException', ''],
  [403, named('Unheard'), 'AccessDeniedException', 'x'],
  [429, '["name"]', 'RateLimitException', '["name"]'],
  [409, '{"name":7}', 'ConflictException', '{"name":7}'],
  [404, named('ConflictException'), 'ConflictException', 'x'],
  [403, named('AccessDeniedException', 7), 'AccessDeniedException', ''],
  [503, named('ServiceNotAvailableException'), 'ServiceNotAvailableException', 'x'],
  [500, '<html>', 'RemoteLimboException', '<html>'],
  [502, '<html>', 'OfflineException', '<html>'],
  [503, '', 'OfflineException', ''],
  [504, '', 'OfflineException', ''],
  [302, '', 'RemoteLimboException', ''],
])('status %d with the body %s fails with %s', async (status, body, name, message) => {
  const origin = await answerFrom((_, response) => response.writeHead(status).end(body))
  const error = await failure(client.request(`${origin}/a`))
  expect(error).toMatchObject({ name, message, statusCode: status, uri: `${origin}/a` })
})

test('the log-in page of a network is no answer', async () => {
  // The status is 200, so only the content type gives the page away. That check runs before the
  // body is decoded, which is why even `bytes` fails.
  const origin = await answerFrom((_, response) =>
    response.setHeader('Content-Type', 'text/html; charset=utf-8').end('<html>Log in</html>'),
  )
  for (const responseType of ['text', 'json', 'bytes'] as const)
    expect(await failure(client.request(origin, { responseType }))).toBeInstanceOf(OfflineException)
})

test('a refused field comes with its messages', async () => {
  const errors = { email: ['Not an address.'] }
  const body = JSON.stringify({ name: 'ApiValidationException', message: 'Refused', errors })
  const origin = await answerFrom((_, response) => response.writeHead(400).end(body))
  expect(await failure(client.request(origin))).toMatchObject({ name: 'ApiValidationException', errors })
})

test('308 and 304 are answers, not failures', async () => {
  // The path is the status to answer with: `/308` gives 308.
  const origin = await answerFrom(({ url }, response) => response.writeHead(Number(url?.slice(1))).end())
  for (const status of [308, 304]) {
    expect(await client.request(`${origin}/${status}`)).toMatchObject({ status, data: '' })
  }
})

test('the text of a failure shows the call without its secrets', async () => {
  const origin = await answerFrom((_, response) =>
    response.setHeader('Set-Cookie', 's=secret').writeHead(403).end(),
  )
  const headers = { 'X-Authtoken': 'secret', Accept: '*/*' }
  // The password contains quotes, which JSON escapes. Masking that stopped at the first quote
  // would leave the rest of the value in the text.
  const sendData = JSON.stringify({ email: 'a@b.c', password: 'a "secret"' })
  const text = String(await failure(client.request(origin, { method: 'POST', headers, sendData })))
  expect(text).toContain('accept: */*, content-type: application/json, x-authtoken: ***}')
  expect(text).toContain('--> Request Data: {"email":"a@b.c","password":"***"}')
  expect(text).toContain('set-cookie: ***')
  expect(text).not.toContain('secret')
})

describe('repeats', () => {
  // A server that reads each body and then drops the connection, `times` times over, before it
  // answers. The current call is already counted: with 5, calls 1 to 5 are cut off and the sixth
  // gets `done`.
  const cutOff = async (times: number) => {
    const calls: string[] = []
    const origin = await answerFrom(async (request, response) => {
      calls.push(await bodyOf(request))
      if (calls.length > times) response.end('done')
      else request.socket.destroy()
    })
    return { origin, calls }
  }

  // Five cut-offs are more than the default policy's three attempts, so no row ever sees an
  // answer. The bodies received show both how often the request was sent and that each repeat
  // carried the same data.
  test.each([
    ['what does no harm three times', { idempotent: true }, 3],
    ['nothing else', {}, 1],
    ['nothing against the policy', { idempotent: true, retry: new NoRetry() }, 1],
  ])('%s when the answer is lost', async (_, options, attempts) => {
    const { origin, calls } = await cutOff(5)
    const error = await failure(client.request(origin, { method: 'POST', sendData: 'a', ...options }))
    expect(error).toBeInstanceOf(OfflineException)
    expect(error).toBeInstanceOf(RemoteLimboException)
    expect(calls).toEqual(Array(attempts).fill('a'))
  })

  test('a form with a file as it was, until an answer comes', async () => {
    const { origin, calls } = await cutOff(5)
    const sendData = new FormData()
    sendData.append('id', 'p1')
    sendData.append('blob', new Blob(['{"v":3}'], { type: 'application/json' }), 'notes.not')
    // Tiny waits keep the test short; the default ones would add up to 500 + 750 + 1125 + 1687 +
    // 2530 ms, about 6.6 seconds.
    const retry = new ForeverRetry({ delay: 1, maxDelay: 2 })
    const { data } = await client.request(origin, { method: 'POST', sendData, idempotent: true, retry })
    expect(data).toBe('done')
    expect(calls).toHaveLength(6)
    // The `s` flag lets `.` cross the line breaks between the parts of the form.
    for (const call of calls) expect(call).toMatch(/name="id"\r\n\r\np1\r\n.*filename="notes.not".*{"v":3}/s)
  })

  // A 401 is an answer of the service, neither a lost one nor a resource still being made, so even
  // an idempotent request under the endless policy goes out once.
  test('not a refusal, whatever the policy', async () => {
    let calls = 0
    const origin = await answerFrom((_, response) => {
      calls++
      response.writeHead(401).end()
    })
    const retry = new ForeverRetry({ delay: 1 })
    expect(await failure(client.request(origin, { idempotent: true, retry }))).toMatchObject({
      statusCode: 401,
    })
    expect(calls).toBe(1)
  })
})

test('a silent transfer is lost, a slow one is not', async () => {
  const origin = await answerFrom(async ({ url }, response) => {
    for (let step = 0; step < 5; step++) {
      response.write('.')
      // The slow transfer takes about 150 ms in all, longer than the timeout of 100, but each dot
      // restarts the alarm. The silent one pauses for 300 ms, so the alarm aborts it after its
      // first dot.
      await delay(url === '/slow' ? 30 : 300)
    }
    response.end()
  })
  expect(await client.request(`${origin}/slow`, { timeout: 100 })).toMatchObject({ data: '.....' })
  expect(await failure(client.request(`${origin}/silent`, { timeout: 100 }))).toBeInstanceOf(OfflineException)
})

describe('cancelling ends a request at once', () => {
  // The first row is never answered, so the abort has to end a running attempt. The second loses
  // its connection and then waits a minute, so the abort has to break off that wait.
  test.each([
    ['in flight', { retry: new NoRetry() }],
    ['between attempts', { idempotent: true, retry: new ForeverRetry({ delay: 60_000, maxDelay: 60_000 }) }],
  ])('%s', async (when, options) => {
    const arrived = Promise.withResolvers<void>()
    const origin = await answerFrom((request) => {
      arrived.resolve()
      if (when === 'between attempts') request.socket.destroy()
    })
    const cancel = new AbortController()
    const error = failure(client.request(origin, { ...options, cancelToken: cancel.signal }))
    await arrived.promise
    // Gives the client time to notice the lost connection and begin its wait.
    await delay(20)
    cancel.abort()
    expect(String(await error)).toBe('CanceledError xhr')
  })

  test('while it waits for its turn', async () => {
    let running = 0
    const release = Promise.withResolvers<void>()
    const origin = await answerFrom(async (_, response) => {
      running++
      await release.promise
      response.end()
    })
    // 64 of these take all the places and 6 queue up; the request below joins the queue behind
    // them.
    const requests = Array.from({ length: 70 }, () => client.request(origin))
    const cancel = new AbortController()
    const last = failure(client.request(origin, { cancelToken: cancel.signal }))
    await expect.poll(() => running).toBe(64)
    cancel.abort()
    expect(await last).toMatchObject({ name: 'CanceledError' })
    // The cancelled request fails while the places are still taken: its promise is raced against
    // the cancellation and does not wait for a turn.
    expect(running).toBe(64)
    release.resolve()
    await Promise.all(requests)
    // Seventy, not seventy-one: the cancelled request does not reach the server.
    expect(running).toBe(70)
  })
})

test('the session goes to the own origin only, and interceptors see every attempt', async () => {
  // Shared by the whole module and not reset here, so it also holds for the tests below.
  Origins.web = 'http://studio.test'
  const seen: [string, boolean, string | null][] = []
  // Added first, so it stands outermost and sets the token before the next interceptor looks at
  // the headers.
  client.addInterceptor((request, send) => {
    if (request.withCredentials) request.headers.set('X-Authtoken', 'token')
    return send(request)
  })
  client.addInterceptor(async ({ url, withCredentials, headers }) => {
    seen.push([url, withCredentials, headers.get('x-authtoken')])
    // Answers without calling `send`, so nothing goes out. The first 502 counts as a lost answer,
    // and the idempotent request is repeated at once.
    return new Response(null, { status: seen.length === 1 ? 502 : 200 })
  })
  await client.request('http://studio.test/api/a', { idempotent: true })
  // Begins with the own origin's text but is another host. Only the slash that the client adds
  // before comparing tells them apart.
  await client.request('http://studio.test.evil/api/a')
  expect(seen).toEqual([
    ['http://studio.test/api/a', true, 'token'],
    ['http://studio.test/api/a', true, 'token'],
    ['http://studio.test.evil/api/a', false, null],
  ])
})

test('each request is one span, also over several attempts', async () => {
  const events: string[] = []
  const startSpan = (name: string): Span => {
    events.push(name)
    return {
      setTag: (tag, value) => events.push(`${tag} ${value}`),
      fail: (error) => events.push(`failed ${error}`),
      end: () => events.push('end'),
    }
  }
  let calls = 0
  const traced = new HttpClient({ startSpan })
  // The first call gets 500 and is repeated; every later one gets 404, which ends its request.
  traced.addInterceptor(async () => new Response(null, { status: calls++ === 0 ? 500 : 404 }))
  await failure(traced.request('http://a.test/b', { idempotent: true }))
  // Leaves no events at all: this path is not traced.
  await failure(traced.request('http://a.test/audio/metronome/1.wav'))
  const limbo = 'RemoteLimboException 500 at http://a.test/b: '
  // Both attempts tag their message on the one span, but only the 500 marks it as failed. A 404 is
  // an answer below 500 and no fault of the service.
  expect(events).toEqual([
    'GET /b',
    'http.host a.test',
    'http.method GET',
    `exception.message ${limbo}`,
    `failed ${limbo}`,
    expect.stringMatching('exception.message NotFoundException 404'),
    'end',
  ])
})

test('a request left behind reaches the service, and its failure nobody', async () => {
  const arrived = Promise.withResolvers<unknown>()
  const origin = await answerFrom(({ method, headers }, response) => {
    arrived.resolve([method, headers['x-authtoken'], headers['x-project-access-token']])
    response.writeHead(500).end()
  })
  // Returns nothing to wait for, so the test learns of the arrival from the server. The 500
  // rejects the request inside the client, where the rejection has to be swallowed or it would
  // surface as unhandled.
  expect(client.postWithKeepalive(`${origin}/latest`)).toBeUndefined()
  expect(await arrived.promise).toEqual(['POST', '', ''])
})
