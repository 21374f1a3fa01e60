/*
 * Kills and restarts the service again and again while three people write to two projects at once,
 * then checks that nothing acknowledged was lost, doubled or reordered. Each writer repeats a save
 * until it is answered and collects the answers. After the last restart these are compared with
 * the journal that the service holds, and the journal with its snapshots.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { RandomEdits } from '@quavella/acp/testing/RandomEdits'
import { type Entry, snapshotCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Author } from '../testing/Author.ts'
import { findDifferences, keepIfFailing } from '../testing/Recording.ts'
import { createRandom, seconds, seed } from '../testing/random.ts'
import { TestProcess } from '../testing/TestProcess.ts'

/**
 * All writers and the pauses between kills draw from this one generator, in an order that depends
 * on real timing. The seed alone does not repeat a run.
 */
const random = createRandom(seed)
const edits = new RandomEdits(random)
const service = new TestProcess()
type Person = Awaited<ReturnType<TestProcess['signIn']>>
let people: Person[]
beforeAll(async () => {
  await service.start()
  people = await Promise.all(['ada', 'ben', 'eve'].map((name) => service.signIn(name)))
})
afterAll(() => service.close())

/** As the app does: one save after the other, each repeated until it is answered. */
async function write(projectId: string, end: number, { save, request, user }: Person): Promise<Entry[]> {
  const author = await Author.start(edits, user.id)
  const acknowledged: Entry[] = []
  while (Date.now() < end) {
    // Makes one to five edits per save, since the count runs down to and including zero.
    for (let count = random(5); count >= 0; count--) await author.edit()
    // The number of acknowledged entries is the position of the first unsent one. This holds only
    // while each entry is acknowledged once and in order.
    const sent = author.unsent(acknowledged.length, Number.POSITIVE_INFINITY)
    // The same entries go out each time. The service may have stored them and been killed before
    // it answered, so a repeat must not add them again. The loop ignores the end time: a last save
    // still waits for its answer.
    for (;;) {
      const answer = await save(projectId, sent).catch(() => undefined)
      if (answer) acknowledged.push(...answer)
      if (answer) break
      await wait(5)
    }
    if (random(50) === 0) {
      // A failed request is ignored, as no later step waits for the snapshot.
      await request(pathTo(snapshotCalls.makeLatest.path, { projectId }), {}).catch(() => {})
    }
  }
  return acknowledged
}

async function outlive(projectIds: readonly string[], end: number) {
  for (const id of projectIds) {
    for (const [index, { user }] of people.entries()) {
      if (index === 0) service.projects.create(id, id, user)
      else service.projects.join(id, user.id, '')
    }
  }
  // The writers run while the loop below kills the service, and are awaited only later. The loop
  // ends with a start, so that open saves still get an answer.
  const writing = projectIds.map((id) => Promise.all(people.map((person) => write(id, end, person))))
  while (Date.now() < end) {
    // It works for as long as it starts, or little would be written.
    await wait(service.startTime + random(300))
    await service.kill()
    await service.start()
  }

  let count = 0
  for (const [index, projectId] of projectIds.entries()) {
    const written = (await writing[index]) as Entry[][]
    const recording = { seed, ...service.record(projectId), people: {} }
    const { entries } = recording
    await keepIfFailing(
      () => recording,
      async () => {
        expect(entries.length).toBeGreaterThan(0)
        // Puts the answers of all three together in journal order. With five stored entries the
        // numbers must be 1 to 5: a lost entry would leave one answer too many, a doubled one an
        // answer too few.
        const acknowledged = written.flat().sort((one, other) => one.sequenceNo - other.sequenceNo)
        expect(acknowledged.map(({ sequenceNo }) => sequenceNo)).toEqual(entries.map((_, place) => place + 1))
        expect(acknowledged.map(({ clientUuid }) => clientUuid)).toEqual(
          entries.map(({ clientUuid }) => clientUuid),
        )
        // Here the numbers are not sorted first, so they show that each person's entries were
        // stored in the order of writing.
        for (const own of written) {
          const numbers = own.map(({ sequenceNo }) => sequenceNo)
          expect(numbers).toEqual(numbers.toSorted((one, other) => one - other))
        }
        expect(await findDifferences(recording)).toEqual([])
      },
    )
    count += entries.length
  }
  return count
}

const title = 'what has been acknowledged outlives any end of the service'
test(title, { timeout: 3_600_000 }, async ({ annotate }) => {
  const end = Date.now() + seconds * 1000
  let count = 0
  // Each round lasts at most 20 seconds and uses new project names, so its journals begin empty.
  for (let round = 1; Date.now() < end; round++) {
    count += await outlive([`duet${round}`, `band${round}`], Math.min(end, Date.now() + 20_000))
  }
  await annotate(`${count} edits`)
})
