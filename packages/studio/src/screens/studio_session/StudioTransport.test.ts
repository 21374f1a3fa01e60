/*
 * Runs the transport against an opened song and an audio controller, and judges it by the playing
 * state, the last known position and the timeline. The first tests cover where play begins and how
 * often positions are published while frames are slow. The others send the song somewhere while
 * the timeline is dragged or the song plays. For those, `connectTransport` sets up a fixed width,
 * so that pixels can be converted to seconds by hand.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import { INumRange } from '@quavella/qparam/INumRange'
import { expect, test } from 'vitest'
import { TransportService } from '../../song/transport/TransportService.ts'
import { PushStudioEditor } from '../../song/workspace/StudioState.ts'
import { connectForTest } from '../../testing/listening.ts'
import { ManualClock } from '../../testing/ManualClock.ts'
import { openSong, recording } from '../../testing/studioStore.ts'
import { contentOf } from '../arranger/timeline/contentOf.ts'
import { Timeline } from '../arranger/timeline/Timeline.ts'
import { StudioTransport } from './StudioTransport.ts'

/**
 * Ends at beat 8. The expected values below count two beats to a second, so that is at 4 seconds.
 */
const take = { voice: { take: recording({ startBeat: 4, length: 4 }) } }

// Play starts over if the last end lies before the position plus 0.05 seconds. From 3 that gives
// 3.05, short of 4, so the song goes on; from 3.99 it gives 4.04, so it starts at 0. An enabled
// cycle is asked first, and an empty song never counts as over.
test.each([
  ['goes on from where the song stands', take, 3, false, 3],
  ['starts over a moment behind the last take', take, 4.01, false, 0],
  ['starts over where next to nothing is left', take, 3.99, false, 0],
  ['begins with the cycle', take, 4.01, true, 1],
  ['stays where it is in an empty song', {}, 4.01, false, 4.01],
])('play %s', async (_, tracks, position, hasCycle, expected) => {
  const { store, audioController } = await openSong(tracks)
  await audioController.resume()
  // In beats: the cycle starts at beat 2, which is the 1 second expected above. Each row sets the
  // range, but just one enables it.
  const range = new INumRange(2, 6)
  await audioController.setCycleState(new CycleState({ enabled: hasCycle, rangeBeats: range }))
  await audioController.setTimelinePosition(position)
  const transport = new StudioTransport({
    store,
    audioController,
    timeline: new Timeline(contentOf(store.rootStateStream.value)),
    transportService: new TransportService(),
    wakelockService: { enable() {}, disable() {} },
  })
  await transport.togglePlay()
  const { playing, lastKnownPosition } = store.get(AudioState).transportState
  expect([playing, lastKnownPosition]).toEqual([true, expected])
  await audioController.pause()
})

// With the 10 ms step and 15 ms of drawing, frames lie 25 ms apart. Below an editor the next frame
// falls into the pause that follows a published one, and the frame after that, 50 ms on, is past
// it. Ten frames thus give five moves.
test.each([
  ['every slow frame', false, 10],
  ['every other slow frame below an editor, and leaves time for fingers', true, 5],
])('the song moves in %s', async (_, hasEditor, expected) => {
  const { store, audioController } = await openSong(take)
  await audioController.resume()
  if (hasEditor) await store.perform(new PushStudioEditor('jam'))
  const transportService = new TransportService()
  const clock = new ManualClock()
  const transport = new StudioTransport({
    store,
    audioController,
    timeline: new Timeline(contentOf(store.rootStateStream.value)),
    transportService,
    wakelockService: { enable() {}, disable() {} },
    clock,
  })
  const disconnect = connectForTest(transport)
  await audioController.play()
  let moves = 0
  const subscription = transportService.transportPositionStream.subscribe(() => moves++)
  // Whatever arrived on subscribing does not count as a move.
  moves = 0
  for (let frame = 0; frame < 10; frame++) {
    clock.advance(10)
    // It is being drawn.
    clock.now += 15
    // Real time, not the manual clock: the transport measures a frame in a `setTimeout`, which has
    // to run before the next frame begins.
    await new Promise((resolve) => setTimeout(resolve, 2))
  }
  expect(moves).toBe(expected)
  subscription.unsubscribe()
  disconnect()
  await audioController.pause()
})

/** 400 px wide for 10 seconds. */
async function connectTransport() {
  const { store, audioController } = await openSong(take)
  await audioController.resume()
  const timeline = new Timeline(contentOf(store.rootStateStream.value))
  // Makes 40 px one second, on which the drags below rely.
  timeline.resize(400, 400)
  const transport = new StudioTransport({
    store,
    audioController,
    timeline,
    transportService: new TransportService(),
    wakelockService: { enable() {}, disable() {} },
    clock: new ManualClock(),
  })
  const disconnect = connectForTest(transport)
  return { store, audioController, timeline, transport, disconnect }
}

test.each([false, true])(
  'a timeline that still moves goes where it is sent (playing: %s)',
  async (playing) => {
    const { store, audioController, timeline, transport, disconnect } = await connectTransport()
    await audioController.setTimelinePosition(3)
    if (playing) await audioController.play()
    timeline.horizontal.beginDrag()
    // Pulls the timeline from 3 to 4 seconds. The expected 0 shows that `moveTo` outweighs the
    // drag.
    timeline.horizontal.dragBy(40)
    await transport.moveTo(0)
    timeline.horizontal.endDrag(0)
    const transportState = () => store.get(AudioState).transportState
    // The end of a drag is handled in a promise the test cannot await, so it polls until the song
    // plays again or rests as before.
    await expect.poll(() => transportState().playing).toBe(playing)
    expect([transportState().lastKnownPosition, timeline.horizontal.isScrolling]).toEqual([0, false])
    await audioController.pause()
    disconnect()
  },
)

test('play begins at what one sees, also while the timeline still glides there', async () => {
  const { store, audioController, timeline, transport, disconnect } = await connectTransport()
  await audioController.setTimelinePosition(1)
  timeline.horizontal.beginDrag()
  // Two seconds further, from 1 to 3. The drag is not ended, so it is the press that has to bring
  // the timeline to rest.
  timeline.horizontal.dragBy(80)
  await transport.togglePlay()
  const { playing, lastKnownPosition } = store.get(AudioState).transportState
  expect([playing, lastKnownPosition, timeline.horizontal.isScrolling]).toEqual([true, 3, false])
  await audioController.pause()
  disconnect()
})

test.each([false, true])('a song rests where a tap on a handle sends it (playing: %s)', async (playing) => {
  const { store, audioController, timeline, transport, disconnect } = await connectTransport()
  await audioController.setTimelinePosition(3)
  if (playing) await audioController.play()
  await transport.haltAt(1)
  const { playing: goesOn, lastKnownPosition } = store.get(AudioState).transportState
  // The timeline is checked as well, because pausing can lead it back to where the song stopped.
  expect([goesOn, lastKnownPosition, timeline.seconds]).toEqual([false, 1, 1])
  disconnect()
})

test('a song that plays in its cycle rests elsewhere at once, and follows whoever pulls on from there', async () => {
  const { store, audioController, timeline, transport, disconnect } = await connectTransport()
  await audioController.setCycleState(new CycleState({ enabled: true, rangeBeats: new INumRange(0, 4) }))
  await audioController.play()
  // Not awaited, so that the drag begins while the halt is still under way. The cycle ends at beat
  // 4, or 2 seconds, so 5 lies outside it.
  const halt = transport.haltAt(5)
  timeline.horizontal.beginDrag()
  timeline.horizontal.dragBy(40)
  await halt
  timeline.horizontal.endDrag(0)
  const transportState = () => store.get(AudioState).transportState
  // One second of dragging on from 5. The song stays paused, as halting also drops the intention
  // to play on after a scroll.
  await expect.poll(() => transportState().lastKnownPosition).toBe(6)
  expect([transportState().playing, timeline.seconds]).toEqual([false, 6])
  disconnect()
})
