/*
 * Tests SongTimeline alone, through a PlayerSession and inside the DetailedPlayer, with an actual
 * AudioPlayerHandler that plays silence. The services around it are small stubs. Playing, seeking
 * and painting take their time in a browser, so most results are polled, while those that must
 * hold at once are checked directly.
 */
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { WavWriter } from '@quavella/acp_platform/audio_files/WavWriter'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Project } from '@quavella/qproject/project/Project'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { PeakDataState } from '../../song/peaks/PeakDataState.ts'
import { AudioPlayerHandler } from '../../song/playlist/AudioPlayerHandler.ts'
import { PlaylistSlice } from '../../song/playlist/PlaylistState.ts'
import { connectForTest } from '../../testing/listening.ts'
import { openSong, recording } from '../../testing/studioStore.ts'
import { StoreContext } from '../../ui/store/useSubState.ts'
import { TimelineCanvas } from '../arranger/timeline/TimelineCanvas.tsx'
import { DetailedPlayer } from './DetailedPlayer.tsx'
import type { PlayerNeeds } from './ListPlayback.ts'
import { PlayerSession } from './PlayerSession.ts'
import { SongTimeline } from './SongTimeline.ts'

const mixDuration = 20

const partsWith = (player: AudioPlayerHandler) => ({
  audioPlayerHandler: player,
  playlistPlaybackService: { async setFloatingPlayerVisibilitySuppressed() {} },
  snackBarService: {
    // Throws what is reported to it, so that a failure to play is not merely shown as a message.
    showSnackBarAndReportError(_: string, error: unknown) {
      throw error
    },
  },
  songContentService: { load: async (project: Project) => ({ project, peaks: PeakDataState.empty }) },
  songPictureService: { keepSeen() {} },
})

const itemOf = (project: Project) => ({
  project,
  mixStatus: 'ready',
  mixDuration,
  coverPhotoIconUrl: undefined,
})

const showSong = (player: AudioPlayerHandler, project: Project) =>
  new SongTimeline(partsWith(player), itemOf(project))

async function playSilence() {
  const player = new AudioPlayerHandler()
  onTestFinished(() => player.pause())
  // 20 times 8000 samples in one channel at 8000 per second make 20 seconds, as long as the mix
  // that the items claim.
  const silence = WavWriter.encode(BufferAudioBlob.create(mixDuration * 8000, 1, 8000))
  player.setUrl(URL.createObjectURL(silence), { title: 'Silence' })
  // Pages may make sounds once somebody has touched them.
  await userEvent.click(document.body)
  await player.play()
  return player
}

test('a song that is held stands still, and goes on from there, also when its picture closes', async () => {
  const player = await playSilence()
  const song = showSong(player, Project.empty)
  // With 20 seconds across 200 pixels, a second is 10 pixels wide, so holding at 5 seconds means
  // an offset of 50.
  song.timeline.resize(200, 100)
  const close = connectForTest(song)
  const { horizontal } = song.timeline
  const hold = (seconds: number) => {
    horizontal.beginDrag()
    // dragBy takes a distance, so the current offset is taken off to land on the wanted second
    // wherever the song has got to.
    horizontal.dragBy(seconds * song.timeline.pixelsPerSecond - horizontal.offset)
    expect(player.isPlaying).toBe(false)
  }
  hold(5)
  horizontal.endDrag(0)
  // While the player is paused this yields false, which is no number and fails the comparison, so
  // the poll goes on until the song plays from the right place.
  await expect.poll(() => player.isPlaying && player.position).toBeGreaterThanOrEqual(5)
  hold(12)
  // Closes without endDrag: the cleanup itself has to seek to the held place and start the song
  // again.
  close()
  await expect.poll(() => player.isPlaying && player.position).toBeGreaterThanOrEqual(12)
  // Polled, because the flag is cleared only after play has finished starting.
  await expect.poll(() => song.isScrubbing).toBe(false)
})

test('whoever pauses a song that a finger holds finds it where the finger leaves it', async () => {
  const player = await playSilence()
  const { store } = await createHistoryStore(new PlaylistSlice())
  const services = partsWith(player) as unknown as PlayerNeeds
  const session = new PlayerSession(services, store, itemOf(Project.empty))
  connectForTest(session)
  const { horizontal } = session.timeline
  horizontal.beginDrag()
  // The audio is paused under the finger, yet the session still counts as going, so the next
  // toggle means pause.
  expect([player.isPlaying, session.isGoing.value]).toEqual([false, true])
  // This lets go of the song instead of pausing the player again. The end of the drag then still
  // seeks, but finds no held song to restart.
  session.togglePlay()
  horizontal.endDrag(0)
  expect([player.isPlaying, session.isGoing.value]).toEqual([false, false])
  session.togglePlay()
  await expect.poll(() => session.isGoing.value).toBe(true)
})

test('keys lead through a song, and say where that is', async () => {
  const player = await playSilence()
  // At rest the position changes only through the keys, so what is measured below is their doing.
  player.pause()
  const { store } = await createHistoryStore(new PlaylistSlice())
  const services = partsWith(player) as unknown as PlayerNeeds
  const nothing = () => {}
  const screen = await render(
    <StoreContext value={store}>
      <DetailedPlayer
        services={services}
        isTablet={false}
        item={itemOf(Project.empty)}
        onSkip={nothing}
        onClose={nothing}
        onOpenStudio={nothing}
        onExport={nothing}
        onMove={nothing}
      />
    </StoreContext>,
  )
  const slider = screen.getByRole('slider', { name: 'Timeline' })
  ;(slider.element() as HTMLElement).focus()
  await userEvent.keyboard('{Home}{PageUp}')
  await expect.poll(() => player.position).toBeGreaterThan(1)
  const text = () => slider.element().getAttribute('aria-valuetext')
  // One digit allows a difference of less than 0.05 seconds between the spoken text and the
  // player.
  await expect.poll(() => Number.parseFloat(text() ?? '')).toBeCloseTo(player.position, 1)
})

test('the picture of a song at rest is not painted again and again', async () => {
  const { project } = await openSong({ voice: { verse: recording() } })
  const { timeline } = showSong(new AudioPlayerHandler(), project())
  await render(
    <div style={{ width: 200, height: 100 }}>
      <TimelineCanvas timeline={timeline} />
    </div>,
  )
  // The canvas has to have taken its size first, as that changes the timeline too. The five frames
  // after it let further work settle before counting begins.
  await expect.poll(() => timeline.width).toBe(200)
  const nextFrame = () => new Promise(requestAnimationFrame)
  for (let frame = 0; frame < 5; frame++) await nextFrame()
  let paintings = 0
  timeline.changes.add(() => paintings++)
  for (let frame = 0; frame < 5; frame++) await nextFrame()
  expect(paintings).toBe(0)
})
