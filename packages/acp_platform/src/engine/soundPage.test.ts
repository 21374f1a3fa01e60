/*
 * Checks storing, playing and mixing in a real browser, once with the sources served directly and
 * once with the bundled build. Both use the same configuration, whose plugin puts the sound page
 * in place of the app's entry. The test then asks that page its questions in order, since playing
 * and mixing need the file that storing leaves behind.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { createServer, type InlineConfig, preview } from 'vite'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { buildApp } from '../../../../scripts/build.ts'
import { provideChromium } from '../../../../scripts/chromium.ts'
import type { soundPage } from './soundPage.ts'

type Sound = typeof soundPage

const outDir = mkdtempSync(join(tmpdir(), 'quavella-'))
const entry = join(import.meta.dirname, 'soundPage.ts')
/** The app as it is bundled, with another first page. */
const app: InlineConfig = {
  root: resolve(import.meta.dirname, '../../../studio'),
  configLoader: 'native',
  build: { outDir, emptyOutDir: true, chunkSizeWarningLimit: 1000 },
  optimizeDeps: { entries: [entry] },
  server: { port: 0, watch: null, hmr: false },
  plugins: [
    {
      name: 'sound-page',
      enforce: 'pre',
      // The entry module becomes a single import of the sound page; other modules load as usual.
      load: (id) => (id.endsWith('/main/main.tsx') ? `import ${JSON.stringify(entry)}` : undefined),
    },
  ],
}

let browser: Browser
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: provideChromium() })
})
afterAll(async () => {
  await browser.close()
  rmSync(outDir, { recursive: true })
})

async function serveSources() {
  const server = await createServer(app)
  return server.listen()
}

async function serveBuild() {
  await buildApp(app)
  return preview({ ...app, preview: { port: 0 } })
}

test.each([
  ['the sources', serveSources],
  ['the build', serveBuild],
])('sound and files work with %s', { timeout: 240_000 }, async (_, serve) => {
  const server = await serve()
  // Registered right after the start, so the server closes even when a later step fails.
  onTestFinished(() => server.close())
  const page = await browser.newPage()
  // A busy machine takes a minute to load all sources.
  page.setDefaultTimeout(0)
  const ask = async (question: keyof Sound) => {
    // After opening or reloading, the page's modules may still be loading.
    await page.waitForFunction(() => 'soundPage' in globalThis)
    return page.evaluate(
      async (name): Promise<unknown> => (globalThis as unknown as { soundPage: Sound }).soundPage[name](),
      question,
    )
  }
  await page.goto(server.resolvedUrls?.local[0] ?? '')
  expect(await ask('store')).toBe('audio/ogg')
  // Drops everything the page held in memory, so that playing has to read the stored file.
  await page.reload()
  await page.mouse.click(10, 10)
  expect(await ask('play')).toBe(1500)
  // Normalizing leaves the peak 1 dB below full scale, about 0.891, though the tone itself reaches
  // only 0.5.
  expect(await ask('mix')).toBeCloseTo(10 ** (-1 / 20), 3)
})
