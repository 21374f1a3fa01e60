import { testPassword } from '@quavella/service/testing/TestStudio'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start()
}, 60_000)
afterAll(() => app.close())

const heading = (page: Page) => page.getByRole('heading', { level: 1 })
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).tap()
const field = (page: Page, name: string) => page.getByLabel(name, { exact: true })

/** The text of the picture that was drawn last. */
function readCaptcha(): string {
  const query = 'SELECT captcha FROM sessions WHERE captcha IS NOT NULL ORDER BY renewed DESC LIMIT 1'
  return app.studio.database.get<{ captcha: string }>(query)?.captcha ?? ''
}

/** What anybody sees who has come in for the first time on this device. */
const isIn = (page: Page) =>
  expect.poll(() => page.url()).toMatch(/\/app\/(push_primer|home|native_welcome)$/)

test('a newcomer signs up, and is in from then on', async () => {
  const page = await app.takePhone('', { locale: 'de-AT' })
  await press(page, 'Get started!')
  await press(page, 'Start Making Music!')
  await expect.poll(() => page.getByText('Enter email.').isVisible()).toBe(true)
  await field(page, 'Email').fill('nina@')
  await press(page, 'Start Making Music!')
  await expect.poll(() => page.getByText('Enter valid email.').isVisible()).toBe(true)
  await field(page, 'Email').fill('nina@example.org')
  await field(page, 'Email').press('Enter')

  await field(page, 'Password').fill('abcdefgh')
  await press(page, 'Sign up')
  await expect.poll(() => page.getByText('At least one number.').isVisible()).toBe(true)
  await field(page, 'Password').fill('abcdefg1')
  expect(await field(page, 'Country').inputValue()).toBe('Austria')
  await field(page, 'Country').fill('swi')
  await page.getByRole('option', { name: 'Switzerland' }).tap()
  await page.locator('input[type=date]').fill('1990-05-17')
  await field(page, 'Repeat the text above').fill('WRONG')
  await press(page, 'Sign up')
  await expect.poll(() => page.locator('[aria-invalid=true]').getAttribute('name')).toBe('captcha')
  expect(await field(page, 'Password').inputValue()).toBe('abcdefg1')
  await field(page, 'Repeat the text above').fill(readCaptcha())
  await press(page, 'Sign up')
  await isIn(page)
  const query = 'SELECT country, birth_date FROM users WHERE email = ?'
  expect(app.studio.database.get(query, 'nina@example.org')).toEqual({
    country: 'CH',
    birth_date: '1990-05-17',
  })
  await page.goto('')
  await isIn(page)
})
