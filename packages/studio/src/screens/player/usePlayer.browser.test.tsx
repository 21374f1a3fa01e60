/*
 * Checks when a changed list of ids reaches the playback service, using a real store and a mocked
 * sync, with a bare component around the hook.
 */
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { Project } from '@quavella/qproject/project/Project'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { AudioPlayerHandler } from '../../song/playlist/AudioPlayerHandler.ts'
import { PlaylistSlice, SetCurrentProjectListItem } from '../../song/playlist/PlaylistState.ts'
import { StoreContext } from '../../ui/store/useSubState.ts'
import { type PlayerNeeds, usePlayer } from './usePlayer.ts'

test('a list that changes below a folder lets the song of that folder play', async () => {
  const { store } = await createHistoryStore(new PlaylistSlice())
  const syncPlaylist = vi.fn()
  const services = {
    audioPlayerHandler: new AudioPlayerHandler(),
    playlistPlaybackService: { syncPlaylist },
  } as unknown as PlayerNeeds
  function List({ ids }: { ids: readonly string[] }) {
    usePlayer(services, ids)
    return null
  }
  const list = (...ids: string[]) => (
    <StoreContext value={store}>
      <List ids={ids} />
    </StoreContext>
  )
  const play = (id: string) =>
    store.perform(
      new SetCurrentProjectListItem({
        project: Project.empty.copy({ id }),
        mixStatus: 'ready',
        mixDuration: 1,
        coverPhotoIconUrl: undefined,
      }),
    )
  const screen = await render(list('a', 'b'))
  // This id is in neither order of the list, so the reorder that follows must not sync; the one
  // recorded call is from the first render, when nothing played.
  await play('in the folder')
  await screen.rerender(list('b', 'a'))
  expect(syncPlaylist.mock.calls).toEqual([[['a', 'b']]])
  // 'b' belongs to the last list shown, ['b', 'a'], which was remembered though never synced.
  // Taking 'b' out therefore still syncs ['a'].
  await play('b')
  await screen.rerender(list('a'))
  expect(syncPlaylist).toHaveBeenLastCalledWith(['a'])
})
