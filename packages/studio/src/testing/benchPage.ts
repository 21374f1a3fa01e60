/*
 * Bundles a React script into a single HTML string and opens it in Chromium, ready for measuring.
 * The bundle stays in memory, and the tab gets that string for whatever it asks, so no server
 * runs. The processor is slowed only after the page has loaded. Whoever opens a page has to call
 * `close`, which ends the whole browser.
 */
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { chromium, type Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'

/** Builds a page for production, as users would get it. Its script stands in `folder`. */
async function buildPage(folder: string, script: string): Promise<string> {
  const entry = join(folder, 'page.tsx')
  // The script need not lie on disk: this plugin claims the entry's path and hands over the text.
  // What it imports is looked up from there, which is why `folder` matters.
  const source = {
    name: 'page',
    resolveId: (id: string) => (id === entry ? id : null),
    load: (id: string) => (id === entry ? script : null),
  }
  const { output } = (await build({
    root: folder,
    configFile: false,
    logLevel: 'error',
    plugins: [react(), source],
    worker: { format: 'es' },
    build: {
      write: false,
      cssCodeSplit: false,
      rolldownOptions: { input: entry, output: { codeSplitting: false } },
    },
  })) as Rolldown.RolldownOutput
  const style = output.find((file) => file.type === 'asset' && file.fileName.endsWith('.css'))
  const css = style?.type === 'asset' ? style.source : ''
  return `<!doctype html><style>${css}</style><div id="root"></div><script type="module">${output[0].code}</script>`
}

/** A page on a phone whose processor is slowed four times. */
export async function openBenchPage(
  folder: string,
  script: string,
): Promise<{ tab: Page; close: () => Promise<void> }> {
  const browser = await chromium.launch({ executablePath: process.env.QUAVELLA_CHROMIUM ?? 'chromium' })
  const tab = await browser.newPage({ viewport: { width: 390, height: 844 }, deviceScaleFactor: 2 })
  const body = await buildPage(folder, script)
  await tab.route('**/*', (route) => route.fulfill({ contentType: 'text/html', body }))
  await tab.goto('http://localhost/')
  const protocol = await tab.context().newCDPSession(tab)
  await protocol.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  return { tab, close: () => browser.close() }
}
