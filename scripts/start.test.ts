/*
 * Runs the start script as a child process and looks at it from a browser, over plain requests and
 * through its output and exit code. The tests share one temporary folder, which holds the data and
 * the browser's profile, and one browser, which the update test closes and starts again on the
 * same profile. startStudio reads the address from the script's output, as the port is known only
 * then. The update test puts its own service on the port of a stopped studio, so that the browser
 * sees one origin with changing builds.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createService } from '@quavella/service/main/createService'
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, inject, onTestFinished, test } from 'vitest'
import { buildApp } from './build.ts'
import { provideChromium } from './chromium.ts'

const folder = mkdtempSync(join(tmpdir(), 'quavella-'))
const script = join(import.meta.dirname, 'start.ts')
/**
 * Port 0 has the system choose a free one, so studios do not get in each other's way.
 */
const environment = { ...process.env, QUAVELLA_PORT: '0', QUAVELLA_DATA: join(folder, 'data') }

let browser: BrowserContext
async function startBrowser() {
  // A profile of its own: a private window cannot install an app.
  browser = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: provideChromium(),
  })
  browser.setDefaultTimeout(90_000)
}
beforeAll(startBrowser)
afterEach(() => Promise.all(browser.pages().map((page) => page.close())))
afterAll(async () => {
  await browser.close()
  rmSync(folder, { recursive: true })
})

async function startStudio(settings = {}) {
  const env = { ...environment, ...settings }
  const studio = spawn(process.execPath, [script], { env, stdio: ['ignore', 'pipe', 'inherit'] })
  // Registered before the output is read, so that a studio which never gets ready is killed too.
  onTestFinished(() => void studio.kill())
  // Leaving the loop would otherwise destroy the stream, and the studio could no longer write to
  // its output.
  for await (const output of studio.stdout.iterator({ destroyOnReturn: false })) {
    const address = /http:\S+/.exec(output)?.[0]
    // Waiting for the exit matters to callers that take the port or the data folder again.
    if (address) return { address, output: String(output), stop: () => studio.kill() && once(studio, 'exit') }
  }
  throw new Error('The studio ended before it was ready.')
}

async function open(address: string): Promise<Page> {
  const page = await browser.newPage()
  await page.goto(address)
  return page
}

const title = (page: Page) => page.getByRole('heading', { level: 1 }).textContent()

test('shows a page that fits and can be installed', async () => {
  const { address, stop } = await startStudio()
  const page = await browser.newPage()
  const complaints: string[] = []
  page.on('console', (message) => complaints.push(message.text()))
  page.on('pageerror', (error) => complaints.push(error.message))
  await page.goto(address.replace('app/', ''))
  await page.getByRole('link', { name: 'Open the studio' }).click()
  await page.waitForURL(address)
  for (const [width, height] of [
    [412, 915],
    [1280, 800],
  ] as const) {
    await page.setViewportSize({ width, height })
    expect(await title(page)).toBe('Make music together!')
    // A page that is wider than the window, say 430 at 412, would scroll sideways.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width)
  }
  const devTools = await browser.newCDPSession(page)
  expect(await devTools.send('Page.getInstallabilityErrors')).toEqual({ installabilityErrors: [] })
  const { icons } = await (await fetch(`${address}manifest.webmanifest`)).json()
  for (const { src, type } of icons) {
    expect((await fetch(address + src)).headers.get('content-type')).toBe(type)
  }
  expect(complaints).toEqual([])
  await stop()
})

test('starts without a network, and never shows an old version after an update', async () => {
  const { address, stop } = await startStudio()
  const oldPage = await open(address)
  // Without a controlling service worker, the next visit would fail once the studio has stopped.
  await oldPage.waitForFunction(() => navigator.serviceWorker.controller)
  await stop()
  await oldPage.goto(`${address}any/page`)
  expect(await title(oldPage)).toBe('No internet connection')

  const appFolder = join(folder, 'newer')
  // Both titles become the same, so `Newer` tells of the new build with and without a network.
  const renameTitle = (code: string) => code.replace(/Make music together!|No internet connection/g, 'Newer')
  await buildApp({
    build: { outDir: appFolder, emptyOutDir: true },
    plugins: [{ name: 'rename-title', transform: renameTitle }],
  })
  // Service workers and caches belong to an origin, port included, so the newer build has to come
  // from the same port.
  const port = Number(new URL(address).port)
  // Runs in the page: true once the cache listed last holds a start page that names the very
  // script this page runs. Before that, going offline could still show the earlier build.
  const isKept = async () => {
    const cacheName = (await caches.keys()).at(-1)
    const startPage = await caches.match('/app/index.html', { cacheName })
    const { src } = document.querySelector('script') as HTMLScriptElement
    return (await startPage?.text())?.includes(new URL(src).pathname)
  }
  /** What the page shows of a build, and then without a network. */
  const update = async (page: Page, appFolder: string) => {
    const service = createService({ port, hosts: ['localhost'], dataFolder: folder, appFolder })
    await service.listen({ port })
    await page.goto(address)
    const online = await title(page)
    await expect.poll(() => page.evaluate(isKept)).toBe(true)
    // From here only the service worker can answer the reload.
    await service.close()
    await page.reload()
    return [online, await title(page)]
  }
  const newPage = await browser.newPage()
  expect(await update(newPage, appFolder)).toEqual(['Newer', 'Newer'])

  // The page from before the update still finds its files, which go when no page is open any more.
  const loadOwnScript = async () => {
    const { src } = document.querySelector('script') as HTMLScriptElement
    // The service is closed and `no-store` passes over the HTTP cache, so only the service worker
    // can have the file.
    return (await fetch(src, { cache: 'no-store' })).ok
  }
  expect(await oldPage.evaluate(loadOwnScript)).toBe(true)
  await Promise.all([oldPage.close(), newPage.close()])
  const laterPage = await open(address)
  expect(await title(laterPage)).toBe('Newer')
  // The same profile is opened anew, so what was kept has to outlast the browser.
  await browser.close()
  await startBrowser()
  const lastPage = await open(address)
  expect(await title(lastPage)).toBe('Newer')
  const countKeptVersions = async () => (await caches.keys()).length
  await expect.poll(() => lastPage.evaluate(countKeptVersions)).toBe(1)

  // It may be taken back for a while.
  expect(await update(lastPage, inject('appFolder'))).toEqual([
    'Make music together!',
    'No internet connection',
  ])
  expect(await update(lastPage, appFolder)).toEqual(['Newer', 'Newer'])
})

test('makes somebody to log in as when there is nobody yet', async () => {
  const settings = { QUAVELLA_DATA: join(folder, 'empty') }
  const first = await startStudio(settings)
  const [, email, password] = /"(.+)" can log in with the password (\S+)/.exec(first.output) ?? []
  const visitor = new URL('/api/auth/', first.address)
  const { headers } = await fetch(new URL('getCSRFToken1/', visitor), { method: 'POST' })
  // Keeps only the name and value: `a=b; Path=/` becomes `a=b`.
  const cookie = headers.getSetCookie()[0]?.split(';')[0] ?? ''
  const { ok } = await fetch(new URL('login2/', visitor), {
    method: 'POST',
    headers: { cookie, 'x-authtoken': headers.get('x-authtoken') ?? '', 'content-type': 'application/json' },
    body: JSON.stringify({ email, password }),
  })
  expect(ok).toBe(true)
  await first.stop()
  // The same data folder now holds a user, so no password is printed.
  const second = await startStudio(settings)
  expect(second.output).not.toContain('password')
  await second.stop()
})

test('says what to do when the port is taken or the data folder cannot be written', async () => {
  // The system keeps this port taken even while spawnSync blocks the test's own process.
  const other = createServer().listen(0, 'localhost')
  await once(other, 'listening')
  const port = String((other.address() as AddressInfo).port)
  // A build before it may have something to say too.
  const start = (settings: object) =>
    spawnSync(process.execPath, [script], { env: { ...environment, ...settings }, encoding: 'utf8' })
  expect(start({ QUAVELLA_PORT: port })).toMatchObject({
    status: 1,
    stderr: expect.stringMatching(new RegExp(`^Port ${port} is in use.*QUAVELLA_PORT.*\n$`, 'm')),
  })
  // `start.ts` is a file, so no folder can be made beneath it, whoever runs the test.
  expect(start({ QUAVELLA_DATA: join(script, 'data') })).toMatchObject({
    status: 1,
    stderr: expect.stringMatching(
      /^The data folder .*start\.ts\/data cannot be written.*QUAVELLA_DATA.*\n$/m,
    ),
  })
  other.close()
})
