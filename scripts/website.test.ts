/*
 * Drives the whole app in a browser page, with its service behind it, to check how the app and the
 * website work together: a form, launches from a learning platform, the studio, and the website
 * within a frame. One WholeApp serves all tests here, so they share a database, and keep apart by
 * user names and song ids of their own. Tests prepare data through the service or its classes, tap
 * as a person would, and poll for what has to follow.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { Projects } from '@quavella/service/projects/Projects'
import { LearningPlatforms } from '@quavella/service/signin/LearningPlatforms'
import { LinkedAccounts } from '@quavella/service/signin/LinkedAccounts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start()
})
afterAll(() => app.close())

/**
 * Where several buttons have the name, the last in the document is meant. Without last(),
 * Playwright would refuse to choose between them.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().tap()
/**
 * isVisible answers at once and doesn't wait, hence the poll.
 */
const isShown = (page: Page, text: string) => expect.poll(() => page.getByText(text).isVisible()).toBe(true)

/**
 * The first frame is the page itself, the second the website within it. While there is none, this
 * gives 'blank', the path of about:blank, so a poll goes on instead of failing on undefined.
 */
const sitePath = (page: Page) => new URL(page.frames()[1]?.url() ?? 'about:blank').pathname

test('a form leads to what it refuses, wherever one has scrolled', async () => {
  const page = await app.takePhone('/signup', { viewport: { width: 390, height: 400 } })
  // The password has 5 characters where 8 are asked for, so it is what the form refuses.
  const fields = { email: 'zoe@example.org', password: 'short', captchaCode: 'ABCDE' }
  for (const [name, value] of Object.entries(fields)) await page.locator(`[name=${name}]`).fill(value)
  await press(page, 'Sign up')
  const words = page.getByText('At least 8 characters.', { exact: true })
  await words.waitFor()
  await expect.poll(() => page.locator('[name=password]:focus').count()).toBe(1)
  // y counts from the upper edge of the window, so words that have scrolled out above it would
  // have a negative one.
  expect((await words.boundingBox())?.y).toBeGreaterThan(0)
})

describe('a launch from a learning platform', () => {
  // URLSearchParams escapes the JSON, so a token that has & or = itself, such as user=7&sig=0,
  // stays in one piece.
  const launchData = (loginType: string, token: string) =>
    `launch?${new URLSearchParams({ sessionData: JSON.stringify({ loginType, token }) })}`

  test.each(['nobody', 'another student'])('leads to the songs of the student after %s', async (before) => {
    const platforms = new LearningPlatforms(app.studio.database, app.studio.folder)
    const token = platforms.launch('school', { user: before, name: 'Hana', path: '/home/creator/projects' })
    const isAfterAnother = before !== 'nobody'
    const page = await app.takePhone(
      'about:blank',
      isAfterAnother ? { storageState: app.memoryOf(await app.studio.signIn('jon')) } : {},
    )
    // Whatever is done for the one before comes too late.
    await page.route('**/getUserDetails1/', async (route) => {
      await new Promise((resolve) => setTimeout(resolve, 300))
      await route.continue()
    })
    // Gathers calls that the service forbids, which the page need not show. One made with the
    // wrong login would still fail the test at its end.
    const refused: string[] = []
    page.on('response', (response) => response.status() === 403 && refused.push(response.url()))
    await page.goto(launchData('school', token))
    await page.getByRole('button', { name: 'New' }).waitFor()
    expect(page.url()).toMatch(/app\/home$/)
    await page.getByText('Settings').tap()
    await isShown(page, 'Logged in user: Hana')
    expect(refused).toEqual([])
  })

  test('leads into the song that it names, or to the list when that is not the student’s', async () => {
    const { database, folder } = app.studio
    const platforms = new LearningPlatforms(database, folder)
    // Whoever owns the song, it is lily who launches: launched('siri') asks for /studio/sirisong
    // in her name.
    const launched = async (owner: string) => {
      const token = platforms.launch('school', { user: 'lily', name: 'Lily', path: `/studio/${owner}song` })
      return app.takePhone(launchData('school', token))
    }
    // Both songs exist, so the second launch is turned away for its owner and not for a missing
    // song. The link ties lily of the platform to the account that has lilysong, as a launch would
    // otherwise not know that they are the same.
    for (const name of ['lily', 'siri']) {
      const visitor = await app.studio.signIn(name)
      await visitor.post(projectCalls.create.path, { id: `${name}song`, title: name, opData: '[]' })
      if (name === 'lily') new LinkedAccounts(database).link('lms/school', name, visitor.user)
    }
    const song = await launched('lily')
    await song.getByText('Start creating').waitFor()
    expect(song.url()).toMatch(/app\/studio$/)
    const list = await launched('siri')
    await list.getByRole('button', { name: 'New' }).waitFor()
    expect(list.url()).toMatch(/app\/home$/)
  })

  // The last two try to leave the path /lms/…/lti/ that a login type is put into. Unescaped, the
  // longer one would end at /api/projectinvite/inviteGroup2/, with the rest pushed into the query,
  // and '..' would end at /lti/.
  test.each([
    ['no data', 'launch'],
    ['a forged token', launchData('school', 'user=7&sig=0')],
    [
      'a login type that climbs to another call',
      launchData('../api/projectinvite/inviteGroup2/?x=', 'id=song'),
    ],
    ['a login type that is a step up', launchData('..', 'id=song')],
  ])('says that %s does not work', async (_, address) => {
    const page = await app.takePhone('')
    const posts: string[] = []
    // Listens before the page goes to the address, so that the first calls count too.
    page.on(
      'request',
      (request) => request.method() === 'POST' && posts.push(new URL(request.url()).pathname),
    )
    await page.goto(address)
    await isShown(page, 'Launch failed.')
    await isShown(page, 'Make music together!')
    // Only the token against forged requests, reports of bugs and the launch itself may be posted.
    // [^/]* allows a single step between lms and lti: /lms/school/lti/ passes, while /lti/ would
    // stay in the list and fail the test. The browser has already resolved any '..' in these
    // paths.
    expect(
      posts.filter((path) => !/^\/(api\/(auth\/getCSRFToken1|bug\/.*)|lms\/[^/]*\/lti)\/$/.test(path)),
    ).toEqual([])
  })
})

test('a song on the website opens in the studio', async () => {
  const visitor = await app.studio.signIn('sigrid')
  await visitor.post(projectCalls.create.path, { id: 'nightbus', title: 'Night Bus', opData: '[]' })
  const page = await app.enter(visitor, '/studio/nightbus/')
  await page.getByRole('link', { name: 'Open the studio' }).tap()
  await page.getByText('Start creating').waitFor()
  expect(page.url()).toMatch(/app\/studio$/)
  // The address ends in app/studio and doesn't name the song, so the studio has to find its way
  // back without it. Going back must then still reach the page of the song.
  await page.reload()
  await page.getByRole('button', { name: 'Loops' }).waitFor()
  await page.goBack()
  await page.getByRole('heading', { name: 'Night Bus' }).waitFor()
})

describe('the web experience', () => {
  /** Somebody who works with the website, with a song there. */
  async function takePhone(name: string, path = '') {
    const visitor = await app.studio.signIn(name)
    const { database } = app.studio
    const projectId = `${name}song`
    new Projects(database).create(projectId, 'Night Bus', visitor.user)
    database.run('UPDATE projects SET invite_ref = ? WHERE id = ?', name, projectId)
    // Puts the phone into the web experience from the start. localStorage holds text, so 'false'
    // is a word here and not a boolean.
    const storageState = app.memoryOf(visitor, { hasShownOptOutWelcome: 'true', native_studio: 'false' })
    const page = await app.takePhone(path, { storageState })
    // The function runs in the page, where nothing from around it can be seen, so the key is
    // handed over as an argument.
    const memory = (key: string) => page.evaluate((key) => localStorage.getItem(key), key)
    return { page, site: page.frameLocator('iframe'), memory }
  }

  test('opens where somebody left it, and leads back into the app', async () => {
    const { page, site, memory } = await takePhone('tilda')
    await isShown(page, 'Try the new Quavella')
    await site.getByText('Night Bus').tap()
    await expect.poll(() => sitePath(page)).toBe('/studio/tildasong/')
    await expect.poll(() => page.getByText('Try the new Quavella').isVisible()).toBe(false)
    // Has to be waited for: the next visit finds the song by this entry, and leaving earlier could
    // come before it is written.
    await expect.poll(() => memory('projectId')).toBe('tildasong')
    await page.goto('')
    // No slash at the end this time, unlike after the tap: this is the address that the app makes
    // from what it remembers.
    await expect.poll(() => sitePath(page)).toBe('/studio/tildasong')

    await site.getByRole('link', { name: 'Settings' }).tap()
    await expect.poll(() => sitePath(page)).toBe('/home/creator/settings')
    await site.getByRole('button', { name: 'Log out' }).tap()
    await isShown(page, 'Make music together!')
    // Asking for home by its address must not get past the login either.
    await page.goto('home')
    await isShown(page, 'Make music together!')
  })

  test('goes back within the website, and shows the app’s own pages in place of the website’s', async () => {
    const { page, site, memory } = await takePhone('ulla')
    await site.getByText('Night Bus').tap()
    await expect.poll(() => memory('projectId')).toBe('ullasong')
    await page.evaluate(() => history.back())
    await expect.poll(() => sitePath(page)).toBe('/home/creator/projects')
    // A stored word stands for no song, so null would not do here.
    await expect.poll(() => memory('projectId')).toBe('<ABSENT>')
    await site.getByRole('link', { name: 'Invites' }).tap()
    // The address of the page changes and not just that of the frame: the app shows its own
    // invites instead of the website's.
    await expect.poll(() => page.url()).toMatch(/invites$/)
    await page.evaluate(() => history.back())
    await expect.poll(() => sitePath(page)).toBe('/home/creator/projects')
    // The frame goes with its page.
    await page
      .frames()[1]
      ?.evaluate(() => location.assign('/login'))
      .catch(() => {})
    await isShown(page, 'Welcome back!')
  })

  test('gives way to the native studio, and takes its place again', async () => {
    const { page, memory } = await takePhone('xenia')
    await press(page, 'Try now')
    await press(page, 'Join')
    await expect.poll(() => page.url()).toMatch(/home$/)
    await press(page, 'Settings')
    await press(page, 'Learn more')
    await press(page, 'Leave')
    await expect.poll(() => sitePath(page)).toBe('/survey/leave')
    await press(page, 'Go back')
    await expect.poll(() => sitePath(page)).toBe('/home/creator/projects')
    expect(await memory('native_studio')).toBe('false')

    // Closes as a person would, with the handlers that run when a page is left. This doesn't wait
    // for the page to be gone, so the log is polled below.
    await page.close({ runBeforeUnload: true })
    // Takes just the values of "action" from the log. The optional 'not-' is there so that
    // 'not-opted-in' shows up as such and spoils the comparison, instead of being overlooked.
    // Their order counts as well.
    const told = () =>
      readFileSync(join(app.studio.folder, 'events.log'), 'utf8').match(
        /(?<="action":")(not-)?(opted-in|left)/g,
      )
    await expect.poll(told).toEqual(['opted-in', 'left'])
  })

  test('hears its own pages only', async () => {
    const { page } = await takePhone('vera')
    // The app has to be up before messages are sent, or silence would prove nothing.
    await expect.poll(() => sitePath(page)).toBe('/home/creator/projects')
    const calls: string[] = []
    page.on('request', (request) => request.method() === 'POST' && calls.push(request.url()))
    // What the website's own pages would send to have the app call the service. If it were heard,
    // a POST with logout in its address would follow.
    const logout = { handler: 'ajaxHandler', argument: '/api/auth/logout1/' }
    // The app's own window is not the frame.
    await page.evaluate((message) => postMessage(message), logout)
    // Another site in the frame.
    await page.route('https://evil.test/**', (route) => {
      const script = `parent.postMessage(${JSON.stringify(logout)}, '*'); document.title = typeof parent.fetch`
      return route.fulfill({ contentType: 'text/html', body: `<h1>Evil</h1><script>${script}</script>` })
    })
    // The path is the one at which the app would show its own invites, and only the site differs.
    // So the address of the page tells whether the app looked at the path alone.
    await page.frames()[1]?.evaluate(() => location.assign('https://evil.test/home/creator/invites'))
    await expect.poll(() => page.frameLocator('iframe').getByText('Evil').isVisible()).toBe(true)
    // That nothing happens can't be polled for, so a message that was wrongly heard gets half a
    // second to cause its call.
    await new Promise((resolve) => setTimeout(resolve, 500))
    expect(calls.filter((url) => url.includes('logout'))).toEqual([])
    expect(page.url()).toMatch(/quavella_web$/)
  })

  test('says so when the service does not answer, and tries again by itself', async () => {
    const { page } = await takePhone('wanda')
    await expect.poll(() => sitePath(page)).toBe('/home/creator/projects')
    await page.route('**/home/creator/messages', (route) => route.abort())
    await page.frameLocator('iframe').getByRole('link', { name: 'Messages' }).tap()
    const failure = page.getByRole('heading', { name: 'No internet connection' })
    await failure.waitFor()
    // From here on nobody taps, so only the app's own next try can bring the messages.
    await page.unroute('**/home/creator/messages')
    await expect.poll(() => sitePath(page)).toBe('/home/creator/messages')
    await failure.waitFor({ state: 'hidden' })
  })
})
