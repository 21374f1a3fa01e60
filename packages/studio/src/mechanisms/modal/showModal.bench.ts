/*
 * Measures in a real Chromium how smoothly and how soon a sheet opens. Vite builds a page from the
 * source text below, in memory, and the browser gets it as the answer to whatever it requests, so
 * no server runs. The timing functions are sent into that page and return their own durations,
 * which count instead of the time that the call from Node takes.
 */
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { chromium } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { afterAll, beforeAll, test } from 'vitest'

const here = import.meta.dirname
/**
 * Names a module that exists only as the text below. It is placed in this folder so that the
 * relative imports of that text resolve from here.
 */
const entry = join(here, 'page.ts')
const page = `
  import '../themes/tokens.css'
  import '../themes/type.css'
  import '../themes/page.css'
  import { createElement } from 'react'
  import { createRoot } from 'react-dom/client'
  import { ItemScrollWheels } from '../scroll_wheel/ScrollWheels.demo.tsx'
  import { DynamicSizeSheet } from './Modal.ts'
  import { Modals } from './Overlays.demo.tsx'
  import { openModal } from './showModal.ts'

  createRoot(document.getElementById('root')).render(createElement(Modals))

  const sheet = () => document.querySelector('[role=dialog]')
  const until = async (isSo) => { while (!isSo()) await new Promise(requestAnimationFrame) }
  /** Done when the sheet begins to move. */
  window.openSheet = async () => {
    const { close } = openModal(new DynamicSizeSheet(() => createElement(ItemScrollWheels)))
    await until(() => sheet() && !sheet().getAnimations().some((motion) => motion.pending))
    return async () => {
      close()
      await until(() => !sheet())
    }
  }
`

/** A page and its sheet as users would get them: built for production. */
async function buildPage(): Promise<string> {
  const source = {
    name: 'page',
    // Claiming the id keeps Vite from looking for the entry on disk. Null leaves every other
    // module to the usual resolution.
    resolveId: (id: string) => (id === entry ? id : null),
    load: (id: string) => (id === entry ? page : null),
  }
  // Nothing is written to disk. Without splitting, the modules that are imported lazily land in
  // the one chunk too, which is why `output[0]` is enough to run the page.
  const { output } = (await build({
    root: here,
    configFile: false,
    logLevel: 'error',
    plugins: [react(), source],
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

/**
 * Set on `window` by the page. The two functions below run there and not in Node, so they can use
 * only globals of the page, their arguments and what they declare themselves.
 */
declare const openSheet: () => Promise<() => Promise<void>>

const timeFrames = async (withSheet: boolean) => {
  const nextFrame = () => new Promise<number>(requestAnimationFrame)
  const close = withSheet ? await openSheet() : undefined
  // Waits for a frame first, so that the measured span runs from one frame to another: 14
  // intervals, about 233 ms at 60 frames a second if none is dropped. Closing comes after the end
  // is taken and is waited for, so the next round starts without a sheet.
  const start = await nextFrame()
  let end = start
  for (let frame = 0; frame < 14; frame++) end = await nextFrame()
  await close?.()
  return { overriddenDuration: end - start }
}

const timeStart = async () => {
  const start = performance.now()
  const close = await openSheet()
  const end = performance.now()
  await close()
  return { overriddenDuration: end - start }
}

const browser = await chromium.launch({ executablePath: process.env.QUAVELLA_CHROMIUM ?? 'chromium' })
const tab = await browser.newPage({ viewport: { width: 390, height: 844 } })
beforeAll(async () => {
  const body = await buildPage()
  await tab.route('**/*', (route) => route.fulfill({ contentType: 'text/html', body }))
  await tab.goto('http://localhost/')
  // Slows the processor only after the page has loaded, so that loading it is not held up.
  const protocol = await tab.context().newCDPSession(tab)
  await protocol.send('Emulation.setCPUThrottlingRate', { rate: 4 })
})
afterAll(() => browser.close())

// With no minimum time, the counts decide: 5 rounds to warm up and 20 that are measured, for each
// of the three.
test('a sheet on a processor slowed four times', { timeout: 120_000 }, async ({ bench }) => {
  await bench.compare(
    bench('14 frames in which nothing moves', () => tab.evaluate(timeFrames, false)),
    bench('14 frames in which it slides in', () => tab.evaluate(timeFrames, true)),
    bench('from the call to its first movement', () => tab.evaluate(timeStart)),
    { time: 0, iterations: 20, warmupTime: 0, warmupIterations: 5 },
  )
})
