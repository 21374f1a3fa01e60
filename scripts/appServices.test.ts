import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start()
}, 60_000)
afterAll(() => app.close())

const heading = (page: Page) => page.getByRole('heading', { level: 1 })
const isAt = (page: Page, title: string) => expect.poll(() => heading(page).textContent()).toBe(title)

const readLog = (name: string): string => {
  try {
    return readFileSync(join(app.studio.folder, `${name}.log`), 'utf8')
  } catch {
    return ''
  }
}

test('an error that nobody caught has a page of its own, and work that somebody gave up has none', async () => {
  const page = await app.takePhone('')
  const title = await heading(page).textContent()
  await page.evaluate(async () => {
    const controller = new AbortController()
    void fetch('/app/', { signal: controller.signal })
    controller.abort()
    await new Promise((resolve) => setTimeout(resolve, 500))
  })
  expect(await heading(page).textContent()).toBe(title)

  await page.evaluate(() => {
    setTimeout(() => {
      throw new Error('Broken at https://a.b/?code=secret')
    })
  })
  await isAt(page, 'Unexpected error')
  await expect.poll(() => readLog('errors')).toContain('Broken at https://a.b/?code=***')
  await page.getByRole('button', { name: 'Go to projects' }).tap()
  await isAt(page, title as string)
})

test('what somebody did is told when they close the app', async () => {
  const page = await app.takePhone('')
  await heading(page).waitFor()
  await page.close({ runBeforeUnload: true })
  await expect.poll(() => readLog('events')).toContain('First use on device')
})

test('an app that is too old for the service says so wherever one goes', async () => {
  const page = await app.takePhone('')
  let minimum = '999.0.0'
  await page.route('**/minimum-version.json', (route) => route.fulfill({ json: { android: minimum } }))
  await page.goto('login')
  await isAt(page, 'Update required')
  minimum = '0.0.0'
  await page.getByRole('button', { name: 'Update to latest version' }).tap()
  await expect.poll(() => page.url()).toBe(`${app.origin}/app/`)
  expect(await heading(page).textContent()).not.toBe('Update required')
})
