/*
 * Checks the API client for journals, snapshots, projects and folders against a running service,
 * with a proxy between them that can break single requests. Origins.web points at the proxy, and a
 * test puts faults into its list just before the call that should suffer them. Projects are
 * created with one journal entry, so entries saved by the tests are numbered from 2.
 */
import { Origins } from '@quavella/qapirequest/Origins'
import type { NewEntry } from '@quavella/qv_api_client/contract/journal'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { DefaultJournalApi } from '@quavella/qv_api_client/journals/DefaultJournalApi'
import { DefaultSnapshotApi } from '@quavella/qv_api_client/journals/DefaultSnapshotApi'
import { FoldersApi } from '@quavella/qv_api_client/projects/FoldersApi'
import { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { answer503, cutAfterRequest, cutBeforeRequest, FaultProxy } from '../testing/FaultProxy.ts'
import { clientOf, TestStudio, type Visitor } from '../testing/TestStudio.ts'

const studio = new TestStudio()
let servicePort: number
/**
 * Takes a function because the port is known only once the service listens, which beforeAll sees
 * to before it starts the proxy.
 */
const proxy = new FaultProxy(() => servicePort)

beforeAll(async () => {
  servicePort = Number(new URL(await studio.service.listen({ port: 0 })).port)
  Origins.web = await proxy.listen()
})
afterAll(async () => {
  proxy.close()
  await studio.close()
})

/**
 * Counts over all tests of the file, so that project ids never repeat on the shared service.
 */
let lastProject = 0

async function createProject(visitor: Visitor): Promise<string> {
  const id = `project${++lastProject}`
  await visitor.post(projectCalls.create.path, { id, title: 'Song', opData: '[]' })
  return id
}

/**
 * The sequence number is 0 for each entry, and the real one comes back from the service. The Ü
 * shows whether text beyond ASCII survives the way there and back.
 */
const entry = (projectId: string, clientUuid: string, externalUserId: number): NewEntry => ({
  projectId,
  sequenceNo: 0,
  opData: '[{"type":"SetProjectTitle","title":"Ü"}]',
  clientUuid,
  name: 'Rename',
  externalUserId,
})

// The second case is the hard one: the entries are already stored when the client sends them
// again, so the service must know them by their clientUuid.
test.each([
  ['the request', cutBeforeRequest],
  ['its answer', cutAfterRequest],
  ['the service for a moment', answer503],
])('a save that loses %s stores each entry once, in order', async (_, fault) => {
  // The counter is read before the project is made, so the three cases get saver0, saver1 and
  // saver2.
  const visitor = await studio.signIn(`saver${lastProject}`)
  const projectId = await createProject(visitor)
  const api = new DefaultJournalApi(clientOf(visitor))
  const save = (...uuids: string[]) =>
    api.saveJournalEntries(
      projectId,
      '',
      uuids.map((uuid) => entry(projectId, uuid, visitor.user.id)),
      true,
    )
  // Set after the preparations, so that the fault meets the save. There is only one, and the next
  // attempt gets through.
  proxy.faults = [fault]
  expect(await save('a', 'b')).toMatchObject([{ sequenceNo: 2 }, { sequenceNo: 3 }])
  expect(await save('c')).toMatchObject([{ sequenceNo: 4 }])

  // The creation and three saves make 4, so a repeated entry would show as a higher number.
  expect(await api.getMaxSequenceNumber(projectId)).toBe(4)
  // Both ends of the range count. The operations were sent as a string and come back parsed.
  expect(await api.getAllJournalEntriesUpToSequenceNo(projectId, 2, 4)).toMatchObject([
    { clientUuid: 'a', opData: [{ type: 'SetProjectTitle', title: 'Ü' }], user: { id: visitor.user.id } },
    { clientUuid: 'b' },
    { clientUuid: 'c', name: 'Rename', createdAt: expect.any(Date) },
  ])
})

test('long journals are saved and read whole', async () => {
  const visitor = await studio.signIn('archivist')
  const projectId = await createProject(visitor)
  const api = new DefaultJournalApi(clientOf(visitor))
  const entries = Array.from({ length: 2100 }, (_, index) => entry(projectId, `e${index}`, visitor.user.id))
  const saved = await api.saveJournalEntries(projectId, '', entries, false)
  expect(saved.map(({ clientUuid }) => clientUuid)).toEqual(entries.map(({ clientUuid }) => clientUuid))
  // 2100 entries and the creation make 2101.
  const read = await api.getAllJournalEntriesUpToSequenceNo(projectId, 1, 2101)
  expect(read.map(({ sequenceNo }) => sequenceNo)).toEqual(
    Array.from({ length: 2101 }, (_, index) => index + 1),
  )
  // Without the creation, reading gives exactly what saving returned.
  expect(read.slice(1)).toEqual(saved)
  // A range that ends before it starts is empty, not an error.
  expect(await api.getAllJournalEntriesUpToSequenceNo(projectId, 5, 4)).toEqual([])

  // Four entries of three million characters each, saved one by one, make about 12 MB that a
  // single read has to bring back.
  const title = 'x'.repeat(3_000_000)
  const opData = JSON.stringify([{ type: 'SetProjectTitle', title }])
  for (const id of ['x', 'y', 'z', 'last']) {
    await api.saveJournalEntries(projectId, '', [{ ...entry(projectId, id, visitor.user.id), opData }], false)
  }
  const all = await api.getAllJournalEntriesUpToSequenceNo(projectId, 1, 2105)
  // Compares with 1 up to the length of the list itself, which finds gaps and wrong order but not
  // a cut end. The length check below covers that.
  expect(all.map(({ sequenceNo }) => sequenceNo)).toEqual(Array.from(all.keys(), (index) => index + 1))
  expect(all).toHaveLength(2105)
})

test('refusals come as what they are', async () => {
  const [owner, stranger] = [await studio.signIn('owner'), await studio.signIn('stranger')]
  const projectId = await createProject(owner)
  const journal = new DefaultJournalApi(clientOf(owner))
  // The owner saves an entry that names the stranger as its user, which is refused although the
  // project is the owner's.
  const asOther = [entry(projectId, 'x', stranger.user.id)]
  const failures = [
    journal.saveJournalEntries(projectId, '', asOther, false),
    new ProjectApi(clientOf(stranger)).getProject1(projectId),
    new ProjectApi(clientOf(owner)).getProject1('unknown'),
    new ProjectApi(clientOf(await studio.visitor())).getProject1(projectId),
    journal.getMaxSequenceNumber('..'),
  ]
  // Each failure turns into its name. A call that succeeds would put its result into the list and
  // so fail the comparison.
  const names = await Promise.all(failures.map((failure) => failure.catch((error) => error.name)))
  expect(names).toEqual([
    'AccessDeniedException',
    'AccessDeniedException',
    'NotFoundException',
    'LoginRequiredException',
    'RangeError',
  ])
})

test('projects lie in folders', async () => {
  const visitor = await studio.signIn('librarian')
  const projectId = await createProject(visitor)
  const client = clientOf(visitor)
  const [projects, folders] = [new ProjectApi(client), new FoldersApi(client)]
  expect(await projects.getProject1(projectId, 'my')).toMatchObject({
    id: projectId,
    title: 'Song',
    version: 1,
    mixStatus: 'none',
    owner: { id: visitor.user.id, aadcRestricted: false },
  })

  // The ampersand shows whether the name is encoded properly on its way.
  const { id = 0 } = await folders.createFolder1('Sketches & more')
  await folders.moveProject1(projectId, String(id))
  expect(await folders.updateFolder1(id, { sortMode: 'title' })).toMatchObject({ sortMode: 'title' })
  expect(await folders.getFolder1(id)).toMatchObject({ name: 'Sketches & more', projectIds: [projectId] })
  // The moved project is listed in its new folder and no longer in the first entry.
  expect(await folders.getFolderSearchSkeleton1()).toMatchObject([
    { projects: [] },
    { id, projects: [{ id: projectId, lastUpdated: expect.any(Date) }] },
  ])
})

test('a project without snapshots has none', async () => {
  const visitor = await studio.signIn('photographer')
  const projectId = await createProject(visitor)
  const api = new DefaultSnapshotApi(clientOf(visitor))
  expect(await api.getSnapshotInfos(projectId, 1, 20)).toEqual([])
  expect(await api.getLatestSnapshotData(projectId, 20)).toBeUndefined()
})
