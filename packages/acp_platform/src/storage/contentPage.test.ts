import { join } from 'node:path'
import { contentCalls } from '@quavella/qv_api_client/contract/content'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { Projects } from '@quavella/service/projects/Projects'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BrowserStudio } from '../testing/BrowserStudio.ts'
import type { contentPage } from './contentPage.ts'

type Content = typeof contentPage

const studio = new BrowserStudio()
beforeAll(() => studio.start(join(import.meta.dirname, 'contentPage.ts')), 60_000)
afterAll(() => studio.close())

async function openDevice(person: Awaited<ReturnType<BrowserStudio['signIn']>>) {
  const page = await studio.openDevice(person)
  const run = <Question, Answer>(
    action: (content: Content, question: Question) => Answer,
    question: Question,
  ) => page.evaluate(`(${action})(contentPage, ${JSON.stringify(question)})`) as Promise<Awaited<Answer>>
  const open = async () => {
    await studio.openApp(page, 'contentPage')
    await run((content, userId) => content.open('song', userId), person.user.id)
  }
  const look = (take: string) => run((content, id) => content.look(id), take)
  return {
    context: page.context(),
    open,
    look,
    isSafe: () => run((content) => content.isSafe(), 0),
    record: () => run((content, seconds) => content.record(seconds), 30),
  }
}

test('a take outlives its page, and sounds on another device', { timeout: 60_000 }, async () => {
  const [ada, ben] = [await studio.signIn('ada'), await studio.signIn('ben')]
  await ada.post(projectCalls.create.path, { id: 'song', title: '', opData: '[]' })
  new Projects(studio.database).join('song', ben.user.id, '')
  const [hers, his] = [await openDevice(ada), await openDevice(ben)]
  await hers.open()
  await hers.context.setOffline(true)
  const take = await hers.record()
  await expect.poll(hers.isSafe).toBe(true)
  await hers.context.setOffline(false)
  await hers.open()
  await his.open()
  const isHere = { isLoaded: true, duration: 30, serverId: expect.any(String) }
  await expect.poll(() => his.look(take), { timeout: 30_000 }).toEqual(isHere)
  await expect.poll(() => hers.look(take)).toEqual(await his.look(take))
  // Recordings keep their quality, whoever sends them.
  const { serverId = '' } = (await his.look(take)) ?? {}
  const place = { projectId: 'song', serverId, extension: 'ogg' }
  const { headers } = await ada.get(pathTo(contentCalls.blob.path, place))
  expect(headers['content-type']).toBe('audio/wav')
})
