/*
 * Checks when a changed list is passed on to the playlist: it is when the current song belongs to
 * it or is a guest, and not when the song comes from elsewhere. Only syncPlaylist and isGuest are
 * stubbed, as show calls nothing else of the service.
 */
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { Project } from '@quavella/qproject/project/Project'
import { expect, test, vi } from 'vitest'
import { AudioPlayerHandler } from '../../song/playlist/AudioPlayerHandler.ts'
import { PlaylistSlice, SetCurrentProjectListItem } from '../../song/playlist/PlaylistState.ts'
import { ListPlayback, type PlayerNeeds } from './ListPlayback.ts'

test('a list that changes below a folder lets the song of that folder play', async () => {
  const { store } = await createHistoryStore(new PlaylistSlice())
  const syncPlaylist = vi.fn()
  const services = {
    audioPlayerHandler: new AudioPlayerHandler(),
    playlistPlaybackService: { syncPlaylist, isGuest: (id: string) => id === 'moved' },
  } as unknown as PlayerNeeds
  const play = (id: string) =>
    store.perform(
      new SetCurrentProjectListItem({
        project: Project.empty.copy({ id }),
        mixStatus: 'ready',
        mixDuration: 1,
        coverPhotoIconUrl: undefined,
      }),
    )
  const list = new ListPlayback(services, store)
  list.show(['a', 'b'])
  await play('in the folder')
  list.show(['b', 'a'])
  expect(syncPlaylist.mock.calls).toEqual([[['a', 'b']]])
  // The list remembered b and a although it did not sync them, so b counts as its own when the
  // list shrinks to a.
  await play('b')
  list.show(['a'])
  expect(syncPlaylist).toHaveBeenLastCalledWith(['a'])
  await play('moved')
  list.show(['a', 'c'])
  expect(syncPlaylist).toHaveBeenLastCalledWith(['a', 'c'])
})
