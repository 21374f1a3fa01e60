/*
 * Checks in a browser what the pages for failures tell, how often they report, when they try again
 * and how they lead out. The tests share two errors, one of a missing network and one of a failing
 * service. The state of the network is played by a spy on navigator.onLine, by online events and
 * by fake timers.
 */
import { ApiException } from '@quavella/qapirequest/ApiException'
import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { LoadFailed } from '../pages/LoadFailed.tsx'
import { UnexpectedError } from '../pages/UnexpectedError.tsx'
import { RouterContext } from '../router/useRouter.ts'

const failure = { message: '', uri: '/api/projects' }
const offline = new OfflineException({ ...failure, statusCode: 0 })
const unavailable = new ApiException({ ...failure, statusCode: 503 })

// Puts back the real timers and navigator.onLine, so that no test starts in the state of the one
// before.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test.each([
  ['no network at all', offline, false, 'You appear to be offline.'],
  ['a service out of reach', offline, true, 'No internet connection.'],
  ['a failure of the service', unavailable, true, 'Try again in a moment.'],
  ['a failure of our own without a network', new Error(), false, 'An unexpected error occurred.'],
])('a page that could not load tells of %s and reports it once', async (_, error, onLine, message) => {
  // The wording depends on this as well as on the error: the same offline error gives one message
  // with false and another with true.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(onLine)
  const errorReporting = { reportException: vi.fn() }
  const page = <LoadFailed error={error} errorReporting={errorReporting} onRetry={() => {}} />
  const screen = await render(page)
  // Handing over the same page again must not add a report.
  await screen.rerender(page)
  await expect.element(screen.getByText(message, { exact: false })).toBeVisible()
  // Comparing the whole list checks the count of calls and their arguments at once.
  expect(errorReporting.reportException.mock.calls).toEqual([[error]])
  expect(screen.getByRole('button').elements()).toHaveLength(1)
})

test.each([
  ['a missing network', 1, offline],
  ['the service', 0, unavailable],
])('once the network is back, what failed for %s is tried again %i times', async (_, times, error) => {
  const onRetry = vi.fn()
  const page = <LoadFailed error={error} errorReporting={{ reportException() {} }} onRetry={onRetry} />
  const screen = await render(page)
  dispatchEvent(new Event('online'))
  expect(onRetry).toHaveBeenCalledTimes(times)
  // A listener left on the window after this would raise the count from 1 to 2 in the first row.
  await screen.unmount()
  dispatchEvent(new Event('online'))
  expect(onRetry).toHaveBeenCalledTimes(times)
})

test('where the network is back already, what failed is tried again less and less often', async () => {
  // Just these two are faked; other clocks that rendering or waiting may use go on running.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const onRetry = vi.fn()
  const failed = (error: unknown) => (
    <LoadFailed error={error} errorReporting={{ reportException() {} }} onRetry={onRetry} />
  )
  const screen = await render(failed(offline))
  vi.advanceTimersByTime(2000)
  expect(onRetry).toHaveBeenCalledTimes(1)
  // A new error object plays a retry that has failed too. The second wait is longer than the
  // first: nothing has come after 2000 ms, but the retry is there by 3000.
  await screen.rerender(failed(new OfflineException({ ...failure, statusCode: 0 })))
  vi.advanceTimersByTime(2000)
  expect(onRetry).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1000)
  expect(onRetry).toHaveBeenCalledTimes(2)
  // A failing service is not tried again by the timer, not even within a minute.
  await screen.rerender(failed(unavailable))
  vi.advanceTimersByTime(60_000)
  expect(onRetry).toHaveBeenCalledTimes(2)
})

// After the button's name, each row holds the arguments that the navigation must get. The rest
// parameter gathers them into a list, so that a missing second argument counts too.
test.each([
  ['Go back to studio', '/studio', { projectId: '7' }],
  ['Go to projects', '/'],
])('%s: the way out of an unexpected error clears it before it leads on', async (name, ...target) => {
  // Both callbacks write to one log, which makes their order testable.
  const log: unknown[] = []
  const errorReporting = { unexpectedErrorShown: () => log.push('cleared') }
  // Serves as four of the router's methods, so the test fixes the target but not which of them
  // leads there.
  const go = async (...where: unknown[]) => void log.push(where)
  const screen = await render(
    <RouterContext value={{ go, push: go, pop: go, stay: go, holdBack: () => () => {} }}>
      <UnexpectedError error={unavailable} errorReporting={errorReporting} projectId="7" />
    </RouterContext>,
  )
  await screen.getByRole('button', { name }).click()
  expect(log).toEqual(['cleared', target])
})
