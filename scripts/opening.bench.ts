import { FirstSong } from '@quavella/service/FirstSong'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { WholeApp } from './testing/WholeApp.ts'

/*
 * `npm run bench -- scripts/opening` tells how long touches wait while a page opens on a phone: its processor is four times
 * slower than this one, and its connection that of a train. Counted is what tasks of the page take beyond 50 ms, from the
 * first picture on. Without a graphics processor, as on most servers, the canvas of the studio makes up most of that.
 */

const runs = 3
const slowdown = 4
const connection = {
  offline: false,
  latency: 560,
  downloadThroughput: 1_500_000 / 8,
  uploadThroughput: 700_000 / 8,
}
/** In milliseconds. */
const longest = 50
const timeToOpen = 13_000
const screen = { width: 390, height: 844, deviceScaleFactor: 3, mobile: true }

let app: WholeApp
let ada: Awaited<ReturnType<WholeApp['studio']['signIn']>>
beforeAll(async () => {
  app = await WholeApp.start({ leadsNewcomers: false })
  ada = await app.studio.signIn('ada')
  new FirstSong(app.studio.database, app.studio.folder).give(ada.user)
}, 240_000)
afterAll(() => app.close())

/** For the page, before the app begins. */
function noteLongTasks() {
  const tasks: PerformanceEntry[] = []
  Object.assign(globalThis, { tasks })
  new PerformanceObserver((news) => tasks.push(...news.getEntries())).observe({ type: 'longtask' })
}

/** Opens the page that is on screen once more. Answers when it first showed something, and how long touches waited since. */
async function openAgain(page: Page) {
  await page.addInitScript(noteLongTasks)
  const protocol = await page.context().newCDPSession(page)
  await protocol.send('Emulation.setDeviceMetricsOverride', screen)
  await protocol.send('Network.clearBrowserCache')
  await protocol.send('Network.emulateNetworkConditions', connection)
  await protocol.send('Emulation.setCPUThrottlingRate', { rate: slowdown })
  await page.reload()
  await page.waitForTimeout(timeToOpen)
  return page.evaluate((longest) => {
    const { tasks } = globalThis as never as { tasks: PerformanceEntry[] }
    const shown = performance.getEntriesByName('first-contentful-paint')[0]?.startTime ?? 0
    const late = tasks.filter(({ startTime }) => startTime > shown)
    return { shown, waited: late.reduce((sum, { duration }) => sum + duration - longest, 0) }
  }, longest)
}

const places: Record<string, () => Promise<Page>> = {
  'start page': () => app.takePhone(''),
  'list of songs': () => app.enter(ada),
  async 'studio with a song'() {
    const page = await app.enter(ada)
    await page.getByRole('button', { name: /^Project: / }).tap()
    await page.getByTestId('play-button').waitFor()
    return page
  },
}

test('how long touches wait while a page opens', { timeout: 300_000 }, async () => {
  for (const [name, enter] of Object.entries(places)) {
    const openings: Awaited<ReturnType<typeof openAgain>>[] = []
    for (let run = 0; run < runs; run++) {
      const page = await enter()
      openings.push(await openAgain(page))
      await page.close()
    }
    const middle = (what: 'shown' | 'waited') =>
      openings.map((opening) => opening[what]).toSorted((one, other) => one - other)[Math.floor(runs / 2)]
    console.log(
      `${name.padEnd(20)} shows after ${middle('shown')?.toFixed(0)} ms, waits ${middle('waited')} ms`,
    )
  }
})
