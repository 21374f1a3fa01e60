/*
 * Checks the feed from store to sound: a test performs commands on the store of an EngineStudio,
 * then looks either at the commands that reached the engine or at the frames where the rendered
 * output peaks. The sounds are mostly single impulses, so a peak's position tells which audio
 * played and when. Rendering moves the engine's clock on, so tests that listen twice set the
 * position back to 0. At the song's tempo one beat lasts 24,000 frames.
 */
import { FreezeChecksum } from '@quavella/acp/audio/freezing/FreezeChecksum'
import { FreezeState, MaterializeTrackFreeze } from '@quavella/acp/audio/freezing/TrackFreezeState'
import { allFxDefinitions } from '@quavella/acp/fx_registry/FxDefinitionsState'
import { SetAutomation, SetParam } from '@quavella/acp/project_management/commands/channelCommands'
import {
  SetBpm,
  SetProject,
  SetProjectLocalOverride,
} from '@quavella/acp/project_management/commands/projectCommands'
import {
  RemoveAudioRegion,
  SetRegionName,
  SetRegionStartBeat,
} from '@quavella/acp/project_management/commands/regionCommands'
import {
  RemoveTrack,
  SetTrackMuteLocal,
  SetTrackName,
  SetTrackSolo,
} from '@quavella/acp/project_management/commands/trackCommands'
import { SetUser, type User } from '@quavella/acp/user/UserState'
import { effectTypes } from '@quavella/engine/effects/effectTypes'
import { Engine } from '@quavella/engine/runtime/Engine'
import type { Command } from '@quavella/freedux/Command'
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { FxParamPath, type ParamPath } from '@quavella/qparam/ParamPath'
import { APoint } from '@quavella/qproject/automation/APoint'
import { Automation } from '@quavella/qproject/automation/Automation'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { channelParamPathVolume } from '@quavella/qproject/channels/MixerChannelState'
import { FileAudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Engine as InstrumentEngine } from '@quavella/qproject/instruments/Engine'
import { SampledInstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import { KeyMapInstrumentData } from '@quavella/qproject/instruments/KeyMapInstrumentData'
import { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { afterEach, expect, test, vi } from 'vitest'
import { NodeEngineHost } from '../NodeEngineHost.ts'
import { EngineStudio, impulses, peaksOf, projectOf, regionOf, sampleRate } from '../testing/EngineStudio.ts'

const second = sampleRate
/**
 * One impulse each, at different places, so that both tracks can be told apart in one mix.
 */
const [a, b] = [impulses(second, 12_000), impulses(second, 36_000)]
const song = projectOf(
  [regionOf(a, { id: 'a' }), regionOf(a, { id: 'a2', startBeat: 8 })],
  [regionOf(b, { id: 'b' })],
)

// Some tests replace the timers; the next one must start with real ones.
afterEach(() => void vi.useRealTimers())

const volume = (value: number) =>
  new SetParam({
    channelId: new TrackChannelId('track 0'),
    trackId: undefined,
    path: channelParamPathVolume,
    value,
  })

test('an edit sends only what sounds different', async () => {
  const studio = await EngineStudio.open(song)
  // The engine's numbers for tracks and regions are read from the load, so the test doesn't depend
  // on how they are given out.
  const load = studio.takeCommands().findLast(({ type }) => type === 'ProjectLoad')
  const [voice, choir] = load?.type === 'ProjectLoad' ? load.project.tracks : []
  const [first, second, verse] = [voice?.id, choir?.id, voice?.audioRegions[0]?.id]
  // The edits build on each other in this order. An undefined difference means that nothing may be
  // sent at all, as for names, which can't be heard.
  const edits: [Command<unknown>, object | undefined][] = [
    [volume(-6), { tracks: [{ id: first, channel: { volume: -6 } }] }],
    [new SetTrackName({ trackId: 'track 0', name: 'Voice' }), undefined],
    [new SetRegionName({ trackId: 'track 0', regionId: 'a', name: 'Verse' }), undefined],
    [
      new SetTrackSolo({ trackId: 'track 1', solo: true }),
      { tracks: [{ id: second, channel: { soloed: true } }] },
    ],
    [
      new SetRegionStartBeat({ trackId: 'track 0', regionId: 'a', startBeat: 1 }),
      { tracks: [{ id: first, audioRegions: { put: [{ id: verse, startBeat: 1 }], removed: [] } }] },
    ],
    [
      new RemoveAudioRegion({ trackId: 'track 0', regionId: 'a' }),
      { tracks: [{ id: first, audioRegions: { put: [], removed: [verse] } }] },
    ],
    [new RemoveTrack({ trackId: 'track 1' }), { removedTracks: [second] }],
  ]
  for (const [command, difference] of edits) {
    await studio.store.perform(command, 'persist')
    const expected = difference ? [{ type: 'ProjectChange', runtime: 1, difference }] : []
    // Objects may have more fields than expected, but arrays must have the same length, so one
    // command too many fails.
    expect(studio.takeCommands()).toMatchObject(expected)
  }
  // A new tempo concerns the whole song, which is therefore loaded again instead of changed.
  await studio.store.perform(new SetBpm({ newBpm: 90 }), 'persist')
  expect(studio.takeCommands()).toMatchObject([{ type: 'ProjectLoad', project: { bpm: 90 } }])
})

test('edits while playing move only what they touch', async () => {
  const studio = await EngineStudio.open(song)
  await studio.api.play()
  // Both impulses lie later than these 6,000 frames.
  expect(peaksOf(await studio.run(6000))).toEqual([])
  await studio.store.perform(
    new SetRegionStartBeat({ trackId: 'track 0', regionId: 'a', startBeat: 0.5 }),
    'persist',
  )
  // Half a beat is 12,000 frames, so the moved impulse sounds at 24,000 and the other still at
  // 36,000. Less the 6,000 already played, that is 18,000 and 30,000.
  expect(peaksOf(await studio.run(second))).toEqual([18_000, 30_000])
})

test('audio is silent until it comes, and is let go some time after its last use', async () => {
  const arrival = Promise.withResolvers<void>()
  const decodeAudio: NodeEngineHost['decodeAudio'] = async (path, blockFrames) => {
    // A broken file fails at once, while the good one waits until the test lets it arrive.
    if (path !== 'a.ogg') throw new Error(`Can't decode ${path}`)
    await arrival.promise
    // The second impulse lies in the third block, so it is heard only if the later blocks reach
    // the engine as well.
    const samples = impulses(3 * blockFrames, 12_000, 2 * blockFrames + 1000)
      .channels[0] as Float32Array<ArrayBuffer>
    async function* blocks() {
      for (let at = 0; at < samples.length; at += blockFrames) yield [samples.slice(at, at + blockFrames)]
    }
    return { sampleRate, numberOfChannels: 1, frames: samples.length, blocks: blocks() }
  }
  const shape = { duration: 4, frames: 4 * second, sampleRate, numberOfChannels: 1 }
  const file = (filePath: string) => new FileAudioBlob({ filePath, ...shape })
  const region = regionOf(a, { id: 'a', length: 8, dataEnd: 4 })
  const withBlob = (blob: AudioData['blob']) =>
    projectOf([region.copy({ audioData: region.audioData.derive(blob) })], [regionOf(b, { id: 'b' })])

  const studio = await EngineStudio.open(
    withBlob(NonLoadedAudioBlob.unknown),
    new NodeEngineHost({ decodeAudio }),
  )
  const listen = async () => {
    await studio.api.setTimelinePosition(0, false)
    return peaksOf(await studio.run(3 * second))
  }
  await studio.api.play()
  // Track 1 is heard throughout; the audio of track 0 is first unknown, then unreadable, then
  // still on its way.
  expect(await listen()).toEqual([36_000])
  await studio.edit(withBlob(file('broken.ogg')))
  expect(await listen()).toEqual([36_000])
  await studio.edit(withBlob(file('a.ogg')))
  expect(await listen()).toEqual([36_000])
  arrival.resolve()
  await studio.settle()
  // The blocks have 16,384 frames here, so the late impulse is at 2 × 16,384 + 1,000 = 33,768.
  expect(await listen()).toEqual([12_000, 33_768, 36_000])

  // From here on the test moves the timers itself, as AudioLibrary keeps unused audio for 10
  // seconds.
  vi.useFakeTimers()
  const before = studio.project
  const perform = (project: typeof before) => studio.store.perform(new SetProject(project), 'persist')
  studio.takeCommands()
  await perform(projectOf())
  // Half of the time that unused audio is kept, so it must still be there when the project
  // returns.
  await vi.advanceTimersByTimeAsync(5000)
  const takeBack = vi.spyOn(studio.host.live, 'takeBack')
  await perform(before)
  // Long enough for an expiry that wasn't cancelled to show.
  await vi.advanceTimersByTimeAsync(60_000)
  // One change empties the project and one fills it again, with no new load.
  expect(studio.takeCommands().map(({ type }) => type)).toEqual(['ProjectChange', 'ProjectChange'])
  expect(takeBack).not.toHaveBeenCalled()
  await perform(projectOf())
  await vi.advanceTimersByTimeAsync(60_000)
  // Once for the file and once for the impulses of track 1.
  expect(takeBack).toHaveBeenCalledTimes(2)
})

test('audio that is let go before it was read stays out of the engine', async () => {
  const reading = Promise.withResolvers<void>()
  const read: string[] = []
  const decodeAudio: NodeEngineHost['decodeAudio'] = async (path) => {
    read.push(path)
    // Holds up each decoding that has begun, so that all eight files are let go before one has
    // been read.
    await reading.promise
    async function* blocks() {
      yield [new Float32Array(128)]
    }
    return { sampleRate, numberOfChannels: 1, frames: 128, blocks: blocks() }
  }
  const shape = { duration: 1, frames: second, sampleRate, numberOfChannels: 1 }
  const regions = Array.from({ length: 8 }, (_, index) => {
    const region = regionOf(a, { id: `${index}` })
    const blob = new FileAudioBlob({ filePath: `${index}.ogg`, ...shape })
    return region.copy({ audioData: region.audioData.derive(blob) })
  })
  const studio = await EngineStudio.open(projectOf(regions), new NodeEngineHost({ decodeAudio }))
  // However many files are read at a time, those not begun by now must stay unread once their
  // regions are gone.
  const begun = read.length
  // The link keeps its engine private, so the method is watched on the prototype.
  const supply = vi.spyOn(Engine.prototype, 'supply')
  vi.useFakeTimers()
  await studio.store.perform(new SetProject(projectOf()), 'persist')
  // Audio that hasn't arrived is let go without the 10 seconds of grace.
  await vi.advanceTimersByTimeAsync(60_000)
  reading.resolve()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(read).toHaveLength(begun)
  // Replays what was supplied: each number counts as held until its release, and at the end none
  // may be left.
  const held = new Set<number>()
  for (const [{ type, audio }] of supply.mock.calls)
    if (type === 'AudioRelease') held.delete(audio)
    else held.add(audio)
  expect(held).toEqual(new Set())
})

test('a frozen track plays its rendered audio through its own channel', async () => {
  const studio = await EngineStudio.open(song)
  // The stem starts at 0.5 seconds, or frame 24,000, and its impulse lies 6,000 frames further on,
  // which gives the peak at 30,000. The track's own impulse at 12,000 must be gone.
  const freezeState = new FreezeState({
    freezeChecksum: FreezeChecksum.calculate(song, 'track 0'),
    data: new AudioData({ id: 'stem', blob: impulses(second, 6000) }),
    startPosition: 0.5,
  })
  await studio.store.perform(new MaterializeTrackFreeze({ trackId: 'track 0', freezeState }))
  await studio.store.perform(volume(-20), 'persist')
  // The stem is audio like any other and has to reach the engine before it can be heard.
  await studio.settle()
  await studio.api.play()
  const left = await studio.run(second)
  // The lower threshold lets the quiet peak of the stem count.
  expect(peaksOf(left, 0.01)).toEqual([30_000, 36_000])
  // A volume of -20 dB is a factor of 0.1, and 0.0707 is that times the square root of one half.
  // The track's volume therefore still acts on rendered audio.
  expect(left[30_000]).toBeCloseTo(0.0707, 4)
})

test('the private mutes of the signed-in user hold on this device', async () => {
  const studio = await EngineStudio.open(song)
  const mine = { localOverrideEnabled: true, userId: '7' }
  await studio.store.perform(new SetProjectLocalOverride(mine), 'persist')
  await studio.store.perform(
    new SetTrackMuteLocal({ trackId: 'track 0', muteLocal: true, userId: '7' }),
    'persist',
  )
  await studio.api.play()
  // User 7 isn't signed in yet, so their mute has no effect.
  expect(peaksOf(await studio.run(second))).toEqual([12_000, 36_000])
  // The user's id is a number here, while the override is kept under its text.
  await studio.store.perform(new SetUser({ id: 7 } as User))
  await studio.api.setTimelinePosition(0, false)
  expect(peaksOf(await studio.run(second))).toEqual([36_000])
})

test('a bent automation arrives as straight segments, and only where the channel has its parameter', async () => {
  const studio = await EngineStudio.open(song)
  const bent = [
    new APoint({ id: '1', beat: 0, value: -20 }),
    new APoint({ id: '2', beat: 1, value: 6, precedingCurve: 0.5 }),
  ]
  const lane = (path: ParamPath, enabled = true) =>
    new SetAutomation({ trackId: 'track 0', automation: Automation.fromList(path, enabled, bent) })
  studio.takeCommands()
  // No effect on the channel is called 'gone', and the next lane is switched off: neither may
  // cause a command.
  await studio.store.perform(lane(new FxParamPath('gone', 'mix')), 'persist')
  await studio.store.perform(lane(channelParamPathVolume, false), 'persist')
  expect(studio.takeCommands()).toEqual([])
  await studio.store.perform(lane(channelParamPathVolume), 'persist')
  const [command] = studio.takeCommands()
  const [change] = command?.type === 'ProjectChange' ? (command.difference.tracks ?? []) : []
  expect(change?.automations).toMatchObject([{ parameter: 'volume' }])
  const points = change?.automations?.[0]?.points ?? new Float64Array()
  // Nine points as pairs of beat and value, which makes eight straight segments.
  expect(points).toHaveLength(18)
  expect([points[0], points[1], points[16], points[17]]).toEqual([0, -20, 1, 6])
  // The value of the fifth point. With even spacing that is beat 0.5, where a straight line from
  // -20 to 6 would be at -7; the bend lifts it above.
  expect(points[9]).toBeGreaterThan(-7)
})

test('a track that makes no sense is silent alone, and sounds once it is mended', async () => {
  const mended = song.tracks.get('track 0') as Track
  // Points that are undefined can't be turned into an automation for the engine, so this track
  // fails while the other must go on.
  const broken = mended.copy({
    // As a damaged song may have it.
    automations: mended.automations.set(
      channelParamPathVolume.key,
      new Automation({
        path: channelParamPathVolume,
        enabled: true,
        points: [undefined as never, undefined as never],
      }),
    ),
  })
  const studio = await EngineStudio.open(song.modifyTrack(broken))
  const listen = async () => {
    await studio.api.setTimelinePosition(0, false)
    return peaksOf(await studio.run(second))
  }
  await studio.api.play()
  // The broken track is left out of the first load without taking the song down with it.
  expect(await listen()).toEqual([36_000])
  await studio.edit(song)
  expect(await listen()).toEqual([12_000, 36_000])
  await studio.edit(song.modifyTrack(broken))
  // The track was sounding before, so it has to fall silent and not go on as it last was.
  expect(await listen()).toEqual([36_000])
  await studio.edit(song)
  expect(await listen()).toEqual([12_000, 36_000])
})

test('samples of an instrument come one by one, without its key map', async () => {
  const keymap = KeyMap.fromJson(
    {
      version: 'qv1',
      samples: ['kick', 'snare'].map((name) => ({ name, file: `${name}.ogg`, root: 'C3' })),
      zones: ['kick', 'snare'].map((sample, key) => ({ key: `${key ? 'D' : 'C'}3`, sample })),
    },
    'l',
  )
  // The key map is known from the start, but none of its samples has been loaded.
  const silent = KeyMapInstrumentData.withoutSamples(InstrumentEngine.sampler1, keymap)
  const profile = new SampledInstrumentProfile({ engine: InstrumentEngine.sampler1, instrumentId: 'drums' })
  const drums = (instrumentData: KeyMapInstrumentData) => {
    const state = new SoftwareInstrumentState({ profile, paramStates: SortedMap.empty, instrumentData })
    return projectOf().modifyTrack(
      new Track({ id: 'drums', type: TrackType.drums, softwareInstrumentState: state }),
    )
  }
  // The same instrument with one of its two samples arrived; its impulse is at frame 500.
  const withKick = silent.copy({
    sampleAudioBlobs: silent.sampleAudioBlobs.set('kick.ogg', impulses(second, 500)),
  })
  const studio = await EngineStudio.open(drums(silent))
  // Drops the commands of the opening, so that the next one taken is the change.
  studio.takeCommands()
  await studio.edit(drums(withKick))
  const [command] = studio.takeCommands()
  const [change] = command?.type === 'ProjectChange' ? (command.difference.tracks ?? []) : []
  // An exact comparison: a key map sent along with the sample would fail it.
  expect(change?.instrument).toEqual({ samples: { 'kick.ogg': expect.any(Number) } })

  const channel = new TrackChannelId('drums')
  await studio.api.startNote(channel, 1, 60, 1)
  // A precision of -1 allows less than 5 frames of deviation. Note 60 plays the kick at its root,
  // so the impulse stays about where it was.
  expect(peaksOf(await studio.run(second), 0.01)[0]).toBeCloseTo(500, -1)
  await studio.api.stopNote(channel, 1, 'RELEASE')
  await expect(studio.api.startNote(new TrackChannelId('gone'), 2, 60, 1)).rejects.toThrow('Unknown track')
})

test('the engine has all effects that are not hidden', () => {
  const shown = allFxDefinitions.filter(({ category }) => category !== 'hidden')
  // Compares lists of ids and not a count, so that a failure names the effects that are missing.
  expect(shown.filter(({ id }) => !effectTypes.has(id)).map(({ id }) => id)).toEqual([])
})
