/*
 * Walks through the website in a real Chromium, as somebody with a phone would, against a service
 * that listens on a local port. One studio and one browser serve all the tests, and `takePhone`
 * gives each test its own context, so that cookies don't carry over. Songs and users are mostly
 * made directly through the studio, and the browser does what the test is about. Where mixes are
 * needed, routes answer in place of the service. A script error or a breach of the content policy
 * fails the test at its end.
 */
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { provideChromium } from '../../../../scripts/chromium.ts'
import { readSong } from '../catalogue/Seed.ts'
import { Projects } from '../projects/Projects.ts'
import { makeTone } from '../testing/makeTone.ts'
import { TestStudio, testPassword } from '../testing/TestStudio.ts'

/**
 * The database is shared by the tests below, so each of them signs in people with names of its
 * own.
 */
const studio = new TestStudio()
let browser: Browser
let origin = ''
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: provideChromium() })
  // Port 0 lets the system pick a free one, which is then read from the address that `listen`
  // returns.
  const { port } = new URL(await studio.service.listen({ port: 0, host: 'localhost' }))
  origin = `http://localhost:${port}`
})
// The browser goes first, so that no page still talks to the service while it closes.
afterAll(async () => {
  await browser.close()
  await studio.close()
})

/** A phone whose pages may not complain. */
async function takePhone(): Promise<{ context: BrowserContext; page: Page }> {
  // Touch has to be on, or `tap` throws. The Swedish locale is what makes the sign-up form suggest
  // 'SE' as the country.
  const context = await browser.newContext({
    baseURL: origin,
    locale: 'sv-SE',
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
  })
  // Gathered from the context and not from one page, so that popups and further pages count too.
  const complaints: string[] = []
  context.on('weberror', (error) => complaints.push(error.error().message))
  // A blocked script or style throws nothing; the browser only reports it on the console. Other
  // messages are let through.
  context.on('console', (message) => {
    if (message.text().includes('Content Security Policy')) complaints.push(message.text())
  })
  // Registered here, so that a test which takes a phone is checked without asking for it. It has
  // to be called while that test runs.
  onTestFinished(async () => {
    await context.close()
    expect(complaints).toEqual([])
  })
  return { context, page: await context.newPage() }
}

/**
 * Labels have to match exactly: otherwise 'Password' would also find 'New password', for instance.
 */
const fill = async (page: Page, fields: Record<string, string>) => {
  for (const [label, value] of Object.entries(fields))
    await page.getByLabel(label, { exact: true }).fill(value)
}

test('a newcomer signs up, meets a friend, and goes', async () => {
  const friend = await studio.signIn('fred')
  new Projects(studio.database).create('fredsong', 'Night Bus', friend.user)
  // Sets the reference by hand, so that the address of the invite is known to be '/invite/ref'.
  studio.database.run("UPDATE projects SET invite_ref = 'ref' WHERE id = 'fredsong'")

  const { page } = await takePhone()
  await page.goto('/invite/ref')
  // Back and forth, before they know which one they need.
  await page.getByRole('main').getByRole('link', { name: 'Log in' }).tap()
  await page.getByRole('link', { name: 'Create an account' }).tap()
  // The header and the main part can both have a link 'Log in', hence the banner. The header's
  // link passes on the `next` of the query, so the invite has to survive this way too.
  await page.getByRole('banner').getByRole('link', { name: 'Log in' }).tap()
  await page.getByRole('link', { name: 'Create an account' }).tap()
  // Two mistakes at once: the answer stays wrong while the password is mended, so the two refusals
  // are seen one after the other.
  await fill(page, { Email: 'nina@example.org', 'Repeat the text above': 'WRONG' })
  await page.locator('[name=password]').fill('short')
  // The country is filled in from the locale of the browser, without anybody choosing it.
  expect(await page.getByLabel('Country').inputValue()).toBe('SE')
  const signUp = page.getByRole('button', { name: 'Sign up' })
  await signUp.tap()
  await page.getByText('At least 8 characters.').waitFor()
  await page.locator('[name=password]').fill('abcdefg1')
  await signUp.tap()
  await page.getByText('This is not the right answer.').waitFor()
  // Whoever can't see the picture hears a question as soon as they ask for it.
  await page.getByRole('button', { name: 'Without a picture' }).press('Enter')
  const question = page.getByLabel(/^How much is \w+ plus \w+, in digits\?$/)
  // The question arrives after the key press, so focus is polled for and not checked once.
  await expect.poll(() => question.evaluate((field) => field === document.activeElement)).toBe(true)
  // The words of the question are not worked out; the answer is read from the session. Without
  // such a row it falls back to an empty text instead of throwing here.
  const [{ captcha = '' } = {}] = studio.database.all<{ captcha: string }>(
    'SELECT captcha FROM sessions WHERE captcha IS NOT NULL',
  )
  await question.fill(captcha)
  await signUp.tap()
  // The button is on the page of the invite, so finding it proves that the invite was kept through
  // all the detours and both refusals.
  await page.getByRole('button', { name: 'Join' }).tap()
  await page.getByRole('heading', { name: 'Night Bus' }).waitFor()
  await page.getByRole('link', { name: 'Projects' }).tap()
  // A new account finds the song of the seed among its projects, beside the one just joined.
  await page.getByText(readSong().title).waitFor()
  await page.getByRole('link', { name: 'Messages' }).tap()
  await page.getByRole('button', { name: 'Write' }).tap()
  await page.getByLabel('Message', { exact: true }).fill('Hello!')
  await page.getByRole('button', { name: 'Send' }).tap()
  await page.getByRole('listitem').filter({ hasText: 'Hello!' }).waitFor()

  await page.getByRole('link', { name: 'Settings' }).tap()
  await page.getByRole('button', { name: 'Log out' }).tap()
  await page.waitForURL('**/login')
  await page.goto('/home/creator/messages')
  // After logging out, a page of one's own leads to the log-in and remembers itself. The last line
  // of the test checks that one gets there after all.
  await page.waitForURL('**/login?next=*')
  // She gave no user name when signing up; 'nina' is the part of her address before the @.
  await fill(page, { 'Email or username': 'nina', Password: 'wrong' })
  const logIn = page.getByRole('button', { name: 'Log in' })
  await logIn.tap()
  await page.getByText('There is no account with this name and password.').waitFor()
  // Only the password is typed again, so the name has to be still there after the refusal.
  await fill(page, { Password: 'abcdefg1' })
  await logIn.tap()
  await page.waitForURL('**/home/creator/messages')
})

test('a new password that is refused is never called saved, and one sees which field it is', async () => {
  await studio.signIn('vera')
  const { page } = await takePhone()
  // A low window, so that the message about the new password can lie below its edge unless the
  // page scrolls to it.
  await page.setViewportSize({ width: 360, height: 480 })
  await page.goto('/login?next=/home/creator/settings')
  await fill(page, { 'Email or username': 'vera', Password: testPassword })
  await page.getByRole('button', { name: 'Log in' }).tap()
  // Saving something first puts 'Saved.' on the page. The refusal afterwards has to take it away.
  await page.getByRole('button', { name: 'Save name' }).tap()
  await page.getByText('Saved.').waitFor()
  await fill(page, { 'Current password': testPassword, 'New password': 'short' })
  await page.getByRole('button', { name: 'Change password' }).tap()
  const refusal = page.getByText('At least 8 characters.', { exact: true })
  // Waiting for the focus also waits for the refusal. Checked sooner, the lines below would still
  // look at the page from before.
  await expect.poll(() => page.locator('[name=newPassword]:focus').count()).toBe(1)
  // The top of the message has to lie within the 480 pixels of the window. If it isn't drawn there
  // is no box, and the comparison fails as well.
  expect((await refusal.boundingBox())?.y).toBeLessThan(480)
  expect(await page.getByText('Saved.').count()).toBe(0)
})

test('a provider answers the window that asked, and no other site', async () => {
  const { context, page } = await takePhone()
  await page.goto('/community')
  // The function runs inside the page and sees no variables of the test, so the origin is handed
  // over as an argument. It stays that of the service even when another site asks.
  const ask = (from: Page) =>
    from.evaluate((origin) => {
      const query = new URLSearchParams({
        client_id: 'quavella-studio',
        redirect_uri: `${origin}/msconnect/login`,
        state: 'mine',
      })
      // The listener is there before the window opens, so the answer can't come too early. The
      // promise is left on `window`, because `evaluate` would otherwise wait for it before the
      // popup could be used.
      Object.assign(window, {
        answer: new Promise((resolve) => addEventListener('message', ({ data }) => resolve(data))),
      })
      open(`${origin}/signin/microsoft/authorize?${query}`, '_blank', 'popup')
    }, origin)
  // Listening starts before the asking; the other way round, the popup might open unnoticed. The
  // same holds for closing it below.
  const [popup] = await Promise.all([context.waitForEvent('page'), ask(page)])
  await popup.getByRole('link', { name: 'Create one' }).tap()
  await fill(popup, { Name: 'Olga', Email: 'olga@example.org' })
  await popup.locator('[name=password]').fill('abcdefg1')
  await Promise.all([
    popup.waitForEvent('close'),
    popup.getByRole('button', { name: 'Create account' }).tap(),
  ])
  const answerTo = (from: Page) =>
    from.evaluate(() => (window as unknown as { answer: Promise<unknown> }).answer)
  // The state comes back as it was sent, while the code is new each time and can only be checked
  // for its form.
  expect(await answerTo(page)).toEqual({
    source: 'signin',
    provider: 'microsoft',
    params: { code: expect.stringMatching(/^[\w-]{43}$/), state: 'mine' },
  })

  // The same from another site: the account is remembered, but the answer does not reach it.
  const stranger = await context.newPage()
  // The number leads to the same service, but to the browser it is another origin than the name.
  await stranger.goto(`${origin.replace('localhost', '127.0.0.1')}/community`)
  const [second] = await Promise.all([context.waitForEvent('page'), ask(stranger)])
  await Promise.all([second.waitForEvent('close'), second.getByRole('button', { name: 'Continue' }).tap()])
  // A message would win the race with its data. The timer yields undefined, so undefined means
  // that nothing was heard within 300 milliseconds after the window had closed.
  const heard = await Promise.race([answerTo(stranger), stranger.waitForTimeout(300)])
  expect(heard).toBeUndefined()
})

/**
 * Logs in through the form, since the session from `studio.signIn` belongs to another visitor than
 * this browser.
 */
async function logIn(page: Page, name: string): Promise<void> {
  await page.goto('/login')
  await fill(page, { 'Email or username': name, Password: testPassword })
  await page.getByRole('button', { name: 'Log in' }).tap()
  // Before all of the next page is there, its scripts hear no tap.
  await page.waitForURL(({ pathname }) => pathname !== '/login')
}

test('mixes are played and downloaded, once there are any', async () => {
  const owner = await studio.signIn('pia')
  await owner.post('/api/project/createLiveCollaborationProject1/', {
    id: 'piasong',
    title: 'Ferry',
    opData: '[]',
  })
  const { page } = await takePhone()
  await logIn(page, 'pia')
  // No routes are set yet, so this first tap is answered by the service itself, which has no mix
  // for a new song.
  const play = page.getByRole('button', { name: 'Play Ferry' })
  await play.tap()
  await page.getByText('There is no mix of this song yet.').waitFor()

  const mix = Buffer.from(await (await makeTone()).arrayBuffer())
  const headers = { 'content-type': 'audio/wav', 'content-disposition': 'attachment; filename="Ferry.wav"' }
  // Gives the tone for any mix. The file name in the headers is the one that the download is
  // expected to have.
  await page.route('**/mixes/**', (route) => route.fulfill({ body: mix, headers }))
  const asked: string[] = []
  // Stands in for the answer about where a mix is, and notes the path asked for. The address it
  // gives is caught by the route above.
  await page.route('**/download2/**', (route) => {
    asked.push(new URL(route.request().url()).pathname)
    return route.fulfill({ json: { url: `${origin}/mixes/piasong/1.wav`, headers: {} } })
  })
  await play.tap()
  // A source alone would not show that it plays; the time has to move on from 0.
  await page.waitForFunction(() => (document.querySelector('audio')?.currentTime ?? 0) > 0)
  await page.getByLabel('Download Ferry').tap()
  // The download is awaited before the tap that starts it, or it could be missed.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: 'WAV' }).tap(),
  ])
  expect(download.suggestedFilename()).toBe('Ferry.wav')
  // One request for playing and one for downloading, in that order. They differ only in the slash
  // at the end.
  expect(asked).toEqual(['/download2/piasong', '/download2/piasong/'])
})

test('of two songs the one plays that was wanted last', async () => {
  const owner = await studio.signIn('rut')
  // Ids are the same as the titles here, so an address tells which song it is about.
  for (const title of ['Slow', 'Fast']) {
    await owner.post('/api/project/createLiveCollaborationProject1/', { id: title, title, opData: '[]' })
  }
  const { page } = await takePhone()
  await logIn(page, 'rut')
  const mix = Buffer.from(await (await makeTone()).arrayBuffer())
  await page.route('**/mixes/**', (route) => route.fulfill({ body: mix, contentType: 'audio/wav' }))
  // Holds back the answer for 'Slow' until the test lets it go, which makes the order of the two
  // answers certain.
  const { promise: isPlaying, resolve: answerSlow } = Promise.withResolvers<void>()
  await page.route('**/download2/**', async (route) => {
    // '/download2/Slow' splits into '', 'download2' and 'Slow', so the id is the third piece.
    const [, , id] = new URL(route.request().url()).pathname.split('/')
    if (id === 'Slow') await isPlaying
    await route.fulfill({ json: { url: `${origin}/mixes/${id}.wav`, headers: {} } })
  })
  // Kept as a promise and awaited near the end, since the answer comes only after `answerSlow`.
  const slow = page.waitForResponse('**/download2/Slow?*')
  await page.getByRole('button', { name: 'Play Slow' }).tap()
  await page.getByRole('button', { name: 'Play Fast' }).tap()
  const source = () => page.evaluate(() => document.querySelector('audio')?.src)
  await expect.poll(source).toMatch(/Fast/)
  answerSlow()
  // Waits until the late answer has fully arrived. Without it, the last check could pass simply
  // because nothing had come yet.
  await (await slow).finished()
  expect(await source()).toMatch(/Fast/)
})

test('texts have the size that people have set, and twice the usual one still fits on a small phone', async () => {
  const lea = await studio.signIn('lea')
  const title = 'Kitchen Table Blues for Two Voices'
  await lea.post('/api/project/createLiveCollaborationProject1/', { id: 'leasong', title, opData: '[]' })
  const { context, page } = await takePhone()
  await page.setViewportSize({ width: 360, height: 740 })
  const protocol = await context.newCDPSession(page)
  // Sets the default size of the browser itself, as people do in its settings, to twice the usual
  // 16. Sizes fixed in pixels would not follow it.
  await protocol.send('Page.setFontSizes', { fontSizes: { standard: 32 } })
  // Gives the texts that stick out at the sides or are cut off below, so that a failure names
  // them.
  const cutOff = () =>
    page.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>('h1, h2, p, a, span, button, label, summary + div')]
        .filter((element) => {
          const { left, right, width } = element.getBoundingClientRect()
          // Too much height only matters where the overflow is hidden; elsewhere the text still
          // shows. One pixel is allowed for rounding: 41 in a box of 40 passes, 42 does not.
          const isHidden = getComputedStyle(element).overflowX === 'hidden'
          const isCut = isHidden && element.scrollHeight > element.clientHeight + 1
          // Elements without width are not drawn, as in a closed menu, and are passed over.
          return width > 0 && (left < 0 || right > innerWidth || isCut)
        })
        .map(({ textContent }) => textContent),
    )
  const seen: Record<string, unknown> = {}
  // Collects the size and the cut-off texts by path, so that the single comparison below shows
  // what is wrong on all the pages together.
  const look = async (path: string) => {
    await page.goto(path)
    seen[path] = [await page.evaluate(() => getComputedStyle(document.body).fontSize), await cutOff()]
  }
  const outside = ['/', '/login', '/forgotpassword', '/signup']
  const inside = ['projects', 'messages', 'invites', 'loops', 'settings'].map((tab) => `/home/creator/${tab}`)
  // These come before logging in, since the session would change what some of them show.
  for (const path of outside) await look(path)
  await logIn(page, 'lea')
  await page.getByText(title).waitFor()
  for (const path of inside) await look(path)
  // The size of the body is 30px with the setting at 32, so it has followed the setting.
  expect(seen).toEqual(Object.fromEntries([...outside, ...inside].map((path) => [path, ['30px', []]])))

  await page.goto('/home/creator/projects')
  // Opens the menu, whose content had no size in the checks above. Waiting for a button in it
  // makes sure that it is open when it is measured.
  await page.getByLabel(`Download ${title}`).tap()
  await page.getByRole('button', { name: 'OGG' }).waitFor()
  expect(await cutOff()).toEqual([])
})
