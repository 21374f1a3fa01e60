/*
 * Takes one visitor through the whole app in Firefox and two ages of WebKit: login, playback, a
 * held key, leaving, import and recording. The browsers share one running app, so each row signs
 * in under its own name. Sound is judged by polling the loudness in the page, and edits by
 * counting the regions of the song that the app hands back. The steps build on each other, so a
 * later one needs the state that the earlier ones left.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { listenToEngine } from '@quavella/acp_platform/testing/listenToEngine'
import { folderCalls } from '@quavella/qv_api_client/contract/projects'
import { FirstSong } from '@quavella/service/FirstSong'
import { testPassword } from '@quavella/service/testing/TestStudio'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { hasBrowser } from './otherBrowsers.ts'
import { hear } from './testing/hear.ts'
import type { OtherPage } from './testing/OtherPage.ts'
import { openFirefox } from './testing/openFirefox.ts'
import { openOlderWebKit, openWebKit } from './testing/openWebKit.ts'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start()
})
afterAll(() => app.close())

const enter = '\uE007'

/** Chooses this file of the device as soon as the page asks for one. */
async function chooseFile(page: OtherPage, name: string): Promise<void> {
  const folder = join(import.meta.dirname, '../packages/acp_platform/src/testing')
  const bytes = [...readFileSync(join(folder, name))]
  // The bytes cross into the page as plain numbers and become a Uint8Array again there. The
  // replaced click holds for all inputs of the page until it loads anew, so this has to run before
  // the import button is pressed.
  await page.evaluate(
    ({ name, bytes }) => {
      HTMLInputElement.prototype.click = function () {
        const chosen = new DataTransfer()
        chosen.items.add(new File([Uint8Array.from(bytes)], name))
        this.files = chosen.files
        // Setting files from a script raises no event, so the page would not learn of the choice
        // without this one.
        this.dispatchEvent(new Event('change'))
      }
    },
    { name, bytes },
  )
}

describe.each([
  ['Firefox', 'of phones', openFirefox, 'memo.m4a'],
  ['WebKit', 'of today', openWebKit, 'memo.ogg'],
  ['WebKit', 'of older phones', openOlderWebKit, 'memo.ogg'],
] as const)('in the %s %s', (browser, age, openBrowser, memo) => {
  test.runIf(hasBrowser(browser))(
    'somebody logs in, hears their song, plays along, comes back, imports and records',
    {
      timeout: 400_000,
    },
    async () => {
      // Gives firefoxofphones, webkitoftoday and webkitofolderphones, which keeps the three
      // visitors apart.
      const visitor = await app.studio.signIn((browser + age).replaceAll(' ', '').toLowerCase())
      const { user } = visitor
      new FirstSong(app.studio.database, app.studio.folder).give(user)
      const [{ projects }] = (await visitor.get(folderCalls.searchSkeleton.path)).json()
      const projectId: string = projects[0].id
      const page = await openBrowser(`globalThis.hear = (${listenToEngine})()`)
      // A fresh poll at each call, which reads the loudness again and again until it fits or 90
      // seconds are over.
      const loudness = () => expect.poll(() => hear(page), { timeout: 90_000 })
      const isHome = () => page.evaluate(() => location.pathname.endsWith('/home'))
      const countRegions = async () =>
        [...(await app.songOf(projectId)).tracks.values].flatMap(({ regions }) => regions).length

      await page.open(`${app.origin}/app/`)
      await page.press('Log in')
      await page.press('emailOrUsername')
      await page.type(user.email)
      await page.press('password')
      await page.type(testPassword + enter)
      await page.press('Not now')
      await page.press('Project: Paper Boats')
      await page.press('play-button')
      await loudness().toBeGreaterThan(0.02)
      await page.press('pause-button')
      await loudness().toBeLessThan(0.001)

      // Phones do so by themselves when they had to free memory.
      await page.reload()
      await page.press('Voices')
      await page.press('jam-button')
      const lift = await page.hold('C3')
      // The song plays along.
      await page.press('pause-button')
      // The song is paused by now, so what still sounds is the held key. Lifting it has to bring
      // silence.
      await loudness().toBeGreaterThan(0.01)
      await lift()
      await loudness().toBeLessThan(0.001)

      // Each closes what is open, or leaves the song.
      while (!(await isHome())) {
        await page.evaluate(() => history.back())
        await setTimeout(1000)
      }
      await page.press('quick-record-button-tap-target')
      await setTimeout(2000)
      // Nothing lies below the list but the recording over it.
      await page.evaluate(() => history.back())
      await page.press('Delete')
      await page.press('Project: Paper Boats')
      // Counted before the import, so that the song's own regions don't matter: the import makes
      // it one more, the take two more.
      const before = await countRegions()
      await chooseFile(page, memo)
      await page.press('Import')
      await expect.poll(countRegions).toBe(before + 1)
      await page.press('Voice')
      await page.press('record-button')
      // A take that is shorter than its latency is none.
      await setTimeout(2000)
      await page.press('Stop recording')
      await expect.poll(countRegions).toBe(before + 2)
    },
  )
})
