/*
 * Exercises a VocalSession from arming a track to the take that lies in the project or on the
 * device. A helper opens a song with one earlier recording and hands out the session together with
 * the store, the files in memory and the snack bar mocks around it. The tests then press, close,
 * undo or make a part fail, and poll the store, since much of the session's work goes on after a
 * call has returned. Order matters: a track is armed before a recording is asked for, and a take
 * needs a moment to receive frames before it is ended.
 */
import { TrackRoutingState } from '@quavella/acp/audio/routing/TrackRoutingState'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { UpdateLiveAudioBindingsState } from '@quavella/acp/audio/state/audioCommands'
import { DeviceUid } from '@quavella/acp/audio/state/DeviceDescription'
import { AcknowledgeEntries } from '@quavella/acp/history/AcknowledgeEntries'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { SetBpm, SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion, SetRegionData } from '@quavella/acp/project_management/commands/regionCommands'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import type { Command } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { Project } from '@quavella/qproject/project/Project'
import { TrackType } from '@quavella/qproject/TrackType'
import { expect, test, vi } from 'vitest'
import type { Take } from '../../song/recording/Take.ts'
import { TakeKeeper } from '../../song/recording/TakeKeeper.ts'
import { connectForTest } from '../../testing/listening.ts'
import { openSong, recording } from '../../testing/studioStore.ts'
import { VocalSession } from './VocalSession.ts'

async function openEditor() {
  // The earlier recording starts at beat 20, so a take sung from the start can be told from it by
  // its startBeat of 0.
  const song = await openSong({ voice: { earlier: recording({ startBeat: 20 }) } })
  const { store, audioController } = song
  // Takes are kept under the id of their project, and later tests ask the keeper for 'sung'.
  await store.perform(new SetProject(song.project().copy({ id: 'sung' })), 'local')
  await audioController.resume()
  const storageManagerFactory = new MemoryFiles()
  const takeKeeper = new TakeKeeper({ audioEngineService: { store }, storageManagerFactory })
  const snackBarService = { showSnackBar: vi.fn(), showSnackBarAndReportError: vi.fn() }
  const parts = {
    ...song,
    storageManagerFactory,
    takeKeeper,
    snackBarService,
  }
  const vocals = new VocalSession(parts)
  const close = connectForTest(vocals)
  const audio = () => store.get(AudioState)
  return { ...parts, vocals, close, audio }
}

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

test('the song stays silent when the editor closes before the microphone is ready', async () => {
  const { vocals, close, audio, audioController } = await openEditor()
  const ready = Promise.withResolvers<void>()
  // While this promise is pending, arming does not finish, and startRecording waits for arming.
  // That holds the session just before the take.
  const route = vi.spyOn(audioController, 'setTrackRouting').mockReturnValue(ready.promise)
  const disarm = vi.spyOn(audioController, 'removeTrackRouting')
  vocals.arm('voice')
  const started = vocals.toggleRecording()
  await expect.poll(() => route.mock.calls.length).toBe(1)
  // Closing marks the session as no longer open at once, but waits for the start under way. When
  // the routing resolves, startRecording sees the mark and returns before it touches the
  // transport.
  close()
  ready.resolve()
  await started
  await expect.poll(() => disarm.mock.calls.length).toBe(1)
  expect([audio().transportState.playing, audio().recordingState.status]).toEqual([false, 'idle'])
})

test('a button that is pressed twice begins one take', async () => {
  const { vocals, close, audioController, spans } = await openEditor()
  const start = vi.spyOn(audioController, 'startRecording')
  vocals.arm('voice')
  // Both calls come before the state says 'recording', so the second must join the start that is
  // pending. Otherwise it would start a take of its own.
  await Promise.all([vocals.toggleRecording(), vocals.toggleRecording()])
  expect(start).toHaveBeenCalledTimes(1)
  // A take exists for the session from its first frame with channels. Without this pause there
  // might be nothing to keep.
  await wait(100)
  close()
  await expect.poll(() => spans('voice').length).toBe(2)
})

test('a double tap on the button is one, whether it begins a take or ends it', async () => {
  const { vocals, audio } = await openEditor()
  vocals.arm('voice')
  for (const [time, isRecording] of [
    [1000, true],
    [2000, false],
  ] as const) {
    // The taps come at 1000, 1130, 2000 and 2130. Those 130 after another fall under the limit of
    // 300 and do nothing; 2000 is 870 after the last tap and counts.
    for (const tap of [time, time + 130]) {
      await vocals.press(tap)
      expect(audio().recordingState.status === 'recording').toBe(isRecording)
      // So long a slow phone may be busy with each.
      await wait(400)
    }
  }
})

test.each<[string, trackId: string, take: 'none' | 'kept' | 'undone', stays: boolean]>([
  ['that was added to sing on goes again without a take', 'latest', 'none', false],
  ['that was added to sing on stays with a take', 'latest', 'kept', true],
  ['stays for a take that was undone', 'latest', 'undone', true],
  ['that was there before stays', 'older', 'none', true],
])('a track %s', async (_, trackId, take, stays) => {
  const { vocals, close, store, project } = await openEditor()
  // 'latest' is added last, so its AddTrack is the newest edit. Closing takes back the last edit,
  // which would be the wrong one for 'older'.
  for (const id of ['older', 'latest']) {
    await store.perform(
      new AddTrack(id, Preset.empty, TrackType.vocals, { trackId: id }),
      'persist',
      'Add vocals',
    )
  }
  vocals.arm(trackId)
  // The 'kept' take is still running at close(), which has to end it and wait for it before it
  // looks whether the track is unused.
  if (take !== 'none') await vocals.toggleRecording()
  await wait(50)
  if (take === 'undone') {
    await vocals.toggleRecording()
    const lastEdit = () => store.get(HistoryState).undoStack[0]
    // The recording is placed some time after the toggle. An undo before that would take back the
    // new track instead.
    await expect.poll(() => lastEdit()?.name).toBe('Add recording')
    await store.perform(new Undo(), 'persist')
  }
  close()
  // close() gives nothing to wait for, so its work gets some time before the track is looked for.
  await wait(100)
  expect(project().tracks.has(trackId)).toBe(stays)
})

test.each([
  ['by React, which tries out whether it stands that', 'the same'],
  ['by somebody, before the microphone is ready', 'another'],
])('an editor that is closed and opened again %s keeps its new track', async (_, session) => {
  const editor = await openEditor()
  const { vocals, close, store, audioController, project, spans } = editor
  const edit = new AddTrack('Vocals', Preset.empty, TrackType.vocals, { trackId: 'latest' })
  await store.perform(edit, 'persist', 'Add vocals')
  const ready = wait(50)
  // Bound before the spy is set, or the mock would end up calling itself.
  const route = audioController.setTrackRouting.bind(audioController)
  vi.spyOn(audioController, 'setTrackRouting').mockImplementation((...routing) =>
    ready.then(() => route(...routing)),
  )
  vocals.arm('latest')
  // The first routing is still pending here, so this close is not done when the next session arms
  // the same track. It must then find that track open again, and neither disarm it nor take it
  // back.
  close()
  const next = session === 'another' ? new VocalSession(editor) : vocals
  const closeAtLast = connectForTest(next)
  next.arm('latest')
  // Longer than the delay of 50 for the routing, so the first close has had its chance to remove
  // the track.
  await wait(150)
  expect(project().tracks.has('latest')).toBe(true)
  await next.toggleRecording()
  await wait(100)
  closeAtLast()
  await expect.poll(() => spans('latest').length).toBe(1)
})

test('a microphone that fails is told of, and the next try begins a take', async () => {
  const { vocals, audioController, snackBarService, audio } = await openEditor()
  vocals.arm('voice')
  // Fails once. The pending start is cleared after a failure too, so the second toggle makes a
  // fresh attempt.
  vi.spyOn(audioController, 'startRecording').mockRejectedValueOnce(new Error('Unplugged'))
  await vocals.toggleRecording()
  expect(snackBarService.showSnackBarAndReportError).toHaveBeenCalledTimes(1)
  await vocals.toggleRecording()
  expect(audio().recordingState.status).toBe('recording')
})

test('without a microphone there is no take, until it is back', async () => {
  const { vocals, audioController, snackBarService, audio } = await openEditor()
  const route = vi.spyOn(audioController, 'setTrackRouting').mockRejectedValue(new Error('Unplugged'))
  vocals.arm('voice')
  await vocals.toggleRecording()
  expect(audio().recordingState.status).toBe('idle')
  // One report comes from arming, the other from the toggle, which tries the routing again as
  // there is no input channel.
  expect(snackBarService.showSnackBarAndReportError).toHaveBeenCalledTimes(2)
  route.mockRestore()
  await vocals.toggleRecording()
  expect(audio().recordingState.status).toBe('recording')
})

test('a take for which the device has no room stays there as it was sung, whole', async () => {
  const song = await openEditor()
  song.vocals.arm('voice')
  await song.vocals.toggleRecording()
  await wait(100)
  const files = song.storageManagerFactory
    .getProjectStorageManager(song.project().id)
    .getFileStorage('project')
  const write = files.write.bind(files)
  vi.spyOn(files, 'write').mockImplementation(async (key, content) => {
    // Writes under 'takes' still go through, so the take reaches the device while it is sung, but
    // bringing it into the project fails.
    if (key.segments[0] !== 'takes') throw new Error('No room')
    await write(key, content)
  })
  await song.vocals.toggleRecording()
  await expect.poll(() => song.snackBarService.showSnackBarAndReportError.mock.calls.length).toBe(1)
  const sung = song.project().audioRegions.find(({ startBeat }) => startBeat === 0)?.audioData.blob.frames
  await song.store.perform(new SetProject(Project.empty), 'local')
  const found: number[] = []
  await song.takeKeeper.recover('sung', async ({ blob }) => found.push(blob.frames))
  expect(found).toEqual([sung])
  // Without this, a take of no frames on both sides would pass as whole.
  expect(sung).toBeGreaterThan(0)
})

test('a take lies at the beat where it began, whatever somebody does to the tempo meanwhile', async () => {
  const { vocals, audioController, edit, spans } = await openEditor()
  await audioController.setTimelinePosition(8)
  vocals.arm('voice')
  await vocals.toggleRecording()
  await wait(100)
  await edit(new SetBpm({ newBpm: 90 }))
  await vocals.toggleRecording()
  await expect.poll(() => spans('voice').length).toBe(2)
  // At the tempo of the start, 8 seconds are 16 beats. At 90 beats a minute they would be 12, so
  // the tempo has to be the one from when the take began.
  expect(spans('voice')[0]?.[0]).toBe(16)
})

const steps: Record<string, readonly Command<unknown>[]> = {
  undone: [new Undo()],
  redone: [new Undo(), new Redo()],
}

test.each([
  ['becomes an idea when the service has not heard of it', 'placed', 1],
  ['becomes an idea while its audio is on its way', 'known', 1],
  ['becomes an idea though it was undone for a while', 'redone', 1],
  ['is gone with it when its singer has taken it back', 'undone', 0],
  ['is gone with it once the service has its audio', 'sent', 0],
])('a take whose song somebody deletes %s', async (_, progress, ideas) => {
  const { vocals, store, project, takeKeeper, edit } = await openEditor()
  vocals.arm('voice')
  await vocals.toggleRecording()
  await wait(50)
  await vocals.toggleRecording()
  const history = () => store.get(HistoryState)
  await expect.poll(() => history().unacknowledged.length).toBe(1)
  // Plays the part of the service: it numbers the entries from 1 in their order and confirms them.
  const acknowledge = async () => {
    const numbered = Array.from(history().entries, (entry, index) =>
      entry.copy({ sequenceNumber: index + 1 }),
    )
    await store.perform(new AcknowledgeEntries('sung', numbered))
    await wait(100)
  }
  if (progress !== 'placed') await acknowledge()
  // Picked before the steps run, since an undo removes the region and its id and audio are needed
  // further down.
  const [region] = project().audioRegions.filter(({ startBeat }) => startBeat === 0)
  for (const step of steps[progress] ?? []) {
    await store.perform(step, 'persist', 'Undo or redo')
    await acknowledge()
  }
  const sent = region?.audioData.setServerId('s1') as AudioData
  const place = { trackId: 'voice', regionId: `${region?.id}`, ignoreOnClientIdMismatch: true }
  // A server id on the audio data is what marks it as having arrived; in the 'known' case the
  // entry is confirmed but this id is lacking.
  if (progress === 'sent') await edit(new SetRegionData({ ...place, data: sent }))
  await wait(100)
  await store.perform(new SetProject(Project.empty), 'local')

  await expect.poll(() => takeKeeper.hasTakes('sung')).toBe(ideas > 0)
  const isGone = vi.fn(async () => true)
  await expect.poll(() => takeKeeper.adopt(isGone).then(() => isGone.mock.calls.length)).toBe(ideas)
  const found: Take[] = []
  await takeKeeper.recover('', async (take) => found.push(take))
  expect(found).toHaveLength(ideas)
  // With no takes found this holds by itself, and the length above is the real check.
  expect(found.every(({ blob }) => blob.frames === sent.blob.frames)).toBe(true)
})

test('a take makes way for what others have sung there before the service had it', async () => {
  const { vocals, store, project } = await openEditor()
  vocals.arm('voice')
  await vocals.toggleRecording()
  await wait(50)
  await vocals.toggleRecording()
  const history = () => store.get(HistoryState)
  await expect.poll(() => history().unacknowledged.length).toBe(1)
  const [own] = history().unacknowledged as [JournalEntry]
  const theirs = new AddAudioRegion({
    ...recording(),
    trackId: 'voice',
    regionId: 'theirs',
    data: recording().audioData,
  })
  // Their region is numbered 1 and the own take 2, as if theirs had reached the service first.
  const entries = [own.copy({ id: 'theirs', ops: [theirs] }), own]
  const numbered = entries.map((entry, index) => entry.copy({ sequenceNumber: index + 1 }))
  await store.perform(new AcknowledgeEntries('sung', numbered))
  // Three regions remain: the earlier one, theirs and the own take. They are spread over two
  // tracks, and sorting the counts makes the order of the tracks irrelevant.
  await expect
    .poll(() =>
      project()
        .tracks.values.map(({ regions }) => regions.length)
        .sort(),
    )
    .toEqual([1, 2])
})

test('a take that ends since its microphone is gone says so, and lies where it was sung', async () => {
  const { vocals, store, audio, audioController, snackBarService, project } = await openEditor()
  // Changes what the store knows of the input device and its latency, without a real device.
  const tell = (inputDeviceUid: DeviceUid | undefined, inputLatencySamples: number) => {
    const { liveAudioBindingsState: state } = audio()
    const current = state.current.copy({ inputDeviceUid })
    const latency = state.latency.copy({ inputLatencySamples })
    return store.perform(new UpdateLiveAudioBindingsState(state.copy({ current, latency })))
  }
  vocals.arm('voice')
  const routing = () => store.get(TrackRoutingState)
  // The session keeps quiet about a lost microphone unless a track is armed for recording, so the
  // routing has to be in place first.
  await expect.poll(() => routing().getArmedTracks('record').length).toBe(1)
  const microphone = new DeviceUid({ backend: 'Silence', id: 'microphone' })
  await tell(microphone, 0)
  await vocals.toggleRecording()
  // How late it is may show only after a while.
  await tell(microphone, 960)
  await wait(50)
  // The current devices now differ from those of the take, so the session must hold on to the
  // latency of 960 and ignore this 0.
  await tell(undefined, 0)
  await audioController.pause()
  const take = () => project().audioRegions.find(({ startBeat }) => startBeat === 0)
  // 960 frames at 48,000 a second are 0.02 seconds, which the region skips at its start to make up
  // for the delay.
  await expect.poll(() => take()?.dataStart).toBe(0.02)
  // Comparing the whole list of calls also proves that the message came once.
  expect(snackBarService.showSnackBar.mock.calls).toEqual([
    [expect.stringMatching(/disconnected/), expect.anything()],
  ])
})
