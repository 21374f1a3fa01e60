/*
 * Runs editing commands one at a time against a project store and checks the project that each
 * leaves behind. Small helpers build tracks, audio regions and note regions, send commands through
 * the shared `store`, and read the result back from it. Every test gets a new store, so nothing
 * carries over between tests, but the steps inside a test build on each other and must keep their
 * order. Refusals are checked twice: by the error message, and by the project still being the same
 * object.
 */
import type { Command } from '@quavella/freedux/Command'
import { ParamPath } from '@quavella/qparam/ParamPath'
import { Pitch } from '@quavella/qpitch/Pitch'
import { MasterChannelId, TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { ChannelSettings } from '@quavella/qproject/channels/ChannelSettings'
import { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Transcript } from '@quavella/qproject/content/Transcript'
import { Engine } from '@quavella/qproject/instruments/Engine'
import { AnonymousInstrumentData } from '@quavella/qproject/instruments/InstrumentData'
import { parsePatchText } from '@quavella/qproject/instruments/InstrumentProfile'
import { Preset } from '@quavella/qproject/presets/Preset'
import type { Project } from '@quavella/qproject/project/Project'
import { plainAudioRegion, plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { beforeEach, describe, expect, test } from 'vitest'
import { createProjectStore, projectOf } from '../testing/projectStore.ts'
import { AddTrack, findAvailableTrackName } from './commands/AddTrack.ts'
import * as channel from './commands/channelCommands.ts'
import * as groups from './commands/groupAndPartCommands.ts'
import * as project from './commands/projectCommands.ts'
import * as region from './commands/regionCommands.ts'
import * as selection from './commands/selectionCommands.ts'
import * as sound from './commands/soundCommands.ts'
import * as track from './commands/trackCommands.ts'

/**
 * Reassigned before each test, so helpers must read it when they are called and not keep a copy.
 */
let store: Awaited<ReturnType<typeof createProjectStore>>
const perform = <Value>(command: Command<Value>) => store.perform(command, 'persist')
/**
 * Reads the store afresh on every call. A project held in a variable stays as it was when later
 * commands replace it.
 */
const current = (): Project => projectOf(store)
/**
 * The cast hides a missing track from the type checker, so a wrong id shows up as a failed
 * property access in the test.
 */
const trackOf = (id: string) => current().getTrack(id) as Track
/**
 * The one string serves as both name and id, which lets tests refer to a track by the name they
 * gave it.
 */
const addTrack = (trackId: string, type = TrackType.loop) =>
  perform(new AddTrack(trackId, Preset.empty, type, { trackId }))

/**
 * 10,000 samples at 1,000 per second make ten seconds. Its id `audio` is what later tests compare
 * to tell whether content was kept or replaced.
 */
const tenSeconds = new AudioData({ id: 'audio', blob: BufferAudioBlob.create(10_000, 1, 1000) })
/** The window covers the region once, unless it is given in beats. */
const addAudio = (trackId: string, regionId: string, startBeat: number, length = 4, dataBeats = length) =>
  perform(
    new region.AddAudioRegion({
      trackId,
      regionId,
      startBeat,
      length,
      dataStart: 0,
      dataEnd: dataBeats / 2,
      data: tenSeconds,
      ...plainAudioRegion,
    }),
  )
/**
 * One note at beat 2 of a four-beat window. The stretch test relies on that position, since
 * doubling the region must take the note to beat 4.
 */
const addNotes = (trackId: string, regionId: string, startBeat: number) =>
  perform(
    new region.AddNoteRegion({
      trackId,
      regionId,
      startBeat,
      length: 4,
      dataStartBeat: 0,
      dataEndBeat: 4,
      noteData: NoteData.create('notes', undefined, [new Note({ beat: 2, pitch: Pitch.C3, velocity: 1 })]),
      ...plainRegion,
    }),
  )
/**
 * An id that names no region gives undefined in its place, so the result keeps the length and
 * order of the ids.
 */
const starts = (ids: readonly string[]) => ids.map((id) => current().getRegion(id)?.startBeat)
const lengths = (ids: readonly string[]) => ids.map((id) => current().getRegion(id)?.length)

beforeEach(async () => {
  store = await createProjectStore()
})

/** What cannot be done says so, and leaves the very same project. */
async function refuses(command: Command<unknown>, message: string | RegExp) {
  // Taken before the command runs, since the comparison below needs the object from before the
  // attempt.
  const before = current()
  await expect(perform(command)).rejects.toThrow(message)
  // Identity, not equality: a handler that rebuilt an equal project before failing would not pass.
  expect(current()).toBe(before)
}

describe('the open project', () => {
  test('opening it again leaves it alone; another one starts empty', async () => {
    // The tempo of 90 marks project `a`. Loading `a` again must keep it, while loading `b` must
    // bring back 120 and flag it as the default.
    await perform(new project.LoadProject('a'))
    await perform(new project.SetBpm({ newBpm: 90 }))
    await perform(new project.LoadProject('a'))
    expect(current().bpm).toBe(90)
    await perform(new project.LoadProject('b'))
    expect(current()).toMatchObject({ id: 'b', bpm: 120, isBpmDefault: true })
  })

  test('a louder master is turned down for mastering, unless it is live', async () => {
    const master = new MasterChannelId()
    const path = ParamPath.parse('channelparam.volume')
    const setVolume = (value: number) =>
      perform(new channel.SetParam({ channelId: master, trackId: undefined, path, value }))
    // Applies mastering without a preset, so a change in the volume comes from the command's own
    // adjustment and not from preset settings.
    const volumeAfter = async (liveMastering: boolean) => {
      await perform(new project.ApplyMasteringFxPreset({ preset: undefined, liveMastering }))
      return current().masterTrack.mixerChannelState.volume.value
    }
    await setVolume(3)
    expect(await volumeAfter(true)).toBe(3)
    // The same volume of 3 that live mastering left alone drops to 0 here.
    expect(await volumeAfter(false)).toBe(0)
    await setVolume(-4)
    // The adjustment only lowers: -4 is already below 0 and stays.
    expect(await volumeAfter(false)).toBe(-4)
  })

  test("a user's private view starts as everybody's each time", async () => {
    await addTrack('a')
    // Sends the switch for user 7 only. Each call, on or off, is expected to leave a view without
    // that user's earlier changes.
    const set = (localOverrideEnabled: boolean) =>
      perform(new project.SetProjectLocalOverride({ localOverrideEnabled, userId: '7' }))
    await set(false)
    expect(current().localOverrides.get('7')).toMatchObject({ enabled: false, trackOverrides: { size: 0 } })
    await set(true)
    await perform(new track.SetTrackSoloLocal({ trackId: 'a', userId: '7', soloLocal: true }))
    const view = () => current().localOverrides.get('7')?.trackOverrides.get('a')
    // `otherChannelSolo` is set on the soloed track as well, not just on the tracks beside it.
    expect(view()).toMatchObject({ soloed: true, otherChannelSolo: true })
    // The shared mixer state stays unsoloed, because the solo belongs to user 7's view alone.
    expect(trackOf('a').mixerChannelState.soloed).toBe(false)
    await set(true)
    // Switching on again drops the solo. The check wants false and not undefined, so the view must
    // still hold an entry for the track.
    expect(view()?.soloed).toBe(false)
  })
})

describe('regions', () => {
  // Gives every test here region `r` on track `a`, from beat 4 to 8, with a window of 0 to 2
  // seconds. Track `n` is the only one that takes notes, and it comes after `a` and `b`, which
  // matters when regions move across tracks.
  beforeEach(async () => {
    await addTrack('a')
    await addTrack('b')
    await addTrack('n', TrackType.drums)
    await addAudio('a', 'r', 4)
  })

  test('are added as they are, replaced and removed', async () => {
    // Reuses the id `r`, so this replaces the region from the setup. Eight beats of data become a
    // `dataEnd` of 4 seconds, and the tiny length of 0.001 is stored without being raised to a
    // minimum.
    const added = await addAudio('a', 'r', 2, 0.001, 8)
    expect(added).toMatchObject({ length: 0.001, dataEnd: 4 })
    expect(trackOf('a').regions).toEqual([added])
    // Removing an id that the track does not hold passes without an error, unlike setting a value
    // on such a region.
    await perform(new region.RemoveAudioRegion({ trackId: 'a', regionId: 'none' }))
    await perform(new region.RemoveAudioRegion({ trackId: 'a', regionId: 'r' }))
    expect(trackOf('a').regions).toEqual([])
  })

  test('keep to the kind of their track', async () => {
    await expect(addAudio('n', 'x', 0)).rejects.toThrow('Not an audio track!')
    await expect(addNotes('a', 'x', 0)).rejects.toThrow('Not a note track.')
    // This command carries no track id, so the track is found through the region: `r` leads to an
    // audio track, and `x` leads to none.
    await refuses(new region.RemoveNoteRegion({ regionId: 'r' }), 'Not a note track!')
    await refuses(new region.RemoveNoteRegion({ regionId: 'x' }), 'Track not found for x')
  })

  test('take single values without a look at their limits', async () => {
    // Limits belong to the selection commands further down. A single-value command stores what it
    // is given, even a negative length.
    await perform(new region.SetRegionLength({ trackId: 'a', regionId: 'r', length: -1 }))
    expect(lengths(['r'])).toEqual([-1])
    // Region `r` exists, but on track `a`. The lookup goes through the named track, so the pair
    // fails even though the region id is known.
    const elsewhere = { trackId: 'b', regionId: 'r' }
    await refuses(new region.SetRegionLength({ ...elsewhere, length: 1 }), 'No region r found on track b')
  })

  test('have a window in seconds of their audio, or in beats of their notes', async () => {
    await addNotes('n', 'm', 0)
    const [audio, notes] = [
      { trackId: 'a', regionId: 'r' },
      { trackId: 'n', regionId: 'm' },
    ]
    await perform(new region.SetRegionDataStart({ ...audio, dataStart: 1 }))
    await perform(new region.SetRegionDataEnd({ ...audio, dataEnd: 1.5 }))
    // The window shrinks to half a second, yet the length stays at 4 beats: window and length are
    // set independently.
    expect(current().getRegion('r')).toMatchObject({ dataStart: 1, dataEnd: 1.5, length: 4 })
    await perform(new region.SetRegionDataStartBeat({ ...notes, dataStartBeat: 1 }))
    await perform(new region.SetRegionDataEndBeat({ ...notes, dataEndBeat: 3 }))
    expect(current().getRegion('m')).toMatchObject({ dataStartBeat: 1, dataEndBeat: 3, length: 4 })
    // Seconds and beats are not converted into each other. A command in the wrong unit for the
    // kind of region fails and changes nothing.
    await refuses(
      new region.SetRegionDataStartBeat({ ...audio, dataStartBeat: 1 }),
      "Can't set data start beat of audio region: r",
    )
    await refuses(
      new region.SetRegionDataEnd({ ...notes, dataEnd: 1 }),
      "Can't set data end of note region: m",
    )
  })

  test('take new content only in place of the content that was meant', async () => {
    // With the flag on, data whose id differs from the id in the region is passed over silently.
    // With it off, the data goes in regardless.
    const set = (data: AudioData, ignoreOnClientIdMismatch: boolean) =>
      perform(new region.SetRegionData({ trackId: 'a', regionId: 'r', ignoreOnClientIdMismatch, data }))
    const data = () => current().getRegion('r')?.data
    await set(tenSeconds.copy({ id: 'other' }), true)
    expect(data()?.id).toBe('audio')
    // Adding a server id leaves the client id `audio` in place, so this still counts as the same
    // content and gets through the check.
    await set(tenSeconds.setServerId('s'), true)
    expect(data()).toMatchObject({ id: 'audio', serverId: 's' })
    await set(tenSeconds.copy({ id: 'other' }), false)
    expect(data()?.id).toBe('other')
  })

  test('take words, or the id of words to load', async () => {
    const set = (source: region.SetRegionTranscript['source'], ignoreOnClientIdMismatch = false) =>
      perform(
        new region.SetRegionTranscript({ trackId: 'a', regionId: 'r', ignoreOnClientIdMismatch, source }),
      )
    const words = () => trackOf('a').audioRegions.get('r')?.transcript
    await set({ dataId: 'words' })
    // Given only an id, the region holds a placeholder marked as loading until the words
    // themselves are set.
    expect(words()).toMatchObject({ id: 'words', isLoading: true })
    await set({ transcript: Transcript.unloaded('new') }, true)
    await set(undefined)
    // One check for both calls above: the transcript `new` is dropped because its id is not
    // `words`, and an undefined source leaves the transcript as it is.
    expect(words()?.id).toBe('words')
  })

  test('move together, no further than the start of the project', async () => {
    await addAudio('b', 's', 10)
    // Id `x` names no region and is passed over, so a stale selection does not stop the others
    // from moving.
    const move = (deltaValue: number | undefined, trackDelta = 0, value?: number) =>
      perform(
        new selection.MoveRegions({ regionIds: new Set(['r', 's', 'x']), deltaValue, trackDelta, value }),
      )
    await move(-9)
    // Region `r` starts at 4 and can go back only 4 beats, so both move by -4: 4 becomes 0 and 10
    // becomes 6. Their distance is kept.
    expect(starts(['r', 's'])).toEqual([0, 6])
    await move(undefined, 0, -3)
    // An absolute `value` puts all the regions at one position, and -3 is raised to the project
    // start at 0.
    expect(starts(['r', 's'])).toEqual([0, 0])
    // Track b would have to exchange regions with the drums: then none moves.
    await move(2, 1)
    // Only the track change is given up. The shift of 2 beats still applies to both.
    expect(starts(['r', 's'])).toEqual([2, 2])
    expect([trackOf('a').regions.length, trackOf('b').regions.length]).toEqual([1, 1])
    await perform(
      new selection.MoveRegions({
        regionIds: new Set(['r']),
        deltaValue: 0,
        trackDelta: 1,
        value: undefined,
      }),
    )
    // Moved alone, `r` has an audio track below it and goes through. Both regions now start at
    // beat 2.
    expect(trackOf('b').regions.map(({ id }) => id)).toEqual(['r', 's'])
  })

  test('are trimmed by what all of them can take', async () => {
    // A window of half a beat under a length of 4, so this region loops, and the window is what
    // limits trimming it.
    await addAudio('b', 's', 10, 4, 0.5)
    const trimStarts = (deltaValue: number, regionIds = new Set(['r', 's'])) =>
      perform(new selection.TrimRegionStarts({ regionIds, deltaValue, minLength: 0.25, gapEdit: false }))
    await trimStarts(2)
    // The half-beat window of `s` can lose 0.25 before reaching `minLength`, and `r` is held to
    // the same 0.25 although it has room for the full 2.
    expect(starts(['r', 's'])).toEqual([4.25, 10.25])
    await trimStarts(2)
    // The window of `s` is now at the minimum, so a second trim moves neither region.
    expect(starts(['r', 's'])).toEqual([4.25, 10.25])
    await addNotes('n', 'm', -2)
    await trimStarts(0, new Set(['m']))
    // A region may start before beat 0, and a trim by nothing must not pull it up to the start.
    expect(starts(['m'])).toEqual([-2])
  })

  test('are trimmed at their ends each as far as it can, or by one amount', async () => {
    await addAudio('b', 's', 10, 2)
    const trim = (deltaValue: number | undefined, clampedDeltaValue: number | undefined) =>
      perform(
        new selection.TrimRegionEnds({
          regionIds: new Set(['r', 's']),
          deltaValue,
          clampedDeltaValue,
          minLength: 0.25,
          gapEdit: false,
        }),
      )
    await trim(-10, undefined)
    // `deltaValue` is one amount for all: `s` can lose 1.75 of its 2 beats, so `r` also loses 1.75
    // and goes from 4 to 2.25.
    expect(lengths(['r', 's'])).toEqual([2.25, 0.25])
    await trim(undefined, -10)
    // `clampedDeltaValue` is limited region by region, so `r` shrinks to the minimum even though
    // `s` has nothing left to give.
    expect(lengths(['r', 's'])).toEqual([0.25, 0.25])
  })

  test('loop over at least one pass, and fade within their length', async () => {
    await addAudio('b', 's', 10, 12, 1)
    const regionIds = new Set(['r', 's'])
    await perform(new selection.TrimRegionLoops({ regionIds, value: 2, deltaValue: undefined }))
    // One pass of `r` takes 4 beats, so the requested 2 becomes 4. Region `s` has a pass of one
    // beat and could be shorter, but follows the same limit.
    expect(lengths(['r', 's'])).toEqual([4, 4])
    // Leaves `r` half a beat for its fade-in, as the two fades together may not exceed its length
    // of 4.
    await perform(new region.SetRegionFadeOutBeats({ trackId: 'a', regionId: 'r', fadeOutBeats: 3.5 }))
    await perform(new selection.ModifyRegionFadeIns({ regionIds, value: undefined, deltaValue: 1 }))
    const fades = () => ['r', 's'].map((id) => current().getRegion(id)?.fadeInBeats)
    // A delta is shared, so the half beat left in `r` also holds back `s`.
    expect(fades()).toEqual([0.5, 0.5])
    await perform(new selection.ModifyRegionFadeIns({ regionIds, value: 10, deltaValue: undefined }))
    // An absolute value is limited per region: `r` stays at 0.5, while `s` has no fade-out and
    // reaches its full 4 beats.
    expect(fades()).toEqual([0.5, 4])
  })

  test('stretch with their notes and yield the new content', async () => {
    await addNotes('n', 'm', 0)
    const stretch = (regionId: string, deltaValue: number) =>
      perform(new selection.StretchRegions({ regionId, deltaValue, gapEdit: false, newDataUuid: 'new' }))
    // A stretch by nothing makes no new content, and undefined tells the caller so.
    expect(await stretch('m', 0)).toBeUndefined()
    // Going from 4 to 8 beats doubles everything inside: the note at beat 2 lands on 4. The new
    // content takes the id passed as `newDataUuid`.
    expect(await stretch('m', 4)).toMatchObject({ id: 'new', notes: [{ beat: 4, length: 0.5 }] })
    // Stretched audio keeps its content, so the id stays `audio` and `newDataUuid` goes unused.
    expect((await stretch('r', 4))?.id).toBe('audio')
    await refuses(
      new selection.StretchRegions({ regionId: 'x', deltaValue: 1, gapEdit: false, newDataUuid: 'new' }),
      'No region x',
    )
  })
})

describe('tracks', () => {
  test.each([
    ['Vocals ', ['Vocals '], 'Vocals 2'],
    ['Vocals 2', ['Vocals 2'], 'Vocals 3'],
    ['Vocals 9', ['Vocals 9', 'Vocals 10'], 'Vocals 11'],
    ['Vocals 19', ['Vocals 19'], 'Vocals 110'],
    ['Vocals 10', ['Vocals 1', 'Vocals 10'], 'Vocals 12'],
    ['Vocals 10', ['Vocals 10'], 'Vocals 10'],
    ['Vocals 1', ['Vocals 1'], 'Vocals 1'],
    ['Vocals 1', ['Vocals ', 'Vocals 1'], 'Vocals 2'],
    ['Synth 1', [], 'Synth 1'],
    ['Bass', [], 'Bass'],
  ])('named "%s" beside %j become "%s"', async (name, others, expected) => {
    for (const other of others) await perform(new AddTrack(other, Preset.empty, TrackType.vocals))
    // Only asks for a name and adds no track. Beside `Vocals 9` and `Vocals 10`, counting on from
    // 9 finds 10 taken and arrives at 11.
    expect(findAvailableTrackName(current(), name)).toBe(expected)
  })

  test('get a colour by their type and are added once', async () => {
    const add = new AddTrack('Kit', Preset.empty, TrackType.drums, { index: 0 })
    expect(await perform(add)).toMatchObject({ color: 'predefined:4', name: 'Kit' })
    // The very same command object is performed twice, and the second time its track is already
    // there.
    await refuses(add, 'track already exists')
    await refuses(new AddTrack('', Preset.empty, TrackType.loop, { trackId: '__master__' }), 'reserved')
  })

  test('are muted or soloed, never both', async () => {
    await addTrack('a')
    await addTrack('b')
    const flags = (id: string) => {
      const { muted, soloed, otherChannelSolo } = trackOf(id).mixerChannelState
      return [muted, soloed, otherChannelSolo]
    }
    await perform(new track.SetTrackMute({ trackId: 'a', mute: true }))
    await perform(new track.SetTrackSolo({ trackId: 'a', solo: true }))
    // Soloing `a` clears its mute, and every track, `a` included, learns that a solo is active
    // somewhere.
    expect([flags('a'), flags('b')]).toEqual([
      [false, true, true],
      [false, false, true],
    ])
    await perform(new track.SetTrackMute({ trackId: 'a', mute: true }))
    // Muting `a` ends the only solo, so `otherChannelSolo` has to go from both tracks.
    expect([flags('a'), flags('b')]).toEqual([
      [true, false, false],
      [false, false, false],
    ])
  })

  test('stay with what others have put there when whoever removes them does not know it', async () => {
    await addTrack('a')
    await addAudio('a', 'known', 0)
    // Built now and performed later: the command remembers the track as it looks at this moment,
    // with `known` as its only region. Building it after the additions below would defeat the
    // test.
    const remove = track.removeSeenTrack(trackOf('a'))
    // A new region id, but over the same `audio` content that was already there, so it counts as
    // known and goes with the removal.
    await addAudio('a', 'cut from it', 8)
    const data = tenSeconds.copy({ id: 'sung since' })
    const place = { trackId: 'a', regionId: 'new', startBeat: 16, length: 4, dataStart: 0, dataEnd: 2 }
    await perform(new region.AddAudioRegion({ ...plainAudioRegion, ...place, data }))
    await perform(remove)
    // The track survives for the sake of the one region whose content the remover had not seen.
    // The other two are taken out.
    expect(trackOf('a').regions.map(({ id }) => id)).toEqual(['new'])
    // Built from the track as it is now, the command knows everything on it, so the whole track
    // goes.
    await perform(track.removeSeenTrack(trackOf('a')))
    expect(current().tracks.size).toBe(0)
  })

  test('leave their group when they go, and are in one group at most', async () => {
    await addTrack('a')
    for (const trackGroupId of ['g', 'h']) {
      await perform(new groups.AddTrackGroup({ trackGroupId, index: 0, name: '', trackGroupType: 'bass' }))
      await perform(new groups.AddTrackToTrackGroup({ trackGroupId, trackId: 'a' }))
    }
    const members = () => current().trackGroups.values.map(({ trackIds }) => trackIds)
    expect(members()).toEqual([[], ['a']])
    // Removal yields the id of the removed track. Both groups remain, without members.
    expect(await perform(new track.RemoveTrack({ trackId: 'a' }))).toBe('a')
    expect(members()).toEqual([[], []])
    await refuses(new groups.RemoveTrackGroup({ trackGroupId: 'x' }), 'track group does not exists')
  })

  // These commands are created while tests are collected, before any store exists. That works
  // because a command only carries its values until it is performed.
  test.each([
    [new track.SetTrackName({ trackId: 'x', name: '' }), 'Track x not found!'],
    [new track.SetTrackColor({ trackId: 'x', color: '' }), 'No track with id: x'],
    [new track.RemoveTrackMetadata({ trackId: 'x', trackMetadataType: 'Unknown' }), 'No track with id: x'],
    [new groups.SetPartLength({ partId: 'x', length: 1 }), 'part not found'],
  ])('%s needs what it changes', (command, message) => refuses(command, message))
})

describe('the sound of a track', () => {
  // Starts without parameters, so any parameter found on the effect later was filled in while the
  // preset was applied.
  const effect = (id: string, name = 'chorusfx') => new FxInfo({ id, name, params: SortedMap.empty })
  // The volume of -3 differs from a new track's 0, which shows whether the preset's mix was taken
  // over.
  const preset = (url: string, fx = [effect('p')]) =>
    new Preset({
      id: 'preset',
      displayName: 'Preset',
      profile: parsePatchText(url),
      channelSettings: ChannelSettings.empty.copy({ fx, volume: -3 }),
      siParams: SortedMap.empty,
      quickControls: [],
    })
  const apply = (trackId: string, applied: Preset, preserveSoloMutePanVolume = true) =>
    perform(
      new sound.SetTrackPreset({
        trackId,
        preset: applied,
        bundled: false,
        preserveSoloMutePanVolume,
        preserveInstrumentData: false,
      }),
    )
  const inserts = (id: string) => trackOf(id).mixerChannelState.inserts
  const instrument = (id: string) => trackOf(id).softwareInstrumentState

  test('comes with a preset, which completes its effects and keeps the mix when asked', async () => {
    await addTrack('a', TrackType.keyboard)
    await apply('a', preset('lead.s78'))
    // `preserveSoloMutePanVolume` is on by default in `apply`, so the preset's -3 is ignored here
    // and taken only by the later call that turns it off.
    expect(trackOf('a').mixerChannelState.volume.value).toBe(0)
    expect(inserts('a')[0]?.params.has('on')).toBe(true)
    expect(instrument('a')?.profile.engine).toBe(Engine.synth78)
    await apply('a', preset('', []), false)
    expect(trackOf('a').mixerChannelState.volume.value).toBe(-3)
    expect(instrument('a')).toBeUndefined()
  })

  test("keeps a singer's tuner in front", async () => {
    await addTrack('v', TrackType.vocals)
    const tuner = effect('t', 'vocaltunerfx')
    const channelId = new TrackChannelId('v')
    await perform(new channel.AddChannelFx2({ channelId, fxInfo: tuner, index: 0 }))
    await apply('v', preset(''))
    // Applying a preset replaces the other effects, but the tuner stays and the preset's effect
    // goes behind it.
    expect(inserts('v').map(({ id }) => id)).toEqual(['t', 'p'])
    // This preset brings an effect with the tuner's own id. Ids must differ within a chain, so the
    // tuner is renamed to `t-kept` and the preset's effect keeps `t`.
    await apply('v', preset('', [effect('t')]))
    expect(inserts('v').map(({ id, name }) => [id, name])).toEqual([
      ['t-kept', 'vocaltunerfx'],
      ['t', 'chorusfx'],
    ])
  })

  test('keeps the data of the same sampled instrument, and takes data only for its own', async () => {
    await addTrack('s', TrackType.keyboard)
    await apply('s', preset('kit.808'))
    // Data for another engine, or for another instrument id when one is given, is dropped without
    // an error.
    const set = (engine: Engine, instrumentId?: string) => {
      const instrumentData = new AnonymousInstrumentData({ engine, data: '{"keymap":{}}' })
      return perform(new sound.SetTrackInstrumentData({ trackId: 's', instrumentData, instrumentId }))
    }
    await set(Engine.sampler1)
    await set(Engine.bass808, 'other')
    expect(instrument('s')?.instrumentData).toBeUndefined()
    await set(Engine.bass808)
    await apply('s', preset('kit.s1'))
    // `kit.808` and `kit.s1` share the name `kit`, so the data is carried over and its engine
    // changed to the new one. `piano.s1` is a different instrument, so the data goes.
    expect(instrument('s')?.instrumentData?.engine).toBe(Engine.sampler1)
    await apply('s', preset('piano.s1'))
    expect(instrument('s')?.instrumentData).toBeUndefined()
  })

  test('changes by single parameters, out of range too', async () => {
    await addTrack('a', TrackType.keyboard)
    await apply('a', preset('lead.s78'))
    const set = (key: string, value: number) => {
      const path = ParamPath.parse(key)
      return perform(new channel.SetParam({ channelId: new TrackChannelId('a'), trackId: 'a', path, value }))
    }
    await set('channelparam.send0', 9)
    await set('fxid.p.mix', 2)
    // Takes whichever parameter the instrument lists first, so the test depends on no particular
    // key. The empty defaults only satisfy the types.
    const [key = '', state] = [...(instrument('a')?.paramStates ?? [])][0] ?? []
    await set(key, 5)
    expect(trackOf('a').mixerChannelState.sends[0]?.value).toBe(9)
    expect(inserts('a')[0]?.params.get('mix')).toBe(2)
    // Send, effect and instrument parameters go through the same command, and the path alone
    // decides where the value lands. None is cut to a range.
    expect(instrument('a')?.paramStates.get(state?.path.key ?? '')?.value).toBe(5)
  })

  test('a chain of effects is ordered, copied and cleared', async () => {
    await addTrack('a')
    await addTrack('b')
    const [from, to] = [new TrackChannelId('a'), new TrackChannelId('b')]
    const ids = (id: string) =>
      inserts(id)
        .map((each) => each.id)
        .join('')
    for (const id of 'ABC') {
      // Without an index the effect goes to the end, which gives the chain `ABC`.
      await perform(new channel.AddChannelFx2({ channelId: from, fxInfo: effect(id), index: undefined }))
    }
    const move = (fromFxId: string, toFxId: string) =>
      perform(new channel.MoveChannelFx({ channelId: from, fromFxId, toFxId }))
    await move('A', 'C')
    // The moved effect takes the place of its target: A goes to C's position at the end, and the
    // others move up.
    expect(ids('a')).toBe('BCA')
    await move('A', 'B')
    // A target that is not in the chain leaves the order alone and raises no error.
    await move('B', 'none')
    expect(ids('a')).toBe('ABC')

    // Copies get new ids, A becoming `a` and B becoming `b`, so the chain on track `b` shows which
    // effects were copied.
    const fxMappings = ['A', 'B'].map((fromFxId) => ({ fromFxId, newFxId: fromFxId.toLowerCase() }))
    const copy = (index: number | undefined) =>
      new channel.CopyChannelFx({
        fxMappings,
        fromChannelId: from,
        toChannelId: to,
        index,
        replaceExisting: true,
      })
    await perform(copy(0))
    // Each copy goes in at place 0 in turn, so `b` ends up in front of `a`.
    expect(ids('b')).toBe('ba')
    await perform(copy(undefined))
    // Appended in order this time. `replaceExisting` empties the chain first, so the earlier two
    // copies are gone.
    expect(ids('b')).toBe('ab')
    // The chain is measured after it has been emptied, hence 0. The failure must still leave the
    // two effects on track `b` in place.
    await refuses(copy(1), 'No place 1 in a chain of 0')
    await refuses(
      new channel.AddChannelFx2({ channelId: from, fxInfo: effect('D'), index: 4 }),
      'No place 4 in a chain of 3',
    )
  })
})
