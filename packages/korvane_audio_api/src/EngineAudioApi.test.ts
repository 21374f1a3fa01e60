/*
 * These tests drive the audio client against the simulated studio of EngineStudio, which renders
 * frames on demand, so that sound, store and recording events can be compared to the exact sample.
 * A test opens a studio with a project, calls the client, runs a number of frames and looks at
 * where the output peaks. Peaks are counted from the start of the run that returned them, not from
 * the start of the song. Reports reach the store as a result of running frames, so state that
 * depends on them is looked at after a run or a settle.
 */
import { RecordingController } from '@quavella/acp/audio/recording/RecordingController'
import type { RecordingEvent } from '@quavella/acp/audio/recording/RecordingEvent'
import { TrackRoutingState } from '@quavella/acp/audio/routing/TrackRoutingState'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import { LiveAudioBindingsInfo } from '@quavella/acp/audio/state/LiveAudioBindingsState'
import { joinStream } from '@quavella/acp/audio/state/ProjectMixdownEvent'
import type { ProjectMixdownOptions } from '@quavella/acp/audio/state/ProjectMixdownOptions'
import { TrackRouting, Wire } from '@quavella/acp/audio/state/TrackRouting'
import { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { INumRange } from '@quavella/qparam/INumRange'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { volumeFactory } from '@quavella/qproject/channels/MixerChannelState'
import { FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { lastValueFrom } from 'rxjs'
import { afterEach, expect, test, vi } from 'vitest'
import { EngineStudio, impulses, peaksOf, projectOf, regionOf, sampleRate } from './testing/EngineStudio.ts'

// One test replaces the timers; if they stayed replaced after a failure, later tests that wait for
// real time would hang.
afterEach(() => void vi.useRealTimers())

/**
 * Frames in one second. The clicks at 12,000 and 36,000 fall at 0.25 and 0.75 seconds, so it is
 * 48,000.
 */
const second = sampleRate
/** One track that clicks at 0.25, 0.75, 1.25 seconds and so on, for ten seconds. */
const clicking = projectOf([regionOf(impulses(second, 12_000, 36_000), { length: 20 })])
/**
 * The routings below are set for this track, and the finished take comes back under the same id.
 */
const track = new TrackChannelId('track 0')

// A beat lasts half a second here. From 3.5 the next clicks are at 3.75 and 4.25, again 12,000 and
// 36,000 frames into the run, and one second later the pause stands at 4.5.
test('plays, seeks and cycles at the right sample, and tells the store', async () => {
  const studio = await EngineStudio.open(clicking)
  const { api } = studio
  await api.play()
  expect(studio.audio.transportState).toMatchObject({ playing: true, buffering: true })
  expect(peaksOf(await studio.run(second))).toEqual([12_000, 36_000])
  expect(studio.audio.transportState).toMatchObject({ playing: true, buffering: false, lastKnownPosition: 0 })

  await api.setTimelinePosition(3.5, true)
  expect(studio.audio.transportState.lastKnownPosition).toBe(3.5)
  expect(peaksOf(await studio.run(second))).toEqual([12_000, 36_000])

  await api.pause()
  await studio.settle()
  expect(studio.audio.transportState).toMatchObject({ playing: false, lastKnownPosition: 4.5 })
  expect(peaksOf(await studio.run(second))).toEqual([])

  // 2 to 2.5 seconds.
  await api.setCycleState(new CycleState({ enabled: true, rangeBeats: new INumRange(4, 5) }))
  // Beats 4 to 5 hold one click, at 2.25 seconds. Two seconds of playing pass the cycle four
  // times, which gives a click every 24,000 frames from 12,000 on.
  await api.setTimelinePosition(2, true)
  await api.play()
  expect(peaksOf(await studio.run(2 * second))).toEqual([12_000, 36_000, 60_000, 84_000])
  expect(studio.audio.transportState).toMatchObject({ playing: true, lastKnownPosition: 2 })
  // The flag says to ignore targets outside the cycle. 3 lies behind its end at 2.5, so the
  // position stays where the last start reported it.
  await api.setTimelinePosition(3, true)
  expect(studio.audio.transportState.lastKnownPosition).toBe(2)
})

// The client tells songs apart by their id. A new id stops the transport, empties the cycle and
// seeks to 0; without that the next song would start at 2.1 seconds and repeat a range of the
// former one.
test('a song begins at its start, whatever was played before', async () => {
  const studio = await EngineStudio.open(clicking)
  const { api } = studio
  await api.setCycleState(new CycleState({ enabled: true, rangeBeats: new INumRange(4, 5) }))
  await api.setTimelinePosition(2.1, true)
  await api.play()
  await studio.run(4800)
  await studio.edit(clicking.copy({ id: 'next' }))
  expect(studio.audio.cycleState).toEqual(CycleState.empty)
  expect(studio.audio.transportState).toMatchObject({ playing: false, lastKnownPosition: 0 })
  await api.play()
  expect(peaksOf(await studio.run(second))).toEqual([12_000, 36_000])
  // An edit of the same song lets it go on.
  await studio.edit(clicking.copy({ id: 'next', title: 'Next' }))
  await studio.run(4800)
  expect(studio.audio.transportState.playing).toBe(true)
})

// The listener hears everything 50 milliseconds late here, and fake timers make that delay exact:
// at 49 the store still shows buffering, at 50 it no longer does.
test('the store hears of a start when the listener does, and of nothing that is out of date', async () => {
  const studio = await EngineStudio.open(clicking)
  const { api, host } = studio
  host.heardAt = () => Date.now() + 50
  vi.useFakeTimers()
  const states: boolean[] = []
  studio.store.stateStream(AudioState).subscribe(({ transportState }) => states.push(transportState.playing))
  // The report of the seek comes when the transport is to play already.
  void api.setTimelinePosition(1, true)
  await api.play()
  host.run(4800)
  await vi.advanceTimersByTimeAsync(49)
  expect(studio.audio.transportState).toMatchObject({ playing: true, buffering: true })
  await vi.advanceTimersByTimeAsync(1)
  expect(studio.audio.transportState).toMatchObject({ playing: true, buffering: false, lastKnownPosition: 1 })
  // From the first moment the store shows playing it may not fall back, although the seek was sent
  // while the transport stood still and its report arrives late.
  expect(states.slice(states.indexOf(true))).not.toContain(false)

  // 4,800 frames are a tenth of a second, so the pause stands at 5.1. The report of the start at 5
  // is still 50 milliseconds away when the pause comes, and must change nothing once its time is
  // reached.
  await api.setTimelinePosition(5, true)
  host.run(4800)
  await api.pause()
  await vi.advanceTimersByTimeAsync(1000)
  expect(studio.audio.transportState).toMatchObject({ playing: false, lastKnownPosition: 5.1 })
})

// Covers a call that waits for its answer, a recording that waits for its first report, and a call
// made after the breakdown. None of them may stay pending, since no answer will ever come.
test('when the engine breaks down, calls fail instead of waiting', async () => {
  const studio = await EngineStudio.open(clicking)
  const { api, host } = studio
  const recording = api.startRecording(0)
  await studio.settle()
  const waiting = api.play()
  host.live.events.error(new Error('Out of memory'))
  await expect(waiting).rejects.toThrow('Out of memory')
  await expect(recording).rejects.toThrow()
  await expect(api.pause()).rejects.toThrow('Out of memory')
})

// Three ways to lose the input while a take runs. The take holds the 128 frames that started it
// and one second more, 48,128 in all. When the engine breaks down only full blocks of 2,048 have
// arrived: 23 of them, 47,104 frames, and the half block after them is lost.
test.each([
  ['the devices', ({ api }: EngineStudio) => api.suspend()],
  // The last block was not full yet.
  ['the engine', ({ host }: EngineStudio) => host.live.events.error(new Error('Out of memory')), 23 * 2048],
  [
    'the microphone',
    ({ host, audio }: EngineStudio) =>
      host.openDevices(audio.liveAudioBindingsState.requested.copy({ inputDeviceUid: undefined })),
  ],
])('a take lands where it was played, and ends with %s', async (_, loseInput, frames = second + 128) => {
  const studio = await EngineStudio.open(projectOf([]))
  const { api, slice } = studio
  const takes: Extract<RecordingEvent, { type: 'RecordingCompletedEvent' }>[] = []
  slice.getController(RecordingController)?.recordingEvents.subscribe((event) => {
    if (event.type === 'RecordingCompletedEvent') takes.push(event)
  })
  const controller = slice.getController(AudioController) as AudioController
  const microphone = studio.host.devices[1]?.uid
  const routing = new TrackRouting({
    record: true,
    armed: true,
    wires: Wire.mono,
    inputDeviceUid: microphone,
  })
  await controller.setTrackRouting(track, routing)
  expect(studio.audio.liveAudioBindingsState.current.inputDeviceUid).toEqual(microphone)

  // Not awaited yet: the call resolves with the first report of the transport, and that needs
  // frames to be run. Awaiting it here would wait forever.
  const started = controller.startRecording(1.5)
  await studio.settle()
  await studio.run(128)
  await started
  expect(studio.audio).toMatchObject({
    transportState: { playing: true },
    recordingState: { status: 'recording' },
  })
  // The click enters at frame 10,000 of this run, but the take began 128 frames earlier, hence
  // 10,128 in the finished audio.
  await studio.run(second, impulses(second, 10_000).channels)
  await loseInput(studio)
  await studio.settle()
  expect(studio.audio).toMatchObject({
    transportState: { playing: false },
    recordingState: { status: 'processing' },
  })
  // The start is the position given to startRecording, and the length is in seconds.
  expect(takes).toMatchObject([{ trackId: 'track 0', startPosition: 1.5, length: frames / second }])
  const blob = await api.inflateAudioBlob(takes[0]?.audioData.blob as never)
  expect(peaksOf(blob.channels[0] as Float32Array)).toEqual([10_128])
})

// The start was sent but no frame has run, so the store does not show it as heard. It has to be
// taken back all the same, or the clicks would begin as soon as the devices are open again.
test('a take whose devices close before its first sound ends, and does not begin later', async () => {
  const studio = await EngineStudio.open(clicking)
  const controller = studio.slice.getController(AudioController) as AudioController
  const started = controller.startRecording(0)
  await studio.settle()
  await studio.api.suspend()
  await started
  // Polled, because the recording state may reach idle some time after the call itself has
  // resolved.
  await expect.poll(() => studio.audio.recordingState.status).toBe('idle')
  await studio.api.resume()
  expect(peaksOf(await studio.run(second))).toEqual([])
  expect(studio.audio.transportState.playing).toBe(false)
})

// The audio is 2.5 seconds long but the loop lasts 2, so the click returns every 96,000 frames and
// not every 120,000. That the two differ shows that the duration of the preview counts and not
// that of the audio.
test.each([
  ['by itself', false],
  ['with the transport', true],
])('a preview loops in time %s, whatever the pickup', async (_, followTransport) => {
  const studio = await EngineStudio.open(projectOf().copy({ pickup: 1 }))
  const { api } = studio
  const blob = impulses(2.5 * second, 12_000)
  const preview = { id: 'loop', followTransport, startBeat: 0, blob, duration: 2, loop: true }
  // The first start is still under way when the second is tried: the id is taken from the moment
  // of the call, not from the first sound.
  const starting = api.previewStart(preview)
  await expect(api.previewStart(preview)).rejects.toThrow('Preview is already playing')
  const states = await starting
  expect(states.value.playing).toBe(true)
  // Beat 0 is at half a second of the project.
  const first = followTransport ? 36_000 : 12_000
  if (followTransport) {
    // A preview that follows the transport is silent until that plays.
    expect(peaksOf(await studio.run(second))).toEqual([])
    await api.play()
  }
  expect(peaksOf(await studio.run(5 * second))).toEqual(
    [first, first + 96_000, first + 192_000].filter((at) => at < 5 * second),
  )
  expect(states.value).toMatchObject({ playing: true, buffering: false })

  await api.previewStop('loop')
  // What still sounds in the second after the stop is not judged. The three seconds after it are
  // longer than one loop, so a preview that went on would be caught.
  await studio.run(second)
  expect(peaksOf(await studio.run(3 * second))).toEqual([])
  await expect(api.previewStop('loop')).rejects.toThrow('Preview is not playing')
})

// The failed start has to give the id back, otherwise the second call would be told that the
// preview is already playing.
test('a preview that cannot be read fails and leaves its id free', async () => {
  const { api, host } = await EngineStudio.open(projectOf())
  const shape = { duration: 1, frames: second, sampleRate, numberOfChannels: 1 }
  const blob = new FileAudioBlob({ filePath: 'broken.ogg', ...shape })
  const preview = { id: 'demo', followTransport: false, startBeat: 0, blob, duration: 1, loop: false }
  await expect(api.previewStart(preview)).rejects.toThrow('broken.ogg')
  await expect(api.previewStart({ ...preview, blob: impulses(second, 100) })).resolves.toBeDefined()
  expect(peaksOf(host.run(second)[0])).toEqual([100])
})

/**
 * Renders the first 1.5 seconds of the clicking song as it is; a test names just the options in
 * which it differs.
 */
const mixdown = (options: Partial<ProjectMixdownOptions>): ProjectMixdownOptions => ({
  project: clicking,
  sampleRate,
  channels: 2,
  schedulingStartSeconds: 0,
  schedulingEndSeconds: 1.5,
  normalize: false,
  fade: false,
  tapPoint: 'postMaster',
  ...options,
})

// Both are rendered from the same project and compared sample by sample, not by their peaks. The
// mixdown is cut to the length that was played, so it may be longer.
test('a mixdown equals playback', async () => {
  const studio = await EngineStudio.open(clicking)
  await studio.api.play()
  const played = await studio.run(1.5 * second)
  const progress: number[] = []
  const options = mixdown({ onProgress: (share) => progress.push(share) })
  const { blob } = await lastValueFrom(joinStream(studio.api.renderProjectMixdown(options)))
  expect(blob.channels[0]?.slice(0, played.length)).toEqual(played)
  // Progress may repeat a value but never goes back, and it ends with 0.9 and then 1.
  expect(progress).toEqual(progress.toSorted((a, b) => a - b))
  expect(progress.slice(-2)).toEqual([0.9, 1])
})

// The master is turned down to its lowest volume, so that it shows whether a tap point lies before
// or after it. Each value is the height of the first click, at frame 12,000.
test('a mixdown is taken where the tap point says', async () => {
  const { api } = await EngineStudio.open(clicking)
  const { masterTrack } = clicking
  const { mixerChannelState } = masterTrack
  const quiet = mixerChannelState.copy({
    volume: mixerChannelState.volume.copy({ value: volumeFactory.min }),
  })
  const project = clicking.copy({ masterTrack: masterTrack.copy({ mixerChannelState: quiet }) })
  const peakAt = async (tapPoint: ProjectMixdownOptions['tapPoint'], rest = {}) => {
    const options = mixdown({ project, tapPoint, ...rest })
    const { blob } = await lastValueFrom(joinStream(api.renderProjectMixdown(options)))
    // Audio that is too short gives 0, which fails every expectation below.
    return blob.channels[0]?.[12_000] ?? 0
  }
  // Reading upwards through the signal path: the click is 1 behind the track inserts, 0.7071 once
  // it is in the stereo mix before the master, and a tenth of that behind the master, 0.0707.
  expect(await peakAt('postMaster')).toBeCloseTo(0.0707, 4)
  expect(await peakAt('preMaster')).toBeCloseTo(Math.SQRT1_2, 4)
  expect(await peakAt('postTrackInserts')).toBeCloseTo(1, 4)
  expect(await peakAt('preTrackInserts', { channels: 1 })).toBeCloseTo(1, 4)
  // Normalizing makes up for the quiet master and leaves the peak at 0.891, which is 1 dB below
  // full scale.
  expect(await peakAt('postMaster', { normalize: true })).toBeCloseTo(10 ** -0.05, 4)
})

test('the metronome clicks on the beats of the project, or by itself', async () => {
  const studio = await EngineStudio.open(projectOf().copy({ pickup: 1 }))
  const { api, audio } = studio
  const metronome = audio.metronomeState.copy({ volume: 0 })
  // Where clicks begin in the next two seconds, in hundreds of frames. A click is loud for many
  // frames, so one counts as a beginning only if the loud frame before it is more than 5,000 back.
  // The first is measured against a frame one second before the run, so a click at frame 0 counts
  // too.
  const clicks = async () => {
    const loud = peaksOf(await studio.run(2 * second), 0.001)
    const starts = loud.filter((at, index) => at - (loud[index - 1] ?? -second) > 5000)
    return starts.map((at) => Math.round(at / 100))
  }
  await api.setMetronomeState(metronome.copy({ enabled: true }))
  await api.setTimelinePosition(0.25, true)
  await api.play()
  // From 0.25 seconds the next beats are at 0.5, 1, 1.5 and 2, that is 12,000 frames on and then
  // every 24,000.
  expect(await clicks()).toEqual([120, 360, 600, 840])

  await api.setMetronomeState(metronome)
  // Lets a click that was already under way die out before silence is expected.
  await studio.run(second)
  expect(await clicks()).toEqual([])

  await api.pause()
  // 60 beats a minute are 48,000 frames apart. They come although the transport is paused.
  await api.setMetronomeState(metronome.copy({ freeRunningBpm: 60 }))
  await studio.settle()
  expect(await clicks()).toEqual([0, 480])
})

// The devices are closed at the host, behind the client's back. The client opens them again by
// itself but does not go on playing; the next start continues at second 1, where the loss left it.
test('devices that are lost stop the transport and are opened again', async () => {
  const studio = await EngineStudio.open(clicking)
  await studio.api.play()
  await studio.run(second)
  await studio.host.closeDevices()
  await studio.settle()
  expect(studio.audio).toMatchObject({
    transportState: { playing: false, lastKnownPosition: 1 },
    liveAudioBindingsState: { active: true },
  })
  await studio.api.play()
  expect(peaksOf(await studio.run(second))).toEqual([12_000, 36_000])
})

test('without a microphone the output plays on and no routing is lost', async () => {
  const studio = await EngineStudio.open(clicking)
  const { api, host } = studio
  const { outputDeviceUid } = studio.audio.liveAudioBindingsState.current
  const missing = outputDeviceUid?.copy({ id: 'unplugged' })
  const routing = new TrackRouting({ record: true, armed: true, wires: Wire.mono, inputDeviceUid: missing })
  // The input that cannot be had fails the call, but the output device that was open before stays
  // in use.
  await expect(api.setTrackRouting(track, routing)).rejects.toThrow('Failed to open input device.')
  expect(studio.audio.liveAudioBindingsState).toMatchObject({ active: true, current: { outputDeviceUid } })

  const [, microphone] = host.devices
  await api.setTrackRouting(track, routing.copy({ inputDeviceUid: microphone?.uid }))
  // Leaves the output as the sole device, as if the microphone had been unplugged while the
  // devices were closed.
  host.devices = host.devices.slice(0, 1)
  await api.suspend()
  await api.resume()
  expect(studio.store.get(TrackRoutingState).routings.size).toBe(0)
  expect(studio.audio.liveAudioBindingsState).toMatchObject({
    active: true,
    requested: { inputDeviceUid: undefined },
    current: { inputDeviceUid: undefined, numberOfInputChannels: 0 },
  })
  // The output has to work after the input is gone, from the start of the song, since nothing was
  // played before.
  await api.play()
  expect(peaksOf(await studio.run(second))).toEqual([12_000, 36_000])
  // Compared as a set, so the number of openings does not matter, only that no other kind of event
  // was tracked, not even for the input that failed.
  expect(new Set(studio.tracked.map(([event]) => event))).toEqual(new Set(['Audio bindings ok']))
})

test('usage data name the output that could not be had, also when nobody has chosen one', async () => {
  const { api, host, tracked } = await EngineStudio.open(clicking)
  const systemOutput = host.devices[0]?.uid.copy({ id: '' })
  const openDevices = vi.spyOn(host, 'openDevices').mockRejectedValue(new Error('In use'))
  await expect(api.resume(new LiveAudioBindingsInfo())).rejects.toThrow('In use')
  expect(tracked.at(-1)).toEqual(['Audio bindings error', `${systemOutput}`])

  // The real method has to be back, so that the second failure comes from the empty list of
  // devices and not from the mock.
  openDevices.mockRestore()
  host.devices = []
  await expect(api.resume(new LiveAudioBindingsInfo())).rejects.toThrow('No output device available')
  expect(tracked.at(-1)).toEqual(['Audio bindings error', ''])
})
