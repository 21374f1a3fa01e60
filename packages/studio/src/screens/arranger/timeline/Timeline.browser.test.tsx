import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { SetBpm } from '@quavella/acp/project_management/commands/projectCommands'
import { RemoveTrack, SetTrackMute } from '@quavella/acp/project_management/commands/trackCommands'
import { audioContent } from '@quavella/acp/user_audio/audioContent'
import { INumRange } from '@quavella/qparam/INumRange'
import { BufferAudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Preset } from '@quavella/qproject/presets/Preset'
import type { Project } from '@quavella/qproject/project/Project'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { PeakData } from '../../../song/peaks/PeakData.ts'
import { SetPeakData } from '../../../song/peaks/PeakDataState.ts'
import {
  CompositionAreaState,
  SetJamRegionId,
  SetSelectedTrack,
} from '../../../song/workspace/CompositionAreaState.ts'
import { selectTrack, setSelectedTrackAndRegion } from '../../../song/workspace/composition_area_commands.ts'
import {
  PopStudioEditor,
  PushStudioEditor,
  SetStudioSheet,
  StudioState,
} from '../../../song/workspace/StudioState.ts'
import { fingers, middleOf, swipe } from '../../../testing/fingers.ts'
import { notes, openSong, recording } from '../../../testing/studioStore.ts'
import { followInputMethod } from '../../../ui/gestures/followInputMethod.ts'
import { easeInQuad, easeOutQuad } from '../../../ui/motion/curves.ts'
import { SplitView } from '../../../ui/split_view/SplitView.tsx'
import { StoreContext } from '../../../ui/store/useSubState.ts'
import { CompositionAreaContainer } from './CompositionAreaContainer.tsx'
import { contentOf } from './contentOf.ts'
import { Timeline } from './Timeline.ts'
import { TimelineActions } from './TimelineActions.ts'
import type { TrackRow } from './trackRows.ts'

const twoTracks: Parameters<typeof openSong>[0] = {
  a: { a1: notes(), a2: notes({ startBeat: 6, length: 8, dataEndBeat: 2 }) },
  b: { b1: notes({ startBeat: 2 }) },
}

/** 400 px wide for 10 seconds: a beat is 20 px wide, the first one stands in the middle. */
async function openTimeline(tracks = twoTracks) {
  const song = await openSong(tracks)
  const { store, audioController } = song
  await audioController.resume()
  const timeline = new Timeline(contentOf(store.rootStateStream.value))
  const ended: string[] = []
  const endTool = async () => void ended.push(store.get(StudioState).studioSheet ?? '')
  const haltAt = async (seconds: number) => {
    timeline.showTime(seconds)
    await audioController.pause()
    await audioController.setTimelinePosition(seconds, { ignoreIfOutsideCycle: false })
  }
  const actions = new TimelineActions({ store, haltAt, endTool })
  let renders = 0
  const screen = await render(
    <StoreContext value={store}>
      <div style={{ position: 'fixed', inset: '0 auto auto 0', width: 400, height: 400 }}>
        <SplitView
          controller={timeline.editor}
          top={
            <CompositionAreaContainer
              timeline={timeline}
              actions={actions}
              iconOf={() => {
                renders++
                return 'music'
              }}
              onTapOutside={() => void actions.selectTrack(undefined)}
            />
          }
          bottom={undefined}
        />
      </div>
    </StoreContext>,
  )
  await expect.poll(() => timeline.width).toBe(400)
  const read = () => store.rootStateStream.value
  const rowOf = (trackId: string) => {
    const row = timeline.tracks.rows.find(({ track }) => track.id === trackId)
    return row ? row.top + row.height / 2 : Number.NaN
  }
  const tap = async (beat: number, trackId: string) => {
    await fingers([timeline.xOf(beat), rowOf(trackId)])
    await fingers()
  }
  const selection = () => {
    const { selectedTrackId, selectedRegionId } = read().get(CompositionAreaState)
    return [selectedTrackId, selectedRegionId, read().get(StudioState).studioSheet]
  }
  const seconds = () => read().get(AudioState).transportState.lastKnownPosition
  return { ...song, timeline, screen, rowOf, tap, selection, seconds, ended, countRenders: () => renders }
}

test('a touch selects a track, the next one a region, one beside them nothing', async () => {
  const { tap, selection, timeline } = await openTimeline()
  await tap(1, 'a')
  await expect.poll(selection).toEqual(['a', undefined, 'trackInspector'])
  await tap(1, 'a')
  await expect.poll(selection).toEqual(['a', 'a1', 'regionInspector'])
  await tap(3, 'b')
  await expect.poll(selection).toEqual(['b', undefined, 'trackInspector'])
  await fingers([200, timeline.height - 5])
  await fingers()
  await expect.poll(selection).toEqual([undefined, undefined, undefined])
})

test('tools open at the edge that they move, after the tool before them has ended', async () => {
  const { store, tap, selection, seconds, screen, rowOf, timeline, ended } = await openTimeline()
  await fingers([timeline.xOf(8), rowOf('a')])
  await expect.poll(selection).toEqual(['a', 'a2', 'moveTool'])
  await fingers()
  await screen.getByTestId('trim-start-handle').click()
  await expect.poll(selection).toEqual(['a', 'a2', 'trimStartTool'])
  expect(seconds()).toBe(3)
  // The region repeats two beats four times.
  await screen.getByTestId('trim-end-handle').click()
  await expect.poll(selection).toEqual(['a', 'a2', 'trimEndTool'])
  expect(seconds()).toBe(4)
  await screen.getByTestId('floating-repeat-button').click()
  await expect.poll(selection).toEqual(['a', 'a2', 'repeatTool'])
  expect(seconds()).toBe(7)
  expect(ended).toEqual(['', 'moveTool', 'trimStartTool', 'trimEndTool'])
  await tap(12, 'b')
  await expect.poll(selection).toEqual(['b', undefined, 'trackInspector'])
  // One that doesn't repeat yet does so up to the next bar.
  await store.perform(setSelectedTrackAndRegion('b', 'b1'))
  await screen.getByTestId('floating-repeat-button').click()
  await expect.poll(selection).toEqual(['b', 'b1', 'repeatTool'])
  expect(seconds()).toBe(4)
})

test.each([
  ['trim-start-handle', 'trimStartTool', 5],
  ['trim-end-handle', 'trimEndTool', 6],
  ['floating-repeat-button', 'repeatTool', 7],
  ['cycle-handle-end', 'cycleEndTool', 8],
] as const)(
  'whoever rests on the %s pulls on with its tool, and whoever pulls at once only scrolls',
  async (handle, tool, beat) => {
    const { store, audioController, timeline, screen, selection } = await openTimeline({
      a: { a1: notes({ startBeat: 5, length: 2, dataEndBeat: 1 }) },
    })
    await audioController.setCycleState(new CycleState({ enabled: true, rangeBeats: new INumRange(0, 8) }))
    await store.perform(setSelectedTrackAndRegion('a', 'a1'))
    timeline.showTime(2)
    const button = screen.getByTestId(handle)
    await expect.element(button).toBeVisible()
    const [x, y] = middleOf(button.element())
    await Promise.all([fingers([x, y]), fingers([x - 48, y])])
    expect(timeline.horizontal.offset).toBeCloseTo(120)
    // So that it flings nothing.
    await new Promise((resolve) => setTimeout(resolve, 200))
    await fingers()
    expect([timeline.horizontal.isScrolling, selection()[2]]).toEqual([false, undefined])

    const [restX] = middleOf(button.element())
    await fingers([restX, y])
    await expect.poll(() => selection()[2]).toBe(tool)
    expect(timeline.horizontal.offset).toBe(beat * 20)
    await fingers([restX - 48, y])
    expect(timeline.horizontal.offset).toBeCloseTo(beat * 20 + 40)
    await fingers()
    expect(selection()[2]).toBe(tool)
  },
)

test('the move tool goes over to another region that is pressed long', async () => {
  const { selection, rowOf, timeline, ended } = await openTimeline()
  for (const [trackId, regionId, beat] of [
    ['a', 'a2', 8],
    ['b', 'b1', 3],
  ] as const) {
    await fingers([timeline.xOf(beat), rowOf(trackId)])
    await expect.poll(selection).toEqual([trackId, regionId, 'moveTool'])
    await fingers()
  }
  expect(ended).toEqual(['', 'moveTool'])

  // A finger that rests first moves the region all the same.
  const place = [timeline.xOf(3), rowOf('b')] as const
  await fingers(place)
  await new Promise((resolve) => setTimeout(resolve, 600))
  await fingers([place[0] - 60, place[1]])
  expect(timeline.horizontal.offset).toBeGreaterThan(40)
  await fingers()
})

test('a touch on the ruler meets no track that has scrolled below it', async () => {
  const { store, timeline, tap } = await openLongList()
  timeline.tracks.scroller.jumpTo(61)
  expect(timeline.tracks.rowAt(12)?.track.id).toBe('0')
  const selected = new Set<string | undefined>()
  store.rootStateStream.subscribe((root) => selected.add(root.get(CompositionAreaState).selectedTrackId))
  await fingers([100, 12])
  await fingers()
  await tap(1, '3')
  await expect.poll(() => [...selected]).toEqual([undefined, '3'])
})

test('the ends of the cycle open their tools, also while the song plays inside it', async () => {
  const { store, audioController, selection, seconds, screen } = await openTimeline()
  const handle = screen.getByTestId('cycle-handle-end')
  await expect.element(handle).not.toBeVisible()
  await audioController.setCycleState(new CycleState({ enabled: true, rangeBeats: new INumRange(0, 4) }))
  await audioController.play()
  await handle.click()
  await expect.poll(selection).toEqual([undefined, undefined, 'cycleEndTool'])
  expect(seconds()).toBe(2)
  expect(store.get(AudioState).transportState.playing).toBe(false)
})

test('scrolls both ways and zooms around the playhead without a render', async () => {
  const { store, timeline, rowOf, countRenders } = await openTimeline()
  await store.perform(new SetBpm({ newBpm: 60 }))
  await expect.poll(() => timeline.pixelsPerBeat).toBe(40)
  const renders = countRenders()
  const y = rowOf('a')
  const steps = (x: number, down: number) =>
    [0, 10, 20, 40, 60, 80].map((way) => [300 + way * x, y + way * down] as const)
  await swipe(steps(-1, 0.1), 100)
  await expect.poll(() => timeline.horizontal.isScrolling).toBe(false)
  const { seconds } = timeline
  expect(seconds).toBeGreaterThan(1.5)
  expect(timeline.tracks.scroller.offset).toBe(0)

  await fingers([150, y], [250, y])
  await fingers([100, y], [300, y])
  await expect.poll(() => timeline.pixelsPerBeat).toBe(80)
  await fingers()
  expect(timeline.seconds).toBeCloseTo(seconds)
  expect(countRenders()).toBe(renders)
})

test('keys scroll through time by steps of the grid, say where that leads, and zoom', async () => {
  const { timeline, screen } = await openTimeline()
  const slider = screen.getByRole('slider', { name: 'Timeline' })
  slider.element().focus()
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{ArrowRight}{ArrowLeft}')
  await expect.element(slider).toHaveAttribute('aria-valuetext', '1 s')
  await userEvent.keyboard('=')
  await expect.poll(() => timeline.viewport.viewportInSeconds).toBe(8)
  // Zooming has ended the scroll before it.
  await userEvent.keyboard('{ArrowRight}')
  await expect.element(slider).toHaveAttribute('aria-valuetext', '1.5 s')
  await userEvent.keyboard('-')
  await expect.poll(() => timeline.viewport.viewportInSeconds).toBe(10)
  // The last region ends at beat 14.
  await userEvent.keyboard('{End}')
  await expect.element(slider).toHaveAttribute('aria-valuetext', '7 s')
  await userEvent.keyboard('{Home}{ArrowLeft}')
  await expect.element(slider).toHaveAttribute('aria-valuetext', '0 s')
  await expect.poll(() => timeline.horizontal.isScrolling).toBe(false)
})

test('keys count from where the timeline is going', async () => {
  const { timeline, screen } = await openTimeline()
  const slider = screen.getByRole('slider', { name: 'Timeline' })
  slider.element().focus()
  // Beats lie 20 px apart.
  void timeline.horizontal.animateTo(200, 60_000, (share) => share)
  await userEvent.keyboard('{ArrowRight}')
  await expect.poll(() => timeline.horizontal.offset).toBe(220)

  const arrival = Promise.withResolvers<void>()
  timeline.arrival = arrival.promise
  await userEvent.keyboard('{ArrowRight}{ArrowRight}')
  await expect.poll(() => timeline.horizontal.isScrolling).toBe(false)
  expect(timeline.horizontal.offset).toBe(220)
  timeline.horizontal.jumpTo(400)
  arrival.resolve()
  await expect.poll(() => timeline.horizontal.offset).toBe(440)
})

test('the regions of the selected track are buttons, which show while one has the focus', async () => {
  const { store, screen, selection } = await openTimeline()
  await store.perform(new SetTrackMute({ trackId: 'a', mute: true }))
  const track = screen.getByRole('button', { name: 'a, muted' })
  await expect.element(track).toBeVisible()
  track.element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.poll(selection).toEqual(['a', undefined, 'trackInspector'])
  const regions = screen.getByRole('button', { name: / s$/ })
  const list = regions.first().element().closest('ul') as HTMLElement
  const isInSight = () => getComputedStyle(list).clipPath === 'none'
  expect(regions.elements().map(({ textContent }) => textContent?.split(', ')[1])).toEqual(['0 s', '3 s'])
  expect(isInSight()).toBe(false)
  await userEvent.keyboard('{Tab}{Tab}')
  expect(isInSight()).toBe(true)
  await userEvent.keyboard('{Enter}')
  await expect.poll(selection).toEqual(['a', 'a2', 'regionInspector'])
})

test('the selected track has the focus back when that was in a sheet that closes', async () => {
  const { store, tap, selection, screen } = await openTimeline()
  onTestFinished(followInputMethod())
  await tap(3, 'b')
  await expect.poll(selection).toEqual(['b', undefined, 'trackInspector'])
  const header = screen.container.querySelector<HTMLElement>('[data-track=b] button')
  expect(document.activeElement).toBe(document.body)
  await store.perform(selectTrack().andThen(new SetStudioSheet(undefined)))
  await expect.poll(() => document.activeElement === header).toBe(true)
  // Only those who work with keys see it.
  const ring = () => getComputedStyle(header as HTMLElement).outlineStyle
  expect(ring()).toBe('none')
  await userEvent.keyboard('{Shift}')
  expect(ring()).toBe('solid')
})

test('tabbing through a long list brings each track in sight', async () => {
  const { timeline, screen } = await openLongList()
  screen.container.querySelector<HTMLElement>('[data-track="0"] button')?.focus()
  for (let index = 1; index <= 9; index++) await userEvent.keyboard('{Tab}')
  const { top, height } = timeline.tracks.rows[9] as TrackRow
  expect(top + height).toBeLessThanOrEqual(400 - 60)
  const header = document.activeElement as HTMLElement
  await expect.poll(() => header.getBoundingClientRect().top).toBeCloseTo(top, 0)
})

const lost = ({ audioData }: AudioRegion) =>
  audioData.copy({ blob: new NonLoadedAudioBlob({ ...audioData.blob, failedLoading: true }) })

test('only what can be seen is painted anew', async () => {
  const { store } = await openSong({ ...twoTracks, c: { c1: recording() } })
  const timeline = new Timeline(contentOf(store.rootStateStream.value))
  let changes = 0
  timeline.changes.add(() => changes++)
  const { project } = timeline.shown
  const show = (changed: Project) => timeline.show({ ...timeline.shown, project: changed })
  const c = project.getTrack('c') as Track
  const [region] = c.audioRegions.values as [AudioRegion]
  const showRegion = (changed: AudioRegion) =>
    show(project.modifyTrack(c.copy({ audioRegions: c.audioRegions.set(region.id, changed) })))
  show(project.copy({ version: project.version + 1 }))
  show(project.modifyTrack(c.copy({ softwareInstrumentState: undefined })))
  const blob = BufferAudioBlob.create(9, 1, 48000)
  showRegion(region.copy({ audioData: region.audioData.copy({ blob }) }))
  expect(changes).toBe(0)
  showRegion(region.copy({ audioData: lost(region) }))
  expect(changes).toBe(1)
  showRegion(region.copy({ startBeat: 1 }))
  expect(changes).toBe(2)
  await store.perform(new RemoveTrack({ trackId: 'a' }))
  timeline.show(contentOf(store.rootStateStream.value))
  expect(changes).toBe(3)
})

test('opens where the song stands, though that is known before there is any room', async () => {
  const { store } = await openSong(twoTracks)
  const timeline = new Timeline(contentOf(store.rootStateStream.value))
  timeline.showTime(4)
  timeline.resize(400, 400)
  expect(timeline.seconds).toBe(4)
})

test('below an open editor other tracks fold away, and touches select nothing', async () => {
  const { store, timeline, tap, selection } = await openTimeline()
  await tap(1, 'a')
  await expect.poll(selection).toEqual(['a', undefined, 'trackInspector'])
  await store.perform(new PushStudioEditor('sequencer'))
  timeline.editor.set(1)
  expect(timeline.tracks.rows.map(({ height }) => height)).toEqual([38, 3])
  await tap(3, 'b')
  expect(selection()).toEqual(['a', undefined, 'trackInspector'])
})

test('what a track holds fades while it folds away below an editor, and comes back as that closes', async () => {
  const { store, timeline, screen, rowOf, region } = await openTimeline({ a: {}, b: { b1: recording() } })
  const peaks = PeakData.create().append([new Float32Array(16_000).fill(1)], 0, 8000)
  await store.perform(new SetPeakData(region('b1')?.data.id ?? '', peaks))
  const canvas = screen.container.querySelector('canvas') as HTMLCanvasElement
  const scale = canvas.width / timeline.width
  /** How much waves stand out from their region. */
  const contrast = () => {
    const strip = canvas.getContext('2d')?.getImageData(220 * scale, rowOf('b') * scale, 40 * scale, 1)
    const greens = strip?.data.filter((_, index) => index % 4 === 1) ?? []
    return Math.max(...greens) - Math.min(...greens)
  }
  await expect.poll(contrast).toBeGreaterThan(20)
  await new Promise((resolve) => setTimeout(resolve, 250))
  const full = contrast()
  await store.perform(new SetSelectedTrack('a').andThen(new PushStudioEditor('presetBrowser')))
  const shares: number[] = []
  for (const openness of [0, 0.5, 1, 0.5]) {
    timeline.editor.set(openness)
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
    shares.push(contrast() / full)
  }
  expect(shares).toEqual([1, 0.5, 0, 0.5].map((share) => expect.closeTo(share, 1)))
})

/** Of these tracks five fit on the screen. An editor leaves 138 px, the transport's buttons 60 less. */
const openLongList = () =>
  openTimeline(Object.fromEntries(Array.from({ length: 21 }, (_, i) => [`${i}`, {}])))

test.each([
  { name: 'at the top', scrolled: 0, selected: '2' },
  { name: 'in the middle', scrolled: 400, selected: '8' },
  { name: 'at the bottom', scrolled: 5000, selected: '19' },
  { name: 'after adding loops', scrolled: 400, selected: '8', editor: 'loopBrowser' },
  { name: 'after a jam that went on on another track in sight', scrolled: 400, selected: '8', next: '9' },
  {
    name: 'but for one below, which comes into sight',
    scrolled: 400,
    selected: '8',
    next: '15',
    moved: 263.5,
  },
  {
    name: 'but for one above, which comes into sight',
    scrolled: 400,
    selected: '8',
    next: '3',
    moved: -216.5,
  },
] as const)('when an editor closes, the tracks stand where they stood: $name', async (row) => {
  const { scrolled, selected, editor = 'jam', next = selected, moved = 0 } = { next: undefined, ...row }
  const { store, timeline, screen } = await openLongList()
  const { tracks } = timeline
  const tops = () => tracks.rows.map(({ top }) => top)
  const frame = screen.getByTestId('CompositionAreaScrollView_false').element()
  frame.dispatchEvent(new WheelEvent('wheel', { deltaY: scrolled, cancelable: true }))
  await expect.poll(() => tracks.scroller.isScrolling).toBe(false)
  await store.perform(new SetSelectedTrack(selected))
  const before = tops()
  for (const _ of ['once', 'and again']) {
    await store.perform(new PushStudioEditor(editor))
    await timeline.editor.forwardTo(1, easeOutQuad)
    await store.perform(new SetSelectedTrack(next))
    await expect.poll(() => timeline.height).toBe(150)
    await timeline.editor.backTo(0, easeInQuad)
    await store.perform(new PopStudioEditor())
    await expect.poll(() => timeline.height).toBe(400)
    expect(tops()).toEqual(before.map((top) => top - moved))
  }
})

test('a loop that was added is in sight until one looks elsewhere', async () => {
  const { store, timeline } = await openLongList()
  const { tracks } = timeline
  const isInSight = (trackId: string) => {
    const { top, height } = tracks.rows.find(({ track }) => track.id === trackId) as TrackRow
    return top >= 28 && top + height <= timeline.height - 60
  }
  const useLoopBrowser = async (add?: string) => {
    await store.perform(new PushStudioEditor('loopBrowser'))
    await timeline.editor.forwardTo(1, easeOutQuad)
    await expect.poll(() => timeline.height).toBe(150)
    if (add) {
      await store.perform(new AddTrack('', Preset.empty, TrackType.drums, { trackId: add }))
      timeline.showTrack(add)
    }
    await timeline.editor.backTo(0, easeInQuad)
    await store.perform(new PopStudioEditor())
    await expect.poll(() => timeline.height).toBe(400)
  }
  await useLoopBrowser('loop')
  expect([isInSight('loop'), isInSight('0')]).toEqual([true, false])
  await useLoopBrowser()
  expect(isInSight('loop')).toBe(true)
  tracks.scroller.jumpTo(0)
  await useLoopBrowser()
  expect([isInSight('loop'), isInSight('0')]).toEqual([false, true])
  await useLoopBrowser('another')
  await store.perform(new SetSelectedTrack('another'))
  expect(isInSight('another')).toBe(true)
})

test('names and ruler move in the frame in which the tracks are painted in another size', async () => {
  const { timeline, screen, rowOf } = await openTimeline()
  const header = screen.container.querySelector('[data-track=a]') as HTMLElement
  const middle = () => header.getBoundingClientRect().top + 30
  const before = middle()
  const frame = screen.container.firstElementChild as HTMLElement
  const isPlaced = new Promise<boolean>((resolve) => {
    // Hears of the size after the canvas, in the same frame.
    const size = new ResizeObserver(() => {
      if (timeline.height !== 300) return
      size.disconnect()
      resolve(Math.abs(middle() - rowOf('a')) < 1)
    })
    size.observe(frame)
  })
  frame.style.height = '300px'
  expect(await isPlaced).toBe(true)
  expect(middle()).toBe(before - 50)
})

test('a jam that waits to be saved is lit for a while, and then the timeline rests', async () => {
  const { store, timeline, screen } = await openTimeline()
  await store.perform(new SetJamRegionId('b1'))
  const locator = screen.getByTestId('jam-light')
  const light = locator.element()
  const isThere = () => {
    const { left, width, top, height } = light.getBoundingClientRect()
    return [left, width, top + height / 2].map(Math.round)
  }
  await expect.poll(isThere).toEqual([240, 80, Math.round(timeline.tracks.rows[1]?.top ?? 0) + 30])
  const [sweep] = light.getAnimations({ subtree: true })
  sweep?.finish()
  await expect.element(locator).not.toBeInTheDocument()
  // What has slid to its place.
  await new Promise((resolve) => setTimeout(resolve, 500))
  let frames = 0
  timeline.frames.add(() => frames++)
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(frames).toBe(0)
})

test('the selected track stays in sight while an editor opens and closes', async () => {
  const { store, timeline } = await openLongList()
  const { tracks } = timeline
  tracks.scroller.jumpTo(tracks.scroller.max)
  await store.perform(new SetSelectedTrack('19').andThen(new PushStudioEditor('sequencer')))
  const selected = () => tracks.rows[19] as TrackRow
  const follow = (values: readonly number[]) => {
    for (const value of values) {
      timeline.editor.set(value)
      const { top, height } = selected()
      expect(top).toBeGreaterThanOrEqual(28)
      expect(top + height).toBeLessThanOrEqual(138 + (1 - value) * 262 - 60)
    }
  }
  follow([0.01, 0.3, 0.6, 0.9, 1])
  // Below two others.
  expect(selected().top).toBe(36.5)
  follow([0.9, 0.6, 0.3, 0])
  // Bars of the screen come back, which takes some of the height.
  timeline.resize(400, 250)
  const { top, height } = selected()
  expect(top + height).toBe(250 - 60)
})

test('below an open editor no track reaches under the buttons of the transport', async () => {
  const { store, timeline, screen } = await openLongList()
  await store.perform(new SetSelectedTrack('0').andThen(new PushStudioEditor('sequencer')))
  timeline.editor.set(1)
  const canvas = screen.container.querySelector('canvas') as HTMLCanvasElement
  const scale = canvas.width / timeline.width
  const playheadAt = (y: number) =>
    canvas.getContext('2d')?.getImageData(200 * scale, y * scale, 1, 1).data[3]
  await expect.poll(() => [60, 77, 79, 100].map(playheadAt)).toEqual([255, 255, 0, 0])
})

test('a track that was selected before is still in sight when the device is turned', async () => {
  const { store } = await openLongList()
  await store.perform(new SetSelectedTrack('7'))
  const timeline = new Timeline(contentOf(store.rootStateStream.value))
  timeline.resize(400, 700)
  timeline.resize(700, 300)
  const { top, height } = timeline.tracks.rows[7] as TrackRow
  expect(top + height).toBe(300 - 60)
})

/** Where lights sweep, from side to side, from the top. */
const litPlaces = () =>
  [...document.querySelectorAll('[data-testid=region-light]')].map((light) => {
    const [sweep] = light.getAnimations({ subtree: true })
    const { left, right, top } = light.getBoundingClientRect()
    return sweep?.playState === 'running' ? [left, right, top].map(Math.round) : []
  })

test('recordings shimmer until their waves are here, without a frame of the timeline', async () => {
  const { store, timeline, region } = await openTimeline({
    a: { a1: recording(), a2: recording({ startBeat: 6 }) },
    b: { b1: notes() },
  })
  const top = Math.round(timeline.tracks.rows[0]?.top ?? 0)
  const [first, second] = [
    [200, 279, top],
    [320, 399, top],
  ]
  await expect.poll(litPlaces).toEqual([first, second])
  const countFrames = async () => {
    let frames = 0
    const stop = timeline.frames.add(() => frames++)
    await new Promise((resolve) => setTimeout(resolve, 200))
    stop()
    return frames
  }
  await expect.poll(countFrames).toBe(0)
  const peaks = PeakData.create().append([Float32Array.of(1, 0.5)], 0, 8000)
  await store.perform(new SetPeakData(region('a1')?.data.id ?? '', peaks))
  await expect.poll(litPlaces).toEqual([second])
  timeline.horizontal.jumpTo(20)
  await expect.poll(litPlaces).toEqual([[300, 379, top]])
})

test('of regions that lie on each other there is no more than shows', async () => {
  const pile = Array.from({ length: 300 }, (_, index) => [`a${index}`, recording()])
  const { store, screen } = await openTimeline({
    a: { ...Object.fromEntries(pile), longer: recording({ length: 6 }), last: recording({ startBeat: 8 }) },
  })
  await expect.poll(litPlaces).toHaveLength(2)
  await store.perform(new SetSelectedTrack('a'))
  await expect.element(screen.getByRole('button', { name: 'a, 4 s' })).toBeInTheDocument()
  expect(screen.getByRole('button', { name: /^a, / }).elements()).toHaveLength(3)
})

test('a recording that is lost no longer shimmers, is as pale as what is muted, and is named as such', async () => {
  const { store, screen, timeline, rowOf, region } = await openTimeline({ a: { a1: recording() } })
  await expect.poll(litPlaces).toHaveLength(1)
  await store.perform(audioContent.put(lost(region('a1') as AudioRegion)))
  await expect.poll(litPlaces).toEqual([])
  const canvas = screen.container.querySelector('canvas') as HTMLCanvasElement
  const scale = canvas.width / timeline.width
  const opacity = () => canvas.getContext('2d')?.getImageData(250 * scale, rowOf('a') * scale, 1, 1).data[3]
  await expect.poll(opacity).toBe(128)
  await store.perform(new SetSelectedTrack('a'))
  await expect.element(screen.getByRole('button', { name: 'a, 0 s, content missing' })).toBeInTheDocument()
})

test('a loop that is heard shimmers where it would lie', async () => {
  const { store, timeline } = await openTimeline({
    'preview-loop-track': { 'preview-loop-region': notes() },
  })
  await store.perform(new PushStudioEditor('loopBrowser'))
  timeline.editor.set(1)
  const top = Math.round(timeline.tracks.rows[0]?.top ?? 0) + 1
  await expect.poll(litPlaces).toEqual([[200, 279, top]])
})

test('a jam that goes on on the next track stays in its place', async () => {
  const { store, timeline } = await openLongList()
  await store.perform(new SetSelectedTrack('8').andThen(new PushStudioEditor('jam')))
  timeline.editor.set(1)
  for (const index of [9, 10, 11]) {
    await store.perform(new SetSelectedTrack(`${index}`))
    expect(timeline.tracks.rows[index]?.height).toBeLessThan(38)
    await expect.poll(() => timeline.tracks.rows[index]).toMatchObject({ top: 36.5, height: 38 })
  }
})

test('nothing is left open below the last track when others go', async () => {
  const { store, timeline } = await openLongList()
  timeline.tracks.scroller.jumpTo(timeline.tracks.scroller.max)
  await store.perform(new RemoveTrack({ trackId: '3' }))
  const { top, height } = timeline.tracks.rows.at(-1) as TrackRow
  expect(top + height).toBe(400 - 68.5)
})

test('the loop browser leaves the last tracks in sight, also when one is added', async () => {
  const { store, timeline } = await openLongList()
  await store.perform(new PushStudioEditor('loopBrowser'))
  timeline.editor.set(1)
  for (const trackId of ['20', 'added']) {
    if (trackId === 'added') await store.perform(new AddTrack('', Preset.empty, TrackType.drums, { trackId }))
    expect(timeline.tracks.rows.at(-1)).toMatchObject({ track: { id: trackId }, top: 138 - 68.5 - 3 })
  }
})
