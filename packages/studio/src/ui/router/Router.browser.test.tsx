/*
 * Drives a `Router` and its `RouterView` through the real history of a browser, and checks
 * heading, address, focus and the stack of pages. `open` starts a router with screens that show
 * their own place, and hands out its methods for the test to call. The whole suite runs three
 * times, each time with fewer browser features, and the same behaviour is expected of all three.
 * Many ways are started without waiting for them, because their promises settle only when the page
 * is left.
 */
import { useState } from 'react'
import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { TranslationProvider } from '../../i18n/TranslationProvider.tsx'
import { RouterView } from '../../main/RouterView.tsx'
import type { Place } from './Page.ts'
import { provideNavigation } from './provideNavigation.ts'
import { Router } from './Router.ts'
import { useBackButton, useRouter } from './useRouter.ts'

/**
 * Addresses in the browser begin with this, places do not: "/app/invite" is the place "/invite".
 */
const base = '/app/'
const errorReporting = { reportException: vi.fn(), unexpectedErrorShown: vi.fn(), openProjectId: undefined }
let router: Router | undefined

function Screen({ place }: { place: Place }) {
  const { pop } = useRouter()
  return (
    <>
      <h1>
        {place.path + place.query} {JSON.stringify(place.extra)}
      </h1>
      <input aria-label={`Notes on ${place.path}`} />
      <a href={`${base}linked?a=1`}>All about links</a>
      <button type="button" onClick={() => pop('result')}>
        Done
      </button>
    </>
  )
}

async function open(
  options: Partial<ConstructorParameters<typeof Router>[0]> = {},
  { isReload = false } = {},
) {
  // Paths in the order in which their screens were built, so a test can tell a kept page from one
  // that was built again.
  const built: string[] = []
  router = new Router({
    base,
    redirect: async (place) => place,
    keep: () => undefined,
    async build(place) {
      built.push(place.path)
      return <Screen place={place} />
    },
    ...options,
  })
  const screen = await render(
    <TranslationProvider>
      <RouterView router={router} errorReporting={errorReporting} />
    </TranslationProvider>,
  )
  // Without an address the router takes up the place that the history holds, as after a reload.
  await router.start(isReload ? undefined : '/')
  const title = screen.getByRole('heading')
  // Spreading copies only the instance's own properties, so what tests take from here must be
  // fields that work without `this`. The router itself goes along for the rest.
  return { ...router, screen, built, title, router }
}

/** What browsers lack. */
const older = {
  'asks before it goes back': () => {},
  'goes back without asking': () => void Reflect.deleteProperty(globalThis, 'CloseWatcher'),
  'has no Navigation API either': () => {
    Reflect.deleteProperty(globalThis, 'CloseWatcher')
    Reflect.deleteProperty(globalThis, 'navigation')
    provideNavigation(window)
  },
}

/** The browser's own buttons. */
const press = (direction: 'back' | 'forward') => history[direction]()

afterEach(() => router?.dispose())

describe.each(Object.entries(older))('in a browser that %s', (_, makeOlder) => {
  // Nothing puts the deleted globals back, so the groups must run in this order, from the most
  // able browser to the least.
  beforeAll(makeOlder)

  test('a pushed page answers what it is popped with, and the page below keeps its state', async () => {
    const { push, screen, title, built } = await open()
    await screen.getByLabelText('Notes on /').fill('my words')
    const result = push('/invite?to=anna')
    await expect.element(title).toHaveTextContent('/invite?to=anna')
    expect(location.pathname + location.search).toBe('/app/invite?to=anna')
    await screen.getByRole('button').click()
    expect(await result).toBe('result')
    // The lower page was only hidden, not unmounted, so its input still holds the text.
    await expect.element(screen.getByLabelText('Notes on /')).toHaveValue('my words')
    expect(location.pathname).toBe(base)

    const dismissed = push('/invite')
    await expect.element(title).toHaveTextContent('/invite')
    press('back')
    // The browser's button brings no result, unlike `pop('result')` above.
    expect(await dismissed).toBeUndefined()
    press('forward')
    await expect.element(title).toHaveTextContent('/invite')
    // "/" was built once, though it was come back to. "/invite" was built for each of the two
    // pushes, and once more on the way forward, since leaving had dropped its page.
    expect(built).toEqual(['/', '/invite', '/invite', '/invite'])
  })

  test('the focus goes to the heading of each new page, and back to what led there', async () => {
    const { push, screen, title } = await open()
    const focused = () => document.activeElement?.textContent
    await expect.element(title).toHaveFocus()
    // The heading ends in a space, but `document.title` reads back with runs of spaces collapsed,
    // so just one stands before the dash.
    expect(document.title).toMatch(/^\/ – /)
    const way = screen.getByRole('button').element() as HTMLElement
    way.focus()
    void push('/invite')
    // The space at the end parts the path from the extra, which is undefined here and renders as
    // nothing.
    await expect.poll(focused).toBe('/invite ')
    expect(document.title).toMatch(/^\/invite – /)
    press('back')
    await expect.poll(focused).toBe('Done')
    expect(document.activeElement).toBe(way)
    expect(document.title).toMatch(/^\/ – /)
  })

  test('going somewhere replaces all pages: what lies below the first one is not the app', async () => {
    const { go, push, pop, title, read } = await open()
    // The two pushes raise this index by two. `go` must come back to it before it puts "/home"
    // there, or the old pages would stay in the history below.
    const before = navigation.currentEntry?.index
    const left = push('/login')
    await expect.poll(() => read()).toHaveLength(2)
    void push('/help')
    await expect.poll(() => read()).toHaveLength(3)
    await go('/home')
    expect(await left).toBeUndefined()
    expect(read().map(({ place }) => place.path)).toEqual(['/home'])
    expect(navigation.currentEntry?.index).toBe(before)
    // No page lies below "/home", so this opens the start page in the same entry instead of
    // leaving the app.
    await pop()
    await expect.element(title).toHaveTextContent('/')
    expect(navigation.currentEntry?.index).toBe(before)
  })

  test('a link within the app opens a page on top, and its fragment none', async () => {
    const { screen, title, read } = await open()
    await screen.getByRole('link').click()
    await expect.element(title).toHaveTextContent('/linked?a=1')
    expect(read()).toHaveLength(2)
    location.hash = 'part'
    // No page is to come, so the test can only wait a while and count again.
    await new Promise((resolve) => setTimeout(resolve, 50))
    expect(read()).toHaveLength(2)
  })

  test('whoever may not go somewhere is taken elsewhere, also through the history', async () => {
    // `redirect` reads this at each call, so changing it later also affects entries that are
    // already in the history.
    let isSignedIn = true
    const start: Place = { path: '/', query: '', extra: undefined }
    const { go, push, title } = await open({
      redirect: async (place) => (isSignedIn || place.path !== '/home' ? place : start),
    })
    void push('/home')
    await expect.element(title).toHaveTextContent('/home')
    press('back')
    // A string matches any part of the text, and "/" is part of "/home" too: only the negation
    // shows that the page has changed.
    await expect.element(title).not.toHaveTextContent('/home')
    isSignedIn = false
    press('forward')
    await expect.poll(() => location.pathname).toBe(base)
    await go('/home')
    expect(location.pathname).toBe(base)
    await expect.element(title).not.toHaveTextContent('/home')
  })

  function Layers() {
    const [count, setCount] = useState(2)
    // At 0 there is no handler any more, and the next step back is left to the router.
    useBackButton(count > 0 ? () => setCount(count - 1) : undefined)
    return <p>{count} open</p>
  }
  /** No finger is quicker. */
  const waitForFinger = () => new Promise((resolve) => setTimeout(resolve, 50))

  test('a page that is loaded anew while something lies open on it takes one step back', async () => {
    const build = async ({ path }: Place) => (path === '/' ? <p>Start</p> : <Layers />)
    const { router, screen } = await open({ build })
    void router.push('/home')
    await expect.element(screen.getByText('2 open')).toBeVisible()
    await waitForFinger()
    // Disposing and unmounting stand for a reload: the history stays, while pages and component
    // state begin anew, with two layers open again.
    router.dispose()
    await screen.unmount()
    const reloaded = await open({ build }, { isReload: true })
    await expect.element(reloaded.screen.getByText('2 open')).toBeVisible()
    await waitForFinger()
    void reloaded.pop()
    await expect.element(reloaded.screen.getByText('Start')).toBeVisible()
  })

  test('what lies open on a page is closed before that is left, one after the other', async () => {
    const { push, screen, read } = await open({
      build: async ({ path }) => (path === '/' ? <p /> : <Layers />),
    })
    void push('/home')
    // Where the browser asks, that is the same as the back button of Android, which nobody can press here.
    const goBack = async () => {
      if ('CloseWatcher' in globalThis) return userEvent.keyboard('{Escape}')
      await waitForFinger()
      press('back')
    }
    for (const count of [2, 1]) {
      await expect.element(screen.getByText(`${count} open`)).toBeVisible()
      await goBack()
    }
    await expect.element(screen.getByText('0 open')).toBeVisible()
    // Both steps back went into the layers, from 2 to 1 to 0; only the third one, below, takes the
    // page away.
    expect(read()).toHaveLength(2)
    press('back')
    await expect.poll(() => read()).toHaveLength(1)
  })

  test('only what may be kept outlives the page, and a secret in the address does not', async () => {
    const { router, go, read } = await open({
      hidesQuery: ({ path }) => path === '/studio',
      // Keeps `{ projectId: '7' }` and drops `onClose`: a function cannot be cloned into the state
      // of a history entry.
      keep: ({ extra }) => extra && { projectId: (extra as { projectId: string }).projectId },
    })
    // As a plain string the address accepts any extra; as a literal with a query it is no key of
    // `RouteExtras` and would accept none.
    await go('/studio?token=secret' as string, { projectId: '7', onClose: () => {} })
    expect(read()[0]?.place.query).toBe('?token=secret')
    expect(location.search).toBe('')

    router.dispose()
    const reloaded = new Router({
      base,
      redirect: async (place) => place,
      keep: () => undefined,
      build: async () => <p />,
    })
    await reloaded.start()
    // This router's own `keep` answers nothing, so the `projectId` can only come from what the
    // first router stored.
    expect(reloaded.read()[0]?.place).toEqual({ path: '/studio', query: '', extra: { projectId: '7' } })
    reloaded.dispose()
  })

  test('the last wish counts, however long the way to an earlier one is', async () => {
    const slow = Promise.withResolvers<void>()
    const { go, title } = await open({
      async redirect(place) {
        if (place.path === '/slow') await slow.promise
        return place
      },
    })
    // Hangs in `redirect` until `slow` resolves, by which time "/quick" has long been opened.
    const overtaken = go('/slow')
    await go('/quick')
    slow.resolve()
    await overtaken
    await expect.element(title).toHaveTextContent('/quick')
  })

  test('a page stays until the next one is there, and another wish takes the place of that', async () => {
    const { push, title, screen, read } = await open({
      build: (place) =>
        place.path === '/slow' ? new Promise(() => {}) : Promise.resolve(<Screen place={place} />),
    })
    const overtaken = push('/slow')
    await expect.element(screen.getByRole('progressbar')).toBeVisible()
    await expect.element(title).toHaveTextContent('/')
    void push('/quick')
    await expect.element(title).toHaveTextContent('/quick')
    await expect.element(screen.getByRole('progressbar')).not.toBeInTheDocument()
    expect(await overtaken).toBeUndefined()
    press('back')
    // One step back from "/quick" reaches "/", so the overtaken "/slow" left no page between them.
    await expect.poll(() => read().map(({ place }) => place.path)).toEqual(['/'])
  })

  test('whoever stays is led nowhere, neither by a slow screen nor by a slow way to it', async () => {
    // Holds up both ways: the building of "/slow", and the redirect of whatever has the query
    // "?far".
    const slow = Promise.withResolvers<void>()
    const { push, stay, screen, title, read } = await open({
      async redirect(place) {
        if (place.query === '?far') await slow.promise
        return place
      },
      async build(place) {
        if (place.path === '/slow') await slow.promise
        return <Screen place={place} />
      },
    })
    await screen.getByLabelText('Notes on /').fill('my words')
    // Collected, not awaited: neither could settle before `stay` or `slow.resolve()` further down.
    const ways = [push('/slow')]
    await expect.element(screen.getByRole('progressbar')).toBeVisible()
    await stay()
    expect(location.pathname).toBe(base)
    await expect.element(screen.getByRole('progressbar')).not.toBeInTheDocument()
    ways.push(push('/quick?far'))
    await stay()
    slow.resolve()
    // Letting the slow work finish afterwards opens nothing; both pushes answer as if their pages
    // had been left.
    expect(await Promise.all(ways)).toEqual([undefined, undefined])
    await expect.element(title).toHaveTextContent('/')
    expect(read()).toHaveLength(1)
    await expect.element(screen.getByLabelText('Notes on /')).toHaveValue('my words')
  })

  test('a screen that cannot be built says so, and is built again on demand', async () => {
    let isDown = true
    const { go, screen } = await open({
      async build(place) {
        if (place.path === '/home' && isDown) throw new Error('No answer')
        return <p>{place.path}</p>
      },
    })
    // Resolves although the build fails: the error shows on the page instead of rejecting here.
    await go('/home')
    const retry = screen.getByRole('button', { name: 'Retry' })
    await expect.element(retry).toBeVisible()
    isDown = false
    await retry.click()
    await expect.element(screen.getByText('/home')).toBeVisible()
  })
})
