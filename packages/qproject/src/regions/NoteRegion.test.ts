/*
 * Checks how note and video regions are trimmed, split, stretched, stored and given new content.
 * Most cases start from one region of 4 beats over three shared notes, with single fields
 * overridden, and compare start, length and window as plain rows. The regions return changed
 * copies, so the shared fixtures survive from test to test. Only the id counter runs on, which is
 * why no test expects a particular generated id.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import { ITempo } from '@quavella/qtime/ITempo'
import { encodeJson } from '@quavella/qutils/json'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { expect, test } from 'vitest'
import { Note } from '../content/Note.ts'
import { NoteData } from '../content/NoteData.ts'
import { VideoData } from '../content/VideoData.ts'
import { NoteRegion } from './NoteRegion.ts'
import { DrummerRegionMetadata, NoteTempoMetadata, readRegionMetadata } from './RegionMetadata.ts'
import { plainRegion } from './regionFields.ts'
import { VideoRegion } from './VideoRegion.ts'

const tempo = new ITempo(120)
const noteAt = (beat: number) => new Note({ beat, pitch: Pitch.C3, velocity: 1, length: 1 })
/**
 * The middle note sounds from 1.5 to 2.5, so a window that ends at 2 has to cut it.
 */
const notes = NoteData.create('notes', 'stored', [noteAt(0), noteAt(1.5), noteAt(2)])
const drummer = new DrummerRegionMetadata({
  version: '1',
  drummerPresetId: 'd',
  drummerPatterns: [],
  drummerControls: SortedMap.empty,
})

const common = { ...plainRegion, startBeat: 0, length: 4, tempo }
type Fields = ConstructorParameters<typeof NoteRegion>[0]
const region = (fields: Partial<Fields> = {}) =>
  new NoteRegion({ id: 'region', noteData: notes, dataStartBeat: 0, dataEndBeat: 4, ...common, ...fields })

/**
 * Each row reads start, length, window start, window end, all in beats.
 */
const places = (regions: readonly NoteRegion[]) =>
  regions.map(({ startBeat, length, dataStartBeat, dataEndBeat }) => [
    startBeat,
    length,
    dataStartBeat,
    dataEndBeat,
  ])
let ids = 0
const createId = () => `new ${++ids}`

test('an empty region has the least length', () => {
  // All lengths start as 0 here; `constrain` raises the region and its window to the minimum.
  expect(NoteRegion.empty()).toMatchObject({ length: 1 / 64, dataStartBeat: 0, dataEndBeat: 1 / 64 })
})

test('the start can be pulled before the notes, except by a drummer', () => {
  expect(places([region({ startBeat: 4 }).trimStart(-2)])).toEqual([[2, 6, -2, 4]])
  // The drummer's window already starts at 0, so nothing is left to pull. `toBe` also tells 0 from
  // negative zero.
  expect(region({ startBeat: 4, regionMetadata: [drummer] }).clampTrimStart(-2)).toBe(0)
})

test('the end moves the region, or only its loop', () => {
  // The first region is as long as its window, so both grow. The second repeats 2 beats over 8, so
  // its length stays and only the window grows to 3.
  expect(places([region().trimEnd(1), region({ length: 8, dataEndBeat: 2 }).trimEnd(1)])).toEqual([
    [0, 5, 0, 5],
    [0, 8, 0, 3],
  ])
})

/**
 * Four passes of 2 beats each.
 */
const loop = { length: 8, dataEndBeat: 2 }
test.each([
  ['within a pass', 3, [[0, 3, 0, 2], [3, 1, 0, 1], [4, 4, 0, 2]]], // biome-ignore format: one row each
  ['between two passes', 4, [[0, 4, 0, 2], [4, 4, 0, 2]]], // biome-ignore format: one row each
])('splits a loop %s', (_, beat, expected) => {
  // Beat 3 lies in the pass from 2 to 4: the left piece takes 3 beats, the middle one the last
  // beat of that pass, and the third loops on from 4. Beat 4 is a border, so no middle piece
  // arises. The middle window reads 0 to 1, not 1 to 2, because that piece got content of its own.
  expect(places(region(loop).split(createId, beat))).toEqual(expected)
})

test('the right piece gets the notes of its window, cut and counted from it', () => {
  const [, right] = region(loop).split(createId, 3)
  expect(right?.noteData.isDirty).toBe(true)
  // The window was 1 to 2: the first note ends where it begins, the last starts where it ends, and
  // the one at 1.5 loses its second half.
  expect(right?.noteData.notes.map(({ beat, length }) => [beat, length])).toEqual([[0.5, 0.5]])
})

test('notes that are not loaded yet survive a split and a stretch', () => {
  const coming = region({ noteData: NoteData.unloaded('notes', 'stored') })
  const pieces = coming.split(createId, 1)
  // Without loaded notes there is nothing to clip, so both pieces share the content and the right
  // window keeps counting from its start, 1 to 4.
  expect(pieces.map(({ noteData }) => noteData)).toEqual([coming.noteData, coming.noteData])
  expect(places(pieces)).toEqual([
    [0, 1, 0, 1],
    [1, 3, 1, 4],
  ])
  const stretched = coming.stretch(4, 'stretched')
  expect(stretched.noteData).toMatchObject({ id: 'stretched', isLoading: true })
  expect(stretched).toMatchObject({ length: 8, dataEndBeat: 8 })
})

test('a drummer region is never split', () => {
  // Beat 2 lies inside the region, so it is the drummer entry alone that refuses.
  expect(() => region({ regionMetadata: [drummer] }).split(createId, 2)).toThrow('split 2')
})

// The second row asks for -6 beats and gets 1/64, a ratio of 1/256, so the note at 1.5 lands on
// 3/512. The third starts from length 0, which counts as 1/64: the ratio is 2, and the window,
// stretched to 8, is cut back to the length.
test.each([
  [4, 4, 8, [0, 3, 4]],
  [4, -10, 1 / 64, [0, 3 / 512, 1 / 128]],
  [0, 1 / 32, 1 / 32, [0, 3, 4]],
])('stretches notes of %d beats by %d, never to nothing', (from, delta, length, beats) => {
  const stretched = region({ length: from }).stretch(delta, 'stretched')
  expect(stretched).toMatchObject({ length, dataEndBeat: length, noteData: { id: 'stretched' } })
  expect(stretched.noteData.notes.map(({ beat }) => beat)).toEqual(beats)
})

test('comes back as it was stored, and from older forms without fades', () => {
  const stored =
    '{"v":1,"id":"r","data_id":"notes","data_start_beat":-1,"data_end_beat":2,"length":0,"start_beat":3,' +
    '"fade_in_beats":0,"fade_out_beats":1,"name":"Hook","muted":false}'
  const datas = SortedMap.by([notes], ({ id }) => id)
  const read = (changes: object) => NoteRegion.fromJson({ ...JSON.parse(stored), ...changes }, datas, tempo)
  // The strings must match exactly, so the order of members counts too. The length of 0 survives
  // because reading doesn't constrain.
  expect(encodeJson(read({}).toJson())).toBe(stored)
  expect(read({ fade_out_beats: null }).fadeOutBeats).toBe(0)
})

test('one metadata entry of each type; a new one goes last', () => {
  const sixteenth = new NoteTempoMetadata({ version: '1', noteTempo: 'sixteenth' })
  const eighth = new NoteTempoMetadata({ version: '1', noteTempo: 'eighth' })
  const edited = region({ regionMetadata: [sixteenth, drummer] }).addRegionMetadata(eighth)
  // The new entry replaces the older one of its type, which stood first, and is appended behind
  // the drummer.
  expect(edited.regionMetadata).toEqual([drummer, eighth])
  expect(edited.removeRegionMetadata('Drummer').regionMetadata).toEqual([eighth])
})

test.each([
  { type: 'Unknown', x: 1 },
  { type: 'Lanes' },
  {
    version: '1',
    type: 'Drummer',
    drummer_preset_id: 'd',
    drummer_patterns: [],
    drummer_controls: { VOLUME: 1 },
  },
  {
    version: '1',
    type: 'Drummer',
    drummer_preset_id: 'd',
    drummer_patterns: [{ pattern_id: 'p', drummer_pattern_time: 'HalfTime', enabled: true }],
    drummer_controls: { COMPLEXITY: 0.5, LOUDNESS: 1 },
  },
  { version: '1', type: 'NoteTempo', note_tempo: 'eighthTriplet' },
])('metadata comes back as it was: %j', (json) => {
  // Comparing strings also checks the order of the members, and that an unknown type keeps what it
  // held.
  expect(JSON.stringify(readRegionMetadata(json).toJson())).toBe(JSON.stringify(json))
})

/**
 * At 120 the window of 2 seconds covers 4 beats, just the region's length, so nothing loops.
 */
const video = (duration?: number) =>
  new VideoRegion({
    id: 'video',
    videoData: new VideoData({ clientId: 'v', duration, failedLoading: false }),
    dataStart: 2,
    dataEnd: 4,
    ...common,
  })

test('a video grows up to its end, or not at all when that is unknown', () => {
  // From second 4 to 10 there are 6 seconds, or 12 beats.
  expect([video(10).clampTrimEnd(100), video().clampTrimEnd(100), video().clampTrimEnd(-1)]).toEqual([
    12, 0, -1,
  ])
  expect(() => video().split(createId, 2)).toThrow('split 2')
  const datas = SortedMap.by([video().videoData], ({ id }) => id)
  expect(VideoRegion.fromJson(video().toJson(), datas, tempo)).toEqual(video())
  expect(() => VideoRegion.fromJson(video().toJson(), SortedMap.empty, tempo)).toThrow(
    'video data missing: v',
  )
})

test('a region keeps its notes until those that somebody else has put there have come', () => {
  const waiting = region().setData(NoteData.unloaded('theirs')).setData(NoteData.unloaded('latest'))
  expect(waiting.noteData).toMatchObject({
    id: 'latest',
    isLoading: true,
    isDirty: false,
    notes: notes.notes,
  })
  // `toBe` asks for the very same object: two replacements in a row still show the first content,
  // not the one in between.
  expect(waiting.noteData.shown).toBe(notes)
  // New content from them would lack what is still to come.
  expect(waiting.stretch(4, 'long').noteData).toMatchObject({ isLoaded: false, isLoading: true })
  // The right window starts after the first note, where loaded notes would be clipped into new
  // content with a new id.
  for (const { noteData } of waiting.split(createId, 1.75)) expect(noteData.id).toBe('latest')
})
