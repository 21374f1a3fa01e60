/*
 * Runs the reporting service against a test app service and a small HTTP server that plays the
 * outside one, and looks at what reached each. `startReporting` builds a fresh reporter and hands
 * back the levers: functions that raise global errors, the list of what was sent outside, and a
 * spy in place of the router. The app service is shared by the tests, so its error log grows from
 * one to the next. The reporter does not wait for its own sending, so arrivals are polled for.
 */
import { ApiException } from '@quavella/qapirequest/ApiException'
import type { HttpRequest } from '@quavella/qapirequest/HttpRequest'
import { CanceledError } from '@quavella/qapirequest/RemoteException'
import { answerFrom, bodyOf } from '@quavella/qapirequest/testing/answerFrom'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { AppService } from '../../testing/AppService.ts'
import { DeviceService } from '../device/DeviceService.ts'
import { BugClient } from './BugClient.ts'
import { ErrorReportingService } from './ErrorReportingService.ts'
import { SentryService } from './SentryService.ts'

const service = new AppService()
let bugClient: BugClient
beforeAll(async () => {
  await service.start()
  bugClient = new BugClient(await service.clientOf('ada'))
})
afterAll(() => service.close())
afterEach(() => vi.restoreAllMocks())

/** One outside event in ten is drawn: `isDrawn` decides. */
async function startReporting({ isDrawn = false } = {}) {
  // The reporter sends an event outside when the number times 10 is below 1: 0.05 gives 0.5 and
  // goes out, 0.5 gives 5 and stays.
  vi.spyOn(Math, 'random').mockReturnValue(isDrawn ? 0.05 : 0.5)
  const sent: string[] = []
  const outside = await answerFrom(async (request, response) => {
    sent.push(`${request.url} ${await bodyOf(request)}`)
    response.end('{}')
  })
  const sentryService = new SentryService()
  // The key goes in front of the host and the project number becomes the path, which `send` takes
  // apart again as `username` and `pathname`.
  sentryService.dsn = `${outside.replace('//', '//key@')}/7`
  const reporting = new ErrorReportingService({ deviceService: new DeviceService(), sentryService })
  const handlers = new Map<string, (event: object) => void>()
  // Handlers are kept by event type so that a test can call them directly. This has to stand
  // before `setup()`, which registers them.
  vi.stubGlobal('addEventListener', (type: string, handler: () => void) => handlers.set(type, handler))
  reporting.setup()
  const go = vi.fn(async () => {})
  // Kept apart from `setup()`, so that a test can raise an error before there is a router, or
  // connect twice like an app that starts anew.
  const connect = () =>
    reporting.setupDependencies({
      bugClient,
      router: { go },
      studioService: { projectId: 'p' },
      studioToggleService: { isNativeStudio: true },
    })
  const fail = (reason: unknown) => handlers.get('unhandledrejection')?.({ reason, preventDefault() {} })
  const complain = (error: unknown) => handlers.get('error')?.({ error, preventDefault() {} })
  return { reporting, sentryService, sent, go, connect, fail, complain }
}

const lastReport = () => service.readLog('errors').at(-1)

test('the first error that nobody catches opens its page, the next one after the user has left that', async () => {
  const { reporting, go, connect, fail, complain } = await startReporting()
  const [early, first, second, third] = [0, 1, 2, 3].map((number) => new Error(`Broken ${number}`))
  // Without dependencies there is no router to open a page, and the error does not count as shown
  // either, so `first` still opens one.
  fail(early)
  connect()
  fail(new DOMException('The play() request was interrupted', 'AbortError'))
  fail(new CanceledError())
  complain(null)
  expect(go).not.toHaveBeenCalled()
  fail(first)
  // `second` is captured like the others, but the page for `first` still counts as open, so the
  // router is not called again.
  complain(second)
  expect(go.mock.calls).toEqual([['/unexpected_error', { error: first }]])
  reporting.unexpectedErrorShown()
  complain(third)
  expect(go).toHaveBeenLastCalledWith('/unexpected_error', { error: third })
  await expect.poll(() => lastReport()?.message).toContain('Broken 3')
})

test('an app that is started anew shows its errors too', async () => {
  const { go, connect, fail } = await startReporting()
  connect()
  fail(new Error('Broken start'))
  // Connecting again clears the mark of a shown error, though nobody has called
  // `unexpectedErrorShown()`.
  connect()
  fail(new Error('Broken again'))
  expect(go).toHaveBeenCalledTimes(2)
})

test('the service learns of every error, without secrets, and once a minute of the same one; the outside service of some', async () => {
  const { reporting, sent, connect } = await startReporting({ isDrawn: true })
  connect()
  // The token in the address and the mail in the body both hold the word "secret", so one search
  // at the end covers the two.
  const uri = 'https://a.b/api/user/checkSignupApple1/?jwt=head.secret.sign'
  const request = { body: '{"email":"eve@secret.example"}', headers: new Headers() } as HttpRequest
  const call = { request, responseHeaders: new Headers() }
  const error = new ApiException({ message: 'No', uri, statusCode: 500 }, call)
  // Shows that the error itself does hold the mail; otherwise its absence from the reports would
  // prove nothing.
  expect(String(error)).toContain('eve@secret.example')
  // All five have the same text within a minute, so `capture` lets only the first through, to
  // either service.
  for (let frame = 0; frame < 5; frame++) reporting.reportException(error, 'Failed to check')
  await expect.poll(() => lastReport()?.message).toContain('ApiException 500')
  // Uptime is in whole seconds, rounded down: anything below one second since the reporter was
  // built gives 0.
  expect(lastReport()).toMatchObject({ version: 'studio-android-0.1.0', uptime: 0, os: expect.any(String) })
  const told = () => service.readLog('errors').filter(({ message }) => /checkSignup/.test(String(message)))
  expect(told()).toHaveLength(1)

  await expect.poll(() => sent).toHaveLength(1)
  // Cuts at line breaks and at the space before a brace, which gives the address, the envelope's
  // head, the kind and the event. A text with a space before a brace would cut the event short.
  const [address, , kind, event] = (sent[0] as string).split(/\n| (?=\{)/)
  expect([address, kind]).toEqual(['/api/7/envelope/?sentry_key=key&sentry_version=7', '{"type":"event"}'])
  expect(JSON.parse(event as string)).toMatchObject({
    level: 'error',
    exception: { values: [{ type: 'ApiException', value: '/api/user/checkSignupApple1/ with status 500' }] },
    fingerprint: ['ApiException', '/api/user/checkSignupApple1/'],
    tags: { 'http.status_code': '500', 'error.context': 'Failed to check', isNativeStudio: 'true' },
  })
  expect(JSON.stringify([sent, service.readLog('errors')])).not.toContain('secret')

  // The inner call still reaches the real clock, as the spy has no fixed value yet. The result
  // lies at least 60,000 ms after the first report, so the same text is told again.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 60_000)
  reporting.reportException(error, 'Failed to check')
  await expect.poll(told).toHaveLength(2)
})

test('messages are for the outside service alone, which also learns where the user had been', async () => {
  const { reporting, sentryService, sent, connect } = await startReporting({ isDrawn: true })
  connect()
  // Path and user are attached when an event is sent, so both must be set before the message.
  reporting.addBreadcrumb('/home')
  sentryService.setUserIdentifier('u1')
  const before = service.readLog('errors').length
  reporting.reportMessage('Odd')
  await expect.poll(() => sent).toHaveLength(1)
  // The pattern depends on the order in which `send` puts the properties together.
  expect(sent[0]).toMatch(/"level":"info".*"message":"Odd".*"message":"\/home".*"user":\{"id":"u1"\}/)
  expect(service.readLog('errors')).toHaveLength(before)
})
