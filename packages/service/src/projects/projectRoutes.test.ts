/*
 * Tests the calls for projects and folders, and sharing by invitation, through requests to one
 * studio that all tests use. Ada, bob and eve are signed in once, and what a test creates stays
 * for the next. So the order counts, and a new test needs project ids of its own.
 */
import { collaborationCalls } from '@quavella/qv_api_client/contract/collaboration'
import { journalCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls as calls, folderCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestStudio } from '../testing/TestStudio.ts'

const studio = new TestStudio()
let ada: Awaited<ReturnType<TestStudio['signIn']>>
let bob: typeof ada
let eve: typeof ada

beforeAll(async () => {
  ada = await studio.signIn('ada')
  bob = await studio.signIn('bob')
  eve = await studio.signIn('eve')
})
afterAll(() => studio.close())

/**
 * The journal has to give back this very text, so it is compared as a string.
 */
const opData = '[{"name":"music","type":"SetTemplateKind"}]'
/**
 * Answers the response unchecked, so that a test can also try an id that is taken.
 */
const create = (id: string, title: string, by = ada) => by.post(calls.create.path, { id, title, opData })

/**
 * Works for ada's projects only, and takes the first of bob's invites, so no other may be waiting.
 * Its responses are not checked: a failure shows in the expectations that follow it.
 */
async function share(id: string) {
  const form = new URLSearchParams({ id, recipients: '["bob"]', roles: '' }).toString()
  const headers = { 'content-type': 'application/x-www-form-urlencoded' }
  await ada.request({ method: 'POST', url: collaborationCalls.inviteGroup.path, headers, payload: form })
  const [invite] = (await bob.get(collaborationCalls.myInvites.path)).json()
  await bob.post(collaborationCalls.acceptInvite.path, { invite_id: invite.id })
}

test('a new project has its first journal entry and lies in the root folder', async () => {
  // Quotes and letters beyond ASCII show that a title comes back unchanged.
  expect((await create('P-first_00000000000001', 'Ünï "song"')).json()).toEqual({
    id: 'P-first_00000000000001',
  })
  const project = (
    await ada.get(calls.project.path, { id: 'P-first_00000000000001', view: 'detailed' })
  ).json()
  expect(project).toMatchObject({ title: 'Ünï "song"', version: 1, dataFormat: 3, mixStatus: 'none' })
  expect(project).toMatchObject({ privateDownloadAllowed: true, owner: { username: 'ada', email: '' } })
  const entries = pathTo(journalCalls.entries.path, { projectId: 'P-first_00000000000001' })
  const query = { minSequenceNo: '1', maxSequenceNo: '4294967296', count: '1' }
  expect((await ada.get(entries, query)).json()).toMatchObject([{ sequenceNo: 1, opData }])
  const [root] = (await ada.get(folderCalls.searchSkeleton.path)).json()
  // `toMatchObject` compares the length of arrays too, so ada may have no other project yet. This
  // test has to run before those that create some.
  expect(root.projects).toMatchObject([{ id: 'P-first_00000000000001', owner: { id: ada.user.id } }])

  expect((await create('P-first_00000000000001', 'again', bob)).json()).toMatchObject({
    name: 'ConflictException',
  })
  // Bob's refused attempt carried an entry of its own, which must not end up in ada's journal.
  expect((await ada.get(entries, query)).json()).toHaveLength(1)
})

test('strangers get 403, unknown projects 404, wrong fields 400', async () => {
  await create('guarded', 'Guarded')
  const requests = [
    (id: string) => eve.get(calls.project.path, { id, view: 'my' }),
    (id: string) => eve.put(calls.rename.path, { id, title: 'Mine' }),
    (id: string) => eve.delete(calls.delete.path, { id }),
    (id: string) => eve.post(folderCalls.moveProject.path, { id, destinationFolderId: '1' }),
    (id: string) => eve.get(collaborationCalls.collaborators.path, { id }),
  ]
  for (const request of requests) {
    const answers = await Promise.all(['guarded', 'unknown', '../guarded'].map(request))
    // In the order of the ids: a project without eve as a member, one that does not exist, and an
    // id of the wrong form.
    expect(answers.map(({ statusCode }) => statusCode)).toEqual([403, 404, 400])
  }
  // One operation without the list around it. The 404 below shows that the refusal left no project
  // behind.
  const notOurs = await eve.post(calls.create.path, {
    id: 'x',
    title: 'x',
    opData: '{"type":"SetTemplateKind"}',
  })
  expect(notOurs.json()).toMatchObject({
    name: 'ApiValidationException',
    errors: { opData: [expect.anything()] },
  })
  expect((await eve.get(calls.project.path, { id: 'x', view: 'my' })).statusCode).toBe(404)
})

test('every member may rename; the owner deletes, others leave', async () => {
  await create('shared', 'Shared')
  await share('shared')
  await bob.put(calls.rename.path, { id: 'shared', title: 'Renamed' })
  expect((await ada.get(calls.project.path, { id: 'shared', view: 'my' })).json().title).toBe('Renamed')
  // The same call as the owner's, but for bob it ends only his membership. The project remains,
  // hence 403 and not 404.
  await bob.delete(calls.delete.path, { id: 'shared' })
  expect((await bob.get(calls.project.path, { id: 'shared', view: 'my' })).statusCode).toBe(403)
  // Bob has to be a member again, so that ada's deletion can be seen to take the project out of
  // his folders.
  await share('shared')
  await ada.delete(calls.delete.path, { id: 'shared' })
  expect((await bob.get(calls.project.path, { id: 'shared', view: 'my' })).statusCode).toBe(404)
  expect((await bob.get(folderCalls.searchSkeleton.path)).json()).toMatchObject([{ projects: [] }])
})

test('folders are sorted as they are told, for each user alone', async () => {
  // A user of her own, whose folders hold only what this test puts there.
  const cleo = await studio.signIn('cleo')
  const [root] = (await cleo.get(folderCalls.searchSkeleton.path)).json()
  const folder = (await cleo.post(folderCalls.create.path, { name: ' Demos ' })).json()
  expect(folder).toMatchObject({ name: ' Demos ', sortMode: 'newest', projectIds: [], numberOfProjects: 0 })

  for (const [id, title] of Object.entries({ c1: 'banana', c2: 'Apple', c3: 'Song 10', c4: 'song 9' })) {
    await create(id, title, cleo)
    const move = { id, destinationFolderId: String(folder.id) }
    expect((await cleo.post(folderCalls.moveProject.path, move)).json()).toEqual({
      sourceFolderId: String(root.id),
    })
    // Sets both times to the digit in the id, 3 for "c3", since projects created this quickly
    // could share a millisecond.
    studio.database.run('UPDATE projects SET created = ?2, updated = ?2 WHERE id = ?1', id, Number(id[1]))
  }
  // The first created becomes the last updated, so that `newest` and `created` give different
  // orders.
  studio.database.run("UPDATE projects SET updated = 9 WHERE id = 'c1'")

  // By title that is Apple, banana, song 9, Song 10. Cleo owns all four, so `user` falls back to
  // the latest update and equals `newest`.
  const orders = {
    newest: ['c1', 'c4', 'c3', 'c2'],
    oldest: ['c2', 'c3', 'c4', 'c1'],
    title: ['c2', 'c1', 'c4', 'c3'],
    created: ['c4', 'c3', 'c2', 'c1'],
    user: ['c1', 'c4', 'c3', 'c2'],
  }
  for (const [sortMode, projectIds] of Object.entries(orders)) {
    // Sends no name, and the old one has to survive, spaces included.
    const updated = (await cleo.put(folderCalls.update.path, { folderId: folder.id, sortMode })).json()
    expect(updated).toMatchObject({ sortMode, projectIds, name: ' Demos ' })
  }
  await cleo.put(folderCalls.update.path, { folderId: folder.id, name: 'Ideas' })
  const skeleton = (await cleo.get(folderCalls.searchSkeleton.path)).json()
  expect(skeleton.map(({ name }: { name: string }) => name)).toEqual([root.name, 'Ideas'])
  expect(skeleton[1].projects.map(({ id }: { id: string }) => id)).toEqual(orders.newest)

  expect((await ada.get(folderCalls.folder.path, { id: String(folder.id) })).statusCode).toBe(404)
  // Ada is a member of this project, so the 404 can only come from the folder, which is cleo's.
  const theirs = await ada.post(folderCalls.moveProject.path, {
    id: 'P-first_00000000000001',
    destinationFolderId: String(folder.id),
  })
  expect(theirs.statusCode).toBe(404)
})
