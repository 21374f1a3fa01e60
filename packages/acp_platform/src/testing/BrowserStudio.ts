import { TestStudio } from '@quavella/service/testing/TestStudio'
import { type Browser, chromium, type Page } from 'playwright-core'
import { buildApp } from '../../../../scripts/build.ts'
import { provideChromium } from '../../../../scripts/chromium.ts'

/** A service that serves the app as it is bundled, with another first page, to people with browsers. */
export class BrowserStudio extends TestStudio {
  #origin = ''
  #browser: Browser | undefined

  async start(firstPage: string): Promise<void> {
    const plugin = {
      name: 'first-page',
      enforce: 'pre' as const,
      load: (id: string) =>
        id.endsWith('/main/main.tsx') ? `import ${JSON.stringify(firstPage)}` : undefined,
    }
    await buildApp({
      build: { outDir: this.folder, emptyOutDir: false, chunkSizeWarningLimit: 2000 },
      plugins: [plugin],
    })
    this.#origin = `http://localhost:${new URL(await this.service.listen({ port: 0 })).port}`
    this.#browser = await chromium.launch({ executablePath: provideChromium() })
  }

  /** An empty page on a device of its own, on which somebody has signed in. */
  async openDevice({ cookies }: Awaited<ReturnType<TestStudio['signIn']>>): Promise<Page> {
    if (!this.#browser) throw new Error('Not started')
    const context = await this.#browser.newContext()
    await context.addCookies(Array.from(cookies, ([name, value]) => ({ name, value, url: this.#origin })))
    return context.newPage()
  }

  /** Ready once the first page has put its object there. */
  async openApp(page: Page, name: string): Promise<void> {
    await page.goto(`${this.#origin}/app/`)
    await page.waitForFunction((name) => name in globalThis, name)
  }

  override async close(): Promise<void> {
    await this.#browser?.close()
    await super.close()
  }
}
