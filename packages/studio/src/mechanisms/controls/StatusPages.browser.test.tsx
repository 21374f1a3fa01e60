import { ApiException } from '@quavella/qapirequest/ApiException'
import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { createMemoryRouter, RouterProvider } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { LoadFailed } from './LoadFailed.tsx'
import { SafeAppBar } from './SafeAppBar.tsx'
import { UnexpectedError } from './UnexpectedError.tsx'

const failure = { message: '', uri: '/api/projects' }
const offline = new OfflineException({ ...failure, statusCode: 0 })
const unavailable = new ApiException({ ...failure, statusCode: 503 })

afterEach(() => vi.restoreAllMocks())

test.each([
  ['no network at all', offline, false, 'You appear to be offline.'],
  ['a service out of reach', offline, true, 'No internet connection.'],
  ['a failure of the service', unavailable, true, 'An unexpected error occurred.'],
  ['a failure of our own without a network', new Error(), false, 'An unexpected error occurred.'],
])('a page that could not load tells of %s and reports it once', async (_, error, onLine, message) => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(onLine)
  const errorReporting = { reportException: vi.fn() }
  const page = <LoadFailed error={error} errorReporting={errorReporting} onRetry={() => {}} />
  const screen = await render(page)
  await screen.rerender(page)
  await expect.element(screen.getByText(message, { exact: false })).toBeVisible()
  expect(errorReporting.reportException.mock.calls).toEqual([[error]])
  expect(screen.getByRole('button').elements()).toHaveLength(1)
})

test('the way out of an unexpected error clears it before it leads on', async () => {
  const log: string[] = []
  const errorReporting = { unexpectedErrorShown: () => log.push('cleared') }
  const page = <UnexpectedError error={unavailable} errorReporting={errorReporting} projectId="7" />
  const router = createMemoryRouter([{ path: '*', element: page }])
  router.subscribe(({ location }) => log.push(`${location.pathname} ${JSON.stringify(location.state)}`))
  const screen = await render(<RouterProvider router={router} />)
  await screen.getByRole('button', { name: 'Go back to studio' }).click()
  await vi.waitFor(() => expect(log).toEqual(['cleared', '/studio {"projectId":"7"}']))
})

test.each([
  ['the first page of a visit leads to the start page', ['/settings'], '/'],
  ['a later page leads to the one before', ['/home', '/settings'], '/home'],
])('the back button of %s', async (_, pages, target) => {
  const router = createMemoryRouter([{ path: '*', element: <SafeAppBar title="Settings" /> }], {
    initialEntries: pages.slice(0, 1),
  })
  for (const page of pages.slice(1)) await router.navigate(page)
  const screen = await render(<RouterProvider router={router} />)
  await screen.getByRole('button').click()
  await vi.waitFor(() => expect(router.state.location.pathname).toBe(target))
})
