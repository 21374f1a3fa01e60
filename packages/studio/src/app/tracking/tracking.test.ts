/*
 * Runs TrackingService and StudioTimeTracker on a clock moved by hand and a stubbed document whose
 * hidden flag the tests set. The TrackingService tests send through a BugClient to one AppService,
 * started once for the file, and read its event log back. That log is shared between tests, so
 * what an earlier one sent is still in it. The StudioTimeTracker tests do without the service:
 * spendTime plays one session and returns what was logged and stored.
 */
import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { AppService } from '../../testing/AppService.ts'
import { DeviceService } from '../device/DeviceService.ts'
import { BugClient } from '../error_reporting/BugClient.ts'
import { StudioTimeTracker } from './StudioTimeTracker.ts'
import { TrackingService } from './TrackingService.ts'

const service = new AppService()
let client: HttpClient
beforeAll(async () => {
  await service.start()
  client = await service.clientOf('ada')
})
afterAll(() => service.close())

let page: EventTarget & { hidden: boolean }
beforeEach(() => {
  // setTimeout stays real, or the short wait in startTracking would never end. The tests move only
  // the date and the intervals.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  // A new page for each test, so that listeners left on an earlier one no longer hear anything.
  page = Object.assign(new EventTarget(), { hidden: false })
  vi.stubGlobal('document', page)
})
afterEach(() => vi.useRealTimers())

async function startTracking(preferences = new MemoryStorage()) {
  const bugClient = new BugClient(client)
  const analytics = { logEvent: vi.fn() }
  const needs = { analytics, bugClient, preferences, deviceService: new DeviceService() }
  const tracking = new TrackingService(needs)
  await tracking.init()
  // By then it knows whether it is the first time.
  await new Promise((resolve) => setTimeout(resolve, 10))
  return { tracking, bugClient, preferences, analytics }
}

const received = () => service.readLog('events')

test('events reach the service with their time and project, once, and at the latest when the page is hidden', async () => {
  const { tracking } = await startTracking()
  tracking.projectId = 'song'
  tracking.logEvent('Enter Studio', { label: 'android' })
  vi.advanceTimersByTime(1500)
  // The flag has to change before the event, which doesn't itself say whether the page is hidden.
  page.hidden = true
  page.dispatchEvent(new Event('visibilitychange'))
  tracking.logAppOpen()
  vi.advanceTimersByTime(20_000)
  // The exact count relies on this being the first test to write to the shared log. The requests
  // arrive in their own time, hence the poll.
  await expect.poll(() => received()).toHaveLength(3)
  expect(received().map(({ event }) => event)).toEqual(['First use on device', 'Enter Studio', 'Open App'])
  expect(received()[1]).toMatchObject({ label: 'android', projectId: 'song' })
  const { time, at } = received()[1] as Record<string, string>
  // The event was logged 1500 ms before the page was hidden, and its two times must differ by just
  // that.
  expect(Date.parse(time as string) - Date.parse(at as string)).toBe(1500)
  expect(received()[2]).toMatchObject({ label: 'studio-android-0.1.0' })
})

test('a device is used for the first time only once', async () => {
  const { preferences } = await startTracking()
  // Given the storage of the first run, which has already noted the first use, this one has
  // nothing to report, and an empty flush must not reach the client.
  const { tracking, bugClient } = await startTracking(preferences)
  const sent = vi.spyOn(bugClient, 'logEvents2nb')
  await tracking.flushEvents()
  expect(sent).not.toHaveBeenCalled()
})

test('what did not arrive is sent again, until nobody has listened for long', async () => {
  const { tracking, bugClient } = await startTracking()
  const sent = vi.spyOn(bugClient, 'logEvents2nb').mockRejectedValue(new Error('Offline'))
  const failToSend = async (times: number) => {
    for (let time = 0; time < times; time++) await tracking.flushEvents()
  }
  tracking.logEvent('one')
  // After 31 failures in a row what is queued is still kept, but a new event is no longer taken
  // in: once the client works again the log ends with 'one', not with 'dropped'.
  await failToSend(31)
  tracking.logEvent('dropped')
  sent.mockRestore()
  await tracking.flushEvents()
  expect(received().at(-1)).toMatchObject({ event: 'one' })

  vi.spyOn(bugClient, 'logEvents2nb').mockRejectedValue(new Error('Offline'))
  tracking.logEvent('two')
  // One failure more, 32 in a row, and sending stops altogether: a minute of timers brings no
  // further call.
  await failToSend(32)
  // Forgets only the calls made so far; the mock goes on rejecting.
  vi.mocked(bugClient.logEvents2nb).mockClear()
  tracking.logEvent('three')
  vi.advanceTimersByTime(60_000)
  expect(bugClient.logEvents2nb).not.toHaveBeenCalled()
})

/** Somebody who signed up so many minutes ago spends their time in the studio. */
async function spendTime(stored: object | undefined, signedUp: number | undefined, minutes: number) {
  const preferences = new MemoryStorage()
  const key = new StorageKey('studio_time_stats')
  if (stored) await preferences.write(key, JSON.stringify(stored))
  const events: unknown[] = []
  // An event with a value is noted as that number, any other as its category and label.
  const logEvent = (category: string, { value, label }: { value?: number; label?: string } = {}) =>
    events.push(value ?? `${category} ${label}`)
  // Without a sign-up time currentUser resolves to undefined, as when nobody is signed in.
  const created = signedUp === undefined ? undefined : new Date(Date.now() - signedUp * 60_000)
  let path = '/home'
  const tracker = new StudioTimeTracker({
    router: { read: () => [{ place: { path } }] },
    preferences,
    trackingService: { logEvent: logEvent as TrackingService['logEvent'] },
    userService: { currentUser: async () => created && ({ created } as never) },
  })
  await tracker.init()
  // Ten minutes outside the studio, which must not count.
  vi.advanceTimersByTime(600_000)
  path = '/studio'
  // The async version lets pending promises, such as the answer of currentUser, settle between the
  // ticks.
  await vi.advanceTimersByTimeAsync(minutes * 60_000)
  page.hidden = true
  // The path is still /studio, but the page is hidden, so these ten minutes must not count either.
  vi.advanceTimersByTime(600_000)
  tracker.dispose()
  return { events, stored: JSON.parse((await preferences.read(key)) ?? 'null') }
}

test('newcomers are reported every minute, then every five', async () => {
  const { events, stored } = await spendTime(undefined, undefined, 11)
  expect(events).toEqual([60, 60, 60, 60, 60, 300])
  // The 11 minutes are 660 seconds: five reports of 60, one of 300, and 60 not yet reported.
  // totalStudioTime holds only what was reported, 600.
  expect(stored).toEqual({
    studioTime: 60,
    totalStudioTime: 600,
    threshold15Fired: false,
    threshold60Fired: false,
  })
})

// Five minutes add one report of 300 seconds to the stored total: 870 becomes 1170, past 15
// minutes (900), and 3500 becomes 3800, past an hour (3600). The threshold event also depends on
// the age of the account: 20 minutes is young enough at the first threshold and 120 is not, yet
// 120 will do at the second. One that has fired stays silent, and a total that is no number counts
// as none, so the reports come every minute again.
test.each([
  ['soon after signing up', { totalStudioTime: 870 }, 20, [300, 'Studio time threshold 60']],
  ['later', { totalStudioTime: 870 }, 120, [300]],
  ['again', { totalStudioTime: 870, threshold15Fired: true }, 20, [300]],
  ['for an hour, two hours after', { totalStudioTime: 3500 }, 120, [300, 'Studio time threshold 240']],
  ['without an account', { totalStudioTime: 3500 }, undefined, [300]],
  ['after unreadable times', { totalStudioTime: 'long' }, 20, [60, 60, 60, 60, 60]],
])('who makes music %s', async (_, stored, signedUp, expected) => {
  expect((await spendTime(stored, signedUp, 5)).events).toEqual(expected)
})
