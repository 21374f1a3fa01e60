/*
 * Plays a silent song in a real audio player and drags its timeline, to check that holding pauses
 * the sound and that letting go resumes it from the new place. The second hold is never ended by
 * hand: closing the connection must release it.
 */
import { WavWriter } from '@quavella/acp_platform/audio_files/WavWriter'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Project } from '@quavella/qproject/project/Project'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { AudioPlayerHandler } from '../../creator/playlist/AudioPlayerHandler.ts'
import { SongTimeline } from './SongTimeline.ts'

const mixDuration = 20

test('a song that is held stands still, and goes on from there, also when its picture closes', async () => {
  const player = new AudioPlayerHandler()
  onTestFinished(() => player.pause())
  // One channel at 8,000 samples a second, so 20 seconds are 160,000 samples.
  const silence = WavWriter.encode(BufferAudioBlob.create(mixDuration * 8000, 1, 8000))
  player.setUrl(URL.createObjectURL(silence), { title: 'Silence' })
  // Pages may make sounds once somebody has touched them.
  await userEvent.click(document.body)
  await player.play()

  const item = { project: Project.empty, mixStatus: 'ready', mixDuration, coverPhotoIconUrl: undefined }
  const song = new SongTimeline(
    {
      audioPlayerHandler: player,
      playlistPlaybackService: { async setFloatingPlayerVisibilitySuppressed() {} },
      snackBarService: {
        // Makes a failure fail the test instead of passing as a message.
        showSnackBarAndReportError(_, error) {
          throw error
        },
      },
    },
    item,
  )
  song.timeline.resize(200, 100)
  const close = song.connect()
  const { horizontal } = song.timeline
  const hold = (seconds: number) => {
    horizontal.beginDrag()
    // Drags by the difference to the present offset, so hold(12) means second 12 however far the
    // song has played.
    horizontal.dragBy(seconds * song.timeline.pixelsPerSecond - horizontal.offset)
    expect(player.isPlaying).toBe(false)
  }
  hold(5)
  horizontal.endDrag(0)
  // While the player is paused this is false, which fails the comparison and keeps the poll going.
  await expect.poll(() => player.isPlaying && player.position).toBeGreaterThanOrEqual(5)
  hold(12)
  close()
  await expect.poll(() => player.isPlaying && player.position).toBeGreaterThanOrEqual(12)
  await expect.poll(() => song.isScrubbing).toBe(false)
})
