/*
 * Runs AudioController against a store with a small project of one vocals and one drums track, and
 * reads the outcome back from the store. Time is faked, so playing, the end of a take and its
 * processing phase move only when a test advances the clock. The cases cover the cycle, seeking,
 * takes that end, overlap or are refused, and the routing of live input.
 */
import { INumRange } from '@quavella/qparam/INumRange'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { Project } from '@quavella/qproject/project/Project'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAudioStore } from '../../testing/audioStore.ts'
import { RecordingController } from '../recording/RecordingController.ts'
import type { RecordingEvent } from '../recording/RecordingEvent.ts'
import { TrackRoutingState } from '../routing/TrackRoutingState.ts'
import { ComposedPlayheadPositionState } from '../state/ComposedPlayheadPositionState.ts'
import { CycleState } from '../state/CycleState.ts'
import { DeviceUid } from '../state/DeviceDescription.ts'
import { TrackRouting, Wire } from '../state/TrackRouting.ts'
import { AudioController } from './AudioController.ts'

// The fake clock must be in place before a store is opened, since positions are computed from
// timestamps.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const [vocals, drums] = [new TrackChannelId('v'), new TrackChannelId('d')]
const project = Project.empty
  .copy({ id: 'p' })
  .modifyTrack(new Track({ id: 'v', type: TrackType.vocals }))
  .modifyTrack(new Track({ id: 'd', type: TrackType.drums }))

async function open() {
  const opened = await createAudioStore(project)
  const controller = opened.slice.getController(AudioController) as AudioController
  // Computed anew from the latest root state at each call, so it moves with the clock even when
  // nothing new was reported.
  const position = () =>
    ComposedPlayheadPositionState.of(opened.store.rootStateStream.value).getCurrentPosition()
  return { ...opened, controller, position }
}

/** 4 to 8 seconds. */
const cycle = new CycleState({ enabled: true, rangeBeats: new INumRange(8, 16) })

test('the playhead runs with the clock and jumps back at the end of the cycle', async () => {
  const { controller, audio, position } = await open()
  await controller.resume()
  await controller.setCycleState(cycle)
  await controller.setTimelinePosition(7)
  await controller.play()
  expect(audio().transportState).toMatchObject({ playing: true, buffering: false, lastKnownPosition: 7 })

  // From 7 it takes one second to reach the cycle's end at 8, and the remaining half second runs
  // on from 4. The stored position is the 4 of the jump, and the composed one is 4.5.
  await vi.advanceTimersByTimeAsync(1500)
  expect([audio().transportState.lastKnownPosition, position()]).toEqual([4, 4.5])
  await controller.pause()
  // Ten more seconds change nothing, because a paused playhead no longer follows the clock.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(position()).toBe(4.5)
})

test('a playhead behind the cycle plays on', async () => {
  // The start at 9 is already past the cycle's end at 8, so no jump happens and three seconds lead
  // to 12.
  const { controller, position } = await open()
  await controller.resume()
  await controller.setCycleState(cycle)
  await controller.setTimelinePosition(9)
  await controller.play()
  await vi.advanceTimersByTimeAsync(3000)
  expect(position()).toBe(12)
})

interface Seek {
  seconds: number
  playing?: boolean
  suspended?: boolean
  ignoreIfOutsideCycle?: boolean
}

// The last number is the stored position after the seek. Since each case begins at 5, an expected
// 5 means that the seek was dropped. The cycle includes its start but not its end: 4 is accepted
// while playing, 8 is not.
test.each<[string, Seek, number]>([
  ['out of a playing cycle', { seconds: 3.9, playing: true }, 5],
  ['to its end', { seconds: 8, playing: true }, 5],
  ['to its start', { seconds: 4, playing: true }, 4],
  ['out of it on purpose', { seconds: 8, playing: true, ignoreIfOutsideCycle: false }, 8],
  ['while stopped', { seconds: 8 }, 8],
  ['before the project', { seconds: -2 }, 0],
  ['while the devices are closed', { seconds: 8, suspended: true }, 5],
])('a seek %s', async (_, { seconds, playing, suspended, ...options }, expected) => {
  const { controller, audio } = await open()
  // The devices are opened first, as the seek to 5 would otherwise do nothing.
  await controller.resume()
  await controller.setCycleState(cycle)
  await controller.setTimelinePosition(5)
  if (playing) await controller.play()
  if (suspended) await controller.suspend()
  await controller.setTimelinePosition(seconds, options)
  expect(audio().transportState.lastKnownPosition).toBe(expected)
})

test('a take runs until the transport stops, and its audio lies where it was played', async () => {
  const { controller, slice, audio } = await open()
  const events: RecordingEvent[] = []
  slice.getController(RecordingController)?.recordingEvents.subscribe((event) => events.push(event))
  // The take yields audio for this track only because its routing is both armed and set to record.
  await controller.setTrackRouting(vocals, new TrackRouting({ record: true, armed: true, wires: Wire.mono }))

  await controller.startRecording(1)
  expect(audio().recordingState).toMatchObject({ status: 'recording', position: 1 })
  await vi.advanceTimersByTimeAsync(2000)
  await controller.pause()
  // The controller stays in processing for 200 ms after the transport stops, so 199 ms is the last
  // moment before idle and one more ends it.
  await vi.advanceTimersByTimeAsync(199)
  expect(audio().recordingState).toMatchObject({ status: 'processing', position: 1 })
  await vi.advanceTimersByTimeAsync(1)
  expect(audio().recordingState).toMatchObject({ status: 'idle' })
  // The transport ran from second 1 for two seconds, which gives the start and the length.
  expect(events.at(-1)).toMatchObject({ trackId: 'v', startPosition: 1, length: 2 })
})

test('the end of a take leaves the next one alone', async () => {
  const { controller, audio } = await open()
  await controller.startRecording(0)
  await controller.pause()
  // Half of the first take's 200 ms has passed when the second begins. Its pending return to idle
  // falls due 100 ms later and must be dropped, because the take counter has moved on.
  await vi.advanceTimersByTimeAsync(100)
  await controller.startRecording(4)
  await vi.advanceTimersByTimeAsync(5000)
  expect(audio().recordingState).toMatchObject({ status: 'recording', position: 4 })
})

test('a refused take leaves the state idle', async () => {
  const { controller, api, audio } = await open()
  // Only the next call is refused. The controller has by then already shown the take as recording,
  // and must take that back before it passes the error on.
  vi.spyOn(api, 'startRecording').mockRejectedValueOnce(new Error('No microphone'))
  await expect(controller.startRecording(0)).rejects.toThrow('No microphone')
  expect(audio().recordingState.status).toBe('idle')
})

test('audio tracks take live input from one device', async () => {
  const { controller, store } = await open()
  const routed = () => store.get(TrackRoutingState).routings.keys
  const input = (id: string, backend = 'Silence') =>
    new TrackRouting({ armed: true, wires: Wire.mono, inputDeviceUid: new DeviceUid({ backend, id }) })
  await controller.resume()
  await controller.setTrackRouting(vocals, input('microphone'))
  // The same track may change its device, as no other track holds the first one.
  await controller.setTrackRouting(vocals, input('other'))
  await expect(controller.setTrackRouting(vocals, input('microphone', 'JACK'))).rejects.toThrow(
    'Input and output devices must use the same backend.',
  )
  // The refused routing has not removed the one in force.
  expect(routed()).toEqual(['v'])
  const state = store.get(TrackRoutingState)
  // Checked directly on the state: vocals holds "other", so a second track asking for "microphone"
  // would need two devices at once.
  expect(() =>
    state.check(drums, input('microphone'), new DeviceUid({ backend: 'Silence', id: '' })),
  ).toThrow('Multiple input devices are not supported by the current audio backend.')
  // Source 3 is the fourth channel, so four are needed although only two wires exist. Without
  // wires the state still asks for one.
  const wide = new TrackRouting({ wires: [0, 3].map((source) => new Wire({ source, destination: 0 })) })
  expect([state.getNeededInputChannels(wide), state.getNeededInputChannels(TrackRouting.empty)]).toEqual([
    4, 1,
  ])

  await controller.removeTrackRouting(vocals)
  expect(routed()).toEqual([])
})
