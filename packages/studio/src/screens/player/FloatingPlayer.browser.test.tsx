/*
 * Checks the small player in a real browser with a real store, since layout, touches and inert
 * elements are what matter here. Each test gets its helpers from showPlayer, changes the playlist
 * state through them and then looks at the height of the page or at the calls of onOpen.
 */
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
import { makeOthersInert } from '../quick_recording/makeOthersInert.ts'
import { FloatingPlayer } from './FloatingPlayer.tsx'

/**
 * The length is a fraction on purpose of the first test: 93.6 seconds round to 94, which reads
 * 1:34.
 */
const song = {
  project: Project.empty.copy({ id: '1', title: 'Paper Boats' }),
  mixStatus: 'ready',
  mixDuration: 93.6,
  coverPhotoIconUrl: undefined,
}

/** The player below the buttons of a list. */
async function showPlayer() {
  const { store } = await createHistoryStore(new PlaylistSlice())
  const nothing = () => {}
  const open = vi.fn()
  const screen = await render(
    <StoreContext value={store}>
      <div data-testid="all" style={{ display: 'flex', flexDirection: 'column', paddingTop: 200 }}>
        <button type="button">New</button>
        <FloatingPlayer
          player={new AudioPlayerHandler()}
          pictures={{ changes: new Listeners(), get: () => undefined }}
          isTablet={false}
          onStop={nothing}
          onSkip={nothing}
          onOpen={open}
        />
      </div>
    </StoreContext>,
  )
  const play = () =>
    store.perform(new SetCurrentProjectListItem(song).andThen(new SetFloatingPlayerVisible(true)))
  // Only the visibility changes; the current item stays in the store.
  const rest = () => store.perform(new SetFloatingPlayerVisible(false))
  const tapPicture = async () => {
    // Measured at each tap, because the player moves as it opens and closes. The point lies 60
    // pixels in from the right edge, over the lanes and away from the stop button on the left.
    const { right, top } = screen.getByTestId('floating-player-1').element().getBoundingClientRect()
    await fingers([right - 60, top + 40])
    await fingers()
  }
  return { screen, open, play, rest, tapPicture }
}

test('the player of a list takes room only while it shows, says how long the song is, and opens it by a tap on the picture', async () => {
  const { screen, open, play, rest, tapPicture } = await showPlayer()
  const height = () => screen.getByTestId('all').element().clientHeight
  const before = height()
  await play()
  await expect.element(screen.getByText('1:34')).toBeVisible()
  await expect.poll(height).toBeGreaterThan(before + 80)
  await tapPicture()
  await expect.poll(() => open.mock.calls).toEqual([[song]])
  await rest()
  await expect.poll(height).toBe(before)
})

test('behind a recording the player takes no touches, also once its next song has begun', async () => {
  const { screen, open, play, rest, tapPicture } = await showPlayer()
  await play()
  const bringBack = makeOthersInert(screen.getByRole('button', { name: 'New' }).element() as HTMLElement)
  // Hiding and showing makes React set and clear inert on the inner element. The inert that
  // makeOthersInert put further out has to survive this, which it would not if both used the same
  // element.
  await rest()
  await play()
  await tapPicture()
  bringBack()
  expect(open).not.toHaveBeenCalled()
  await tapPicture()
  // Exactly one call shows that this tap arrived and that the earlier one had no late effect.
  await expect.poll(() => open.mock.calls.length).toBe(1)
})
