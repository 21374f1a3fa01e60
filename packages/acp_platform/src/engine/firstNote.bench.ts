/*
 * Times how long new drums take to make their first sound in a real browser, and prints the result
 * beside the aim without failing on it. Each of five rounds opens a device, strikes twice and
 * closes it again.
 */
import { join } from 'node:path'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, beforeAll, test } from 'vitest'
import { BrowserStudio } from '../testing/BrowserStudio.ts'
import type { firstNotePage } from './firstNotePage.ts'

interface Drums {
  readonly firstNotePage: typeof firstNotePage
}

const aim = 1000

const studio = new BrowserStudio()
beforeAll(() => studio.start(join(import.meta.dirname, 'firstNotePage.ts')), 60_000)
afterAll(() => studio.close())

test('from new drums to their first sound', { timeout: 120_000 }, async () => {
  const ada = await studio.signIn('ada')
  await ada.post(projectCalls.create.path, { id: 'song', title: '', opData: '[]' })
  const times: [first: number, next: number][] = []
  for (let round = 0; round < 5; round++) {
    const page = await studio.openDevice(ada)
    await studio.openApp(page, 'firstNotePage')
    await page.mouse.click(10, 10)
    await page.evaluate((id) => (globalThis as never as Drums).firstNotePage.open('song', id), ada.user.id)
    const strike = () => page.evaluate(() => (globalThis as never as Drums).firstNotePage.strikeNewDrums())
    // The strikes run one after the other, so the second finds the samples that the first has
    // brought.
    times.push([await strike(), await strike()])
    await page.context().close()
  }
  // The fastest of each place counts, so the two numbers may come from different rounds.
  const [first, next] = [0, 1].map((place) =>
    Math.min(...times.map((pair) => pair[place] as number)).toFixed(),
  )
  console.log(`${first} ms on a new device, ${next} ms when it has the samples; the aim is ${aim} ms`)
})
