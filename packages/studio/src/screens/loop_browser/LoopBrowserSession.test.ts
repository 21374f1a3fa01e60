import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import type { LoopPlace } from '@quavella/acp/loops/LoopsController'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { SetBpm, SetKey } from '@quavella/acp/project_management/commands/projectCommands'
import { program, pure } from '@quavella/freedux/Command'
import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { INumRange } from '@quavella/qparam/INumRange'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { BehaviorSubject } from 'rxjs'
import { expect, onTestFinished, test, vi } from 'vitest'
import { addRegionByExample } from '../../song/edit/region_editing.ts'
import { LoopBrowserState } from '../../song/loops/LoopBrowserState.ts'
import { previewRegionId, previewTrackId } from '../../song/loops/previewTrack.ts'
import { TransportService } from '../../song/transport/TransportService.ts'
import { hurriedClock } from '../../testing/hurriedClock.ts'
import { connectForTest } from '../../testing/listening.ts'
import { loopNamed } from '../../testing/loops.ts'
import { notes, openSong, recording } from '../../testing/studioStore.ts'
import { AnimationValue } from '../../ui/motion/AnimationValue.ts'
import { contentOf } from '../arranger/timeline/contentOf.ts'
import { Timeline } from '../arranger/timeline/Timeline.ts'
import { type LoopBrowserNeeds, LoopBrowserSession } from './LoopBrowserSession.ts'

/** Fetches what each loop is said to sound like; the loops of this catalogue are all in tempo and key. */
function loopsOf(fetch: (loop: Loop1) => Promise<AudioData | undefined>) {
  const buildAddAudioLoopCommand = async (loop: Loop1, _: unknown, place: LoopPlace) => {
    // Without a length in the place the loop keeps its own, and with one, as for a cycle, it is
    // stretched over that.
    const { trackId, regionId, startBeat, length = loop.lengthInBeats } = place
    // No sound gives a command that changes nothing and yields undefined. A fetch that rejects is
    // not caught here and reaches the session as a failure.
    if (!(await fetch(loop))) return pure(undefined)
    return program(function* () {
      // The track comes first, as the region is then put on it by its id.
      const track = yield* new AddTrack(loop.name, Preset.empty, loop.trackType, { trackId })
      return { track, region: yield* addRegionByExample(recording({ startBeat, length }), trackId, regionId) }
    })
  }
  return {
    getAudioLoopData: fetch,
    buildAddAudioLoopCommand,
  } as unknown as LoopBrowserNeeds['loopsController']
}

/**
 * Opens a song with the given tracks and a connected session on top of it. The catalogue is what a
 * search can find, and the picks are what is recommended. It returns only when the preview track
 * is there, so tests may rely on it.
 */
async function openBrowser(
  tracks: Parameters<typeof openSong>[0] = {},
  { catalogue = [], picks = [] }: { catalogue?: readonly Loop1[]; picks?: readonly Loop1[] } = {},
) {
  const song = await openSong(tracks)
  const { store, audioController } = song
  await audioController.resume()
  // Each loop has a sound unless a test queues another answer, which the very next fetch then uses
  // up.
  const fetch = vi.fn(async (_: Loop1): Promise<AudioData | undefined> => AudioData.unloaded('sound'))
  const reportException = vi.fn()
  const showSnackBar = vi.fn(async () => () => {})
  const transportService = new TransportService()
  const timeline = new Timeline(contentOf(store.rootStateStream.value))
  // Gives the timeline a size to scroll within; the test about long songs counts on the height of
  // 400.
  timeline.resize(400, 400)
  const shown = store.rootStateStream.subscribe((root) => timeline.show(contentOf(root)))
  onTestFinished(() => shown.unsubscribe())
  const browser = new LoopBrowserSession({
    ...song,
    loopsController: loopsOf(fetch),
    errorReportingService: { reportException },
    favouriteLoopsService: {
      favouriteIds: new BehaviorSubject(new Set()),
      refreshFavouriteLoops: async () => {},
    } as never,
    loopRecommendationService: { getLoopRecommendations: async () => picks },
    loopSearchService: {
      loops: new BehaviorSubject(catalogue),
      // Ignores the text. A loop has to have all the chosen tags, and with none chosen the whole
      // catalogue is found.
      search: (_: string, tags: readonly string[]) =>
        catalogue.filter((loop) => tags.every((tag) => loop.tags.includes(tag))),
    } as never,
    snackBarService: { showSnackBar },
    trackingService: { logEvent: vi.fn() },
    transportService,
    addLoop: new AnimationValue({ clock: hurriedClock }),
    timeline,
  })
  const close = connectForTest(browser)
  // In the order of the tracks, with the preview track told by its id and not by its name.
  const names = () =>
    song
      .project()
      .tracks.values.toSorted((a, b) => a.index - b.index)
      .map(({ id, name }) => (id === previewTrackId ? '(preview)' : name))
  const audio = () => store.get(AudioState)
  const heard = () => store.get(LoopBrowserState).previewingLoop?.name
  const state = () => browser.preview.previewed.value.state
  // Only for a loop that is not heard yet, since toggling one that is would stop it. First the
  // store names the loop, and then the preview has to be playing.
  const hear = async (loop: Loop1) => {
    void browser.preview.toggle(loop)
    await expect.poll(heard).toBe(loop.name)
    await expect.poll(state).toBe('playing')
  }
  /** Where the preview shows that the loop would lie. */
  const lane = () => song.spans(previewTrackId)
  // The preview track is added some time after connecting.
  await expect.poll(names).toContain('(preview)')
  // The second argument of each report is its message.
  const failures = () => reportException.mock.calls.map(([, report]) => report)
  return {
    ...song,
    ...{
      browser,
      close,
      fetch,
      showSnackBar,
      timeline,
      transportService,
      names,
      audio,
      heard,
      state,
      hear,
      lane,
      failures,
    },
  }
}

const cycleOver = (start: number, end: number) =>
  new CycleState({ enabled: true, rangeBeats: new INumRange(start, end) })

test('the first loop gives the song its tempo and key, and begins to play', async () => {
  const { browser, hear, names, project, audio, state, store, close } = await openBrowser()
  const loop = loopNamed('Sunrise')
  await hear(loop)
  // Hearing a loop leaves the tempo of the song alone; only adding it below sets 100 and A minor.
  expect(project().isBpmDefault).toBe(true)
  await browser.add(loop)
  expect(names()).toEqual(['Sunrise', '(preview)'])
  expect([project().bpm, project().key?.shortName]).toEqual([100, 'Am'])
  // The cycle now covers the four beats of the loop.
  expect(audio().cycleState).toEqual(cycleOver(0, 4))
  // The song itself plays on with the loop in it, so the preview has to stop or the loop would
  // sound twice.
  expect([audio().transportState.playing, state()]).toEqual([true, 'notPlaying'])
  close()
  // Closing takes the preview track away and leaves the added one.
  await expect.poll(names).toEqual(['Sunrise'])
  expect(store.get(LoopBrowserState).previewingLoop).toBeUndefined()
})

test('a first loop fits the tempo and key that somebody else gives the song while it is fetched', async () => {
  const { browser, fetch, project, names, store } = await openBrowser()
  // Holds back the first sound until the song has been changed by somebody else.
  const arrival = Promise.withResolvers<AudioData>()
  fetch.mockReturnValueOnce(arrival.promise)
  const added = browser.add(loopNamed('Sunrise'))
  // The change has to come after the fetch began, or the loop would be fitted to the new tempo
  // from the start and the test would prove nothing.
  await expect.poll(() => fetch.mock.calls.length).toBe(1)
  const theirs = new AddTrack('Theirs', Preset.empty, TrackType.drums, { trackId: 'theirs' })
  const tune = new SetBpm({ newBpm: 77 }).andThen(new SetKey({ newKey: MusicKey.getByShortName('G') }))
  await store.perform(theirs.andThen(tune), 'persist')
  arrival.resolve(AudioData.unloaded('sound'))
  await added
  expect([project().bpm, project().key?.shortName]).toEqual([77, 'G'])
  // The first sound was fetched for a song without a tempo of its own, so it is fetched again once
  // the tempo is 77 and the key G.
  expect(fetch).toHaveBeenCalledTimes(2)
  expect(names()).toContain('Sunrise')
})

test('a loop lies in the stretch of the playhead, or fills the cycle, and the preview shows where', async () => {
  const { browser, hear, lane, names, spans, project, transportService, audioController } = await openBrowser(
    {
      keys: { a: notes() },
    },
  )
  const trackNamed = (name: string) => project().tracks.values.find((track) => track.name === name)?.id ?? ''
  transportService.updatePosition(4.75)
  // A loop with a tempo of 0 has none to give, so the song still counts as having its default
  // below.
  await browser.add(loopNamed('Riff', { bpm: 0 }))
  expect(spans(trackNamed('Riff'))).toEqual([[8, 12]])
  expect([project().isBpmDefault, names()]).toEqual([true, ['keys', 'Riff', '(preview)']])

  const loop = loopNamed('Beat')
  await hear(loop)
  // Without a cycle the preview is as long as the loop, four beats.
  await expect.poll(lane).toEqual([[0, 4]])
  await audioController.setCycleState(cycleOver(4, 12))
  // The preview follows the cycle without being toggled again, and fills its eight beats with a
  // loop of four.
  await expect.poll(lane).toEqual([[4, 12]])
  await browser.add(loop)
  expect(spans(trackNamed('Beat'))).toEqual([[4, 12]])
  // Once the loop is really there, the region that showed its place is gone, while the preview
  // track may stay.
  await expect.poll(lane).toEqual([])
  expect(project().getRegion(previewRegionId)).toBeUndefined()
})

test('a loop that is added to a long song comes into sight', async () => {
  const { browser, timeline } = await openBrowser(
    Object.fromEntries(Array.from({ length: 20 }, (_, i) => [`${i}`, {}])),
  )
  await browser.add(loopNamed('Beat'))
  const row = timeline.tracks.rows.find(({ track }) => track.name === 'Beat')
  // That is 280 within a view 400 high, so the row is in sight below twenty others.
  expect(row?.top).toBe(400 - 60 - 60)
})

test('one loop is heard at a time, the last one that was touched', async () => {
  const { browser, fetch, heard, hear, state, audioController } = await openBrowser({ keys: { a: notes() } })
  const [slow, quick] = ['Slow', 'Quick'].map((name) => loopNamed(name)) as [Loop1, Loop1]
  const sound = Promise.withResolvers<AudioData>()
  // Meant for the slow loop, which is toggled first; the quick one gets the usual answer at once.
  fetch.mockReturnValueOnce(sound.promise)
  void browser.preview.toggle(slow)
  await hear(quick)
  sound.resolve(AudioData.unloaded('late'))
  await sound.promise
  // The late sound of the slow loop must not take over from the one touched after it.
  expect([heard(), state()]).toEqual(['Quick', 'playing'])

  await audioController.play()
  // Starting the song ends a preview that began while it stood still.
  await expect.poll(heard).toBeUndefined()
  await hear(quick)
  await audioController.pause()
  await audioController.play()
  // A preview that began while the song was playing outlasts a pause and a new start.
  expect(state()).toBe('playing')
  void browser.preview.toggle(quick)
  await expect.poll(heard).toBeUndefined()
  expect(state()).toBe('notPlaying')
})

test('a loop that is heard falls silent when the browser closes', async () => {
  const { audioPreviewController, hear, close } = await openBrowser()
  // The spy only watches; the real preview still starts, and its result can be taken from the
  // call.
  const start = vi.spyOn(audioPreviewController, 'startPreview')
  await hear(loopNamed('Beat'))
  const silent = vi.fn()
  const sound = await start.mock.results[0]?.value
  // The sound is a stream that completes when it ends, which is how silence is noticed.
  sound.subscribe({ complete: silent })
  close()
  await expect.poll(() => silent.mock.calls.length).toBe(1)
})

test('the loop that is heard plays on while others are recommended and looked for', async () => {
  const [beat, line, horns] = ['drums', 'bass', 'horns'].map((tag) =>
    loopNamed(tag, { tags: [tag] }),
  ) as Loop1[]
  const { browser, hear, heard, state } = await openBrowser(
    {},
    { catalogue: [beat, line, horns] as Loop1[], picks: [line, horns] as Loop1[] },
  )
  const results = () => browser.results.value?.map(({ name }) => name)
  await hear(beat as Loop1)
  browser.toggleTag('bass')
  await expect.poll(results).toEqual(['bass'])
  // Tags narrow the results and not the recommendations, so the horns are still there.
  expect(browser.recommendations.value.map(({ name }) => name)).toEqual(['bass', 'horns'])
  // The drums are in neither list by now, yet they go on playing.
  expect([heard(), state()]).toEqual(['drums', 'playing'])
})

test('a loop that can not be had changes nothing but what the user is told', async () => {
  const { browser, fetch, names, project, audio, state, failures, showSnackBar } = await openBrowser()
  const loop = loopNamed('Gone')
  // The first of two ways to fail: the fetch rejects because there is no connection.
  fetch.mockRejectedValueOnce(new OfflineException({ message: '', uri: '', statusCode: 0 }))
  void browser.preview.toggle(loop)
  await expect.poll(failures).toEqual(['Failed to preview loop Gone'])
  expect(showSnackBar).toHaveBeenCalledWith('No internet connection')
  expect([state(), browser.preview.previewed.value.item]).toEqual(['notPlaying', undefined])

  // The second way: the fetch succeeds but has no sound to give.
  fetch.mockResolvedValueOnce(undefined)
  await browser.add(loop)
  // Reports add up over the test, so the first one is still in the list.
  expect(failures()).toEqual(['Failed to preview loop Gone', 'Failed to add loop Gone'])
  expect([names(), project().isBpmDefault, project().key]).toEqual([['(preview)'], true, undefined])
  // The song has not begun to play, and no loop is left marked as being added.
  expect([audio().transportState.playing, browser.addingLoop.value]).toEqual([false, undefined])
})
