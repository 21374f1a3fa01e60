/*
 * Drives a BrowserEngineHost in a real browser and checks it by what comes out: device
 * information, transport reports, recorded frames, and the sound at its audio nodes. The hooks
 * build a new host for each test and fill the shared variables, so the spies on the clock, on
 * `connect` and on the microphone must stand before the host is created. Commands go through an
 * EngineInvoker over the host's live link, while opening and closing devices goes to the host
 * itself. Most effects arrive later on their own, which is why the tests poll for them and move a
 * faked clock forward where the host would wait for long.
 */
import { DeviceUid } from '@quavella/acp/audio/state/DeviceDescription'
import { LiveAudioBindingsInfo } from '@quavella/acp/audio/state/LiveAudioBindingsState'
import { limiterLatency } from '@quavella/engine/dsp/dynamics/PeakLimiter'
import { audioRegion, largestStep, project, sine } from '@quavella/engine/testing/EngineRun'
import type { DeviceInformation } from '@quavella/korvane_audio_api/EngineHost'
import { EngineInvoker } from '@quavella/korvane_audio_api/EngineInvoker'
import type { AudioStreamFrameEvent, TransportReport } from '@quavella/korvane_flat/FlatEvent'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { afterEach, beforeEach, expect, type MockInstance, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { BrowserEngineHost } from './BrowserEngineHost.ts'

const sampleRate = 48000
const withoutInput = new LiveAudioBindingsInfo()
/**
 * One channel is asked for, but the host reports what the opened input has, and the tests below
 * expect 2 there.
 */
const withInput = new LiveAudioBindingsInfo({
  inputDeviceUid: DeviceUid.defaultForBackend('Web Audio'),
  numberOfInputChannels: 1,
})

let host: BrowserEngineHost
let engine: EngineInvoker
/**
 * The node of the first engine, and it stays that one when another engine takes over. Tests of a
 * takeover therefore look for a node whose context differs from this one's.
 */
let engineNode: AudioNode
/** The engine's nodes, each as it is led to the loudspeaker. */
let nodes: () => readonly AudioNode[]
let getUserMedia: MockInstance<MediaDevices['getUserMedia']>
/**
 * One entry for each report of the host, in order. Closing the devices adds `undefined`, so the
 * last entry also tells whether they are open.
 */
let information: (DeviceInformation | undefined)[]
let reports: TransportReport[]
let take: AudioStreamFrameEvent[]
/** How often the loudspeaker had to wait. A busy machine would add its own. */
let gaps: number
/** Milliseconds by which the page's clock is ahead. */
let skipped: number
/**
 * Bound before the spy is set: the mock below calls this, and would call itself without end if it
 * looked up `performance.now` again.
 */
const now = performance.now.bind(performance)

beforeEach(async () => {
  skipped = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now() + skipped)
  // Without an implementation of its own the spy still connects the nodes. It notes the node of
  // each call as its context, and it has to be there before the host is created, or the engine's
  // first connection would be missed.
  const connect = vi.spyOn(AudioNode.prototype, 'connect')
  nodes = () => connect.mock.contexts as AudioNode[]
  getUserMedia = vi.spyOn(navigator.mediaDevices, 'getUserMedia')
  host = await BrowserEngineHost.create()
  engineNode = nodes()[0] as AudioNode
  gaps = 0
  // The getter is replaced on the prototype, so the context of an engine that takes over later
  // counts the same faked gaps.
  vi.spyOn(statsOf(engineNode.context), 'underrunEvents', 'get').mockImplementation(() => gaps)
  engine = new EngineInvoker(host.live)
  information = []
  reports = []
  take = []
  // A Subject repeats nothing to those who come late, so this must be subscribed before a test
  // opens devices.
  host.deviceInformation.subscribe((state) => information.push(state))
  engine.events.subscribe((event) => {
    if (event.type === 'TransportReport') reports.push(event)
    if (event.type === 'AudioStreamFrameEvent') take.push(event)
  })
  await engine.invoke({ type: 'RuntimeCreate', runtime: 1 })
})

afterEach(async () => {
  // First of all, so that the host is disposed of with the browser's own functions and not with a
  // mock that rejects or never settles.
  vi.restoreAllMocks()
  engine.dispose()
  await host.dispose()
})

const touch = () => userEvent.click(document.body)

const latency = () => information.at(-1)?.outputLatencySamples

/** What all contexts share. */
const statsOf = (context: BaseAudioContext): { readonly underrunEvents: number } =>
  Object.getPrototypeOf((context as BaseAudioContext & { readonly playbackStats: object }).playbackStats)

test('everything but the sound works before the first touch', async () => {
  // So it goes on a page that nobody has touched.
  vi.spyOn(AudioContext.prototype, 'resume').mockReturnValueOnce(new Promise(() => {}))
  // The first `resume` never settles, as mocked above, yet opening and playing must both resolve.
  // The later touch reaches the browser's own `resume`, and the first report comes only then.
  await host.openDevices(withoutInput)
  await engine.invoke({ type: 'TransportPlay', runtime: 1 })
  expect(information).toMatchObject([{ sampleRate, numberOfOutputChannels: 2, numberOfInputChannels: 0 }])
  expect(reports).toEqual([])
  await touch()
  await expect.poll(() => reports).toMatchObject([{ playing: true, position: 0 }])
  await expect.poll(() => latency()).toBeGreaterThan(limiterLatency)
})

test('a phone call keeps the sound away until a touch after it', async () => {
  const called = new DOMException('Failed to start the audio device', 'InvalidStateError')
  const resume = vi.spyOn(AudioContext.prototype, 'resume').mockRejectedValue(called)
  const failures: unknown[] = []
  // Collects rejections that nobody handles. The list must be empty at the end: a refused start is
  // expected, and the host has to swallow it.
  const note = (event: PromiseRejectionEvent) => {
    event.preventDefault()
    failures.push(event.reason)
  }
  addEventListener('unhandledrejection', note)
  await host.openDevices(withoutInput)
  await engine.invoke({ type: 'TransportPlay', runtime: 1 })
  await touch()
  // From here on `resume` is the browser's own again, as after the call. Nothing starts by itself;
  // the next touch has to ask once more.
  resume.mockRestore()
  await touch()
  await expect.poll(() => reports).toMatchObject([{ playing: true, position: 0 }])
  removeEventListener('unhandledrejection', note)
  expect(failures).toEqual([])
})

test('an iPhone that is set to silent gives the sound all the same, and a microphone when one is wanted', async () => {
  // A plain object stands in for the browser's audio session, so that the test can read what the
  // host sets. It is configurable because the last line has to delete it from `navigator`.
  const audioSession = { type: 'auto' }
  Object.defineProperty(navigator, 'audioSession', { value: audioSession, configurable: true })
  // Taken from the prototype, since the spy sits on the `mediaDevices` object itself; calling that
  // one from the mock would never end.
  const open = MediaDevices.prototype.getUserMedia
  let typeWhenAsked = ''
  getUserMedia.mockImplementation((constraints) => {
    // Noted at the moment of the request: the type has to be back at `auto` before the microphone
    // is asked for, not just afterwards.
    typeWhenAsked = audioSession.type
    return open.call(navigator.mediaDevices, constraints)
  })
  await host.openDevices(withoutInput)
  await touch()
  expect(audioSession.type).toBe('playback')
  await host.openDevices(withInput)
  expect([typeWhenAsked, audioSession.type]).toEqual(['auto', 'auto'])
  await host.openDevices(withoutInput)
  expect(audioSession.type).toBe('playback')
  Reflect.deleteProperty(navigator, 'audioSession')
})

test('a project sounds, and waits while the devices are closed', async () => {
  const analyser = new AnalyserNode(engineNode.context, { fftSize: 2048 })
  engineNode.connect(analyser)
  await host.live.lend(1, new BufferAudioBlob([sine(1500, sampleRate)], sampleRate))
  const song = project([{ audioRegions: [audioRegion({ length: 1000 })] }])
  await engine.invoke({ type: 'ProjectLoad', runtime: 1, project: song })
  await host.openDevices(withoutInput)
  await touch()
  await engine.invoke({ type: 'TransportPlay', runtime: 1 })
  await expect.poll(() => loudest(analyser)).toBe(1500)

  await host.closeDevices()
  expect(information.at(-1)).toBeUndefined()
  // Counted after closing. Until the devices open again the number must not grow, although the
  // project is changed and moved meanwhile; the seek to 100 shows only in the first reports after
  // that.
  const { length } = reports
  // Neither a block of sound nor recordings that are still on their way help it on.
  await new Promise((resolve) => setTimeout(resolve, 500))
  await engine.invoke({ type: 'ProjectChange', runtime: 1, difference: {} })
  await engine.invoke({ type: 'TransportSeek', runtime: 1, position: 100 })
  expect(reports).toHaveLength(length)
  await host.openDevices(withoutInput)
  await expect.poll(() => reports.at(-1)).toMatchObject({ playing: true, position: 100 })
})

test('a song that plays on fades out when the device is given back, and comes back as loud', async () => {
  const connections = vi.mocked(AudioNode.prototype.connect).mock
  // `calls` and `contexts` of a mock run in parallel, so the index of the call that leads to the
  // destination also finds the node that made it. Tapped there, the sound has been through
  // everything before the loudspeaker, the fade included.
  const last = connections.calls.findIndex(([to]) => to instanceof AudioDestinationNode)
  const atTheEnd = connections.contexts[last] as AudioNode
  const analyser = new AnalyserNode(engineNode.context, { fftSize: 4096 })
  atTheEnd.connect(analyser)
  const latest = () => {
    const samples = new Float32Array(analyser.fftSize)
    analyser.getFloatTimeDomainData(samples)
    return samples
  }
  await host.live.lend(1, new BufferAudioBlob([sine(100, sampleRate)], sampleRate))
  const song = project([{ audioRegions: [audioRegion({ length: 1000 })] }])
  await engine.invoke({ type: 'ProjectLoad', runtime: 1, project: song })
  await host.openDevices(withoutInput)
  await touch()
  await engine.invoke({ type: 'TransportPlay', runtime: 1 })
  // From one sample to the next the tone alone rises by 0.0065.
  const smooth = 0.008
  for (let time = 0; time < 2; time++) {
    // A tone of 100 Hz repeats after 480 samples, so the last 1000 hold two whole periods and
    // surely a peak near 0.5. The second round thus proves that the sound returns at full level
    // after a fade.
    const isEven = () =>
      Math.abs(Math.max(...latest().subarray(-1000)) - 0.5) < 0.005 && largestStep(latest()) < smooth
    await expect.poll(isEven).toBe(true)
    await host.closeDevices()
    expect(latest().at(-1)).toBeCloseTo(0, 3)
    expect(largestStep(latest())).toBeLessThan(smooth)
    await host.openDevices(withoutInput)
  }
})

/** Lets so much time pass at once. */
function skip(milliseconds: number): void {
  // Only what `performance.now` gives jumps. Timers and the audio go on at their own pace, so the
  // host notices at its next look, up to half a second later.
  skipped += milliseconds
}

test('the audio thread rests once nothing has sounded for half a minute, and wakes when something is to', async () => {
  const { context } = engineNode
  await host.live.lend(1, new BufferAudioBlob([sine(1500, sampleRate)], sampleRate))
  const song = project([{ audioRegions: [audioRegion({ length: 1000 })] }])
  await engine.invoke({ type: 'ProjectLoad', runtime: 1, project: song })
  // As a metronome does, it plays whenever the song does.
  await engine.invoke({ type: 'RuntimeCreate', runtime: 2, follows: 1 })
  await engine.invoke({ type: 'TransportPlay', runtime: 2 })
  await host.openDevices(withoutInput)
  await touch()
  await engine.invoke({ type: 'TransportPlay', runtime: 1 })
  const songReport = () => reports.findLast(({ runtime }) => runtime === 1)
  await expect.poll(() => songReport()).toMatchObject({ playing: true })
  // More than the 30 seconds after which the thread rests, but less than the 60 that win a device
  // another chance. As the song sounds, each look sets the time of the last sound anew, and the
  // context must go on running.
  skip(40_000)
  await new Promise((resolve) => setTimeout(resolve, 1500))
  expect(context.state).toBe('running')
  await engine.invoke({ type: 'TransportPause', runtime: 1 })
  // The sound has to die away before the clock jumps. A look that still found something sounding
  // after the jump would count the 30 seconds from there, in real time.
  await new Promise((resolve) => setTimeout(resolve, 2000))
  expect(context.state).toBe('running')
  skip(40_000)
  await expect.poll(() => context.state).toBe('suspended')

  expect(songReport()).toMatchObject({ playing: false })
  // No touch comes before this: the command alone has to wake the output. Further down a touch
  // alone does it.
  await engine.invoke({ type: 'TransportPlay', runtime: 1 })
  await expect.poll(() => songReport()).toMatchObject({ playing: true })
  await engine.invoke({ type: 'TransportPause', runtime: 1 })
  await new Promise((resolve) => setTimeout(resolve, 2000))
  skip(40_000)
  await expect.poll(() => context.state).toBe('suspended')
  await touch()
  await expect.poll(() => context.state).toBe('running')
})

test('a device that runs out of sound again and again gets more in reserve, and the song goes on', async () => {
  await host.live.lend(1, new BufferAudioBlob([sine(1500, sampleRate)], sampleRate))
  const song = project([{ audioRegions: [audioRegion({ length: 1000 })] }])
  await engine.invoke({ type: 'ProjectLoad', runtime: 1, project: song })
  await host.openDevices(withoutInput)
  await touch()
  await engine.invoke({ type: 'TransportSeek', runtime: 1, position: 50 })
  await engine.invoke({ type: 'TransportPlay', runtime: 1 })
  await expect.poll(() => latency()).toBeGreaterThan(limiterLatency)
  const before = latency() as number
  const more = setInterval(() => gaps++, 100)
  // The first node that was connected in another context belongs to the engine that is to take
  // over.
  const findNext = () => nodes().find(({ context }) => context !== engineNode.context)
  await expect.poll(findNext).toBeDefined()
  const next = findNext() as AudioWorkletNode
  clearInterval(more)
  const analyser = new AnalyserNode(next.context, { fftSize: 2048 })
  next.connect(analyser)
  await expect.poll(() => loudest(analyser)).toBe(1500)
  await expect.poll(() => engineNode.context.state).toBe('closed')
  // 200 samples are about 4 milliseconds at 48000 Hz.
  await expect.poll(() => latency()).toBeGreaterThan(before + 200)
  await engine.invoke({ type: 'TransportPause', runtime: 1 })
  expect(reports.at(-1)).toMatchObject({ playing: false })
  // Played from 50, the position must have moved on through the takeover: beyond 50.5, so the song
  // did not stand still, and below 80, so it did not leap.
  expect(reports.at(-1)?.position).toBeGreaterThan(50.5)
  expect(reports.at(-1)?.position).toBeLessThan(80)

  // After a quiet minute keys sound as soon as before.
  const patient = latency() as number
  await new Promise((resolve) => setTimeout(resolve, 2000))
  // Past the 60 seconds after which the larger reserve is given up, and past the 30 of rest as
  // well. The look that begins the replacement also resets the time of the last sound, so it does
  // not stop the output at once.
  skip(70_000)
  await expect.poll(() => next.context.state).toBe('closed')
  await touch()
  await expect.poll(() => latency()).toBeLessThan(patient - 200)
})

test('a device for which nothing more can be had in reserve plays on', async () => {
  await host.openDevices(withoutInput)
  await touch()
  await engine.invoke({ type: 'TransportPlay', runtime: 1 })
  await expect.poll(() => latency()).toBeGreaterThan(limiterLatency)
  // The next engine can't load its worklet, so the attempt fails. The one that plays must be left
  // as it is, and later changes of the devices must still get their turn.
  const load = vi.spyOn(AudioWorklet.prototype, 'addModule').mockRejectedValue(new Error('Offline'))
  const more = setInterval(() => gaps++, 100)
  await expect.poll(() => load).toHaveBeenCalled()
  clearInterval(more)
  await host.openDevices(withoutInput)
  expect(engineNode.context.state).toBe('running')
  await engine.invoke({ type: 'TransportPause', runtime: 1 })
  expect(reports.at(-1)).toMatchObject({ playing: false })
})

test('devices close at once while an engine with more in reserve gets ready, which then waits for them', async () => {
  await host.openDevices(withoutInput)
  await touch()
  await engine.invoke({ type: 'TransportPlay', runtime: 1 })
  await expect.poll(() => latency()).toBeGreaterThan(limiterLatency)
  // Kept before the spy takes its place, so that the mock can load the module after all once
  // `turn` is resolved.
  const { addModule } = AudioWorklet.prototype
  const turn = Promise.withResolvers<void>()
  const load = vi.spyOn(AudioWorklet.prototype, 'addModule').mockImplementation(async function (
    this: AudioWorklet,
    url,
  ) {
    await turn.promise
    return addModule.call(this, url)
  })
  const more = setInterval(() => gaps++, 100)
  await expect.poll(() => load).toHaveBeenCalled()
  clearInterval(more)
  // Not awaited, because the module is still held back. Closing must get through meanwhile, which
  // works since replacements wait in a queue of their own and enter that of the devices only to
  // hand over.
  void host.closeDevices()
  await expect
    .poll(() => information.at(-1))
    .toBeUndefined()
    .finally(turn.resolve)
  expect(engineNode.context.state).toBe('suspended')
  await expect.poll(() => engineNode.context.state).toBe('closed')
  const next = nodes().find(({ context }) => context !== engineNode.context)
  // The new engine took over from one that was stopped, so it must not start by itself.
  expect(next?.context.state).toBe('suspended')
  expect(information.at(-1)).toBeUndefined()
  const { length } = reports
  await host.openDevices(withoutInput)
  await expect.poll(() => reports.slice(length).at(-1)).toMatchObject({ playing: true })
})

/** From the microphone. */
const toFirstTrack = {
  type: 'InputRouteSet',
  runtime: 1,
  track: 1,
  record: true,
  monitored: false,
  wires: [{ source: 0, destination: 0 }],
} as const

test('whoever sings as soon as an engine with more in reserve has taken over is heard', async () => {
  await host.openDevices(withInput)
  await touch()
  // To ask for the microphone once more may take long.
  getUserMedia.mockReturnValue(new Promise(() => {}))
  await engine.invoke({ type: 'ProjectLoad', runtime: 1, project: project([{}]) })
  await engine.invoke({ type: 'TransportPlay', runtime: 1 })
  const more = setInterval(() => gaps++, 100)
  await expect.poll(() => engineNode.context.state).toBe('closed')
  clearInterval(more)
  // Each further request for a microphone would hang by now, so whatever is recorded has to come
  // from the input opened at the start, led over to the new engine's node.
  await engine.invoke(toFirstTrack)
  await engine.invoke({ type: 'TransportRecord', runtime: 1, position: 0 })
  const samples = () => take.flatMap(({ channels }) => Array.from(channels[0] ?? []))
  await expect.poll(() => Math.max(...samples())).toBeGreaterThan(0.3)
})

/** In Hz. */
function loudest(analyser: AnalyserNode): number {
  // Bin i stands for i * 48000 / fftSize Hz. With 2048 the tone of 1500 Hz falls exactly on bin
  // 64, so tests can compare with `toBe`. In silence all levels are -Infinity, the first bin is
  // found, and the result is 0.
  const levels = new Float32Array(analyser.frequencyBinCount)
  analyser.getFloatFrequencyData(levels)
  return (levels.indexOf(Math.max(...levels)) * sampleRate) / analyser.fftSize
}

// A busy machine leaves gaps in what the microphone hears.
test('a take lands where the listener heard the project when it was played', { retry: 9 }, async () => {
  await host.openDevices(withInput)
  await touch()
  const clicks = await listenToClicks()
  await engine.invoke({ type: 'ProjectLoad', runtime: 1, project: project([{}]) })
  await engine.invoke(toFirstTrack)
  await expect.poll(() => latency()).toBeGreaterThan(limiterLatency)
  await engine.invoke({ type: 'TransportRecord', runtime: 1, position: 3 })
  await expect.poll(() => take.length).toBeGreaterThan(50)
  await engine.invoke({ type: 'TransportPause', runtime: 1 })

  expect(take[0]?.samplePosition).toBe(3 * sampleRate)
  const samples = take.flatMap(({ channels }) => Array.from(channels[0] ?? []))
  // The places where the sound rises above 0.3, one for each click. Before the first sample there
  // is `undefined`, which becomes NaN and is not above 0.3, so a take that begins within a click
  // counts it at 0.
  const places = samples.flatMap((sample, index) =>
    sample > 0.3 && !(Number(samples[index - 1]) > 0.3) ? index : [],
  )
  expect(places.length).toBeGreaterThan(3)
  // Clicks come every half second, 24000 samples apart. A gap in the recording would shift one of
  // them and make its distance wrong.
  expect(places.slice(1).map((place, index) => place - Number(places[index]))).toEqual(
    places.slice(1).map(() => sampleRate / 2),
  )

  const { inputLatencySamples = 0, outputLatencySamples = 0 } = information.at(-1) ?? {}
  const late = (inputLatencySamples + outputLatencySamples) / sampleRate
  const start = reports.find(({ playing }) => playing) as TransportReport
  // Whoever sings along hears the project late and is recorded late, so both latencies are taken
  // off. With a click at sample 26400 and 0.05 seconds of latency: 3 + 0.55 - 0.05 = 3.5.
  const landed = 3 + Number(places[1]) / sampleRate - late
  // Turns the time of each click into the position of the project that was heard then. A click 500
  // milliseconds after position 3 was heard gives 3.5, which fits the example above.
  const played = clicks().map((time) => start.position + (time - host.heardAt(start.time)) / 1000)
  const distance = Math.min(...played.map((second) => Math.abs(second - landed)))
  // The browser tells latencies to a block.
  expect(distance).toBeLessThan(0.022)
})

/** The times of the clicks, in milliseconds since the epoch, as the device stamps them. */
async function listenToClicks(): Promise<() => readonly number[]> {
  const processor = new MediaStreamTrackProcessor({ track: (await openTrack()) as MediaStreamAudioTrack })
  const stamps: number[] = []
  /** Between the device's clock and ours; what comes without delay tells it. */
  let offset = Number.POSITIVE_INFINITY
  const follow = new WritableStream<AudioData>({
    write(piece) {
      const start = piece.timestamp / 1000
      // Each piece arrives with some delay, which only makes the difference larger, so the
      // smallest one is nearest to the truth: of 105, 101 and 130 it keeps 101.
      offset = Math.min(offset, Date.now() - start)
      const samples = new Float32Array(piece.numberOfFrames)
      piece.copyTo(samples, { planeIndex: 0, format: 'f32-planar' })
      const place = samples.findIndex((sample) => sample > 0.3)
      // The timestamp is in microseconds and was divided to milliseconds above; the place within
      // the piece is added, such as 5 milliseconds for sample 240 at 48000 Hz.
      if (place >= 0) stamps.push(start + (place / piece.sampleRate) * 1000)
      piece.close()
    },
  })
  void processor.readable.pipeTo(follow)
  // The offset is added on reading, not when a click is noted, because later pieces may still make
  // it smaller.
  return () => stamps.map((stamp) => stamp + offset)
}

test('a refused microphone fails at once, and what is open stays', async () => {
  await host.openDevices(withoutInput)
  getUserMedia.mockRejectedValueOnce(new DOMException('Permission denied', 'NotAllowedError'))
  await expect(host.openDevices(withInput)).rejects.toThrow('Permission denied')
  await host.openDevices(withoutInput)
  // One report for each opening that succeeded. The refused one threw before it came to its
  // report.
  expect(information).toHaveLength(2)
  await host.openDevices(withInput)
  expect(information.at(-1)).toMatchObject({ numberOfInputChannels: 2 })
})

test('another microphone takes the place of one that vanishes, and closing ends them all', async () => {
  await host.openDevices(withInput)
  await host.openDevices(withInput)
  expect(getUserMedia).toHaveBeenCalledTimes(1)
  const first = await openTrack()
  first.stop()
  // `stop` fires no `ended` event by itself, so the test sends the one that a vanished device
  // would cause.
  first.dispatchEvent(new Event('ended'))
  await expect.poll(() => openTrack()).not.toBe(first)
  await expect.poll(() => information.at(-1)).toMatchObject({ numberOfInputChannels: 2 })

  const second = await openTrack()
  getUserMedia.mockRejectedValueOnce(new DOMException('Requested device not found', 'NotFoundError'))
  second.stop()
  second.dispatchEvent(new Event('ended'))
  await expect.poll(() => information.at(-1)).toMatchObject({ numberOfInputChannels: 0 })
  await host.openDevices(withInput)
  expect(information.at(-1)).toMatchObject({ numberOfInputChannels: 2 })
  await host.closeDevices()
  expect((await openTrack()).readyState).toBe('ended')
})

/** Of the input that was opened last. */
async function openTrack(): Promise<MediaStreamTrack> {
  // The spy notes the promise that the call returned, so it has to be awaited here. If the last
  // request was refused, this rejects too.
  const stream: MediaStream = await getUserMedia.mock.results.at(-1)?.value
  return stream.getAudioTracks()[0] as MediaStreamTrack
}

test('an engine that breaks down says so', async () => {
  const offline = new EngineInvoker(host.openOffline(sampleRate))
  await offline.invoke({ type: 'RuntimeCreate', runtime: 1 })
  await expect(offline.invoke({ type: 'RuntimeCreate', runtime: 1 })).rejects.toThrow('exists already')
  offline.dispose()
  const answer = engine.invoke({ type: 'RuntimeCreate', runtime: 2 })
  // Sent while the answer is still outstanding, since nothing is awaited in between. A request
  // that the engine can no longer answer must fail instead of waiting forever.
  engineNode.dispatchEvent(new Event('processorerror'))
  await expect(answer).rejects.toThrow('broke down')
})
