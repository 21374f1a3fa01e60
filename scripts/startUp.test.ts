/*
 * Follows the app from its first request until somebody can work, in pages of one app that the
 * tests share. Many tests step between page and service: a route aborts, alters, delays or never
 * answers chosen requests, and taking it away lets the start go on. Others hold back the scripts
 * and compare the picture that stands there before them with what the app then draws. The rest
 * look at where links, reloads and the back button lead. Routes, clocks and init scripts have to
 * be in place before the page is loaded, hence the phones that start at about:blank.
 */
import { gzipSync } from 'node:zlib'
import { FirstSong } from '@quavella/service/FirstSong'
import type { Visitor } from '@quavella/service/testing/TestStudio'
import type { BrowserContextOptions, Locator, Page, Route } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
let ada: Visitor
beforeAll(async () => {
  app = await WholeApp.start()
  ada = await app.studio.signIn('ada')
})
afterAll(() => app.close())

const heading = (page: Page) => page.getByRole('heading', { level: 1 })
/**
 * `/app/login?next=/dl/home` after the origin gives `/login?next=/dl/home`, so a query counts as
 * part of the place.
 */
const placeOf = (page: Page) => page.url().slice(`${app.origin}/app`.length)
const isAt = (page: Page, place: string) => expect.poll(() => placeOf(page)).toBe(place)
const isWelcomed = (page: Page) => expect.poll(() => heading(page).textContent()).toBe('Make music together!')
const isInList = (page: Page) => page.getByRole('button', { name: 'Settings' }).waitFor()

describe('a service that', () => {
  type Answer = (route: Route) => Promise<void>

  /** A page that has told of the failure, and could start now. */
  async function seeFailure(address: string, answer: Answer, name: string) {
    const page = await takePhoneOfAda()
    // The page's timers obey the test from here on, so its waiting times need not be sat out.
    await page.clock.install()
    await page.route(address, answer)
    await page.goto(`${app.origin}/app/home`)
    const title = async () => {
      // Each attempt of the poll moves the page on by ten seconds, until its patience with the
      // service ends.
      await page.clock.runFor(10_000)
      // textContent would wait for a heading that is not there yet; asking for visibility first
      // lets the poll, and so the clock, go on.
      return (await heading(page).isVisible()) && heading(page).textContent()
    }
    await expect.poll(title).toBe(name)
    // The page gets real answers from now on, so what it does next decides the test.
    await page.unroute(address)
    return page
  }

  // An answer that does nothing leaves the request open, as a silent service would.
  test.each<[string, string, Answer, string]>([
    ['is down', '**/settings.json', (route) => route.abort(), 'No internet connection'],
    ['never answers', '**/getCSRFToken1/', async () => {}, 'No internet connection'],
    [
      'fails',
      '**/getCSRFToken1/',
      (route) => route.fulfill({ status: 503, body: 'Back soon' }),
      "Quavella doesn't answer",
    ],
  ])('%s is told of, and asked again by itself', async (_, address, answer, title) => {
    // Nobody presses anything here: the list has to come through the page's own next attempt.
    await isInList(await seeFailure(address, answer, title))
  })

  // These services answer with status 200 but without what the app expects, which ends in an error
  // that waits for Retry.
  test.each<[string, string, Answer]>([
    [
      'answers something else',
      '**/settings.json',
      (route) => route.fulfill({ body: '<h1>Welcome to the hotel</h1>' }),
    ],
    ['gives no session', '**/getCSRFToken1/', (route) => route.fulfill({ json: {} })],
  ])('%s is told of, and asked again on demand', async (_, address, answer) => {
    const page = await seeFailure(address, answer, 'Error while loading')
    await page.getByRole('button', { name: 'Retry' }).tap()
    await isInList(page)
  })
})

// The functions spoil the browser or the script before the page loads. A script that does not
// parse cannot run at all, and there the sentence is expected in English in spite of the Swedish
// locale.
test.each<[string, (page: Page) => Promise<unknown>, string]>([
  [
    'lacks what the app needs',
    (page) => page.addInitScript(() => Reflect.deleteProperty(Map, 'groupBy')),
    'Quavella Studio fungerar inte i den här webbläsaren.',
  ],
  [
    'has WebAssembly switched off',
    (page) => page.addInitScript(() => Reflect.deleteProperty(globalThis, 'WebAssembly')),
    'Quavella Studio skapar ljud med WebAssembly, som är avstängt i den här webbläsaren.',
  ],
  [
    'can’t read the script',
    (page) =>
      page.route('**/immutable/index-*.js', (route) =>
        route.fulfill({ body: 'let = ;', contentType: 'text/javascript' }),
      ),
    "Quavella Studio can't run in this browser.",
  ],
])('who has a browser that %s reads so', async (_, age, sentence) => {
  const page = await takePhoneOfAda({ locale: 'sv-SE' })
  await age(page)
  await page.goto('')
  await page.getByText(sentence).waitFor()
  // Ada is signed in, so the frame of her list could have been drawn; nothing of it may stay
  // beside the sentence.
  expect(await page.getByText('Projekt').count()).toBe(0)
})

test('who lost the script on its way hears so in their language, and tries again', async () => {
  const page = await app.takePhone('about:blank', { locale: 'sv-SE' })
  const script = '**/immutable/index-*.js'
  // Unlike a script that cannot be read, one that did not arrive is worth another try, so a button
  // is offered.
  await page.route(script, (route) => route.abort())
  await page.goto('')
  await page.getByText('Appen laddades inte.').waitFor()
  await page.unroute(script)
  await page.getByRole('button', { name: 'Försök igen' }).tap()
  await page.getByRole('button', { name: 'Logga in' }).waitFor()
})

/** Somebody who works in the studio, and is about to open the app. */
const takePhoneOf = (
  visitor: Visitor,
  device: BrowserContextOptions = {},
  preferences: Record<string, string> = {},
) =>
  app.takePhone('about:blank', {
    ...device,
    storageState: app.memoryOf(visitor, {
      hasShownOptOutWelcome: 'true',
      native_studio: 'true',
      ...preferences,
    }),
  })

const takePhoneOfAda = (device?: BrowserContextOptions, preferences?: Record<string, string>) =>
  takePhoneOf(ada, device, preferences)

test('the list of songs waits for one answer about the user, and for nothing that it can do without', async () => {
  const page = await takePhoneOfAda()
  let questions = 0
  const askedForUser = page.waitForRequest('**/getMe1/')
  await page.route('**/getMe1/', (route) => {
    questions++
    return route.continue()
  })
  await page.route('**/getCSRFToken1/', async (route) => {
    // The token is held until the user has been asked for. If the app waited for the token before
    // it sent getMe1, both would wait for each other and the list would never come.
    await askedForUser
    await route.continue()
  })
  // These never get an answer, so a list that needed one of them would not appear.
  for (const call of ['getMeForPartner1', 'getUserDetails1', 'getPresetsAndInstruments1', 'search4']) {
    await page.route(`**/${call}/**`, () => {})
  }
  await page.goto(`${app.origin}/app/home`)
  await page.getByRole('button', { name: 'New' }).waitFor()
  expect(questions).toBe(1)
})

test('a song is made and opened before the list of songs has come', async () => {
  const page = await takePhoneOfAda()
  // The folders stay unanswered for the whole test, so the song cannot be waiting for them.
  await page.route('**/getFolderSearchSkeleton1/**', () => {})
  await page.goto('home')
  await page.getByRole('button', { name: 'New' }).tap()
  await page.getByTestId('studio-menu-button').waitFor()
})

/** Lets no script of the app come until it is told to. */
async function holdScripts(page: Page) {
  // One promise serves every held request: the returned resolve lets them all go, and later ones
  // pass straight through.
  const { promise, resolve } = Promise.withResolvers<void>()
  await page.route('**/immutable/index-*.js', async (route) => {
    await promise
    await route.continue()
  })
  return resolve
}

/** Expects each part to stand there before any script of the app, and to stay in its place. */
async function expectFrame(page: Page, open: () => Promise<unknown>, parts: readonly Locator[]) {
  // The hold has to be in place first, or the app could draw before the early look.
  const letScriptsCome = await holdScripts(page)
  await open()
  /** Where each part is, and in which colours. */
  const look = () =>
    Promise.all(
      parts.map(async (part) => {
        // Position, height and text colour are compared; the width is left out.
        const { x, y, height } = (await part.boundingBox()) ?? {}
        return [x, y, height, await part.evaluate((element) => getComputedStyle(element).color)]
      }),
    )
  const early = await look()
  // No level-one heading is found by role while the frame stands, so its coming is the sign that
  // the app itself has drawn.
  expect(await heading(page).count()).toBe(0)
  letScriptsCome()
  await heading(page).waitFor()
  expect(await look()).toEqual(early)
}

const swedishTablet = { locale: 'sv-SE', viewport: { width: 1024, height: 768 } }

test.each<[string, string[], BrowserContextOptions, string]>([
  ['phone', ['Projects', 'Settings'], {}, 'system'],
  ['tablet, in another language and in the dark', ['Projekt', 'Inställningar'], swedishTablet, 'dark'],
])('on a %s, the frame of the list stands in its place before any script of the app', async (...row) => {
  const [, texts, device, theme_mode] = row
  const page = await takePhoneOfAda(device, { theme_mode })
  // With the scripts held the load event does not come, so waiting for more than the commit would
  // block the test.
  const open = () => page.goto(`${app.origin}/app/home`, { waitUntil: 'commit' })
  // Each text stands on the page twice, so two texts make four parts. The count at the end makes
  // sure that the first and the last are all there are.
  const parts = texts.flatMap((text) => [page.getByText(text).first(), page.getByText(text).last()])
  await expectFrame(page, open, parts)
  expect(await page.getByText(texts[0] ?? '').count()).toBe(2)
})

/** A song that was opened from the list, which holds its place in the browser's history. */
async function openSong(page: Page, button: string) {
  await page.goto(`${app.origin}/app/home?disableExperiment=1`)
  await page.getByRole('button', { name: button }).tap()
  await page.getByTestId('studio-menu-button').waitFor()
}

test.each<[string, string, string[], string[], BrowserContextOptions, string]>([
  [
    'phone, the frame of a song',
    'Project: Paper Boats',
    ['Kalimba', 'Vowels', 'Loops', 'Import'],
    ['invite-button', 'go-to-start-button', 'redo-button', 'cycle-button'],
    {},
    'system',
  ],
  [
    'tablet, in another language and in the dark, the frame of an empty song',
    'Nytt',
    ['Loops', 'Importera'],
    ['start-creating-prompt'],
    swedishTablet,
    'dark',
  ],
])('on a %s stands in its place before any script of the app', async (...row) => {
  const [name, button, texts, ids, device, theme_mode] = row
  // Each row has its own user, as the test renames a song: `phone, the frame of a song` signs in
  // as `phonetheframeofasong`.
  const visitor = await app.studio.signIn(name.replaceAll(/\W/g, ''))
  new FirstSong(app.studio.database, app.studio.folder).give(visitor.user)
  const page = await takePhoneOf(visitor, device, { theme_mode })
  await openSong(page, button)
  // Markup, an entity and quotes, all to be shown letter by letter. A frame that took the name for
  // HTML would show a bold Night and a bare `&`, and the exact search would miss it.
  const title = '<b>Night</b> &amp; "Bus"'
  await page.getByTestId('studio-menu-button').tap()
  await page.getByRole('menuitem').first().tap()
  await page.getByRole('textbox').fill(title)
  await page.keyboard.press('Enter')
  await expect.poll(() => heading(page).textContent()).toBe(title)
  const parts = [
    ...[title, ...texts].map((text) => page.getByText(text, { exact: true })),
    ...['studio-menu-button', ...ids].map((id) => page.getByTestId(id)),
  ]
  await expectFrame(page, () => page.reload({ waitUntil: 'commit' }), parts)
})

test('the frame of a song tells its name to nobody else who signs in on the device', async () => {
  const [owner, other] = [await app.studio.signIn('eve'), await app.studio.signIn('mallory')]
  new FirstSong(app.studio.database, app.studio.folder).give(owner.user)
  const page = await takePhoneOf(owner)
  await openSong(page, 'Project: Paper Boats')
  // Never let go in this test, so both titles read below are those of the frame.
  await holdScripts(page)
  const title = async () => {
    await page.reload({ waitUntil: 'commit' })
    // Looked up by tag, since the frame's title is not found by role.
    return page.locator('h1').textContent()
  }
  expect(await title()).toBe('Paper Boats')
  // Only the cookies change hands; the page's local storage stays that of the owner, as on a
  // shared device.
  await page.context().addCookies(app.memoryOf(other).cookies)
  expect(await title()).toBe('')
})

test('the frame of a song that was left with the loops open names its own tracks alone', async () => {
  const owner = await app.studio.signIn('lea')
  new FirstSong(app.studio.database, app.studio.folder).give(owner.user)
  const page = await takePhoneOf(owner)
  await openSong(page, 'Project: Paper Boats')
  const names = page.locator('#coming-tracks li')
  await page.getByText('Loops', { exact: true }).tap()
  // The loops have to be open before the reload, as the song is to be left in that state.
  await page.getByTestId('searchLoops').waitFor()
  await holdScripts(page)
  await page.reload({ waitUntil: 'commit' })
  // allTextContents does not wait, and an empty list would pass the check below.
  await names.first().waitFor()
  expect(await names.allTextContents()).not.toContain('')
})

test('the welcome stands in its place before any script of the app, and waits for no answer of the service', async () => {
  const page = await app.takePhone('about:blank', swedishTablet)
  // Stays unanswered also after the scripts have come, so the heading cannot depend on it.
  await page.route('**/getCSRFToken1/', () => {})
  const texts = ['Gör musik tillsammans!', 'Kom igång!', 'Logga in']
  const parts = [page.getByLabel('Quavella'), ...texts.map((text) => page.getByText(text))]
  await expectFrame(page, () => page.goto('', { waitUntil: 'commit' }), parts)
})

test.each<[string, string, (page: Page) => Promise<unknown>]>([
  ['the welcome', 'login-button', (page) => isAt(page, '/login')],
  ['the list', 'new-project-button', (page) => isAt(page, '/studio')],
  ['a song', 'studio-menu-button', (page) => page.getByRole('menuitem').first().waitFor()],
])('what somebody presses in %s before any script of the app is done after that', async (...row) => {
  const [place, button, isDone] = row
  const page = place === 'the welcome' ? await app.takePhone('about:blank') : await takePhoneOfAda()
  // Opening a song needs the scripts, so this comes before they are held.
  if (place === 'a song') await openSong(page, 'New')
  const letScriptsCome = await holdScripts(page)
  if (place === 'a song') await page.reload({ waitUntil: 'commit' })
  else await page.goto('home', { waitUntil: 'commit' })
  const { x = 0, y = 0 } = (await page.getByTestId(button).boundingBox()) ?? {}
  // A bare touch ten pixels inside the button: one at 300, 20 is touched at 310, 30. The scripts
  // are still held, so the press has to be kept until the app can act on it.
  await page.touchscreen.tap(x + 10, y + 10)
  letScriptsCome()
  await isDone(page)
})

describe('while the list takes the place of its picture', () => {
  async function seePicture() {
    const page = await takePhoneOfAda()
    const letScriptsCome = await holdScripts(page)
    await page.goto('home', { waitUntil: 'commit' })
    // The point is worked out on the picture and used while the app takes over, which works
    // because both buttons share their place.
    const { x = 0, y = 0 } = (await page.getByTestId('new-project-button').boundingBox()) ?? {}
    return { page, letScriptsCome, x: x + 10, y: y + 10 }
  }

  test('a finger that is still down presses', async () => {
    const { page, letScriptsCome, x, y } = await seePicture()
    const hand = await page.context().newCDPSession(page)
    // No touchEnd follows. Playwright's own tap would lift the finger at once, hence the raw
    // event.
    await hand.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] })
    letScriptsCome()
    await isAt(page, '/studio')
  })

  test('a tap presses, also after another one', async () => {
    const { page, letScriptsCome, x, y } = await seePicture()
    // An earlier tap elsewhere; the one on the button still has to count.
    await page.touchscreen.tap(5, 400)
    // Set up before the scripts come. The main thread is kept busy for half a second once the
    // picture is gone, so the tap below is sent while the page cannot handle it yet.
    await page.evaluate(() => {
      const changes = new MutationObserver(() => {
        // The observer also hears of other children of the body that come and go.
        if (document.getElementById('first-picture')) return
        changes.disconnect()
        console.log('The picture is gone')
        // On a slow device, touches wait here.
        for (const end = performance.now() + 500; performance.now() < end; );
      })
      changes.observe(document.body, { childList: true })
    })
    // Listens before the scripts are let go, so that the message cannot be missed.
    const isGone = page.waitForEvent('console', (message) => message.text() === 'The picture is gone')
    letScriptsCome()
    await isGone
    await page.touchscreen.tap(x, y)
    await isAt(page, '/studio')
  })
})

test.each([0, 1])(
  'who works in the studio stays there when nobody knows them after %i answers',
  async (known) => {
    const page = await takePhoneOfAda()
    const places = new Set<string>()
    // Each stop is noted, as a short detour to the website would not show in the last address.
    page.on('framenavigated', () => places.add(placeOf(page)))
    let questions = 0
    let end: number | undefined
    await page.route('**/getMe1/', async (route) => {
      // With `known` at 0 the first question already fails; with 1 it is answered, and the second
      // is the first to fail.
      if (++questions <= known) return route.continue()
      // Set at the first failure alone, so the failures last 700 ms from then, however many
      // questions fall into that time.
      end ??= Date.now() + 700
      await (Date.now() < end ? route.abort() : route.continue())
    })
    await page.goto(`${app.origin}/app/home`)
    await isInList(page)
    // What the sign-in sets off may lead elsewhere still.
    await page.waitForTimeout(1000)
    expect([...places]).not.toContain('/quavella_web')
    expect(await page.evaluate(() => localStorage.getItem('native_studio'))).toBe('true')
  },
)

test('who has gone back to the website comes there by the address of the songs too', async () => {
  // Overrides the `true` that takePhoneOf gives, as preferences are spread last.
  const page = await takePhoneOfAda({}, { native_studio: 'false' })
  await page.goto(`${app.origin}/app/home`)
  await isAt(page, '/quavella_web')
  await page.getByRole('button', { name: 'Try now' }).waitFor()
})

test('a slow start goes on, and can be begun anew when nothing is heard any more', async () => {
  const page = await takePhoneOfAda()
  await page.clock.install()
  const calls = '**/getMe1/**'
  let answers = 0
  page.on('response', () => answers++)
  const isQuiet = async () => {
    const before = answers
    // This timer runs in the test's own process and in real time; the page's clock is a fake one.
    await new Promise((resolve) => setTimeout(resolve, 1000))
    return answers === before
  }
  // One round: the request hangs, nothing else comes in, twenty seconds pass on the page's clock,
  // and it still shows progress and no heading.
  const waitLong = async () => {
    await page.waitForRequest(calls)
    await expect.poll(isQuiet).toBe(true)
    await page.clock.runFor(20_000)
    await page.getByRole('progressbar').waitFor()
    expect(await heading(page).count()).toBe(0)
  }
  // Whatever it holds up goes on its way once it is taken away.
  await page.route(calls, () => {})
  // waitLong comes first in the array, so it listens before the page is sent off.
  await Promise.all([waitLong(), page.goto(`${app.origin}/app/home`)])
  // The button has come with the long wait, and pressing it starts a second round that hangs
  // alike.
  await Promise.all([waitLong(), page.getByRole('button', { name: 'Retry' }).tap()])
  await page.unroute(calls)
  await isInList(page)
  expect(await page.getByRole('button', { name: 'Retry' }).count()).toBe(0)
})

test.each(['getCSRFToken1', 'getMe1'])('a start that fails with %s leaves no sound engine', async (call) => {
  const page = await takePhoneOfAda()
  // Runs before the page's own scripts, so an AudioContext that they make is of this subclass and
  // lands in the list.
  await page.addInitScript(() => {
    const contexts: AudioContext[] = []
    globalThis.AudioContext = class extends AudioContext {
      constructor(options?: AudioContextOptions) {
        super(options)
        contexts.push(this)
      }
    }
    Object.assign(globalThis, { contexts })
  })
  const states = () =>
    page.evaluate(() =>
      (globalThis as unknown as { contexts: AudioContext[] }).contexts.map(({ state }) => state === 'closed'),
    )
  const calls = `**/${call}/`
  await page.route(calls, async (route) => {
    // The failure waits until a context exists; sooner, there would be no sound engine to leave
    // behind.
    await page.waitForFunction(() => (globalThis as unknown as { contexts: unknown[] }).contexts.length > 0)
    await route.fulfill({ status: 400, body: '' })
  })
  await page.goto(`${app.origin}/app/home`)
  await page.getByRole('heading', { name: 'Error while loading' }).waitFor()
  // Another one may still be held back.
  await page.unrouteAll({ behavior: 'ignoreErrors' })
  await page.getByRole('button', { name: 'Retry' }).tap()
  await isInList(page)
  // First the context of the failed start, closed, then that of the retry, still open. Running and
  // suspended ones both give false.
  await expect.poll(states).toEqual([true, false])
})

test('a page whose code did not come at first opens on demand', async () => {
  const page = await takePhoneOfAda()
  const code = '**/immutable/song-*.js'
  // The first script does arrive here, so the app itself can report the failure and offer the
  // retry.
  await page.route(code, (route) => route.abort())
  await page.goto(`${app.origin}/app/home`)
  await page.getByRole('heading', { name: 'Error while loading' }).waitFor()
  await page.unroute(code)
  await page.getByRole('button', { name: 'Retry' }).tap()
  await isInList(page)
})

test.each([
  ['the start page', 'Log in', () => app.takePhone('about:blank'), 5],
  ['the list of songs', 'Settings', () => takePhoneOfAda(), 12],
])('%s comes in few scripts, of which the first is small', async (_, button, take, most) => {
  const page = await take()
  const scripts: string[] = []
  // The listeners are attached before goto sends the first request; page.on returns at once, and
  // only the response is taken from the array.
  const [first] = await Promise.all([
    page.waitForResponse('**/immutable/index-*.js'),
    page.on('request', (request) => {
      if (request.resourceType() === 'script') scripts.push(request.url())
    }),
    page.goto(`${app.origin}/app/home`),
  ])
  await page.getByRole('button', { name: button }).waitFor()
  // Behind it, a slow device may have begun to find out how the songs look.
  expect(scripts.length).toBeLessThanOrEqual(most)
  // body() gives the unpacked script, so it is packed here to judge what would travel.
  expect(gzipSync(await first.body()).length).toBeLessThan(150_000)
})

/** Links, with the places to which they lead users and others. */
const links = [
  ['/dl/home', '/home', '/'],
  ['/dl/studio', '/push_primer', '/'],
  ['/studio', '/push_primer', '/'],
  ['/home/dl', '/home', '/'],
  ['/home/x', '/push_primer', '/'],
  ['/dl', '/push_primer', '/'],
  ['/dl/login?next=/dl/home', '/login?next=/dl/home', '/login?next=/dl/home'],
  ['//evil.example/home', '/push_primer', '/'],
  ['/signup_email', '/push_primer', '/'],
  ['/dl/tamaro_demo', '/tamaro_demo', '/tamaro_demo'],
] as const

test.each(['a user', 'somebody else'])('links lead %s where they may go', async (who) => {
  const isUser = who === 'a user'
  const page = await app.takePhone('about:blank', isUser ? { storageState: app.memoryOf(ada) } : {})
  const places: Record<string, string> = {}
  for (const [link] of links) {
    await page.goto(`${app.origin}/app${link}`)
    await heading(page).first().waitFor()
    // From the start page users are led on.
    await expect.poll(() => isUser && placeOf(page)).not.toBe('/')
    places[link] = placeOf(page)
  }
  expect(places).toEqual(
    Object.fromEntries(links.map(([link, forUsers, forOthers]) => [link, isUser ? forUsers : forOthers])),
  )
})

test('whoever comes to the demo gets to all of its sections', async () => {
  const page = await app.takePhone('tamaro_demo')
  await page.getByRole('link', { name: 'Type scale' }).tap()
  const { height } = page.viewportSize() ?? { height: 0 }
  const section = page.getByRole('heading', { name: 'Type scale' })
  // The heading counts as reached when its top lies above the window's lower edge. A missing box
  // gives undefined, which fails the attempt and is tried again.
  await expect.poll(async () => (await section.boundingBox())?.y).toBeLessThan(height)
})

test('a reload and the back button find every page again', async () => {
  const page = await app.takePhone('')
  await page.getByRole('button', { name: 'Log in' }).tap()
  await isAt(page, '/login')
  // A tap that comes sooner is not meant for what has just come under the finger.
  await page.waitForTimeout(500)
  await page.getByRole('button', { name: 'Forgot your password?' }).tap()
  await isAt(page, '/quavella_web')
  // The first frame is the page itself, and the website's comes after it. It is looked up anew
  // each time, as it comes and goes with the page around it.
  const site = () => page.frames()[1]?.url()
  await expect.poll(site).toBe(`${app.origin}/forgotpassword`)
  await expect.poll(() => page.title()).toMatch(/^Forgot your password/)
  await page.reload()
  await expect.poll(site).toBe(`${app.origin}/forgotpassword`)
  await page.goBack()
  await isAt(page, '/login')
  await page.goForward()
  await expect.poll(site).toBe(`${app.origin}/forgotpassword`)
  // Two steps: from the website's page to the log-in, and from there to the welcome.
  await page.goBack()
  await page.goBack()
  await isWelcomed(page)
})

test('one step leads back from a page of the website, however far somebody has gone there in an older browser', async () => {
  const page = await app.takePhone('about:blank')
  // Takes both interfaces away before the app can look for them, as in a browser that never had
  // them.
  await page.addInitScript(() => {
    for (const name of ['navigation', 'CloseWatcher']) Reflect.deleteProperty(globalThis, name)
  })
  await page.goto('login')
  await page.getByRole('button', { name: 'Forgot your password?' }).tap()
  await isAt(page, '/quavella_web')
  // Looked up at each use, so it still works when the frame has been opened a second time.
  const frame = page.frameLocator('iframe')
  await frame.getByLabel('Email').fill('ada@example.org')
  // Moves on within the frame, which can add a step to the history; the one press of Go back has
  // to undo that as well.
  await frame.getByRole('button', { name: 'Send link' }).tap()
  await expect.poll(() => page.frames()[1]?.url()).toMatch(/\?sent$/)
  await page.getByRole('button', { name: 'Go back' }).tap()
  await isAt(page, '/login')
  // The website's own log-in is that of the app.
  await page.getByRole('button', { name: 'Forgot your password?' }).tap()
  // Nobody is signed in on this phone, so the settings ask for a log-in first.
  await frame.getByRole('link', { name: 'settings' }).tap()
  await isAt(page, '/login')
})
