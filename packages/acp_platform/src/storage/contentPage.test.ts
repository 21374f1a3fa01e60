import { join } from 'node:path'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { Projects } from '@quavella/service/projects/Projects'
import { TestStudio } from '@quavella/service/testing/TestStudio'
import { type Browser, chromium } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { buildApp } from '../../../../scripts/build.ts'
import { provideChromium } from '../../../../scripts/chromium.ts'
import type { contentPage } from './contentPage.ts'

type Content = typeof contentPage

const studio = new TestStudio()
const entry = join(import.meta.dirname, 'contentPage.ts')
let origin: string
let browser: Browser

beforeAll(async () => {
  const plugin = {
    name: 'content-page',
    enforce: 'pre' as const,
    load: (id: string) => (id.endsWith('/main/main.tsx') ? `import ${JSON.stringify(entry)}` : undefined),
  }
  await buildApp({
    build: { outDir: studio.folder, emptyOutDir: false, chunkSizeWarningLimit: 2000 },
    plugins: [plugin],
  })
  origin = `http://localhost:${new URL(await studio.service.listen({ port: 0 })).port}`
  browser = await chromium.launch({ executablePath: provideChromium() })
})
afterAll(async () => {
  await browser.close()
  await studio.close()
})

/** A device on which somebody has signed in. */
async function openDevice({ cookies, user }: Awaited<ReturnType<TestStudio['signIn']>>) {
  const context = await browser.newContext()
  await context.addCookies(Array.from(cookies, ([name, value]) => ({ name, value, url: origin })))
  const page = await context.newPage()
  const run = <Question, Answer>(
    action: (content: Content, question: Question) => Answer,
    question: Question,
  ) => page.evaluate(`(${action})(contentPage, ${JSON.stringify(question)})`) as Promise<Awaited<Answer>>
  const open = async () => {
    await page.goto(`${origin}/app/`)
    await page.waitForFunction(() => 'contentPage' in globalThis)
    await run((content, userId) => content.open('song', userId), user.id)
  }
  const look = (take: string) => run((content, id) => content.look(id), take)
  return { context, open, look, record: () => run((content, seconds) => content.record(seconds), 30) }
}

test('a take outlives its page, and sounds on another device', { timeout: 60_000 }, async () => {
  const [ada, ben] = [await studio.signIn('ada'), await studio.signIn('ben')]
  await ada.post(projectCalls.create.path, { id: 'song', title: '', opData: '[]' })
  new Projects(studio.database).join('song', ben.user.id, '')
  const [hers, his] = [await openDevice(ada), await openDevice(ben)]
  await hers.open()
  await hers.context.setOffline(true)
  const take = await hers.record()
  // Time to write it down.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  await hers.context.setOffline(false)
  await hers.open()
  await his.open()
  const isHere = { isLoaded: true, duration: 30, serverId: expect.any(String) }
  await expect.poll(() => his.look(take), { timeout: 30_000 }).toEqual(isHere)
  await expect.poll(() => hers.look(take)).toEqual(await his.look(take))
})
