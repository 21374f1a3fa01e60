/*
 * Runs a ProjectListSession on a real store with mocked services and checks which folders and
 * headed groups of songs it finds. The mocked refresh puts the same three folders into the store
 * each time, and read turns the result into short strings that can be compared. The tests cover
 * searching, a folder's own order and a failed refresh. Loading isn't awaited by openList, so each
 * test polls before it goes on.
 */
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import type { FolderSortMode } from '@quavella/qv_api_client/contract/projects'
import { expect, test, vi } from 'vitest'
import { AudioPlayerHandler } from '../../../song/playlist/AudioPlayerHandler.ts'
import { PlaylistSlice } from '../../../song/playlist/PlaylistState.ts'
import { FoldersSlice, FoldersState, SetFolderSearchSkeletons } from '../../../song/projects/FoldersState.ts'
import { connectForTest } from '../../../testing/listening.ts'
import { type ProjectListNeeds, ProjectListSession } from './ProjectListSession.ts'

/**
 * The title serves as the id too, which keeps the expected strings readable. Ages count back from
 * now, so the headings don't depend on the day of the run.
 */
const song = (title: string, daysAgo = 0) => ({
  id: title,
  title,
  lastUpdated: new Date(Date.now() - daysAgo * 24 * 60 * 60 * 1000),
})
/**
 * The first folder acts as the default one: its songs are listed directly, and its name isn't
 * among the folders.
 */
const userFolders = [
  { id: 1, name: 'Own', projects: [song('Old Boats', 9), song('Rain'), song('Paper Boats')] },
  { id: 2, name: 'Boats', projects: [song('a'), song('b', 9), song('c')] },
  { id: 3, name: 'Snow', projects: [song('Ice Boats', 20), song('Skis')] },
]

async function openList(folderId?: number) {
  const { store } = await createHistoryStore(new FoldersSlice(), new PlaylistSlice())
  // Fills the store as the real refresh would, because find takes its folders from there.
  const refreshFolderSearchSkeletons = vi.fn(() => store.perform(new SetFolderSearchSkeletons(userFolders)))
  const showSnackBar = vi.fn()
  const reportException = vi.fn()
  const syncPlaylist = vi.fn()
  // The order of the ids differs from that in userFolders, so a test can tell which of the two was
  // used.
  const folder = (sortMode: FolderSortMode) => ({ sortMode, projectIds: ['c', 'b', 'a'] })
  const services = {
    audioEngineService: { store },
    audioPlayerHandler: new AudioPlayerHandler(),
    errorReportingService: { reportException },
    foldersApi: {
      getFolder1: async () => folder('oldest'),
      // Echoes the new sort mode but leaves the ids as they were. Any change in what read returns
      // is thus due to the mode alone.
      updateFolder1: async (_: number, { sortMode }: { sortMode: FolderSortMode }) => folder(sortMode),
    },
    inviteService: { getInvites: async () => [] },
    playlistPlaybackService: { syncPlaylist },
    projectListService: { refreshFolderSearchSkeletons },
    snackBarService: { showSnackBar },
  } as unknown as ProjectListNeeds
  const session = new ProjectListSession(services, { push: vi.fn(), folderId, isShown: () => true })
  connectForTest(session)
  /** The names of the folders, and the songs below their headings. */
  const read = () => {
    // Computed anew on each call from the current store and list, which is what makes read fit for
    // polling.
    const { folders, groups } = session.find(store.get(FoldersState), session.list.value)
    const songs = groups.map(({ label, projects }) => `${label}: ${projects.map(({ id }) => id).join()}`)
    return [folders.map(({ name }) => name).join(), ...songs]
  }
  return { session, read, refreshFolderSearchSkeletons, reportException, showSnackBar, syncPlaylist }
}

test('the list of all songs begins with the folders, and a search looks into them too', async () => {
  const { session, read, syncPlaylist } = await openList()
  // Rain and Paper Boats are from today, Old Boats is nine days old. Songs in the other folders
  // don't appear without a search.
  await expect.poll(read).toEqual(['Snow,Boats', 'This week: Rain,Paper Boats', 'Last week: Old Boats'])
  session.search('boats')
  // Rain drops out, and Ice Boats comes in from the Snow folder. At twenty days it falls under
  // Older. The search ignores case, and folders are matched by their names.
  expect(read()).toEqual(['Boats', 'This week: Paper Boats', 'Last week: Old Boats', 'Older: Ice Boats'])
  // A search leaves out nothing of what plays next.
  const last = syncPlaylist.mock.lastCall?.[0]
  // Rain and Skis don't match the search, so finding them here shows that the playlist isn't
  // narrowed with the list. The order isn't checked.
  expect(last).toEqual(expect.arrayContaining(['Rain', 'Paper Boats', 'Old Boats', 'Ice Boats', 'Skis']))
})

test('a folder has its own order, with headings only where that has to do with age', async () => {
  const { session, read } = await openList(2)
  // The folder's order c, b, a is kept, and b is nine days old. A heading is therefore repeated
  // when the age changes back: c, then b, then a under This week again.
  await expect.poll(read).toEqual(['', 'This week: c', 'Last week: b', 'This week: a'])
  await session.sort('title')
  // Sorted by title, the songs form a single group with an empty label. They still stand as c, b,
  // a because the order is taken from the answer of the service, not worked out here.
  expect(read()).toEqual(['', ': c,b,a'])
})

test('a refresh that fails is told where there is a list already, clear of its buttons', async () => {
  const { session, refreshFolderSearchSkeletons, reportException, showSnackBar } = await openList()
  // The first load must be over: only then is there a list already, and the single rejection below
  // is sure to hit the second refresh.
  await expect.poll(() => session.list.value.refreshes).toBe(1)
  const offline = new Error('offline')
  refreshFolderSearchSkeletons.mockRejectedValueOnce(offline)
  // Resolves although the request fails, as the session reports the error instead of throwing it.
  await session.refresh()
  expect(reportException).toHaveBeenCalledExactlyOnceWith(offline, expect.any(String))
  const message = expect.objectContaining({ bottomMargin: 144 })
  expect(showSnackBar).toHaveBeenCalledExactlyOnceWith(expect.stringContaining("Couldn't fetch"), message)
  // The failure is kept beside the list, and the count stays at 1 because only refreshes that
  // worked are counted.
  expect(session.list.value).toMatchObject({ failure: offline, refreshes: 1 })
})
