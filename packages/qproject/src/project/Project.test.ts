/*
 * Exercises the project and what it holds: the order of tracks, tempo and pickup, solo, edits of
 * regions, and the stored forms of smaller parts. Projects and tracks are values, so each edit
 * yields a new one and the old one can still be compared with it. Where a case uses toBe, the
 * identity of the object is the point: an edit that changes nothing must hand back the very same
 * one. The helpers at the top build small projects at the default 120 beats per minute, where a
 * beat lasts half a second.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import { TS_3_4 } from '@quavella/qtime/TimeSignature'
import { describe, expect, test } from 'vitest'
import { BusChannelId, MasterChannelId, TrackChannelId } from '../channels/ChannelId.ts'
import { BufferAudioBlob } from '../content/AudioBlob.ts'
import { AudioData } from '../content/AudioData.ts'
import { Note } from '../content/Note.ts'
import { NoteData } from '../content/NoteData.ts'
import { TrackPreset } from '../presets/TrackPreset.ts'
import { AudioRegion } from '../regions/AudioRegion.ts'
import { NoteRegion } from '../regions/NoteRegion.ts'
import { plainRegion } from '../regions/regionFields.ts'
import { TrackType } from '../TrackType.ts'
import { Track } from '../tracks/Track.ts'
import {
  DrumLaneLayoutTrackMetadata,
  readTrackMetadata,
  UnknownTrackMetadata,
} from '../tracks/TrackMetadata.ts'
import { ActiveProcess } from './ActiveProcess.ts'
import { MasteringPreference } from './MasteringPreference.ts'
import { Part } from './Part.ts'
import { Project } from './Project.ts'
import { TrackGroup } from './TrackGroup.ts'

const { tempo } = Project.empty
const audio = new AudioData({ id: 'audio', blob: BufferAudioBlob.create(10_000, 1, 1000) })
/**
 * The audio's end is in seconds and the length in beats, so 4 beats need 2 seconds of audio.
 */
const audioRegion = (id: string, startBeat: number, name = '', length = 4) =>
  new AudioRegion({
    ...plainRegion,
    id,
    startBeat,
    name,
    length,
    audioData: audio,
    dataStart: 0,
    dataEnd: length / 2,
    tempo,
  })
/**
 * The note data covers the same 4 beats as the region, with a single note at the start.
 */
const noteRegion = (id: string, startBeat: number) =>
  new NoteRegion({
    ...plainRegion,
    id,
    startBeat,
    length: 4,
    noteData: NoteData.create('notes', undefined, [new Note({ beat: 0, pitch: Pitch.C3, velocity: 1 })]),
    dataStartBeat: 0,
    dataEndBeat: 4,
    tempo,
  })

const withTracks = (...ids: string[]) =>
  ids.reduce((project, id) => project.addTrack(id, TrackType.loop, id), Project.empty)
/**
 * Writes each track as its id and index, as "d0". Sorting by index comes first because the map's
 * own order is not the one under test.
 */
const order = ({ tracks }: Project) =>
  tracks.values.toSorted((a, b) => a.index - b.index).map(({ id, index }) => `${id}${index}`)
/**
 * The cast hides a missing track, so only ids that were added belong here.
 */
const track = (project: Project, id: string) => project.getTrack(id) as Track

describe('the order of tracks', () => {
  // The ids are added in reverse alphabetical order, so sorting by id would give a different
  // result from sorting by addition.
  const four = withTracks('d', 'c', 'b', 'a')

  test('is that of their addition, not of their ids', () => {
    expect(order(four)).toEqual(['d0', 'c1', 'b2', 'a3'])
    // The new track takes index 1, and those from there on move up by one.
    expect(order(four.addTrack('x', TrackType.drums, 'x', { index: 1 }))).toEqual([
      'd0',
      'x1',
      'c2',
      'b3',
      'a4',
    ])
  })

  // The index is the track's place after the move. One beyond the end is brought back to the last
  // place: 10 becomes 3.
  test.each([
    ['d', 2, ['c0', 'b1', 'd2', 'a3']],
    ['d', 10, ['c0', 'b1', 'a2', 'd3']],
    ['a', 0, ['a0', 'd1', 'c2', 'b3']],
  ])('moves %s to %i', (id, index, expected) => {
    expect(order(four.setTrackIndex(track(four, id), index))).toEqual(expected)
  })

  test('closes up when a track is removed', () => {
    expect(order(four.removeTrack('c'))).toEqual(['d0', 'b1', 'a2'])
    // An unknown id, and a move to the place the track already has, return the same project.
    expect(four.removeTrack('none')).toBe(four)
    expect(four.setTrackIndex(track(four, 'c'), 1)).toBe(four)
  })

  test('has no place for the master track', () => {
    expect(() => four.addTrack('__master__', TrackType.loop, '')).toThrow('Reserved for the master track')
  })
})

describe('tempo and pickup', () => {
  // The track with a region replaces the empty one that has the same id.
  const project = withTracks('t').modifyTrack(
    new Track({ id: 't', type: TrackType.loop }).addRegion(audioRegion('r', 4)),
  )
  const region = (changed: Project) => changed.getRegion('r')

  test('a new tempo keeps the beats of every region', () => {
    const fast = project.setBpm(240)
    expect(fast.tempo.bpm).toBe(240)
    // At 240 a beat lasts a quarter of a second. The region still starts at beat 4, which is now 1
    // second in, and its 4 beats use 1 second of audio instead of 2.
    expect(region(fast)).toMatchObject({ startBeat: 4, length: 4, dataEnd: 1, startPosition: 1 })
    expect(project.tempo.bpm).toBe(120)
  })

  test('the default tempo is not the same as 120 set by the user', () => {
    const set = project.setBpm(120)
    // The number is 120 in both; what differs is whether somebody chose it.
    expect([project.isBpmDefault, set.isBpmDefault]).toEqual([true, false])
    // A difference of 0.0005 is too small to count as a change.
    expect(set.setBpm(120.0005)).toBe(set)
  })

  // The extreme values are positive and finite, yet they are refused as well, so a test for the
  // sign alone would not do.
  test.each([0, -90, 1e-300, Number.MAX_VALUE, Number.NaN])('%d is no tempo', (bpm) => {
    expect(project.setBpm(bpm)).toBe(project)
  })

  test('every region knows the metre', () => {
    const waltz = project.setTimeSignature(TS_3_4)
    // Each region carries its own tempo, which has to follow the project's.
    expect(region(waltz)?.tempo).toEqual(waltz.tempo)
  })

  test('a new pickup moves every region in seconds', () => {
    const later = project.setPickup(2)
    // The pickup is in beats: 2 of pickup and 4 to the region make 6, or 3 seconds. The region's
    // own startBeat stays 4.
    expect(region(later)).toMatchObject({ startBeat: 4, startPosition: 3 })
    expect(region(later)?.clampTrimStart(-10, true)).toBe(0)
    expect(later.setPickup(2)).toBe(later)
  })
})

describe('solo', () => {
  // Sets the solo flag on one channel and then lets the project bring the other-channel flags up
  // to date. An unknown id gives undefined in spite of the cast.
  const solo = (project: Project, id: string, soloed: boolean) => {
    const channel = new TrackChannelId(id)
    const state = project.getChannel(channel)?.copy({ soloed })
    return (state && project.setChannel(channel, state))?.preserveOtherChannelSoloed() as Project
  }
  const others = ({ tracks }: Project) => tracks.values.map((each) => each.mixerChannelState.otherChannelSolo)

  test('is known to every track, and in each private view apart', () => {
    const private_ = withTracks('a', 'b').enableLocalSoloMuteOverride('7')
    const soloed = solo(private_, 'a', true)
    // The flag is true on the soloed track as well, not just on the others.
    expect(others(soloed)).toEqual([true, true])
    const view = soloed.localOverrides.get('7')
    // The solo was set in the shared state, so the private view of user 7 keeps its own flags.
    expect(view?.trackOverrides.values.map(({ otherChannelSolo }) => otherChannelSolo)).toEqual([
      false,
      false,
    ])
    expect(others(solo(soloed, 'a', false))).toEqual([false, false])
  })
})

test('only tracks and the master have channels to edit', () => {
  const project = withTracks('a')
  const state = track(project, 'a').mixerChannelState
  // The master takes the very state object that it is given.
  expect(project.setChannel(new MasterChannelId(), state)?.masterTrack.mixerChannelState).toBe(state)
  // A bus, or a track that does not exist, gives undefined and does not throw.
  expect([
    project.getChannel(new BusChannelId(0)),
    project.setChannel(new TrackChannelId('x'), state),
  ]).toEqual([undefined, undefined])
})

test('an edit keeps the maps of regions that it leaves alone', () => {
  const notes = new Track({ id: 'n', type: TrackType.drums }).addRegion(noteRegion('n1', 0))
  const loops = new Track({ id: 'l', type: TrackType.loop }).addRegion(audioRegion('l1', 0))
  const project = Project.empty.modifyTrack(notes).modifyTrack(loops)
  // The region is found by its id alone; the edit does not name the track.
  const edited = project.modifyRegion(noteRegion('n1', 8))
  // The edit touched notes only, so the audio regions must still compare as equal, while the note
  // regions must not.
  expect([project.areTrackAudioRegionsEqual(edited), project.areTrackNoteRegionsEqual(edited)]).toEqual([
    true,
    false,
  ])
  expect(edited.maybeGetRegion('n1')?.startBeat).toBe(8)
  // Reading the list twice must give the same array, so callers can compare it by identity.
  expect(edited.trackRegions).toBe(edited.trackRegions)
  // An edit can't add a region: an id that no track holds throws.
  expect(() => project.modifyRegion(noteRegion('x', 0))).toThrow()
})

test.each([Number.NaN, Number.POSITIVE_INFINITY, -1.1e7])('no region has a place at beat %d', (startBeat) => {
  // Building the region at such a beat succeeds; it is the track that turns it away. The last
  // value is finite but too far below zero.
  const [region, track] = [noteRegion('n', startBeat), new Track({ id: 'n', type: TrackType.drums })]
  expect(() => track.addRegion(region)).toThrow(`Region n can't have the startBeat ${startBeat}`)
})

describe('a track', () => {
  // The regions cover beats 0 to 4, 4 to 8 and 12 to 16, with a gap from 8 to 12. Their ids run
  // against their order in time, which tells sorting by id from sorting by beat.
  const regions = [audioRegion('z', 0), audioRegion('y', 4, 'Bass'), audioRegion('x', 12, 'Lead')]
  const loops = regions.reduce<Track>(
    (each, region) => each.addRegion(region),
    new Track({ id: 't', type: TrackType.loop }),
  )
  const ids = (found: readonly { id: string }[]) => found.map(({ id }) => id)

  // An explicit name wins, then the preset's. The preset name "Clean" is passed over, and the
  // earliest region with a name decides: "z" has none, so "y" gives "Bass".
  test.each([
    ['Mine', 'Warm', 'Mine'],
    ['', 'Warm', 'Warm'],
    ['', 'Clean', 'Bass'],
  ])('named "%s" with the preset %s is called %s', (nameExplicit, displayName, expected) => {
    const trackPreset = new TrackPreset({ id: 'p', displayName, quickControls: [] })
    expect(loops.copy({ nameExplicit, trackPreset }).name).toBe(expected)
  })

  test('finds regions by beat', () => {
    // Beat 16 is the end of "x" and still counts as inside it. Beat 9 is 3 beats from the start of
    // "x" and 5 from that of "y", so the starts decide, although "y" ends only 1 beat away.
    expect(
      ids([loops.regionAtBeat(16), loops.regionClosestToBeat(9)].flatMap((region) => region ?? [])),
    ).toEqual(['x', 'x'])
    // Regions that merely touch the span are left out: "z" ends at 4 and "x" starts at 12.
    expect(ids(loops.regionsBetweenBeats(4, 12))).toEqual(['y'])
    // The last region ends at beat 16, which is 8 seconds at this tempo.
    expect(loops.getDryDuration(tempo)).toBe(8)
  })

  test('opens and closes gaps, but not for regions that began before', () => {
    const starts = (edited: Track) => edited.regions.map(({ startBeat }) => startBeat)
    // The starts are listed by region id, so "x" comes first. Opening 2 beats at beat 4 moves "y"
    // from 4 to 6 and "x" from 12 to 14, while "z" began earlier and stays.
    expect(starts(loops.editGapAt(4, 2, []))).toEqual([14, 6, 0])
    // Regions named in the list are left where they are: "x" stays at 12 while "y" moves back to
    // 2.
    expect(starts(loops.editGapAt(4, -2, ['x']))).toEqual([12, 2, 0])
    expect(loops.editGapAt(4, 0, [])).toBe(loops)
  })

  test('holds one kind of region', () => {
    expect(() => loops.addRegion(noteRegion('n', 0))).toThrow(TypeError)
    // Unlike removing a track from a project, removing an unknown region gives undefined and not
    // the same object.
    expect(loops.removeRegion('none')).toBeUndefined()
  })

  test('knows what is still loading', () => {
    const coming = audioRegion('r', 0).copy({ audioData: AudioData.unloaded('a') })
    // One unloaded region is enough to make the whole track unfinished.
    expect([loops, loops.addRegion(coming)].map(({ finishedLoadingBlobs }) => finishedLoadingBlobs)).toEqual([
      true,
      false,
    ])
  })

  // Only a number after the prefix gives an index; a plain colour value or none at all gives
  // undefined.
  test.each([
    ['predefined:7', 7],
    ['predefined:x', undefined],
    ['#123456', undefined],
    [undefined, undefined],
  ])('of colour %s', (color, index) => {
    expect(loops.copy({ color }).predefinedColorIndex).toBe(index)
  })

  test('keeps one metadata entry of each type, also unknown ones', () => {
    const lanes = { type: 'DrumLaneLayout', version: '1', ordered_lane_midi_pitches: [36, 38, 36, 42] }
    const layout = readTrackMetadata(lanes)
    // The repeated pitch 36 is dropped and the first mention keeps its place.
    expect(layout).toMatchObject({ orderedLaneMidiPitches: [36, 38, 42] })
    const unknown = ['a', 'b'].map((x) => readTrackMetadata({ type: 'Lanes', x }))
    const [first, second] = unknown as [UnknownTrackMetadata, UnknownTrackMetadata]
    const edited = loops.addTrackMetadata(first).addTrackMetadata(layout).addTrackMetadata(second)
    // The second "Lanes" entry removes the first and goes to the end, after the layout, instead of
    // taking over the old place.
    expect(edited.trackMetadata).toEqual([layout, second])
    // An entry of a known type without its fields is kept as an unknown one and does not fail.
    expect(readTrackMetadata({ type: 'DrumLaneLayout' })).toBeInstanceOf(UnknownTrackMetadata)
    expect(layout.equals(DrumLaneLayoutTrackMetadata.fromJson(lanes))).toBe(true)
  })
})

describe('stored forms', () => {
  test('of parts and groups', () => {
    const part = {
      id: 'p',
      name: 'n',
      startBeat: 0,
      length: 4,
      songPartType: 'BuildUp',
      color: 'qv-simply-red-set',
    }
    // Comparing the texts checks the order of the keys too, which toEqual would ignore.
    expect(JSON.stringify(Part.fromJson(part).toJson())).toBe(JSON.stringify(part))
    expect(Part.fromJson({ ...part, songPartType: 'chorus' }).songPartType).toBe('Other')
    const group = { id: 'g', index: 0, name: 'n', type: 'bass', trackIds: ['b', 'a'] }
    // The track ids keep their given order and are not sorted.
    expect(JSON.stringify(TrackGroup.fromJson(group).toJson())).toBe(JSON.stringify(group))
    // An unknown group type throws, whereas an unknown part type falls back to "Other".
    expect(() => TrackGroup.fromJson({ ...group, type: 'Bass' })).toThrow()
  })

  test('of processes', () => {
    const process = {
      id: 'p',
      async_process_key: 'k',
      process_context: 'TRANSCRIPT',
      estimated_duration_in_seconds: 3,
      optional_data: '{"a":1}',
    }
    expect(JSON.stringify(ActiveProcess.fromMap(process).toInternalJson())).toBe(JSON.stringify(process))
    // The optional data must arrive as encoded text; a plain object is refused.
    expect(() => ActiveProcess.fromMap({ ...process, optional_data: { a: 1 } })).toThrow()
    const two = [1, 2].map((estimated) => ({ ...process, estimated_duration_in_seconds: estimated }))
    // Both processes have the id "p", so one removal must leave nothing behind.
    const running = two.reduce(
      (project, json) => project.addActiveProcess(ActiveProcess.fromMap(json)),
      Project.empty,
    )
    expect(running.removeActiveProcess('p').activeProcesses).toEqual([])
  })

  // Type and preset fall back separately, and case counts: "Live" is not "live".
  test.each([
    [undefined, undefined, 'standard', 'none'],
    ['live', 'punchy', 'live', 'punchy'],
    ['Live', 'x', 'standard', 'none'],
  ])('of mastering %s %s', (type, preset, masteringType, masteringPreset) => {
    expect({ ...MasteringPreference.fromType(type, preset) }).toEqual({ masteringType, masteringPreset })
  })
})

test('groups and parts are replaced and removed by id', () => {
  const part = Part.fromJson({ id: 'p', name: 'n', startBeat: 0, length: 4, songPartType: 'Verse' })
  // A part whose id is new is added by the same call that would replace an existing one.
  const project = Project.empty.modifyPart(part)
  expect(project.getPart('p')).toBe(part)
  expect(project.removePart('none')).toBe(project)
  expect(project.removePart('p').parts.size).toBe(0)
  expect(project.getPart('none')).toBeUndefined()
})
