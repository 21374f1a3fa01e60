/*
 * Runs whole takes through an audio store and checks what arrives at the controller's
 * recordResults, and which notes are started and stopped on the way. Each test opens its own
 * store, routes tracks of a small shared project and plays keys through a Subject. Time is faked,
 * so the waits set the exact place of a key in its take; at two beats a second, 500 ms are one
 * beat. Routings are set before the keys, because a press looks up the monitored tracks at once.
 */
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { Project } from '@quavella/qproject/project/Project'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { roundToPrecision } from '@quavella/qutils/numbers'
import { Subject } from 'rxjs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAudioStore } from '../../testing/audioStore.ts'
import type { KeyEvent } from '../notes/NoteSource.ts'
import type { KorvaneAudioApi } from '../state/KorvaneAudioApi.ts'
import { TrackRouting, Wire } from '../state/TrackRouting.ts'
import { AudioController } from '../transport/AudioController.ts'
import type { RecordResult } from './RecordResult.ts'

// The fake clock also drives Date.now, from which RecorderService takes the time and length of a
// press.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const types = { vocals: TrackType.vocals, keys: TrackType.keyboard, drums: TrackType.drums }
const project = Object.entries(types).reduce(
  (before, [id, type]) => before.modifyTrack(new Track({ id, type })),
  Project.empty,
)
const wait = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

/**
 * Subscribes to the results before any take, since note results pass through a Subject, which
 * replays nothing.
 */
async function open(opened = project) {
  const keyEventStream = new Subject<KeyEvent>()
  const { slice, api } = await createAudioStore(opened, { noteSources: [{ keyEventStream }] })
  const controller = slice.getController(AudioController) as AudioController
  const results: (readonly RecordResult[])[] = []
  controller.recordResults.subscribe((taken) => results.push(taken))
  await controller.resume()
  return {
    api: api as KorvaneAudioApi,
    controller,
    results,
    // Armed unless the given routing says otherwise, as the spread comes last.
    route: (trackId: keyof typeof types, routing: Partial<TrackRouting>) =>
      controller.setTrackRouting(new TrackChannelId(trackId), new TrackRouting({ armed: true, ...routing })),
    press: (midiPitch: number) => keyEventStream.next({ midiPitch, velocity: 0.7 }),
    // RecorderService reads velocity 0 as a release.
    release: (midiPitch: number) => keyEventStream.next({ midiPitch, velocity: 0 }),
  }
}

/** Pitch, beat and length of each note. */
const notesOf = (result: RecordResult | undefined) =>
  result?.type === 'NoteRecordResult'
    ? result.notes.map(({ pitch, beat, length }) =>
        [pitch.midiPitch, beat, length].map((value) => roundToPrecision(value)),
      )
    : undefined

// Key 40 comes 300 ms before the take and is left out. Key 41 comes 100 ms before it and is moved
// to beat 0, with its whole press of 500 ms as length 1. Key 43 is still held at the pause, so it
// ends with the take: from 1 s to 2 s, beats 2 to 4.
test('a take holds the notes from just before its start to the moment the transport stops', async () => {
  const { controller, results, route, press, release } = await open()
  await route('vocals', { record: true, wires: Wire.mono })
  await route('keys', { record: true })
  await route('drums', { monitored: true })
  await controller.setTimelinePosition(1)
  press(40)
  await wait(200)
  press(41)
  await wait(100)
  await controller.startRecording(1)
  await wait(400)
  release(41)
  press(42)
  await wait(250)
  release(42)
  await wait(350)
  press(43)
  await wait(1000)
  await controller.pause()
  await controller.setTimelinePosition(0)
  press(44)
  await wait(1000)

  const [notes, audio] = results
  // Notes and audio arrive as separate results, and drums is missing because it is monitored but
  // not recorded.
  expect(results.map((taken) => taken.map(({ trackId }) => trackId))).toEqual([['keys'], ['vocals']])
  expect(audio).toMatchObject([{ startPosition: 1, length: 2 }])
  expect(notes).toMatchObject([{ startBeat: 2, length: 4 }])
  expect(notesOf(notes?.[0])).toEqual([
    [41, 0, 1],
    [42, 0.8, 0.5],
    [43, 2, 2],
  ])
})

// No key is released here: 40 is still held when the second take starts, but the played keys were
// dropped when the first one ended.
test('each take has only its own notes, and a track that is no longer armed has none', async () => {
  const { controller, results, route, press } = await open()
  await route('keys', { record: true })
  await route('drums', { record: true })
  const take = async (midiPitch: number) => {
    await controller.startRecording(0)
    await wait(50)
    press(midiPitch)
    await wait(50)
    await controller.pause()
  }
  await take(40)
  await controller.removeTrackRouting(new TrackChannelId('drums'))
  await take(41)
  await route('keys', { record: true, armed: false })
  await take(42)
  // The third take emits nothing at all, not even an empty list.
  expect(results.map((taken) => taken.map((result) => notesOf(result)?.map(([pitch]) => pitch)))).toEqual([
    [[40], [40]],
    [[41]],
  ])
})

// With a pickup of one beat, second 0 is beat -1. A press at 600 ms is 1.2 beats in, so the take
// starts at beat 0 and the note at 0.2. A press at 200 ms falls inside the pickup, so the take
// starts at -1 with the note 0.4 beats later.
test.each([
  ['left out when nothing is played in it', 600, 0, [[40, 0.2, 0.8]]],
  ['kept when something is', 200, -1, [[40, 0.4, 1.6]]],
])('a pickup is %s', async (_, pressedAt, startBeat, notes) => {
  const { controller, results, route, press } = await open(project.setPickup(1))
  await route('keys', { record: true })
  await controller.startRecording(0)
  await wait(pressedAt)
  press(40)
  await wait(1000 - pressedAt)
  await controller.pause()
  expect(results).toMatchObject([[{ startBeat }]])
  expect(notesOf(results[0]?.[0])).toEqual(notes)
})

test('keys sound on monitored tracks, at the latest until the take ends', async () => {
  const { api, controller, route, press, release } = await open()
  await route('keys', { record: true, monitored: true })
  await route('drums', { monitored: true })
  const [start, stop] = [vi.spyOn(api, 'startNote'), vi.spyOn(api, 'stopNote')]
  const stopped = () => stop.mock.calls.map(([{ trackId }, noteId, type]) => [trackId, noteId, type])

  await controller.startRecording(0)
  press(40)
  press(41)
  release(41)
  const ids = start.mock.calls.map(([{ trackId }, noteId]) => [trackId, noteId])
  // Each press starts one note per monitored track, in the order of the track ids, though keys was
  // routed first.
  expect(ids.map(([trackId]) => trackId)).toEqual(['drums', 'keys', 'drums', 'keys'])
  expect(stopped()).toEqual(ids.slice(2).map((id) => [...id, 'RELEASE']))
  await wait(100)
  await controller.pause()
  // The end of the take silences the recording tracks only: key 40 is cut on keys and sounds on in
  // drums.
  expect(stopped().slice(2)).toEqual([[...(ids[1] ?? []), 'ZIPPED']])
  release(40)
  // The release still reaches both tracks, as the key remembers each note that it started.
  expect(stopped().slice(3)).toEqual(ids.slice(0, 2).map((id) => [...id, 'RELEASE']))
})
