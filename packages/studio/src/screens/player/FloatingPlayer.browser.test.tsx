import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { Project } from '@quavella/qproject/project/Project'
import { Listeners } from '@quavella/qutils/Listeners'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { AudioPlayerHandler } from '../../song/playlist/AudioPlayerHandler.ts'
import {
  PlaylistSlice,
  SetCurrentProjectListItem,
  SetFloatingPlayerVisible,
} from '../../song/playlist/PlaylistState.ts'
import { fingers } from '../../testing/fingers.ts'
import { StoreContext } from '../../ui/store/useSubState.ts'
import { FloatingPlayer } from './FloatingPlayer.tsx'

const song = {
  project: Project.empty.copy({ id: '1', title: 'Paper Boats' }),
  mixStatus: 'ready',
  mixDuration: 93.6,
  coverPhotoIconUrl: undefined,
}

test('the player of a list takes room only while it shows, says how long the song is, and opens it by a tap on the picture', async () => {
  const { store } = await createHistoryStore(new PlaylistSlice())
  const nothing = () => {}
  const open = vi.fn()
  const screen = await render(
    <StoreContext value={store}>
      <div data-testid="all" style={{ display: 'flex', flexDirection: 'column', paddingTop: 200 }}>
        <FloatingPlayer
          player={new AudioPlayerHandler()}
          pictures={{ changes: new Listeners(), get: () => undefined }}
          onStop={nothing}
          onSkip={nothing}
          onOpen={open}
        />
      </div>
    </StoreContext>,
  )
  const height = () => screen.getByTestId('all').element().clientHeight
  expect(height()).toBe(200)
  await store.perform(new SetCurrentProjectListItem(song).andThen(new SetFloatingPlayerVisible(true)))
  await expect.element(screen.getByText('1:34')).toBeVisible()
  await expect.poll(height).toBeGreaterThan(280)
  const { right, top } = screen.getByTestId('floating-player-1').element().getBoundingClientRect()
  await fingers([right - 60, top + 40])
  await fingers()
  await expect.poll(() => open.mock.calls).toEqual([[song]])
  await store.perform(new SetFloatingPlayerVisible(false))
  await expect.poll(height).toBe(200)
})
