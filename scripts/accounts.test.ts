/*
 * Drives the whole app in a browser through sign-up, log-in, log-out and the windows of outside
 * providers, and looks both at the page and at what the service has stored. One WholeApp serves
 * all tests, so accounts and sessions outlive the test that made them, and a name used twice would
 * meet the earlier account. Tests get a page from takePhone or enter, act on it through the small
 * helpers and poll until it has caught up. Routes laid over single addresses play a network or
 * service that fails or is slow.
 */
import { generateKeyPairSync } from 'node:crypto'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { keepCertificate } from '@quavella/service/phones/keepCertificate'
import { OutsideProvider } from '@quavella/service/testing/OutsideProvider'
import { testPassword } from '@quavella/service/testing/TestStudio'
import { chromium, type Page, type Route } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { provideChromium } from './chromium.ts'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start()
})
afterAll(() => app.close())

/**
 * Can match more than one heading, and Playwright refuses to read the text of several at once.
 * Where that may happen, callers take the last.
 */
const heading = (page: Page) => page.getByRole('heading', { level: 1 })
/**
 * Matches part of a text in upper or lower case, so callers may give just its beginning. The poll
 * does the waiting, since isVisible answers at once.
 */
const isShown = (page: Page, text: string) => expect.poll(() => page.getByText(text).isVisible()).toBe(true)
/**
 * Exact, because "Log out" would otherwise match "Log out anyway" too. A tap needs a browser
 * context with touch.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).tap()
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })

/** The text of the picture that was drawn last. */
function readCaptcha(): string {
  // Looks across all sessions of the service, so the answer belongs to the page under test only
  // while no other one asks for a picture. Without any picture the result is an empty string.
  const query = 'SELECT captcha FROM sessions WHERE captcha IS NOT NULL ORDER BY renewed DESC LIMIT 1'
  return app.studio.database.get<{ captcha: string }>(query)?.captcha ?? ''
}

/** What anybody sees who has come in for the first time on this device. */
const isIn = (page: Page) =>
  expect.poll(() => page.url()).toMatch(/\/app\/(push_primer|home|native_welcome)$/)

test('a newcomer signs up, and is in from then on', async () => {
  // The AT of the locale comes back below as the country that is already filled in.
  const page = await app.takePhone('', { locale: 'de-AT' })
  await press(page, 'Get started!')
  await press(page, 'Start Making Music!')
  await isShown(page, 'Enter email.')
  await field(page, 'Email').fill('nina@')
  await press(page, 'Start Making Music!')
  await isShown(page, 'Enter valid email.')
  await page.keyboard.type('example.org')
  await page.keyboard.press('Enter')

  // Each password breaks one rule alone: the first has a digit but also a space, the second is as
  // long as the accepted abcdefg1 but has no digit.
  for (const [password, fault] of [
    ['abc defg1', 'May not contain spaces.'],
    ['abcdefgh', 'At least one number.'],
  ] as const) {
    await field(page, 'Password').fill(password)
    await press(page, 'Sign up')
    await isShown(page, fault)
  }
  await field(page, 'Password').fill('abcdefg1')
  expect(await field(page, 'Country').inputValue()).toBe('Austria')
  await field(page, 'Country').fill('swi')
  await page.getByRole('option', { name: 'Switzerland' }).tap()
  await page.locator('input[type=date]').fill('1990-05-17')
  await field(page, 'Repeat the text above').fill('WRONG')
  await press(page, 'Sign up')
  await isShown(page, "This isn't the right answer.")
  // A wrong answer to the picture must not cost the user the rest of the form.
  expect(await field(page, 'Password').inputValue()).toBe('abcdefg1')
  // Read before the press, as the new text replaces the old one in the database.
  const before = readCaptcha()
  await press(page, 'Another picture')
  await expect.poll(readCaptcha).not.toBe(before)
  // The new picture empties the answer. Filled in before that has happened, the right text would
  // be wiped out again.
  await expect.poll(() => field(page, 'Repeat the text above').inputValue()).toBe('')
  await field(page, 'Repeat the text above').fill(readCaptcha())
  await press(page, 'Sign up')
  await isIn(page)
  const query = 'SELECT country, birth_date FROM users WHERE email = ?'
  // The option chosen by its English name is stored as a country code, and the date as it was
  // filled in.
  expect(app.studio.database.get(query, 'nina@example.org')).toEqual({
    country: 'CH',
    birth_date: '1990-05-17',
  })
  // A fresh load of the start page has to lead straight in, with nothing but what the browser has
  // kept.
  await page.goto('')
  await isIn(page)
})

test('whoever can’t see the picture answers a question, without a pointer', async () => {
  const page = await app.takePhone('signup')
  const { keyboard } = page
  await field(page, 'Email').fill('sara@example.org')
  await keyboard.press('Enter')
  await field(page, 'Password').fill('abcdefg1')
  await page.getByRole('img', { name: 'Five letters and digits to repeat' }).waitFor()
  // Focused instead of tapped, to get by without a pointer. Tab then goes on to the next control,
  // and Enter there brings the question in place of the picture.
  await page.getByRole('button', { name: 'Another picture' }).focus()
  await keyboard.press('Tab')
  await keyboard.press('Enter')
  // The focus is there by itself, and with it the voice of a screen reader.
  const question = page.getByRole('textbox', { name: /^How much is \w+ plus \w+, in digits\?$/ })
  await expect.poll(() => question.evaluate((field) => field === document.activeElement)).toBe(true)
  // Goes to whatever has the focus, so it also relies on the check above.
  await keyboard.type('1')
  await keyboard.press('Enter')
  await isShown(page, "This isn't the right answer.")
  // The answer to the question is kept in the same column as the text of a picture, so readCaptcha
  // serves for both.
  await question.fill(readCaptcha())
  await keyboard.press('Enter')
  await isIn(page)
})

test('somebody logs in, once per press, and finds what they typed after a mistake', async () => {
  const user = await app.studio.createUser('olga')
  const page = await app.takePhone('login')
  // Collects the log-in calls that the page sends, including those that a route answers or aborts.
  // The assertions below count them.
  const logins: string[] = []
  page.on('request', (request) => request.url().includes('/login2/') && logins.push(request.url()))
  await press(page, 'Log in')
  await isShown(page, 'Enter email or user name.')
  await isShown(page, 'Enter password.')
  await field(page, 'Email or username').fill(`${'a'.repeat(1000)}@example.org`)
  await isShown(page, 'At most 1000 characters.')
  // Neither the empty form nor the address that is too long may have reached the network.
  expect(logins).toEqual([])

  await field(page, 'Email or username').fill(user.email)
  await field(page, 'Password').fill('wrong')
  await press(page, 'Log in')
  await isShown(page, 'Login failed.')
  // Whoever has forgotten it finds the way on.
  await page.getByText('Forgot your password?').tap({ trial: true, timeout: 2000 })
  expect(await field(page, 'Email or username').inputValue()).toBe(user.email)
  expect(await field(page, 'Password').inputValue()).toBe('wrong')

  // A call that breaks off and a service that answers with 503 have to be told apart in the
  // message.
  for (const [answer, message] of [
    [(route: Route) => route.abort(), 'No internet connection.'],
    [(route: Route) => route.fulfill({ status: 503, body: 'Back soon' }), "Quavella doesn't answer"],
  ] as const) {
    await page.route('**/login2/', answer)
    await press(page, 'Log in')
    await isShown(page, message)
    // Taken away again, so that the log-ins after the loop reach the service.
    await page.unroute('**/login2/')
  }
  // One real refusal and the two failures of the loop make 3 if no press sent more than one call.
  // What follows is counted from here.
  const failed = logins.length

  await page.route('**/login2/', async (route) => {
    // Half a second on the way leaves the first call still open when the second click of the
    // double click comes.
    await new Promise((resolve) => setTimeout(resolve, 500))
    await route.continue()
  })
  await field(page, 'Password').fill('wrong again')
  await press(page, 'Log in')
  await isShown(page, 'Login failed.')
  await field(page, 'Password').fill(testPassword)
  await page.getByTestId('logIn').dblclick()
  // The message of the attempt before has to go, and not stay beside a log-in that succeeds.
  // Counting shows that it has left the page, not just that it is hidden.
  await expect.poll(() => page.getByText('Login failed.').count(), { timeout: 1000 }).toBe(0)
  await isIn(page)
  // One call for "wrong again" and one for the double click. With 3 before, that makes 5, and a
  // sixth would mean that both clicks were sent.
  expect(logins).toHaveLength(failed + 2)
})

test('who is signed in goes on from the log-in page, also after a moment’s failure', async () => {
  const storageState = app.memoryOf(await app.studio.signIn('karl'))
  // Begins on an empty page, so that the route is in place before the app makes its first call.
  const page = await app.takePhone('about:blank', { storageState })
  // Fails once and then lets calls through, so the app gets in only if it asks again.
  await page.route('**/getMe1/', (route) => route.fulfill({ status: 500 }), { times: 1 })
  await page.goto('login')
  await isIn(page)
})

test('the app is dark on demand, and begins anew when somebody logs out', async () => {
  const visitor = await app.studio.signIn('ivar')
  const storageState = app.memoryOf(visitor, { hasShownOptOutWelcome: 'true', native_studio: 'true' })
  // The device itself is light, so a dark page can come from nothing but the choice made in the
  // settings.
  const page = await app.takePhone('home', { storageState, colorScheme: 'light' })
  const background = () => page.evaluate(() => getComputedStyle(document.documentElement).backgroundColor)
  // The colours are compared with this one and not named, so the test holds when a theme changes
  // its shades.
  const light = await background()
  await page.getByText('Settings').tap()
  await page.getByRole('radio', { name: 'Dark theme' }).tap()
  await expect.poll(background).not.toBe(light)
  await isShown(page, 'Logged in user: ivar, ivar@example.org')
  await press(page, 'Log out')
  await isShown(page, 'Make music together!')
  // The chosen theme outlasts the log-out, unlike the session.
  expect(await background()).not.toBe(light)
  // Asking for an inner page by its address must lead to the start page as well.
  await page.goto('home')
  await isShown(page, 'Make music together!')
  // The session has to be gone from the service too, and not just from the browser.
  expect(app.studio.database.all('SELECT * FROM sessions WHERE user_id = ?', visitor.user.id)).toEqual([])
})

test('the settings lead to whose sounds and software these are', async () => {
  const page = await app.enter(await app.studio.signIn('lena'))
  await press(page, 'Settings')
  await page.getByRole('link', { name: 'Sounds and licenses' }).tap()
  await page.getByText('The sounds of the studio', { exact: true }).tap()
  await isShown(page, 'AVL Drumkits, © 2015 Glen MacArthur')
  // Matches by part, so whatever follows "LGPL" in the notice is left open.
  for (const code of ['LAME', 'mpg123']) await isShown(page, `${code} (LGPL`)
})

test('nobody stays in the app whose log-out breaks off after their session has ended', async () => {
  const visitor = await app.studio.signIn('jens')
  const storageState = app.memoryOf(visitor, { hasShownOptOutWelcome: 'true', native_studio: 'true' })
  const page = await app.takePhone('home', { storageState })
  await page.getByText('Settings').tap()
  // Waits for the user's details to be there, since the route below makes calls for them fail from
  // then on.
  await isShown(page, 'Logged in user: jens, jens@example.org')
  // Nothing else is intercepted, so the log-out itself still reaches the service.
  await page.route('**/getUserDetails1/', (route) => route.fulfill({ status: 400 }))
  await press(page, 'Log out')
  await isShown(page, 'Make music together!')
})

describe('what somebody has just done', () => {
  /** Somebody in a song that has the id of their name. */
  async function openSong(name: string) {
    const visitor = await app.studio.signIn(name)
    // With the name as its id, the song can be found later through app.songOf(name).
    await visitor.post(projectCalls.create.path, { id: name, title: 'Night Bus', opData: '[]' })
    const page = await app.enter(visitor)
    await page.getByRole('button', { name: 'Project: Night Bus' }).tap()
    // This button belongs to the open song, so the tests can go on from there.
    await page.getByRole('button', { name: 'Project menu', exact: true }).waitFor()
    // Removes the sessions behind the back of the page, which can learn of it only from the
    // service's answers to later calls.
    const endSession = () =>
      app.studio.database.run('DELETE FROM sessions WHERE user_id = ?', visitor.user.id)
    return { page, endSession }
  }

  async function rename(page: Page) {
    await page.getByRole('button', { name: 'Project menu', exact: true }).tap()
    await page.getByRole('menuitem', { name: 'Rename project' }).tap()
    await page.getByRole('textbox').fill('Last Train')
    await page.keyboard.press('Enter')
  }

  async function logOut(page: Page) {
    // Starts inside a song and ends with the press. What comes after it differs, so callers wait
    // for that themselves.
    await page.getByRole('button', { name: 'Go back' }).tap()
    await page.getByText('Settings').tap()
    await press(page, 'Log out')
  }

  /** Keeps what goes there on its way until the test lets it arrive. */
  async function holdBack(page: Page, address: string) {
    // All matching requests wait for this one promise. Once it is resolved, those that come later
    // pass without a stop, and if nobody resolves it, none ever arrives.
    const { promise, resolve } = Promise.withResolvers<void>()
    await page.route(address, async (route) => {
      await promise
      await route.continue()
    })
    return resolve
  }

  test.each(['in the song', 'before a reload'])(
    'waits for them where they were when their session ended %s',
    async (when) => {
      // The service is shared by both runs, so the length of the case keeps the names apart:
      // mona11 and mona15.
      const name = `mona${when.length}`
      const { page, endSession } = await openSong(name)
      // Has to come before the renaming, which would otherwise reach the service at once and leave
      // nothing to wait on the device.
      endSession()
      if (when === 'in the song') {
        await rename(page)
        await page.keyboard.press('Escape')
        await isShown(page, 'Your changes are safe on this device')
        await press(page, 'Log in')
      } else {
        await page.reload()
      }
      await isShown(page, 'Make music together!')
      // The message that led here goes in its own time, and has a button of this name too.
      await page.getByTestId('login-button').tap()
      await field(page, 'Email or username').fill(`${name}@example.org`)
      await field(page, 'Password').fill(testPassword)
      await press(page, 'Log in')
      await press(page, 'Not now')
      // Nobody has picked the song again: after the log-in, the app must return to it by itself.
      await page.getByRole('button', { name: 'Project menu', exact: true }).waitFor()
      const isRenamed = async () => (await app.songOf(name)).title === 'Last Train'
      // Without a renaming before the reload, the title has to be the old one. In the other case
      // the change kept on the device is sent after the log-in, which the poll waits for.
      await expect.poll(isRenamed).toBe(when === 'in the song')
    },
  )

  test('is no longer there for somebody else who signs up after them, of which the service learns', async () => {
    const { page, endSession } = await openSong('lars')
    // A mark on the global object survives moves within the app, but not a real load of the page.
    await page.evaluate(() => Object.assign(globalThis, { isLars: true }))
    endSession()
    await rename(page)
    await page.keyboard.press('Escape')
    await isShown(page, 'Your changes are safe on this device')
    await press(page, 'Log in')
    await press(page, 'Get started!')
    await field(page, 'Email').fill('lovisa@example.org')
    await page.keyboard.press('Enter')
    await field(page, 'Password').fill('abcdefg1')
    await page.locator('input[type=date]').fill('1990-05-17')
    // Before the picture is there, the session may not yet have a text for readCaptcha to find.
    await page.getByRole('img', { name: 'Five letters and digits to repeat' }).waitFor()
    await field(page, 'Repeat the text above').fill(readCaptcha())
    await press(page, 'Sign up')
    await isIn(page)
    // The mark is gone, so the page was loaded anew on the way and nothing that it held in memory
    // for lars can be left.
    expect(await page.evaluate(() => 'isLars' in globalThis)).toBe(false)
    const events = () => readFileSync(join(app.studio.folder, 'events.log'), 'utf8')
    // A dot matches no line break, so the pattern wants the three events on successive lines of
    // the log, in this order.
    await expect.poll(events).toMatch(/"Sign up method".*\n.*"Signed up".*\n.*"Login"/)
  })

  test('is not shown to somebody who has logged in elsewhere and reloads the page', async () => {
    const { page } = await openSong('nora')
    const { cookies } = app.memoryOf(await app.studio.signIn('otto'))
    // Changes the cookies under the open page, as a log-in in another tab would. What the page
    // keeps in other storage for nora stays where it is.
    await page.context().clearCookies()
    await page.context().addCookies(cookies)
    await page.reload()
    // The address still names nora's song, which otto may not open.
    await isShown(page, 'This project belongs to somebody else.')
    await press(page, 'Go to projects')
    await isIn(page)
  })

  test('is sent before a log-out', async () => {
    const { page } = await openSong('olaf')
    // Set up before the recording, so that no part of it can slip through to the service.
    const arrive = await holdBack(page, '**/upload/**')
    await page.getByText('Voice', { exact: true }).tap()
    await page.getByTestId('record-button').tap()
    await page.getByRole('button', { name: 'Stop recording' }).waitFor()
    await page.waitForTimeout(2000)
    await page.getByTestId('record-button').tap()
    // Gives one value for each region of the song as the service knows it: whether its sound has
    // an id there. So [false] is a single recording that is not uploaded yet.
    const sung = async () => {
      const { tracks } = await app.songOf('olaf')
      return tracks.values.flatMap(({ regions }) => regions.map(({ data }) => data.serverId !== undefined))
    }
    await expect.poll(sung).toEqual([false])
    // Out of the editor.
    await page.evaluate(() => history.back())
    await logOut(page)
    // The log-out stops here while the upload is held back.
    await isShown(page, 'Not everything is saved online yet')
    // The log-out then has to go on by itself, without another press.
    arrive()
    await isShown(page, 'Make music together!')
    // Asked once and without a poll: the upload must be complete before the start page appears,
    // not some time after.
    expect(await sung()).toEqual([true])
  })

  test('stays on the device when they log out all the same', async () => {
    const { page } = await openSong('pelle')
    // The function that would let the calls arrive is not kept, so the renaming stays unsent to
    // the end of the test.
    await holdBack(page, '**/wrappedEntries')
    await rename(page)
    await logOut(page)
    await press(page, 'Cancel')
    await isShown(page, 'Logged in user: pelle')
    // Nobody is asked to choose what can't be done.
    await page.route('**/api/**', (route) => route.abort())
    await press(page, 'Log out')
    await isShown(page, 'No internet connection.')
    // Counting doesn't wait, so it comes after the message. Earlier, the button could be absent
    // merely because nothing had been drawn yet.
    expect(await page.getByText('Log out anyway').count()).toBe(0)
    // Lifts this route alone. The one on wrappedEntries stays, so there is still something unsent
    // to ask about.
    await page.unroute('**/api/**')
    await press(page, 'Log out')
    await press(page, 'Log out anyway')
    await isShown(page, 'Make music together!')
    // The service still has the old title, so the log-out did not wait for the change.
    expect((await app.songOf('pelle')).title).not.toBe('Last Train')
  })
})

test('a step back, a reload and a service that fails lose nothing of a sign-up', async () => {
  const page = await app.takePhone('signup')
  await field(page, 'Email').fill('kaja@example.org')
  // The first step fails on its way to the service, and the address must still be in its field
  // afterwards.
  await page.route('**/checkLoginAccountExists2/', (route) => route.abort())
  await press(page, 'Start Making Music!')
  await isShown(page, 'No internet connection.')
  expect(await field(page, 'Email').inputValue()).toBe('kaja@example.org')
  await page.unroute('**/checkLoginAccountExists2/')
  // Now the address passes, but the next step can't load its countries. Retry has to succeed
  // without a return to the first step.
  await page.route('**/getCountries1/', (route) => route.fulfill({ status: 404 }))
  await press(page, 'Start Making Music!')
  await isShown(page, 'Error while loading')
  await page.unroute('**/getCountries1/')
  await press(page, 'Retry')

  await field(page, 'Password').fill('abcdefg1')
  await page.locator('input[type=date]').fill('1990-05-17')
  await press(page, 'Go back')
  await press(page, 'Start Making Music!')
  // A step back and forth stays within the loaded page, so even the password is still there.
  await expect.poll(() => field(page, 'Password').inputValue()).toBe('abcdefg1')
  await isShown(page, '5/17/1990')
  await page.reload()
  await isShown(page, '5/17/1990')
  expect(await field(page, 'Email').inputValue()).toBe('kaja@example.org')
  // After a reload, the date and the address return but the password does not, because it must not
  // be written to the storage of the browser. The next line looks there directly.
  expect(await field(page, 'Password').inputValue()).toBe('')
  expect(await page.evaluate(() => JSON.stringify(sessionStorage))).not.toContain('abcdefg1')

  // The account is made, and nobody hears of it.
  await page.route(
    '**/user/signupAgeCheck1/',
    async (route) => {
      // The request really reaches the service and takes effect. Only then does the page get a
      // broken connection in place of the answer.
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
  await field(page, 'Password').fill('abcdefg1')
  await field(page, 'Repeat the text above').fill(readCaptcha())
  await press(page, 'Sign up')
  await isShown(page, 'No internet connection.')
  // By now the address is taken, by this very form. The second press, with nothing filled in
  // again, has to lead in and not be refused.
  await press(page, 'Sign up')
  await isIn(page)
})

describe('a provider', () => {
  /** Presses a button that opens the provider's window, and gives that window. */
  async function openWindow(page: Page, button: string) {
    // Listens before the press, as the window may open at once. Awaited right here, it would block
    // the press that it waits for.
    const popup = page.waitForEvent('popup')
    await press(page, button)
    return popup
  }

  async function register(window: Page, name: string) {
    // Fills in the provider's own form, in its window. The address follows from the name, which
    // lets a test hit an account that the studio already has.
    await window.getByRole('link', { name: 'Create one' }).tap()
    await field(window, 'Name').fill(name)
    await field(window, 'Email').fill(`${name}@example.org`)
    await window.getByLabel('Password').fill('abcdefg1')
    await press(window, 'Create account')
  }

  // Answers at once for the present moment, so callers poll it.
  const isWaiting = (page: Page) => page.locator('main[aria-busy=true]').isVisible()

  // Facebook's way is that of Google.
  test.each([
    ['Log in with Google', 'Sign up with Google'],
    ['Log in with Apple', 'Sign up with Apple'],
    ['Microsoft School Account', 'Microsoft School Account'],
  ])('%s: a new account after an age check, and the way back in', async (logIn, signUp) => {
    const page = await app.takePhone('login')
    // A first window that is cancelled must leave the page ready to open another.
    const cancelled = await openWindow(page, logIn)
    await press(cancelled, 'Cancel')
    await expect.poll(() => isWaiting(page)).toBe(false)

    // The length of the label keeps the accounts of the three runs apart: pia-19, pia-18 and
    // pia-24.
    await register(await openWindow(page, logIn), `pia-${signUp.length}`)
    await expect.poll(() => heading(page).last().textContent()).toBe('Age check')
    await press(page, 'Sign up')
    await isIn(page)

    // Drops just the cookies whose names begin so. The provider's window still remembers pia, and
    // offers to continue without a form.
    await page.context().clearCookies({ name: /^jb_/ })
    await page.goto('signup')
    const remembered = await openWindow(page, signUp)
    await press(remembered, 'Continue')
    // This time no age check comes between, since the account exists.
    await isIn(page)
  })

  test('links an account that has the address already to its password', async () => {
    // Made with a password and the address that the provider is about to report.
    await app.studio.createUser('rita')
    const page = await app.takePhone('signup')
    await register(await openWindow(page, 'Sign up with Google'), 'rita')
    await press(page, 'Sign up')
    await isShown(page, 'You already have an account with this email')
    await field(page, 'Password').fill('wrong')
    await press(page, 'Log in')
    await isShown(page, 'Signup failed.')
    // The wrong password stays in its field, as on the log-in page.
    expect(await field(page, 'Password').inputValue()).toBe('wrong')
    await field(page, 'Password').fill(testPassword)
    await press(page, 'Log in')
    await isIn(page)
  })

  test('of Apple does not: there is another way in', async () => {
    await app.studio.createUser('sven')
    const page = await app.takePhone('signup')
    await register(await openWindow(page, 'Sign up with Apple'), 'sven')
    await press(page, 'Sign up')
    await isShown(page, 'There is already an account associated with this email.')
    // With Apple no password is asked for, and the page stays at the sign-up, where other ways in
    // can be chosen.
    expect(page.url()).toMatch(/signup$/)
  })

  test('signs in on its own pages, when the studio has a client there', async () => {
    // Plays Apple's part for the service and the browser alike. Its claims name the user who will
    // have signed in.
    const apple = new OutsideProvider({
      issuer: 'https://appleid.apple.com',
      clientId: 'studio',
      returnAddress: `${app.origin}/signin/apple/answer`,
      claims: { sub: '1', email: 'ulla@example.org', email_verified: 'true' },
    })
    await apple.listen()
    const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
    const { folder } = app.studio
    // The settings below refer to this key file by its name within the same folder.
    writeFileSync(join(folder, 'apple.p8'), privateKey.export({ type: 'pkcs8', format: 'pem' }))
    const client = { id: 'studio', team: 'TEAM', keyId: 'KEY', keyFile: 'apple.p8' }
    writeFileSync(join(folder, 'settings.json'), JSON.stringify({ appleClient: client }))
    // Kept before it is replaced. Looked up inside the replacement, fetch would call itself
    // without end.
    const { fetch } = globalThis
    // Calls that the provider knows are answered by it. For others it gives nothing, and they go
    // on to the real fetch.
    vi.stubGlobal(
      'fetch',
      async (address: string, init?: RequestInit) =>
        (await apple.fetch(new URL(address), init)) ?? fetch(address, init),
    )
    // Registered before the steps that may fail. The folder and the global fetch are shared with
    // later tests, which must find neither this client nor this provider.
    onTestFinished(() => {
      vi.unstubAllGlobals()
      apple.close()
      rmSync(join(folder, 'settings.json'))
    })

    const { certificate } = await keepCertificate(folder, ['appleid.apple.com'])
    const port = await apple.listenToBrowsers(certificate)
    // The mapping of the host name applies to a whole browser from its launch, so this test needs
    // one of its own.
    const browser = await chromium.launch({
      executablePath: provideChromium(),
      args: [`--host-resolver-rules=MAP appleid.apple.com 127.0.0.1:${port}`, '--ignore-certificate-errors'],
    })
    onTestFinished(() => browser.close())
    // Without touch, the taps of press would be refused.
    const page = await browser.newPage({ hasTouch: true, isMobile: true })
    // A full address, since this page does not come from takePhone.
    await page.goto(`${app.origin}/app/login`)
    // As it is behind another window.
    await page.evaluate(() => Object.assign(document, { hasFocus: () => false }))
    await press(page, 'Log in with Apple')
    await expect.poll(() => heading(page).last().textContent()).toBe('Age check')
    await press(page, 'Sign up')
    await isIn(page)
    // The account carries the address from the provider's claims, which nobody typed.
    expect(app.studio.database.get('SELECT 1 FROM users WHERE email = ?', 'ulla@example.org')).toBeDefined()
  })

  test('is only believed in its own window, and when it was asked', async () => {
    const page = await app.takePhone('login')
    // Keeps all addresses that the page asks for, to show at the end that no stolen answer was
    // passed on.
    const questions: string[] = []
    page.on('request', (request) => questions.push(request.url()))
    const window = await openWindow(page, 'Log in with Google')
    // The genuine state, so that the first forged message below fails on nothing but its sender.
    const state = new URL(window.url()).searchParams.get('state')
    const stolen = { access_token: 'stolen', user_id: 'thief' }
    // From the right origin and with the right state, but not from the window.
    await page.evaluate((params) => postMessage({ source: 'signin', params }), { ...stolen, state })
    // This message and the next come from the right window but have the wrong shape: one lacks its
    // params, the other is a bare string.
    await window.evaluate(() => opener.postMessage({ source: 'signin' }, '*'))
    await window.evaluate(() => opener.postMessage('hello', '*'))
    // Where a foreign page would send the window with an account of its own.
    await window
      .goto(`/signin/return#${new URLSearchParams({ ...stolen, state: 'guessed' })}`)
      .catch(() => {})
    // The answer with the guessed state ends the waiting, but must not sign anybody in.
    await expect.poll(() => isWaiting(page)).toBe(false)
    // Checked after the waiting has ended, when a believed answer would have led to one of these
    // calls.
    expect(questions.filter((url) => /checkSignup|tokenLogin/.test(url))).toEqual([])
    expect(page.url()).toMatch(/login$/)
  })
})
