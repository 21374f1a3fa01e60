import { setTimeout as wait } from 'node:timers/promises'
import type { Entry } from '@quavella/qv_api_client/contract/journal'
import { journalCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createRandom } from '../testing/random.ts'
import { TestProcess } from '../testing/TestProcess.ts'

// QUAVELLA_SEED repeats a run, QUAVELLA_KILLS makes it longer.
const seed = Number(process.env.QUAVELLA_SEED ?? Date.now() % 1_000_000)
const kills = Number(process.env.QUAVELLA_KILLS ?? 3)

const random = createRandom(seed)
const service = new TestProcess()
beforeAll(() => service.start())
afterAll(() => service.close())

test('what has been acknowledged outlives any end of the service', { timeout: 600_000 }, async () => {
  console.log(`QUAVELLA_SEED=${seed}`)
  const owner = await service.signIn('ada')
  const users = [owner, await service.signIn('bob'), await service.signIn('eve')]
  const projectIds = ['duet', 'band']
  for (const id of projectIds) {
    service.projects.create(id, id, owner.user)
    for (const { user } of users.slice(1)) service.projects.join(id, user.id, '')
  }

  let isRunning = true
  /** As the app does: one save after the other, each repeated until it is answered. */
  const write = async ({ save }: (typeof users)[number], projectId: string, client: string) => {
    const acknowledged: Entry[] = []
    for (let number = 0; isRunning; ) {
      const batch = Array.from({ length: 1 + random(5) }, () => `${client}-${number++}`)
      for (;;) {
        const answer = await save(projectId, batch).catch(() => undefined)
        if (answer) acknowledged.push(...answer)
        if (answer) break
        await wait(5)
      }
    }
    return acknowledged
  }
  const clients = projectIds.flatMap((projectId) =>
    users.map((user) => ({ projectId, entries: write(user, projectId, `${projectId}-${user.user.id}`) })),
  )
  for (let count = 0; count < kills; count++) {
    await wait(20 + random(300))
    await service.kill()
    await service.start()
  }
  await wait(50)
  isRunning = false

  for (const projectId of projectIds) {
    const written = await Promise.all(
      clients.filter((client) => client.projectId === projectId).map(({ entries }) => entries),
    )
    const acknowledged = written.flat().sort((one, other) => one.sequenceNo - other.sequenceNo)
    const stored: Entry[] = []
    for (let first = 1; first <= acknowledged.length; first += 1000) {
      const range = `minSequenceNo=${first}&maxSequenceNo=${first + 999}&count=1000`
      stored.push(...(await owner.request(`${pathTo(journalCalls.entries.path, { projectId })}?${range}`)))
    }
    expect(stored.map(({ sequenceNo }) => sequenceNo)).toEqual(stored.map((_, index) => index + 1))
    expect(stored.length).toBeGreaterThan(kills)
    expect(stored).toEqual(acknowledged)
    for (const entries of written) {
      const numbers = entries.map(({ sequenceNo }) => sequenceNo)
      expect(numbers).toEqual(numbers.toSorted((one, other) => one - other))
    }
  }
})
