/*
 * Tests what surrounds the pages of the app: reports of errors and events, the demand for an
 * update, notifications and invites. One WholeApp runs for all tests, and its log files and
 * database show what has reached the service. Since much of this happens in the background, most
 * checks poll, and those for something that must not happen wait first.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { collaborationCalls } from '@quavella/qv_api_client/contract/collaboration'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start()
})
afterAll(() => app.close())

const heading = (page: Page) => page.getByRole('heading', { level: 1 })
const isAt = (page: Page, title: string) => expect.poll(() => heading(page).textContent()).toBe(title)

/**
 * Gives an empty text while the file can't be read, so a poll goes on until the first entry has
 * been written.
 */
const readLog = (name: string): string => {
  try {
    return readFileSync(join(app.studio.folder, `${name}.log`), 'utf8')
  } catch {
    return ''
  }
}

test('an error that nobody caught has a page of its own, and work that somebody gave up has none', async () => {
  const page = await app.takePhone('')
  const title = await heading(page).textContent()
  await page.evaluate(async () => {
    const controller = new AbortController()
    // Nobody handles the rejection that the abort causes, so it reaches the page as an uncaught
    // one, which the app must pass over.
    void fetch('/app/', { signal: controller.signal })
    controller.abort()
    // Leaves time for an error page to appear, if there were to be one.
    await new Promise((resolve) => setTimeout(resolve, 500))
  })
  expect(await heading(page).textContent()).toBe(title)

  await page.evaluate(() => {
    // Thrown from a timer, the error reaches the page as uncaught. Thrown directly, it would only
    // make evaluate fail.
    setTimeout(() => {
      throw new Error('Broken at https://a.b/?code=secret')
    })
  })
  await isAt(page, 'Unexpected error')
  // The value of the code in the address has to be blotted out before the text is logged.
  await expect.poll(() => readLog('errors')).toContain('Broken at https://a.b/?code=***')
  await page.getByRole('button', { name: 'Go to projects' }).tap()
  await isAt(page, title as string)
})

test('what somebody did is told when they close the app', async () => {
  const page = await app.takePhone('')
  await heading(page).waitFor()
  // Playwright otherwise closes a page without its beforeunload handlers. With this option it
  // doesn't wait for the end, so the log is polled.
  await page.close({ runBeforeUnload: true })
  await expect.poll(() => readLog('events')).toContain('First use on device')
})

test('an app that is too old for the service says so wherever one goes', async () => {
  const page = await app.takePhone('')
  // The route reads this anew for each request, so the change to 0.0.0 below makes the same app
  // recent enough.
  let minimum = '999.0.0'
  await page.route('**/minimum-version.json', (route) => route.fulfill({ json: { android: minimum } }))
  await page.goto('login')
  await isAt(page, 'Update required')
  minimum = '0.0.0'
  await page.getByRole('button', { name: 'Update to latest version' }).tap()
  await expect.poll(() => page.url()).toBe(`${app.origin}/app/`)
  expect(await heading(page).textContent()).not.toBe('Update required')
})

/** Taps the notification on screen: a browser under test has nobody who could. */
async function tapNotification(page: Page): Promise<void> {
  const [worker] = page.context().serviceWorkers()
  // Without a worker this does nothing, and the caller's wait for the new address fails.
  await worker?.evaluate(async () => {
    const { registration } = globalThis as unknown as { registration: ServiceWorkerRegistration }
    const [notification] = await registration.getNotifications()
    // A plain event has neither a notification nor waitUntil, so both are added for the worker's
    // handler.
    dispatchEvent(Object.assign(new Event('notificationclick'), { notification, waitUntil() {} }))
  })
}

test('a notification tells of an invite, and leads there, also when it has to open the app first', async () => {
  const [ada, bob] = [await app.studio.signIn('ada'), await app.studio.signIn('bob')]
  const page = await app.takePhone('', {
    permissions: ['notifications'],
    serviceWorkers: 'allow',
    storageState: app.memoryOf(bob),
  })
  // Goes on only when a service worker controls the page.
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  // Chromium forgets a notification that somebody asks for in the moment in which it appears.
  await page.evaluate(() => {
    const { prototype } = ServiceWorkerRegistration
    const { showNotification } = prototype
    // Marks the page with the title once the notification is really there, which invite waits for.
    // A function of the old kind, because it needs the registration as its this.
    prototype.showNotification = async function (title, options) {
      await showNotification.call(this, title, options)
      document.body.dataset.shown = title
    }
  })
  const listNotifications = () =>
    page.evaluate(async () => {
      const shown = await (await navigator.serviceWorker.ready).getNotifications()
      return shown.map(({ title, body }) => `${title}: ${body}`)
    })

  const invite = async (title: string) => {
    const id = title.padEnd(22, 'x')
    await ada.post(projectCalls.create.path, { id, title, opData: '[]' })
    const recipients = JSON.stringify([bob.user.username])
    await ada.post(collaborationCalls.inviteGroup.path, { id, recipients, roles: '' })
    await page.locator(`[data-shown=${title}]`).waitFor({ state: 'attached' })
    // Exactly one may be on screen, so at the second invite the notification of the first has to
    // be gone.
    await expect.poll(listNotifications).toEqual([expect.stringContaining(title)])
  }
  // Nothing waits for a device that has not asked for it yet.
  const find = 'SELECT 1 FROM push_subscriptions WHERE user_id = ?'
  await expect.poll(() => app.studio.database.get(find, bob.user.id)).toBeTruthy()
  await invite('First')
  await tapNotification(page)
  await expect.poll(() => page.url()).toBe(`${app.origin}/app/invites`)

  await invite('Second')
  // Leaves no page of the app open for the tap to lead to.
  await page.goto('about:blank')
  await tapNotification(page)
  // Opens the start page and not the invites: the app has to remember where the tap was meant to
  // lead.
  await page.goto(`${app.origin}/app/`)
  await expect.poll(() => page.url()).toBe(`${app.origin}/app/invites`)
})

test('a second tap on "Decline" that comes late hits no other invite', async () => {
  const [eva, finn] = [await app.studio.signIn('eva'), await app.studio.signIn('finn')]
  for (const id of ['first', 'second']) {
    await eva.post(projectCalls.create.path, { id, title: id, opData: '[]' })
    await eva.post(collaborationCalls.inviteGroup.path, { id, recipients: '["finn"]', roles: '' })
  }
  const page = await app.enter(finn, 'invites')
  // Measured once, so that both taps land on the same spot, whatever has moved there in between.
  const { x, y } = (await page.getByRole('button', { name: 'Decline' }).first().boundingBox()) ?? {
    x: 0,
    y: 0,
  }
  const tap = () => page.touchscreen.tap(x + 10, y + 10)
  await tap()
  await page.getByRole('region', { name: 'second' }).getByText('Invite declined.').waitFor()
  await page.waitForTimeout(1000)
  await tap()
  // A wrongly declined invite would need a moment to reach the service.
  await page.waitForTimeout(1000)
  const open = (await finn.get(collaborationCalls.myInvites.path)).json()
  // The list must have just this one entry: "second" was declined, and the late tap left "first"
  // open.
  expect(open).toMatchObject([{ project: { title: 'first' } }])
})

test('nobody is asked for notifications where there are none, as on an iPhone outside the home screen', async () => {
  const dora = await app.studio.signIn('dora')
  // Starts on an empty page, because the script below affects only pages that load after it.
  const page = await app.takePhone('about:blank', { storageState: app.memoryOf(dora) })
  await page.addInitScript('delete globalThis.Notification')
  await page.goto(`${app.origin}/app/`)
  await expect.poll(() => page.url()).toMatch(/app\/(home|native_welcome)$/)
})

test.each(['Turn on notifications', 'Not now'])(
  'who answers "%s" is not asked again at once',
  async (answer) => {
    // Gives the two runs users of their own, carl21 and carl7.
    const carl = await app.studio.signIn(`carl${answer.length}`)
    const page = await app.takePhone('about:blank', { storageState: app.memoryOf(carl) })
    await page.addInitScript(() => {
      // The user closes the question of the browser.
      Object.assign(Notification, { requestPermission: async () => 'default' })
      // The permission is read-only, so a plain assignment could not set it.
      Object.defineProperty(Notification, 'permission', { value: 'default' })
    })
    await page.goto(`${app.origin}/app/`)
    await isAt(page, "Don't miss a thing!")
    await page.getByRole('button', { name: answer }).tap()
    await expect.poll(() => page.url()).not.toContain('push_primer')
    // The script runs again with this load and the permission is still undecided, so only the
    // app's own memory can keep the question away.
    await page.goto(`${app.origin}/app/`)
    // Waits until a page has been drawn, as the address might still change before that.
    await heading(page).waitFor()
    expect(page.url()).not.toContain('push_primer')
  },
)
