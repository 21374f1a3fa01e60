import { listenToEngine } from '@quavella/acp_platform/testing/listenToEngine'
import { Journal } from '@quavella/service/journal/Journal'
import { readEntry, replayJournal } from '@quavella/service/journal/replayJournal'
import { TestStudio, type Visitor } from '@quavella/service/testing/TestStudio'
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core'
import { inject, onTestFinished } from 'vitest'
import { provideChromium } from '../chromium.ts'
import { microphoneArguments } from '../fakeMicrophone.ts'

/** The app as people get it, on phones, with a service of its own. */
export class WholeApp {
  readonly studio: TestStudio
  readonly origin: string
  private readonly browser: Browser

  private constructor(studio: TestStudio, origin: string, browser: Browser) {
    this.studio = studio
    this.origin = origin
    this.browser = browser
  }

  /** Newcomers are led to their first loops, unless a test has other plans for them. */
  static async start({ leadsNewcomers = true } = {}): Promise<WholeApp> {
    const studio = new TestStudio(inject('appFolder'))
    if (!leadsNewcomers)
      studio.database.run("UPDATE flags SET enabled = 0 WHERE name = 'mobile-studio-loop-onboarding'")
    const origin = await studio.service.listen({ port: 0, host: 'localhost' })
    const browser = await chromium.launch({ executablePath: provideChromium(), args: microphoneArguments() })
    return new WholeApp(studio, origin, browser)
  }

  /** What a browser keeps of a visit, as the `storageState` of a phone: the session, and the preferences of the app. */
  memoryOf(visitor: Visitor, preferences: Readonly<Record<string, string>> = {}) {
    const { hostname: domain, origin } = new URL(this.origin)
    const cookie = {
      domain,
      path: '/',
      expires: -1,
      httpOnly: false,
      secure: false,
      sameSite: 'Lax' as const,
    }
    return {
      cookies: [...visitor.cookies].map(([name, value]) => ({ ...cookie, name, value })),
      origins: [
        { origin, localStorage: Object.entries(preferences).map(([name, value]) => ({ name, value })) },
      ],
    }
  }

  /** A phone with a page of the app open. It is put away after the test. */
  async takePhone(path: string, options: BrowserContextOptions = {}): Promise<Page> {
    const context = await this.browser.newContext({
      baseURL: `${this.origin}/app/`,
      viewport: { width: 390, height: 844 },
      hasTouch: true,
      isMobile: true,
      // Tests meddle with requests, which a service worker would send past them.
      serviceWorkers: 'block',
      ...options,
    })
    onTestFinished(() => context.close())
    context.setDefaultTimeout(90_000)
    const page = await context.newPage()
    await page.goto(path)
    return page
  }

  /** Somebody who has got over the welcome, on a phone of which the loudspeaker can be heard. */
  async enter(visitor: Visitor, path = 'home?disableExperiment=1'): Promise<Page> {
    const storageState = this.memoryOf(visitor, { hasShownOptOutWelcome: 'true', native_studio: 'true' })
    const page = await this.takePhone('about:blank', { storageState })
    await page.addInitScript(`globalThis.hear = (${listenToEngine})()`)
    await page.goto(path)
    return page
  }

  /** The song as the service has it. */
  songOf(projectId: string) {
    const journal = new Journal(this.studio.database)
    const last = journal.highestNumber(projectId)
    return replayJournal(projectId, undefined, journal.entries(projectId, 1, last, last).map(readEntry))
  }

  async close(): Promise<void> {
    await this.browser.close()
    await this.studio.close()
  }
}
