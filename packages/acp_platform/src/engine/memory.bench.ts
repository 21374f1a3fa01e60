/*
 * Measures how much memory the built app takes on an emulated phone, and how smoothly it draws,
 * for a small song and one of thirty tracks. Setup starts a service and gives each of two visitors
 * a song. Each case then opens a browser, samples its memory in the background while the song
 * loads and plays, and prints the figures beside an aim that nothing enforces.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { FirstSong } from '@quavella/service/FirstSong'
import { TestStudio } from '@quavella/service/testing/TestStudio'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { builtApp } from '../../../../scripts/build.ts'
import { provideChromium } from '../../../../scripts/chromium.ts'
import { writeLargeSong } from '../testing/writeLargeSong.ts'

const studio = new TestStudio(builtApp)
let port: number
type Visitor = Awaited<ReturnType<TestStudio['signIn']>>
/** Each has one song. */
let newcomer: Visitor
let bandleader: Visitor

beforeAll(async () => {
  // In this process it would leave the benchmarks with the React that people get.
  const update = resolve(import.meta.dirname, '../../../../scripts/testing/updateApp.ts')
  // Blocks until the script has ended, so the service starts after the update.
  execFileSync(process.execPath, [update])
  // Port 0 lets the system pick a free port, which is then read from the returned address.
  port = Number(new URL(await studio.service.listen({ port: 0, host: 'localhost' })).port)
  newcomer = await studio.signIn('ada')
  new FirstSong(studio.database, studio.folder).give(newcomer.user)
  bandleader = await studio.signIn('bob')
  const song = { id: 'large', title: 'Thirty tracks', tracks: 30 }
  await writeLargeSong(bandleader, `http://localhost:${port}`, song)
}, 240_000)

afterAll(() => studio.close())

/** Somebody's phone with the list of their songs open, four times as slow as this machine. */
async function openPhone(browser: Browser, { cookies }: Visitor): Promise<Page> {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
  })
  const url = `http://localhost:${port}`
  await context.addCookies(Array.from(cookies, ([name, value]) => ({ name, value, url })))
  const page = await context.newPage()
  // Runs before the page's own scripts on every load, so the app finds these entries when it
  // starts.
  await page.addInitScript(() => {
    localStorage.setItem('hasShownOptOutWelcome', 'true')
    localStorage.setItem('native_studio', 'true')
  })
  const protocol = await context.newCDPSession(page)
  await protocol.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await page.goto(`${url}/app/home?disableExperiment=1`)
  return page
}

/** Megabytes of the device that the page takes, with its engine and workers. Linux tells. */
async function weigh(browser: Browser): Promise<number> {
  const protocol = await browser.newBrowserCDPSession()
  const { processInfo } = await protocol.send('SystemInfo.getProcessInfo')
  await protocol.detach()
  // Pss splits shared memory among the processes that use it. Only the heaviest renderer counts,
  // not the sum, and the kernel gives kilobytes: 256000 becomes 250 MB.
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(({ id }) => /^Pss: +(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, 'utf8')))
  return Math.round(Math.max(...sizes.map((size) => Number(size?.[1]))) / 1024)
}

/** Until it is told to stop, and then gives the most megabytes that it has seen. */
function watch(browser: Browser): () => Promise<number> {
  const stop = new AbortController()
  const look = async (most = 0): Promise<number> => {
    const size = Math.max(most, await weigh(browser))
    // Checked after weighing, so a watch that is stopped during its pause still takes one last
    // measurement.
    if (stop.signal.aborted) return size
    await new Promise((resolve) => setTimeout(resolve, 250))
    return look(size)
  }
  // Starts at once, without waiting for the caller.
  const most = look()
  return () => {
    stop.abort()
    return most
  }
}

const countFrames = (page: Page, seconds: number): Promise<number> =>
  page.evaluate(async (seconds) => {
    const end = performance.now() + seconds * 1000
    let frames = 0
    // Each turn waits for one animation frame, so 240 turns in 4 seconds give 60.
    for (; performance.now() < end; frames++) await new Promise(requestAnimationFrame)
    return Math.round(frames / seconds)
  }, seconds)

// The owners are functions because the table is built before the setup has signed anybody in.
test.each([
  ['Paper Boats', () => newcomer, 250],
  ['Thirty tracks', () => bandleader, 450],
])('a phone with "%s"', { timeout: 300_000 }, async (title, owner, aim) => {
  const args = ['--autoplay-policy=no-user-gesture-required']
  const browser = await chromium.launch({ executablePath: provideChromium(), args })
  const page = await openPhone(browser, owner())
  // Starts before the tap, so that the peak of opening the song is caught.
  const loading = watch(browser)
  await page.getByRole('button', { name: `Project: ${title}` }).tap()
  await page.getByTestId('play-button').waitFor()
  const frames: number[] = []
  // Ten counts of 4 seconds follow one another, so the loading figure also covers the 40 seconds
  // after the play button appears.
  for (let look = 0; look < 10; look++) frames.push(await countFrames(page, 4))
  const mostToLoad = await loading()
  const playing = watch(browser)
  await page.getByTestId('play-button').tap()
  await page.waitForTimeout(20_000)
  const mostToPlay = await playing()
  console.log(
    [
      `${title}: ${mostToLoad} MB at the most while it loads for the first time, ${mostToPlay} MB while it plays, ` +
        `${await weigh(browser)} MB after 20 s; the aim is ${aim} MB`,
      `frames a second from its opening on, every 4 s: ${frames.join(' ')}`,
    ].join('\n'),
  )
  await browser.close()
})
