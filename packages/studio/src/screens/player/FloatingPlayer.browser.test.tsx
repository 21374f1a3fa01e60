import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { Project } from '@quavella/qproject/project/Project'
import { Listeners } from '@quavella/qutils/Listeners'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { AudioPlayerHandler } from '../../song/playlist/AudioPlayerHandler.ts'
import {
  PlaylistSlice,
  SetCurrentProjectListItem,
  SetFloatingPlayerVisible,
} from '../../song/playlist/PlaylistState.ts'
import { StoreContext } from '../../ui/store/useSubState.ts'
import { FloatingPlayer } from './FloatingPlayer.tsx'

const song = {
  project: Project.empty.copy({ id: '1', title: 'Paper Boats' }),
  mixStatus: 'ready',
  mixDuration: 93.6,
  coverPhotoIconUrl: undefined,
}

test('the player of a list takes room only while it shows, and says how long the song is as the list does', async () => {
  const { store } = await createHistoryStore(new PlaylistSlice())
  const nothing = () => {}
  const screen = await render(
    <StoreContext value={store}>
      <div data-testid="all" style={{ display: 'flex', flexDirection: 'column', paddingTop: 200 }}>
        <FloatingPlayer
          player={new AudioPlayerHandler()}
          pictures={{ changes: new Listeners(), get: () => undefined }}
          onStop={nothing}
          onSkip={nothing}
          onOpen={nothing}
        />
      </div>
    </StoreContext>,
  )
  const height = () => screen.getByTestId('all').element().clientHeight
  expect(height()).toBe(200)
  await store.perform(new SetCurrentProjectListItem(song).andThen(new SetFloatingPlayerVisible(true)))
  await expect.element(screen.getByText('1:34')).toBeVisible()
  await expect.poll(height).toBeGreaterThan(280)
  await store.perform(new SetFloatingPlayerVisible(false))
  await expect.poll(height).toBe(200)
})
