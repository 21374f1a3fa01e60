/*
 * Checks which edits a frozen track survives, and which differences between regions or channels
 * count as audible. One project with a single track, region and effect is built first, and the
 * edited projects are derived from it. The store tests freeze the track with a checksum of the
 * unedited project, put an edited project in its place and then read the freeze state. The other
 * tests call the checksum and the two comparisons directly, without a store.
 */
import { ChannelParamPath, FxParamPath, SoftwareInstrumentParamPath } from '@quavella/qparam/ParamPath'
import { APoint } from '@quavella/qproject/automation/APoint'
import { Automation } from '@quavella/qproject/automation/Automation'
import { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { BufferAudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { describe, expect, test } from 'vitest'
import { SetProject } from '../../project_management/commands/projectCommands.ts'
import { createAudioStore } from '../../testing/audioStore.ts'
import { channelsAudiblyEqual, regionsAudiblyEqual } from './audibleEquality.ts'
import { FreezeChecksum } from './FreezeChecksum.ts'
import { FreezeState, MaterializeTrackFreeze, TrackFreezeState } from './TrackFreezeState.ts'

/**
 * 96000 frames at 48000 Hz last 2 seconds, which is why the region below can use the data from 0
 * to 2.
 */
const audioData = new AudioData({ id: 'data', blob: BufferAudioBlob.create(96000, 1, 48000) })
const region = new AudioRegion({
  ...plainRegion,
  id: 'r',
  audioData,
  dataStart: 0,
  dataEnd: 2,
  startBeat: 0,
  length: 4,
  name: 'Take',
  tempo: Project.empty.tempo,
})
const echo = new FxInfo({ id: 'echo', name: 'delayfx', params: SortedMap.of([['mix', 0.5]]) })
const plain = new Track({ id: 't', type: TrackType.vocals }).addRegion(region)
const track = plain.copy({ mixerChannelState: plain.mixerChannelState.copy({ inserts: [echo] }) })
const channel = track.mixerChannelState
const project = Project.empty.copy({ id: 'p' }).modifyTrack(track)

/**
 * Puts one automation with a single point on the track. The cases differ in the path alone, so the
 * path decides whether the freeze survives.
 */
const automate = (path: FxParamPath | SoftwareInstrumentParamPath | ChannelParamPath) =>
  project.modifyTrack(
    track.setAutomation(Automation.fromList(path, true, [new APoint({ id: 'a', beat: 0, value: 1 })])),
  )
const withTrack = (changes: Partial<Track>) => project.modifyTrack(track.copy(changes))

describe('a frozen track', () => {
  // The checksum comes from the unedited project, so it stands for the sound before each edit. The
  // cases share this one object, and it is later looked for by identity.
  const freeze = new FreezeState({
    freezeChecksum: FreezeChecksum.calculate(project, 't'),
    data: audioData,
    startPosition: 0,
  })

  // The last column tells whether the freeze outlives the edit. Volume and mute may change, while
  // a changed effect, instrument automation, region or tempo ends it. A renamed region ends it
  // too, although regionsAudiblyEqual ignores names, so the two checks can't stand in for each
  // other.
  test.each<[string, Project, boolean]>([
    ['a new name', withTrack({ nameExplicit: 'New' }), true],
    [
      'its volume',
      withTrack({ mixerChannelState: channel.copy({ muted: true, volume: channel.preGain }) }),
      true,
    ],
    ['automated volume', automate(new ChannelParamPath('volume')), true],
    ['an automation of a removed effect', automate(new FxParamPath('gone', 'mix')), true],
    ['the default tempo by name', project.setBpm(120), true],
    ['its removal', project.removeTrack('t'), true],
    ['an automation of its effect', automate(new FxParamPath('echo', 'mix')), false],
    ['an automation of its instrument', automate(new SoftwareInstrumentParamPath('attack')), false],
    ['a moved region', project.modifyRegion(region.copy({ startBeat: 1 })), false],
    ['a renamed region', project.modifyRegion(region.copy({ name: 'New' })), false],
    [
      'a turned knob',
      withTrack({ mixerChannelState: channel.copy({ inserts: [echo.setParamValue('mix', 0.6)] }) }),
      false,
    ],
    ['another tempo', project.setBpm(121), false],
  ])('and %s', async (_, edited, staysFrozen) => {
    const { store } = await createAudioStore(project)
    const state = () => store.get(TrackFreezeState).getFreezeStateForTrack('t')
    await store.perform(new MaterializeTrackFreeze({ trackId: 't', freezeState: freeze }))
    // Without this check the cases that expect an empty state would also pass if the track had
    // never been frozen.
    expect(state().isFrozen).toBe(true)
    await store.perform(new SetProject(edited), 'persist')
    // toBe compares identity: a surviving freeze must be the very object that was put in, and a
    // lost one the shared empty state.
    expect(state()).toBe(staysFrozen ? freeze : FreezeState.empty)
  })

  test('is never frozen by the edit that changes it', async () => {
    const { store } = await createAudioStore(project)
    // A new name alone keeps an existing freeze, as the first case above shows. Here the edit and
    // the freeze arrive as one joined command, and then the track must not end up frozen.
    const edit = new SetProject(withTrack({ nameExplicit: 'New' }))
    await store.perform(
      edit.andThen(new MaterializeTrackFreeze({ trackId: 't', freezeState: freeze })),
      'persist',
    )
    expect(store.get(TrackFreezeState).hasFrozenTracks).toBe(false)
  })

  test('has the same checksum on every device', () => {
    expect(freeze.freezeChecksum).toMatch(/^[\da-f]{32}$/)
    // The region is replaced by a copy with no changed field. The checksum has to follow from the
    // content and not from which object holds it.
    const elsewhere = project.modifyTrack(track.updateRegion(region.copy({})))
    expect(FreezeChecksum.calculate(elsewhere, 't')).toBe(freeze.freezeChecksum)
    // An unknown track is an error, not a checksum of nothing.
    expect(() => FreezeChecksum.calculate(project, 'x')).toThrow('Track x does not exist in project p')
  })
})

test('what sounds the same is told apart from what is the same', () => {
  const withAudio = (changes: Partial<AudioData>) => region.copy({ audioData: audioData.copy(changes) })
  // Compared with the first region: a new name and a server id can't be heard, but a start one
  // beat later can, hence true, true, false.
  const sounds = [region.copy({ name: 'New' }), withAudio({ serverId: 's' }), region.copy({ startBeat: 1 })]
  expect(sounds.map((other) => regionsAudiblyEqual(region, other))).toEqual([true, true, false])

  const unloaded = (failedLoading: boolean) =>
    withAudio({ blob: NonLoadedAudioBlob.unknown.copy({ failedLoading }) })
  // Two regions whose audio isn't loaded count as equal when the rest agrees, though there are no
  // samples to compare.
  expect(regionsAudiblyEqual(unloaded(false), unloaded(false))).toBe(true)
  // This buffer is made with the same arguments as the first, yet counts as other audio. Code that
  // wants two regions to stay equal has to hand on the same blob.
  expect(regionsAudiblyEqual(region, withAudio({ blob: BufferAudioBlob.create(96000, 1, 48000) }))).toBe(
    false,
  )

  // A solo on another channel leaves this channel's own sound equal, while taking out its echo
  // does not.
  expect(channelsAudiblyEqual(channel, channel.copy({ otherChannelSolo: true }))).toBe(true)
  expect(channelsAudiblyEqual(channel, channel.copy({ inserts: [] }))).toBe(false)
})
