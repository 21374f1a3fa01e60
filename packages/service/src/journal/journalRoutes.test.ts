/*
 * Checks the journal and snapshot routes by requests to a TestStudio, and goes straight to Journal
 * and Snapshots where a state is easier to write than to request. One studio and one signed-in
 * user serve all tests, so each test makes a project under an id of its own, in which numbers
 * start afresh. `makeProject` gives back the helpers that build, save and load entries there.
 */
import { randomUUID } from 'node:crypto'
import { longestLine } from '@quavella/qv_api_client/contract/fields'
import { journalCalls, snapshotCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { User } from '../accounts/User.ts'
import { TestStudio } from '../testing/TestStudio.ts'
import { Journal } from './Journal.ts'
import { Snapshots } from './Snapshots.ts'

const studio = new TestStudio()
let ada: Awaited<ReturnType<TestStudio['signIn']>>
beforeAll(async () => {
  ada = await studio.signIn('ada')
})
afterAll(() => studio.close())

async function makeProject(projectId: string) {
  // Creating the project writes entry 1, so the first entry that a test saves gets number 2.
  await ada.post(projectCalls.create.path, { id: projectId, title: projectId, opData: '[]' })
  const entry = (clientUuid: string, changes: object = {}) => ({
    projectId,
    sequenceNo: 0,
    opData: `[{"type":"Step","id":"${clientUuid}"}]`,
    clientUuid,
    name: 'Step',
    externalUserId: ada.user.id,
    ...changes,
  })
  const save = (...entries: object[]) =>
    ada.post(pathTo(journalCalls.save.path, { projectId }), { connectionKey: '', entries, publish: false })
  const load = async (minSequenceNo: number, maxSequenceNo: number, count: number) => {
    const query = { minSequenceNo, maxSequenceNo, count }
    const texts = Object.fromEntries(Object.entries(query).map(([name, value]) => [name, String(value)]))
    return ada.get(pathTo(journalCalls.entries.path, { projectId }), texts)
  }
  return { entry, save, load }
}
const numbers = (response: { json(): { sequenceNo: number }[] }) =>
  response.json().map(({ sequenceNo }) => sequenceNo)

test('numbers entries without gaps; a repeated save changes nothing', async () => {
  const { entry, save, load } = await makeProject('numbered')
  const first = await save(entry('a'), entry('b'))
  expect(first.json()).toMatchObject([
    { sequenceNo: 2, clientUuid: 'a', name: 'Step', opData: entry('a').opData, user: { username: 'ada' } },
    { sequenceNo: 3, clientUuid: 'b' },
  ])
  expect((await save(entry('a'), entry('b'))).json()).toEqual(first.json())
  // `b` and `a` keep their numbers 3 and 2. The first `c` becomes 4, and the second finds it
  // within the same transaction, so a UUID sent twice in one save is stored once.
  expect(numbers(await save(entry('b'), entry('c'), entry('a'), entry('c')))).toEqual([3, 4, 2, 4])
  expect((await save()).json()).toEqual([])
  expect(numbers(await load(1, 4294967296, 1000))).toEqual([1, 2, 3, 4])
})

test('answers the newest entries of a range in ascending order', async () => {
  const { entry, save, load } = await makeProject('paged')
  expect((await load(2, 9, 10)).json()).toEqual([])
  // These nine get the numbers 2 to 10.
  await save(...Array.from({ length: 9 }, (_, index) => entry(`e${index}`)))
  expect(numbers(await load(1, 4294967296, 1))).toEqual([10])
  // The limit counts from the upper end: of 3 to 8 it takes 8, 7, 6 and 5, which are then turned
  // round.
  expect(numbers(await load(3, 8, 4))).toEqual([5, 6, 7, 8])
  expect((await load(1, 10, -1)).statusCode).toBe(400)
})

test('refuses a save as a whole', async () => {
  const { entry, save, load } = await makeProject('refused')
  const cases: [object, number][] = [
    [{ projectId: 'numbered' }, 400],
    [{ opData: '{"type":"Step"}' }, 400],
    [{ opData: '[1]' }, 400],
    [{ opData: '[{' }, 400],
    [{ opData: [{}] }, 400],
    [{ opData: `[{"type":"Step","deep":${'['.repeat(20_000)}${']'.repeat(20_000)}}]` }, 400],
    [{ clientUuid: "x'; DROP TABLE journal" }, 400],
    [{ externalUserId: ada.user.id + 1 }, 403],
  ]
  // A good entry goes ahead of the bad one each time. If entries were stored one by one, it would
  // show up in the last check, which finds nothing but entry 1.
  for (const [changes, status] of cases) {
    // The changes stand on both sides so that a failure shows which case it was.
    expect([changes, (await save(entry('good'), entry('bad', changes))).statusCode]).toEqual([
      changes,
      status,
    ])
  }
  expect(numbers(await load(1, 9, 9))).toEqual([1])
})

test('keeps long entries', async () => {
  const { entry, save } = await makeProject('long')
  // 3 million characters, but 6 million bytes in UTF-8. That is long for one entry and still far
  // below the room that a member has.
  const opData = JSON.stringify([{ type: 'Step', text: 'ä'.repeat(3_000_000) }])
  expect((await save(entry('long', { opData }))).json()[0].opData).toBe(opData)
})

test('takes all work on a very large song, and no more from whoever stuffs it', async () => {
  const { entry, save, load } = await makeProject('large')
  const eve = await studio.createUser('eve')
  const journal = new Journal(studio.database)
  // Appends directly, so that eve needs no session and the bodies of requests set no limit.
  const write = (user: User, bytes: number, count: number) => {
    const opData = JSON.stringify([{ type: 'SetProjectTitle', title: 'x'.repeat(bytes) }])
    const entries = Array.from({ length: count }, () => ({ clientUuid: randomUUID(), name: '', opData }))
    return journal.append('large', user, entries).stored.length
  }
  // 14 entries of 7 MB make 98 MB, just below the 100 MB for long commands of one member. One more
  // would make 105 MB, and the error undoes its transaction.
  write(eve, 7_000_000, 14)
  expect(() => write(eve, 7_000_000, 1)).toThrow('too much')
  // Commands of up to 1000 bytes skip the check, so eve can go on with small edits although her
  // room is nearly used up.
  expect(write(eve, 500, 1)).toBe(1)
  // As when somebody changes the tempo of 2,000 regions again and again.
  expect(write(ada.user, 1_400_000, 50)).toBe(50)
  // Entry 1, then 15 by eve and 50 by ada, whose 70 MB are counted apart from eve's: the next is
  // 67.
  expect(numbers(await save(entry('short')))).toEqual([67])
  // Read from the newest down, the short entry and five of 1.4 MB come to 7 MB. A sixth would pass
  // the 8 MB that are read at once, so 61 is left out.
  expect(numbers(await load(1, 67, 1000))).toEqual([62, 63, 64, 65, 66, 67])
  // Entry 3 has 7 MB, and 2 would make it 14. The newest one is answered in any case, or a reader
  // could get stuck before a long entry.
  expect(numbers(await load(1, 3, 1000))).toEqual([3])
})

test('keeps an edit that is called after the longest name', async () => {
  const { entry, save } = await makeProject('renamed')
  // The name of an edit may quote a whole track name, so its limit has to be higher than that of a
  // single line.
  const name = `Undo Rename track to ${'ä'.repeat(longestLine)}`
  expect((await save(entry('renaming', { name }))).json()).toMatchObject([{ name }])
})

test('answers snapshots once there are some', async () => {
  const projectId = 'pictured'
  await makeProject(projectId)
  const list = () =>
    ada.get(pathTo(snapshotCalls.list.path, { projectId }), {
      minSequenceNo: '1',
      maxSequenceNo: '9',
      count: '1',
    })
  const latest = (maxSequenceNo: string, options?: { readonly orNull: '1' }) =>
    ada.get(pathTo(snapshotCalls.latestData.path, { projectId }), { maxSequenceNo, ...options })
  expect((await list()).json()).toEqual([])
  // With entry 1 alone the route does not wait for a first snapshot, so this is answered at once.
  expect((await latest('9')).json()).toMatchObject({ name: 'NotFoundException' })
  expect((await latest('9', { orNull: '1' })).json()).toBeNull()
  const url = pathTo(snapshotCalls.makeLatest.path, { projectId })
  const byLeavingPage = { 'x-authtoken': '', 'x-project-access-token': '' }
  expect((await ada.request({ method: 'POST', url, headers: byLeavingPage })).json()).toEqual({})
  const byStranger = { 'x-authtoken': 'wrong' }
  expect((await ada.request({ method: 'POST', url, headers: byStranger })).statusCode).toBe(403)

  const snapshots = new Snapshots(studio.database)
  // A snapshot without data is listed, but cannot be opened: the size of its data is null in SQL,
  // which meets no limit.
  snapshots.keep(projectId, 1, null)
  expect((await list()).json()).toMatchObject([{ projectId, sequenceNo: 1 }])
  expect((await latest('9')).statusCode).toBe(404)
  snapshots.keep(projectId, 4, '{"version":4}')
  // The first snapshot of a number stays, so the data read below is still version 4.
  snapshots.keep(projectId, 4, '{"version":"other"}')
  snapshots.keep(projectId, 7, '{}')
  expect((await latest('6')).json()).toEqual({ projectId, sequenceNo: 4, data: '{"version":4}' })
  expect((await list()).json()).toMatchObject([{ sequenceNo: 7 }])
})
