import { folderCalls } from '@quavella/qv_api_client/contract/projects'
import { Projects } from '@quavella/service/projects/Projects'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start({ leadsNewcomers: false })
})
afterAll(() => app.close())

/** As on an old phone that is busy with a large song. */
function delayLiveConnections(milliseconds: number): void {
  const { server } = app.studio.service
  const listeners = server.listeners('upgrade')
  server.removeAllListeners('upgrade')
  server.on('upgrade', (...request) =>
    setTimeout(() => {
      for (const listener of listeners) listener.apply(server, request)
    }, milliseconds),
  )
}

test('two people play together over slow connections, and nothing is asked of any other host', async () => {
  delayLiveConnections(6000)
  const hosts = new Set<string>()
  const enter = async (person: Awaited<ReturnType<typeof app.studio.signIn>>): Promise<Page> => {
    const page = await app.enter(person, 'home')
    page.context().on('request', (request) => hosts.add(new URL(request.url()).host))
    page.on('websocket', (socket) => hosts.add(new URL(socket.url()).host))
    await page.reload()
    return page
  }
  const [ada, ben] = [await app.studio.signIn('ada'), await app.studio.signIn('ben')]
  const hers = await enter(ada)
  await hers.getByTestId('new-project-button').tap()
  await hers.waitForURL(/studio/)
  const [{ projects }] = (await ada.get(folderCalls.searchSkeleton.path)).json()
  new Projects(app.studio.database).join(projects[0].id, ben.user.id, '')
  const his = await enter(ben)
  await his.getByRole('button', { name: /^Project: / }).tap()

  // Both are connected once each sees the other.
  for (const page of [hers, his]) await page.locator('[data-present]').waitFor()
  expect([...hosts]).toEqual([new URL(app.origin).host])
})
