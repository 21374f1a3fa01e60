import { LearningPlatforms } from '@quavella/service/accounts/LearningPlatforms'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start()
}, 60_000)
afterAll(() => app.close())

const isShown = (page: Page, text: string) => expect.poll(() => page.getByText(text).isVisible()).toBe(true)

const sitePath = (page: Page) => new URL(page.frames()[1]?.url() ?? 'about:blank').pathname

describe('a launch from a learning platform', () => {
  const launchData = (loginType: string, token: string) =>
    `launch?${new URLSearchParams({ sessionData: JSON.stringify({ loginType, token }) })}`

  test('signs the student in and opens the page that the service names', async () => {
    const platforms = new LearningPlatforms(app.studio.database, app.studio.folder)
    const token = platforms.launch('school', { user: '7', name: 'Hana', path: '/home/creator/projects' })
    const page = await app.takePhone(launchData('school', token))
    await expect.poll(() => sitePath(page)).toBe('/home/creator/projects')
    expect(page.url()).not.toContain('sessionData')
  })

  test.each([
    ['no data', 'launch'],
    ['a forged token', launchData('school', 'user=7&sig=0')],
    [
      'a login type that climbs to another call',
      launchData('../api/projectinvite/inviteGroup2/?x=', 'id=song'),
    ],
    ['a login type that is a step up', launchData('..', 'id=song')],
  ])('says that %s does not work', async (_, address) => {
    const page = await app.takePhone('')
    const posts: string[] = []
    page.on(
      'request',
      (request) => request.method() === 'POST' && posts.push(new URL(request.url()).pathname),
    )
    await page.goto(address)
    await isShown(page, 'Launch failed.')
    await isShown(page, 'Make music together!')
    expect(
      posts.filter((path) => !/^\/(api\/(auth\/getCSRFToken1|bug\/.*)|lms\/[^/]*\/lti)\/$/.test(path)),
    ).toEqual([])
  })
})
