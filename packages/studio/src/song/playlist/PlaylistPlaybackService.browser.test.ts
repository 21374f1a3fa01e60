/*
 * Plays silent WAV files through the real player of the browser and checks how the playlist, the
 * stored state and the keys of the system act together. The songs, their mixes and their addresses
 * are faked, while AudioPlayerHandler and the store are real. Because playback runs in real time,
 * changes that come from media events are polled. Several tests start one action before another
 * has finished, to check which of them wins.
 */
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { WavWriter } from '@quavella/acp_platform/audio_files/WavWriter'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { FoldersSlice, SetFolderSearchSkeletons } from '../projects/FoldersState.ts'
import type { ProjectListItemData } from '../projects/ProjectListService.ts'
import { AudioPlayerHandler } from './AudioPlayerHandler.ts'
import { PlaylistPlaybackService } from './PlaylistPlaybackService.ts'
import { type PlaylistRepeatMode, PlaylistSlice, PlaylistState } from './PlaylistState.ts'

/**
 * Length of every playable song. Seeking to it ends the song at once, so no test has to wait 20
 * seconds.
 */
const seconds = 20
/**
 * The words in brackets steer the fake service: "not mixed" makes the mix pending, and "empty"
 * gives it a duration of 0.
 */
const songs = ['Ants', 'Bees (not mixed yet)', 'Moths (empty)', 'Cats']

/** The player with these songs in its list. */
async function openPlaylist() {
  const { store } = await createHistoryStore(new PlaylistSlice(), new FoldersSlice())
  const player = new AudioPlayerHandler()
  const silence = URL.createObjectURL(WavWriter.encode(BufferAudioBlob.create(seconds * 8000, 1, 8000)))
  // The audio element belongs to no page that is torn down, so it would play on into the next
  // test.
  onTestFinished(() => player.pause())
  // Pages may make sounds once somebody has touched them.
  await userEvent.click(document.body)
  const playlist = new PlaylistPlaybackService({
    audioEngineService: { store },
    audioPlayerHandler: player,
    errorReportingService: {
      // Makes a reported error surface instead of being swallowed by the fake.
      reportException(error) {
        throw error
      },
    },
    projectListService: {
      fetchProjectListItemData: async (id) =>
        ({
          project: { id, title: id },
          mixDuration: id.includes('empty') ? 0 : seconds,
          mixStatus: id.includes('not mixed') ? 'pending' : 'ready',
        }) as ProjectListItemData,
    },
    streamClient: { download2: async (_format, projectId) => `${silence}#${projectId}` },
  })
  await playlist.syncPlaylist(songs)
  const state = () => store.get(PlaylistState)
  const heard = () => ({
    song: state().currentItem?.project.id,
    isPlaying: player.isPlaying,
    isShown: state().isFloatingPlayerVisible,
  })
  // The mode can only be stepped through, so this steps until the wanted one is reached.
  const repeat = async (mode: PlaylistRepeatMode) => {
    while (state().repeatMode !== mode) await playlist.cycleRepeatMode()
  }
  /** All that there is, in whatever folder. */
  const keep = (...ids: readonly string[]) => {
    const projects = ids.map((id) => ({ id, title: id, lastUpdated: new Date() }))
    return store.perform(new SetFolderSearchSkeletons([{ id: 1, name: '', projects }]))
  }
  return { player, playlist, heard, repeat, keep }
}

test('songs follow each other, but for those that have nothing to hear', async () => {
  const { player, playlist, heard, repeat } = await openPlaylist()
  await playlist.startPlayback('Ants')
  await playlist.skipToAdjacentProject('next')
  // Bees has no finished mix and Moths lasts 0 seconds, so next goes from Ants straight to Cats.
  expect(heard()).toEqual({ song: 'Cats', isPlaying: true, isShown: true })

  // Going back at 3 seconds restarts Cats, while at 2.5 seconds it moves to the song before. The
  // two values enclose the limit closely.
  player.seek(3)
  await playlist.skipToAdjacentProject('previous')
  expect([heard().song, player.position]).toEqual(['Cats', 0])
  player.seek(2.5)
  await playlist.skipToAdjacentProject('previous')
  expect(heard().song).toBe('Ants')

  // Neither start waits for the other; the one asked for last must win.
  await Promise.all([playlist.startPlayback('Ants'), playlist.startPlayback('Cats')])
  expect(heard().song).toBe('Cats')
  await repeat('all')
  player.seek(seconds)
  // Cats is the last song, so repeating all wraps round to the first.
  await expect.poll(heard).toEqual({ song: 'Ants', isPlaying: true, isShown: true })

  await playlist.startPlayback('Cats')
  await repeat('single')
  player.seek(seconds)
  // The seek went to 20, so a position below 10 while playing proves that the song began anew.
  await expect.poll(() => player.isPlaying && player.position < 10).toBe(true)
  expect(heard().song).toBe('Cats')

  await repeat('none')
  player.seek(seconds)
  // At the end of the list the first song becomes current again, but it stays paused and the
  // player is hidden.
  await expect.poll(heard).toEqual({ song: 'Ants', isPlaying: false, isShown: false })
})

test('a song that the list no longer shows plays on in its place; one that is gone stops', async () => {
  const { playlist, heard, keep } = await openPlaylist()
  // The folders must know the new songs before the list names them, since what exists decides
  // whether a song that leaves the list plays on.
  await keep('Ants', 'Bugs', 'Cats', 'Dogs')
  await playlist.syncPlaylist(['Ants', 'Bugs', 'Cats', 'Dogs'])
  await playlist.startPlayback('Bugs')
  await playlist.syncPlaylist(['Ants', 'Cats', 'Dogs'])
  // Bugs has left the list but is still in a folder.
  expect(heard()).toMatchObject({ song: 'Bugs', isPlaying: true })
  // Bugs stood between Ants and Cats. With Cats gone from the list too, its next song is Dogs, and
  // Ants comes before that.
  await playlist.syncPlaylist(['Eels', 'Ants', 'Dogs'])
  await playlist.skipToAdjacentProject('next')
  expect(heard()).toMatchObject({ song: 'Dogs', isPlaying: true })
  await playlist.skipToAdjacentProject('previous')
  expect(heard()).toMatchObject({ song: 'Ants', isPlaying: true })

  // Ants is playing and is now in no folder either, so it stops rather than playing on.
  await keep('Dogs')
  await playlist.syncPlaylist(['Dogs'])
  expect(heard()).toEqual({ song: undefined, isPlaying: false, isShown: false })
})

test('music that is stopped stays so, whatever was about to play', async () => {
  const { player, playlist, heard } = await openPlaylist()
  const silence = { song: undefined, isPlaying: false, isShown: false }
  await playlist.syncPlaylist(['Ants', 'Cats'])
  await playlist.startPlayback('Ants')
  // The stop arrives while the skip is still under way, and the skip must not start Cats
  // afterwards.
  await Promise.all([playlist.skipToAdjacentProject('next'), playlist.stopPlayback()])
  expect(heard()).toEqual(silence)

  // Stops the music from within the call to play, the latest moment at which a stop can come
  // between.
  vi.spyOn(player, 'play').mockImplementationOnce(() => playlist.stopPlayback())
  await playlist.startPlayback('Ants')
  expect(heard()).toEqual(silence)
})

test('a song that is paused can go on, and what was about to play in its place does not begin', async () => {
  const { player, playlist, heard } = await openPlaylist()
  await playlist.startPlayback('Ants')
  // Not awaited, so that the hold falls into the time in which Cats is being prepared.
  const next = playlist.startPlayback('Cats')
  playlist.holdPlayback()
  await next
  await expect.poll(heard).toEqual({ song: 'Ants', isPlaying: false, isShown: false })
  // Plays the element directly, without the playlist. That Ants is heard shows that its source was
  // never exchanged for that of Cats.
  await player.play()
  expect(heard()).toMatchObject({ song: 'Ants', isPlaying: true })
})

// The second address can't be parsed, and the third is blank once trimmed; both fall back to the
// icon of the app. Blank needs its own case, since an empty address would parse against the page's
// base.
test.each([
  ['https://example.org/cover.png', 'https://example.org/cover.png'],
  ['https://[', expect.stringContaining('icon')],
  ['  ', expect.stringContaining('icon')],
])(
  'the lock screen shows a song with its title and a picture, whatever the address of its cover: %s',
  (artwork, src) => {
    new AudioPlayerHandler().setUrl('data:audio/wav,', { title: 'Ants', artwork })
    const { title, artist, album, artwork: pictures } = navigator.mediaSession.metadata as MediaMetadata
    // Artist and album are never set, and MediaMetadata makes them empty strings.
    expect([title, artist, album, pictures.map((picture) => picture.src)]).toEqual(['Ants', '', '', [src]])
  },
)

test('a song that breaks off does not count as playing', async () => {
  const { player } = await openPlaylist()
  player.setUrl('data:audio/mpeg,noise', { title: 'Dogs' })
  // Only an AbortError is swallowed by play, so data that can't be decoded rejects. isPlaying also
  // looks at the error of the element, not just at whether it is paused.
  await expect(player.play()).rejects.toThrow()
  expect(player.isPlaying).toBe(false)
})

test('the keys of a headset start no song that was stopped, or paused for the studio', async () => {
  const keys = new Map<string, MediaSessionActionHandler | null>()
  // Has to be in place before openPlaylist, because the player registers its handlers in its
  // constructor.
  vi.spyOn(navigator.mediaSession, 'setActionHandler').mockImplementation((key, handler) => {
    keys.set(key, handler)
  })
  const { player, playlist, heard } = await openPlaylist()
  // Calls the handler as the browser would when the key is pressed.
  const press = (action: MediaSessionAction) => keys.get(action)?.({ action })
  const pressPlay = () => press('play')
  await playlist.startPlayback('Ants')
  // A plain pause, unlike a hold, leaves the keys working.
  player.pause()
  pressPlay()
  await expect.poll(heard).toMatchObject({ song: 'Ants', isPlaying: true })

  const goOn = playlist.holdPlayback()
  for (const key of ['play', 'nexttrack'] as const) press(key)
  // An ignored key causes no event to poll for, so the test gives a wrong start time to show
  // itself.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(heard()).toMatchObject({ song: 'Ants', isPlaying: false })
  // Ends the hold without resuming; it takes the next press to play.
  goOn()
  pressPlay()
  await expect.poll(heard).toMatchObject({ song: 'Ants', isPlaying: true })

  await playlist.stopPlayback()
  // The play key starts nothing while the player has no source, which is how its stop leaves it.
  pressPlay()
  expect(heard()).toEqual({ song: undefined, isPlaying: false, isShown: false })
})
