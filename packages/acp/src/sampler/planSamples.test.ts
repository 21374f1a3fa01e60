/*
 * Checks the order in which planSamples lists missing samples, and when it holds the spare ones
 * back. The helpers build tracks whose samples are all still missing, put them into a root state
 * with one known preset, and return the planned resources or just their file names. Each file is
 * named after the key or the velocity range it serves, so an expected string reads as the order of
 * loading.
 */
import { RootState } from '@quavella/freedux/RootState'
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Engine } from '@quavella/qproject/instruments/Engine'
import { SampledInstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import { KeyMapInstrumentData } from '@quavella/qproject/instruments/KeyMapInstrumentData'
import { NonLoadedKeyMap } from '@quavella/qproject/instruments/KeyMapResource'
import { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import { Preset } from '@quavella/qproject/presets/Preset'
import { PresetMetadata } from '@quavella/qproject/presets/PresetMetadata'
import { Project } from '@quavella/qproject/project/Project'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { expect, test } from 'vitest'
import { KeysInReach } from '../audio/notes/KeysInReach.ts'
import { AudioState } from '../audio/state/AudioState.ts'
import { PresetsState } from '../presets/PresetsState.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import type { AtHand } from './neededFiles.ts'
import { planSamples } from './planSamples.ts'

/**
 * This is also the order within each group of a plan, because planSamples walks the samples of the
 * key map as they are listed. Most expected strings below follow from that.
 */
const files = ['C1', 'D1', 'Gb1', 'C2', 'C3', 'E3', 'G3', 'C6']
/** One sample for each of a few keys, named after it. */
const keyMap = KeyMap.fromJson(
  {
    version: 'qv1',
    samples: files.map((file) => ({ name: file, file })),
    zones: files.map((file) => ({ key: `${file}-${file}`, sample: file })),
  },
  'l',
)
const { tempo } = Project.empty

/**
 * The id comes from the start beat, so two regions of one track must not start at the same beat:
 * the map of regions is keyed by id.
 */
const notesAt = (startBeat: number, noteData: NoteData) =>
  new NoteRegion({
    ...plainRegion,
    id: `${startBeat}`,
    ...{ startBeat, length: 4, dataStartBeat: 0, dataEndBeat: 4, noteData, tempo },
  })
/**
 * Without pitches this gives note data that is loaded but empty, unlike NoteData.unloaded, which
 * makes a track count as waiting.
 */
const play = (...pitches: readonly Pitch[]) =>
  NoteData.create(
    'notes',
    undefined,
    pitches.map((pitch) => new Note({ beat: 0, pitch, velocity: 0.5 })),
  )

/**
 * Without a key map the track has a patch URL but no instrument data, which planSamples takes for
 * an instrument still on its way. The random id keeps several tracks apart in one project.
 */
function trackOf(
  type: TrackType,
  keymap?: KeyMap | NonLoadedKeyMap,
  regions: readonly NoteRegion[] = [],
): Track {
  const engine = Engine.sampler1
  return new Track({
    id: `${Math.random()}`,
    type,
    trackPreset: Preset.empty.copy({ id: 'preset' }).toTrackPreset(),
    noteRegions: SortedMap.by(regions, ({ id }) => id),
    softwareInstrumentState: new SoftwareInstrumentState({
      profile: new SampledInstrumentProfile({ engine, patchUrl: 'url', instrumentId: 'instrument' }),
      paramStates: SortedMap.empty,
      instrumentData: keymap && KeyMapInstrumentData.withoutSamples(engine, keymap),
    }),
  })
}

/** The files in their order. */
const plan = (category: string, ...tracks: readonly Track[]): string =>
  samplesFor(category, tracks)
    .map(({ file }) => file)
    .join(' ')

/**
 * The preset added here has the same id as the one in trackOf; only so does getFirstBatch find the
 * category.
 */
function samplesFor(category: string, tracks: readonly Track[], hands?: AtHand) {
  const project = Project.empty.copy({ tracks: SortedMap.by(tracks, ({ id }) => id) })
  const meta = new PresetMetadata({ category, status: 'published', isNew: false, isFeatured: false })
  const views = PresetsState.empty.views.add('public', [Preset.empty.copy({ id: 'preset', meta })])
  const root = RootState.of([new AudioState(), new PresetsState({ views }), new ProjectState({ project })])
  return planSamples(root, project, hands)
}

// The first batch leads and the spare samples follow in key map order. For the bass, octaves 0 to
// 2 of C major hit C1, D1 and C2; Gb1 is not in the key and waits with the spare ones. The piano
// hits C3, E3 and G3 in octaves 3 to 5.
test.each([
  ['Drums & Machines/Kits', TrackType.drums, 'C1 D1 Gb1 C2 C3 E3 G3 C6'],
  ['Keys/Pianos', TrackType.keyboard, 'C3 E3 G3 C1 D1 Gb1 C2 C6'],
  ['Bass & 808s/Synth Bass', TrackType.keyboard, 'C1 D1 C2 Gb1 C3 E3 G3 C6'],
])('an empty track of %s begins with what somebody tries first', (category, type, files) => {
  expect(plan(category, trackOf(type, keyMap))).toBe(files)
})

// G3 is in both regions but listed once, since a sample goes into the first group that has its
// file. C6 follows from the later region, and the other six are spare.
test('notes at the playhead come before other notes, and what nobody plays comes last', () => {
  const song = [notesAt(0, play(Pitch.G3)), notesAt(8, play(Pitch.C6, Pitch.G3))]
  expect(plan('', trackOf(TrackType.keyboard, keyMap, song))).toBe('G3 C6 C1 D1 Gb1 C2 C3 E3')
})

test('the instrument that sounds first comes first', () => {
  const tracks = [
    [12, Pitch.C1],
    [4, Pitch.E3],
    [8, Pitch.G3],
  ] as const
  const song = tracks.map(([beat, pitch]) =>
    trackOf(TrackType.keyboard, keyMap, [notesAt(beat, play(pitch))]),
  )
  // The drum track has no instrument data yet, so the plan is incomplete: spare samples are left
  // out and three files remain, sorted by the start beats 4, 8 and 12.
  expect(plan('', trackOf(TrackType.drums), ...song)).toBe('E3 G3 C1')
})

// The region of the hand's track holds no notes, so its samples are wanted only for the touch and
// the reach. C2 appears twice in the expected list, once for each track, because a plan is not
// merged across tracks.
test('keys in reach come before the whole song, and before them the one that is touched', () => {
  const song = trackOf(TrackType.keyboard, keyMap, [notesAt(0, play(Pitch.C2))])
  const hand = trackOf(TrackType.keyboard, keyMap, [notesAt(0, play())])
  const keys = new KeysInReach({ trackId: hand.id, velocity: 1 })
  const touch = { trackId: hand.id, midiPitch: Pitch.E3.midiPitch, velocity: 1 }
  const planned = (...others: readonly Track[]) =>
    samplesFor('', [song, hand, ...others], { keys, touch }).map(({ file }) => file)
  const first = ['E3', 'C1', 'D1', 'Gb1', 'C2', 'C3', 'G3', 'C6', 'C2']
  expect(planned().slice(0, first.length)).toEqual(first)
  // With a waiting track added, the spare samples of the song vanish and exactly these nine
  // remain; without it they follow, hence the slice above.
  expect(planned(trackOf(TrackType.drums))).toEqual(first)
})

// Waiting for an instrument or for notes holds back the spare samples of all tracks. A key map
// that failed to load is not waited for, so there the keyboard's five spare samples are listed
// too.
test.each([
  ['an instrument that is still to come', trackOf(TrackType.drums), 'C3 E3 G3'],
  [
    'an instrument that can not be had',
    trackOf(TrackType.drums, new NonLoadedKeyMap({ size: 'l', failed: true })),
    'C3 E3 G3 C1 D1 Gb1 C2 C6',
  ],
  [
    'an instrument whose notes are still to come',
    trackOf(TrackType.drums, keyMap, [notesAt(0, NoteData.unloaded('notes'))]),
    'C3 E3 G3',
  ],
])('beside %s', (_, other, files) => {
  expect(plan('', trackOf(TrackType.keyboard, keyMap), other)).toBe(files)
})

// Four velocity layers span the same keys, so velocity alone decides which files are needed. The
// note at 0.5 needs 0.3-0.6; keys in reach at 0.7 put 0.6-0.9 before it. For one-shot samples the
// spread around 0.5 also reaches into 0.6-0.9.
test('only what notes and the keys in reach can play goes into the song', () => {
  const strengths = ['0-0.3', '0.3-0.6', '0.6-0.9', '0.9-1']
  const layers = (oneshot: string) =>
    KeyMap.fromJson(
      {
        version: 'qv1',
        samples: strengths.map((name) => ({ name, file: name, oneshot })),
        zones: strengths.map((velocity) => ({ key: 'C1-C6', velocity, sample: velocity })),
      },
      'l',
    )
  // Spare samples are dropped here, because a complete plan would otherwise list all four layers.
  const needed = (track: Track, velocity?: number) =>
    samplesFor(
      '',
      [track],
      velocity === undefined ? undefined : { keys: new KeysInReach({ trackId: track.id, velocity }) },
    )
      .filter(({ isSpare }) => !isSpare)
      .map(({ file }) => file)
  const song = [notesAt(0, play(Pitch.C3))]
  const piano = trackOf(TrackType.keyboard, layers('false'), song)
  expect(needed(piano)).toEqual(['0.3-0.6'])
  expect(needed(piano, 0.7)).toEqual(['0.6-0.9', '0.3-0.6'])
  // No two strokes of a drum are the same.
  expect(needed(trackOf(TrackType.drums, layers('true'), song))).toEqual(['0.3-0.6', '0.6-0.9'])
})
