/*
 * Drives the app in real browser pages to check what becomes of recorded takes: where their files
 * lie, when they are sent, and how they sound again. The tests run outside the browser, and reach
 * the page by sending it small functions as text, which work on the global object contentPage. A
 * test signs a person in, opens a device or a second tab, opens a song there, and then records or
 * asks. Storing and sending go on in the background, so results are polled for. One studio serves
 * all tests, which is why they use different people and songs.
 */
import { join } from 'node:path'
import { contentCalls } from '@quavella/qv_api_client/contract/content'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { Projects } from '@quavella/service/projects/Projects'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { BrowserStudio } from '../testing/BrowserStudio.ts'
import type { contentPage } from './contentPage.ts'

/**
 * Only the type is imported. The object itself exists in the page, so nothing of that module runs
 * in the test process.
 */
type Content = typeof contentPage

const studio = new BrowserStudio()
beforeAll(() => studio.start(join(import.meta.dirname, 'contentPage.ts')))
afterAll(() => studio.close())

type Person = Awaited<ReturnType<BrowserStudio['signIn']>>

/**
 * Has to be called while a test runs, because onTestFinished belongs to the current test.
 */
async function openDevice(person: Person) {
  const page = await studio.openDevice(person)
  // It would go on playing and asking beside those of the next tests.
  onTestFinished(() => page.context().close())
  return openTab(person, page)
}

function openTab(person: Person, page: Page) {
  // The action travels as source text, so it can't use variables from around it; whatever it needs
  // goes through question, which has to survive JSON. look('x') becomes a call of that function
  // with (contentPage, "x"). Actions that need nothing get 0.
  const run = <Question, Answer>(
    action: (content: Content, question: Question) => Answer,
    question: Question,
  ) => page.evaluate(`(${action})(contentPage, ${JSON.stringify(question)})`) as Promise<Awaited<Answer>>
  // Builds a new platform in the page, whereas turnTo keeps the platform and changes only the
  // song.
  const open = async (projectId = 'song') => {
    await studio.openApp(page, 'contentPage')
    await run((content, [id, userId]) => content.open(id, userId), [projectId, person.user.id] as const)
  }
  /** As if the rest were taken by others. */
  const limit = async (bytes: number) => {
    // A quota belongs to an origin, and about:blank has none to name. Opening the app without a
    // song gives the page its origin while the limit can still come before the first take is
    // fetched.
    if (page.url() === 'about:blank') await studio.openApp(page, 'contentPage')
    const tools = await page.context().newCDPSession(page)
    const { origin } = new URL(page.url())
    await tools.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: bytes })
  }
  const look = (take: string) => run((content, id) => content.look(id), take)
  return {
    page,
    context: page.context(),
    open,
    limit,
    openTab: async () => openTab(person, await page.context().newPage()),
    run,
    hear: (take: string) => run((content, id) => content.hear(id), take),
    turnTo: (projectId: string) => run((content, id) => content.turnTo(id), projectId),
    /** The ids of the takes whose files are on the device. */
    takes: async () => {
      const files = await run((content) => content.listFiles(), 0)
      // For projects/song/abc.ogg the parts are projects, song, abc and ogg, so the third is the
      // id. Sorted, because the order of a folder's entries means nothing; expected lists are
      // sorted too.
      return files.map((path) => path.split(/[/.]/)[2]).sort()
    },
    look,
    isSafe: () => run((content) => content.isSafe(), 0),
    record: () => run((content, seconds) => content.record(seconds), 30),
  }
}

test('a take outlives its page, and sounds on another device', async () => {
  const [ada, ben] = [await studio.signIn('ada'), await studio.signIn('ben')]
  await ada.post(projectCalls.create.path, { id: 'song', title: '', opData: '[]' })
  new Projects(studio.database).join('song', ben.user.id, '')
  const [hers, his] = [await openDevice(ada), await openDevice(ben)]
  await hers.open()
  await hers.context.setOffline(true)
  const take = await hers.record()
  // Without a connection, safe can only mean that the device itself keeps the take. Going on
  // earlier could lose it with the page.
  await expect.poll(hers.isSafe).toBe(true)
  await hers.context.setOffline(false)
  await hers.open()
  await his.open()
  const isHere = { isLoaded: true, duration: 30, serverId: expect.any(String) }
  await expect.poll(() => his.look(take)).toEqual(isHere)
  await expect.poll(() => hers.look(take)).toEqual(await his.look(take))
  // Recordings keep their quality, whoever sends them.
  const { serverId = '' } = (await his.look(take)) ?? {}
  // Asked for as ogg, the file still comes as WAV, the form in which it was recorded.
  const place = { projectId: 'song', serverId, extension: 'ogg' }
  const { headers } = await ada.get(pathTo(contentCalls.blob.path, place))
  expect(headers['content-type']).toBe('audio/wav')
})

/**
 * A take without a serverId fails here, so polling for this waits until the service has the file,
 * not just until it can be played.
 */
const isSent = { isLoaded: true, duration: 30, serverId: expect.any(String) }

/** A song with a take that the service has, and the one who sang it. */
async function sing(name: string, ...projectIds: readonly string[]) {
  const person = await studio.signIn(name)
  const device = await openDevice(person)
  const takes: string[] = []
  for (const id of projectIds) {
    await person.post(projectCalls.create.path, { id, title: '', opData: '[]' })
    // The first song needs a new platform, the later ones are opened in the same one. Each take is
    // sent before the next song opens, so the songs have a clear order of use and nothing is left
    // unsent.
    await (takes.length > 0 ? device.turnTo(id) : device.open(id))
    const take = await device.record()
    await expect.poll(() => device.look(take)).toEqual(isSent)
    takes.push(take)
  }
  return { person, device, takes }
}

test('on a full device songs sound from memory, and takes are sent from there', async () => {
  const { person, takes } = await sing('eva', 'full')
  const [take = ''] = takes
  const device = await openDevice(person)
  // A take has 30 × 48000 = 1,440,000 samples, so uncompressed it is over this limit even at one
  // byte a sample.
  await device.limit(1_000_000)
  await device.open('full')
  await expect.poll(() => device.look(take)).toEqual(isSent)
  // The recorded wave is a sine that peaks at 1, so silence or a wrong file would show.
  expect(await device.hear(take)).toBeCloseTo(1)
  const own = await device.record()
  await expect.poll(() => device.look(own)).toEqual(isSent)
  expect(await device.takes()).toEqual([])
})

test('the song that was opened longest ago makes room, but for what is not sent', async () => {
  const { device, takes } = await sing('ian', 'first', 'second', 'third')
  const [first = '', second = '', third = ''] = takes
  await device.context.route('**/upload/**', (route) => route.abort())
  // The songs were opened as first, second, third; now first and then third are opened again. That
  // leaves second as the one opened longest ago.
  await device.turnTo('first')
  const unsent = await device.record()
  await expect.poll(device.isSafe).toBe(true)
  await device.turnTo('third')
  const used = await device.run(async () => (await navigator.storage.estimate()).usage ?? 0, 0)
  // Room for a million bytes more is too little for the next uncompressed take, so something has
  // to go.
  await device.limit(used + 1_000_000)
  const latest = await device.record()
  await expect.poll(device.isSafe).toBe(true)
  // Only second has lost its file. Turning to it below has to bring the take back from the
  // service.
  expect(await device.takes()).toEqual([first, unsent, third, latest].sort())
  await device.turnTo('second')
  await expect.poll(() => device.look(second)).toEqual(isSent)
  expect(await device.hear(second)).toBeCloseTo(1)
})

test('the files of a song that is no longer there go, unless they are unsent or it is open', async () => {
  const { device, takes } = await sing('mia', 'left', 'kept', 'open')
  await device.context.route('**/upload/**', (route) => route.abort())
  await device.open('left')
  const [left = '', ...others] = takes
  // Left is not in the list but is open, so it stays; the song called open is neither, and goes.
  await device.run((content) => content.keepFilesOf(['kept']), 0)
  expect(await device.takes()).toEqual([left, others[0]].sort())
  const unsent = await device.record()
  await expect.poll(device.isSafe).toBe(true)
  await device.turnTo('kept')
  // Now left is closed, but its unsent take protects the whole song, the take already sent
  // included.
  await device.run((content) => content.keepFilesOf(['kept']), 0)
  expect(await device.takes()).toEqual([left, unsent, others[0]].sort())
  await device.context.unroute('**/upload/**')
  const countUnsent = () =>
    device.run(() => Object.keys(localStorage).filter((key) => key.includes('unsent content')).length, 0)
  // The marks in localStorage vanish once the uploads get through. Only then may the next call
  // remove left.
  await expect.poll(countUnsent).toBe(0)
  await device.run((content) => content.keepFilesOf(['kept']), 0)
  expect(await device.takes()).toEqual([others[0]])
})

test('a page in the place of a recording is not taken for it', async () => {
  const {
    person,
    takes: [take = ''],
  } = await sing('noa', 'hotel')
  const device = await openDevice(person)
  // Status 200 and an audio type leave only the content to tell this page from a recording.
  const login = { status: 200, contentType: 'audio/ogg', body: '<html>Log in</html>' }
  let answers = 0
  await device.context.route('**/*.ogg', (route) => (answers++ < 2 ? route.fulfill(login) : route.continue()))
  await device.open('hotel')
  await expect.poll(() => device.look(take)).toEqual(isSent)
  // Two false answers and then the true one: the count also shows that nothing was fetched again
  // after that.
  expect(answers).toBe(3)
  expect(await device.hear(take)).toBeCloseTo(1)
})

test('a recording that arrives cut in half again and again sounds, and is fetched anew by the next page', async () => {
  const {
    person,
    takes: [take = ''],
  } = await sing('ole', 'cut')
  const device = await openDevice(person)
  await device.context.route('**/*.ogg', async (route) => {
    const response = await route.fetch()
    const body = await response.body()
    await route.fulfill({ response, body: body.subarray(0, body.length / 2) })
  })
  await device.open('cut')
  // Polls isLoaded alone, since isSent demands 30 seconds and half a file gives about 15.
  await expect.poll(async () => (await device.look(take))?.isLoaded).toBe(true)
  expect((await device.look(take))?.duration).toBeCloseTo(15, 0)
  await device.context.unroute('**/*.ogg')
  await device.open('cut')
  // The full 30 seconds show that the cut file was not kept as the final one.
  await expect.poll(() => device.look(take)).toEqual(isSent)
})

test('what is sung in one tab that is closed at once sounds in the other, and is sent from there', async () => {
  const { device } = await sing('pia', 'tabs')
  // Set on the context, this stops uploads from both tabs; the route on other.page below concerns
  // that tab alone. So the first tab can't get the sound by way of the service.
  await device.context.route('**/upload/**', (route) => route.abort())
  const other = await device.openTab()
  await other.open('tabs')
  await other.page.route('**/wrappedEntries', (route) => route.abort())
  const take = await other.record()
  await expect.poll(other.isSafe).toBe(true)
  await other.page.close()
  await expect.poll(async () => (await device.look(take))?.isLoaded).toBe(true)
  expect(await device.hear(take)).toBeCloseTo(1)
  // The tab that recorded is closed by now, so only the remaining one can send the take.
  await device.context.unroute('**/upload/**')
  await expect.poll(() => device.look(take)).toEqual(isSent)
})

test('whoever opens one song after the other needs no new client for each', async () => {
  const una = await studio.signIn('una')
  const songs = ['una1', 'una2', 'una3', 'una4']
  for (const id of songs) await una.post(projectCalls.create.path, { id, title: '', opData: '[]' })
  const device = await openDevice(una)
  // Runs before the page's own scripts, so no listener is missed. Removed listeners are not
  // subtracted: the count tells how many were ever added, and thus how many clients were made.
  await device.page.addInitScript(() => {
    const { addEventListener } = globalThis
    const count = { listeners: 0 }
    const listen = (type: string, listener: () => void) => {
      if (type === 'online') count.listeners++
      addEventListener(type, listener)
    }
    Object.assign(globalThis, { count, addEventListener: listen })
  })
  const listeners = () => device.page.evaluate<number>('count.listeners')
  const isJoined = () => device.page.waitForResponse(/livecollaboration.*authenticate/)
  // Waiting has to begin before the song is opened, or a quick answer would be missed.
  const joined = isJoined()
  await device.open(songs[0])
  await joined
  const each = await listeners()
  for (const song of songs.slice(1)) {
    // What the client still hears of its end has to be over.
    await device.page.waitForTimeout(2100)
    const joined = isJoined()
    await device.turnTo(song)
    await joined
  }
  // While one client says goodbye, another one comes in.
  expect(await listeners()).toBe(2 * each)
})
