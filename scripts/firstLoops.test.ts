/*
 * Follows newcomers through their first song on a phone-like page: with the hints, past the hints,
 * and with the connection lost. All three tests share one app but sign in under different names.
 * They begin in the same way, with a visitor who already owns a song and has just tapped the
 * button for a new one.
 */
import { FirstSong } from '@quavella/service/FirstSong'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { hear } from './testing/hear.ts'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start()
})
afterAll(() => app.close())

async function enter(name: string, path: string): Promise<Page> {
  const visitor = await app.studio.signIn(name)
  new FirstSong(app.studio.database, app.studio.folder).give(visitor.user)
  const page = await app.enter(visitor, path)
  await page.getByTestId('new-project-button').tap()
  return page
}

test('a newcomer is led to a first song of three loops, and hears it', async () => {
  const page = await enter('ada', 'home')
  const hint = (text: string) => page.getByRole('status').getByText(text).waitFor()
  await hint('Start your first song with a loop')
  await page.getByRole('button', { name: 'Loops' }).tap()
  // Takes every second loop of the list. The hints are looked for in the first round alone, as
  // they speak of the first loop and of the one after it.
  for (const loop of [0, 2, 4]) {
    await page.locator('[data-testid^="play_"]').nth(loop).tap()
    await expect.poll(() => hear(page)).toBeGreaterThan(0.01)
    if (loop === 0) await hint('Add your first loop')
    await page.getByRole('button', { name: 'Add loop' }).first().tap()
    // Waits until the button is gone, so that the next round can't find the one of this loop and
    // tap it again.
    await expect.poll(() => page.getByRole('button', { name: 'Add loop' }).count()).toBe(0)
    if (loop === 0) await hint('Nice! Add another one')
  }
  await expect.poll(() => hear(page)).toBeGreaterThan(0.01)
  await page.getByRole('button', { name: 'Close' }).first().tap()
  await page.getByRole('heading', { name: "You've made your first song!" }).waitFor()
  await page.getByRole('button', { name: "I'll explore on my own" }).tap()
  expect(await page.locator('[data-track]').count()).toBe(3)
})

test('whoever goes another way than to loops is not held up', async () => {
  const page = await enter('bob', 'home')
  await page.getByRole('status').getByText('Start your first song with a loop').waitFor()
  // A page that has just come takes no touches for a moment.
  const touch = async () => {
    await page.touchscreen.tap(200, 300)
    return page.getByRole('status').getByText('Start your first').count()
  }
  // Taps anew every half second until the hint is gone, since a single early touch could be lost.
  await expect.poll(touch, { interval: 500 }).toBe(0)
  await page.getByRole('button', { name: 'Project menu' }).tap()
  await page.getByRole('menuitem').first().waitFor()
})

test('without a connection the loop browser stays open and says so', async () => {
  const page = await enter('carl', 'home?disableExperiment=1')
  await page.getByRole('button', { name: 'Loops' }).tap()
  const loop = page.locator('[data-testid^="play_"]').first()
  await loop.waitFor()
  // Cut off only once the list of loops has come, so that what fails is the loop's sound and not
  // the list.
  await page.context().setOffline(true)
  await loop.tap()
  await page.getByText('No internet connection').waitFor()
  await page.context().setOffline(false)
  // The same loop in the same open browser: it has to sound without a reload once the connection
  // is back.
  await loop.tap()
  await expect.poll(() => hear(page)).toBeGreaterThan(0.01)
})
