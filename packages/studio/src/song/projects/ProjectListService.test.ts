/*
 * Runs ProjectListService against a real store and stubbed services, and lets the tests decide
 * when answers arrive. The helper openList builds both and returns handles: songs is what the stub
 * lists, slow collects the list calls that still wait for an answer, and project is the one
 * promise behind project lookups. Tests of refreshing start a call, let a turn pass so that the
 * request goes out, then release the answer and look at the folders in the store.
 */
import { createProjectStore } from '@quavella/acp/testing/projectStore'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import type { JsonObject } from '@quavella/qutils/json'
import { expect, test, vi } from 'vitest'
import { KeptTake } from '../recording/KeptTake.ts'
import { type Stage, stages } from '../recording/Take.ts'
import type { TakeKeeper } from '../recording/TakeKeeper.ts'
import { FoldersSlice, FoldersState } from './FoldersState.ts'
import { ProjectListService } from './ProjectListService.ts'

/**
 * A timer fires after the pending promise callbacks, so a queued refresh gets as far as its next
 * request.
 */
const nextTurn = () => new Promise((resolve) => setTimeout(resolve))

/** The service answers each call when it is told to, in whatever order. */
async function openList(
  takeKeeper: Pick<TakeKeeper, 'recover'> = { recover: async () => {} },
  data?: JsonObject,
) {
  const store = await createProjectStore(new FoldersSlice())
  const project = Promise.withResolvers<object>()
  /** The titles of those that the service has. */
  const songs = new Map([['p', 'Old']])
  const slow: (() => void)[] = []
  const keepFilesOf = vi.fn(async () => {})
  // One stub stands in for both controllers: refreshing calls keepFilesOf, deleting calls settle.
  const list = new ProjectListService({
    audioEngineService: { store, getController: () => ({ keepFilesOf, settle: async () => {} }) as never },
    defaultJournalApi: { getMaxSequenceNumber: async () => 1, saveJournalEntries: async () => [] },
    defaultSnapshotApi: {
      getLatestSnapshotData: async () => data && { projectId: 'p', sequenceNo: 1, data },
      saveSnapshotInfoForLatestVersion() {},
    },
    foldersApi: {
      getFolderSearchSkeleton1() {
        // Titles are read when the list is asked for, not when it is answered, so an answer may be
        // outdated once it is released.
        const projects = Array.from(songs, ([id, title]) => ({ id, title, lastUpdated: new Date() }))
        const answer = Promise.withResolvers<never>()
        slow.push(() => answer.resolve([{ id: 1, name: '', projects }] as never))
        return answer.promise
      },
      moveProject1: async () => {},
    },
    projectApi: { getProject1: () => project.promise as never },
    projectClient: {
      createLiveCollaborationProject1: async () => 'new',
      deleteProject1: async () => {},
    } as never,
    songPictureService: { keepOnly() {} },
    takeKeeper,
  })
  const titles = () => store.get(FoldersState).defaultFolder?.projects.map((each) => each.title)
  return { list, songs, titles, slow, project, keepFilesOf }
}

test('a list that was asked for earlier does not come back', async () => {
  const { list, songs, titles, slow, keepFilesOf } = await openList()
  const earlier = list.refreshFolderSearchSkeletons()
  await nextTurn()
  songs.set('p', 'New')
  const later = list.refreshFolderSearchSkeletons()
  await nextTurn()
  // In sequence, only one request is open at a time: the first pop answers 'Old', the second
  // 'New'. Were both open at once, pop would release the later one first and 'Old' would end up in
  // the store.
  for (let turn = 0; turn < 2; turn++) {
    slow.pop()?.()
    await nextTurn()
  }
  await Promise.all([earlier, later])
  expect(titles()).toEqual(['New'])
  expect(keepFilesOf).toHaveBeenLastCalledWith(['p'])
})

test('a new song is in the list once, whether or not the list that comes next has it', async () => {
  for (const isKnown of [false, true]) {
    const { list, songs, titles, slow } = await openList()
    if (isKnown) songs.set('new', 'Paper Boats')
    const refresh = list.refreshFolderSearchSkeletons()
    // Adding waits behind the refresh. Where the list has 'new' already, AddProject takes it out
    // before appending it, which leaves one entry.
    await list.createProject('Paper Boats')
    slow.pop()?.()
    await refresh
    await expect.poll(titles).toEqual(['Old', 'Paper Boats'])
  }
})

test('a page waits for the first list, but not for long, and never again', async () => {
  const { list, slow, titles } = await openList()
  // Nothing answers, so the 500 ms timer ends the wait. That refresh stays pending and the next
  // awaitList queues another behind it, hence the two answers below.
  await list.awaitList()
  expect(titles()).toBeUndefined()
  const isReady = list.awaitList()
  for (let turn = 0; turn < 2; turn++) {
    slow.pop()?.()
    await nextTurn()
  }
  await isReady
  expect(titles()).toEqual(['Old'])
  await list.awaitList()
  expect(slow).toEqual([])
})

test('what was asked of a project before a refresh does not count afterwards', async () => {
  const { list, slow, project } = await openList()
  const item = list.fetchProjectListItemData('p')
  const refresh = list.refreshFolderSearchSkeletons()
  await nextTurn()
  slow.pop()?.()
  await refresh
  // The fetch took hold of the item map before the refresh replaced it, so its result lands in the
  // old map, though the caller still gets it.
  project.resolve({ mixStatus: 'ready' })
  expect(await item).toMatchObject({ mixStatus: 'ready' })
  expect(list.getKnownItemData('p')).toBeUndefined()
})

test('a song that an earlier version has stored shows its regions', async () => {
  const region = { v: 1, id: 'r', data_id: 'd', start_beat: 4, length: 8, name: '', muted: false }
  const regions = { r: { ...region, data_start_beat: 0, data_end_beat: 8 } }
  const track = { name: 'Beat', instrument_type: 'd', index: 0, channel_settings: '[]' }
  const stored = { tracks: { a: { ...track, audio_regions: {}, note_regions: regions } } }
  const { list, project: answer } = await openList(undefined, stored)
  answer.resolve({ mixStatus: 'none' })
  const { project } = await list.fetchProjectListItemData('p')
  // Reading falls back to a project without regions when it throws, so a broken migration would
  // show here as an empty list, not as an error.
  expect(project.trackRegions).toMatchObject([{ startBeat: 4, length: 8 }])
})

test.each([true, false])(
  'a mix is asked for again until nothing newer comes (outdated: %s)',
  async (isMixOutdated) => {
    const { list, project } = await openList()
    project.resolve({ mixStatus: 'ready', isMixOutdated })
    const heard = await list.fetchProjectListItemData('p')
    // The stub gives the same answer twice, so identity decides: a kept item is the same object, a
    // new fetch builds another.
    expect((await list.fetchProjectListItemData('p')) !== heard).toBe(isMixOutdated)
  },
)

test('whoever deletes a song also deletes what they sang in it, but for takes that never got there', async () => {
  const files = new MemoryFiles().getProjectStorageManager('ideas').getFileStorage('project')
  const takes = stages.map((stage) => new KeptTake(files, stage, 'p'))
  for (const take of takes) await take.reach(take.id as Stage)
  const { list } = await openList({
    recover: async (_, handle) => {
      for (const take of takes) await handle({} as never, take)
    },
  })
  await list.deleteProject('p')
  const left = async () => (await files.listKeys()).map(({ segments: [, id] }) => id)
  // Deleting does not wait for the takes, hence the polling.
  await expect.poll(left).toEqual(['sung', 'kept'])
})
