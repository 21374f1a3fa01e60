/*
 * Measures how long one client waits for an answer and for a save, first alone and then while 49
 * others keep saving. Each client works in a project of its own, and a shared flag ends the load.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import { afterAll, beforeAll, test } from 'vitest'
import { TestProcess } from '../testing/TestProcess.ts'

const others = 49
const savesPerSecond = 2000

const service = new TestProcess()
beforeAll(() => service.start())
afterAll(() => service.close())

test(`50 clients with ${savesPerSecond} saves a second`, { timeout: 60_000 }, async ({ bench }) => {
  const join = async (name: string) => {
    const { user, request, save } = await service.signIn(name)
    const projectId = `project-of-${name}`
    service.projects.create(projectId, name, user)
    let saved = 0
    const opData = `[{"type":"SetBpm","newBpm":95.5}]`
    // The counter gives each save a new id, so that none passes for a repeat of an earlier one.
    return { request, save: () => save(projectId, [{ clientUuid: `${name}-${saved++}`, opData }]) }
  }
  const ada = await join('ada')
  let saves = 0
  let isLoaded = true
  const load = async (name: string) => {
    const { save } = await join(name)
    // 49 clients at 2000 saves a second leave each 24.5 ms between its saves.
    const pause = (1000 * others) / savesPerSecond
    // A random start spreads the clients out. The next time follows from the plan, not from when
    // the save ended, so a slow save is caught up.
    for (let next = performance.now() + Math.random() * pause; isLoaded; next += pause) {
      await wait(Math.max(0, next - performance.now()))
      await save()
      saves++
    }
  }

  await bench.compare(
    bench('getMe1, service at rest', () => ada.request(accountCalls.me.path)),
    bench('save, service at rest', () => ada.save()),
    { time: 1000 },
  )
  const load50 = Array.from({ length: others }, (_, index) => load(`client${index}`))
  // Leaves time for all to sign in, so that the count begins under full load.
  await wait(3000)
  const [start, before] = [performance.now(), saves]
  await bench.compare(
    bench('getMe1 among them', () => ada.request(accountCalls.me.path)),
    bench('save among them', () => ada.save()),
    { time: 3000 },
  )
  console.log(
    `${Math.round((saves - before) / ((performance.now() - start) / 1000))} saves a second by the others`,
  )
  isLoaded = false
  // Waits for the last saves before the service is closed.
  await Promise.all(load50)
})
