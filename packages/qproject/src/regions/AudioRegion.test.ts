/*
 * Checks how an audio region limits, trims, stretches, splits, stores and compares itself. Cases
 * start from one plain region and override the few fields they are about. Places and lengths count
 * in beats but the window into the audio in seconds, so most expected numbers rest on the shared
 * tempo, where a beat lasts half a second. Regions come back from edits as results, which lets the
 * tests share their fixtures; only the id counter changes.
 */
import { ITempo } from '@quavella/qtime/ITempo'
import { encodeJson, type JsonObject } from '@quavella/qutils/json'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { expect, test } from 'vitest'
import { BufferAudioBlob } from '../content/AudioBlob.ts'
import { AudioData } from '../content/AudioData.ts'
import { Transcript, TranscriptBlob, WordInfo } from '../content/Transcript.ts'
import { AudioRegion } from './AudioRegion.ts'
import { plainRegion } from './regionFields.ts'

const tempo = new ITempo(120)
const tenSeconds = new AudioData({ id: 'audio', blob: BufferAudioBlob.create(10_000, 1, 1000) })

type Fields = ConstructorParameters<typeof AudioRegion>[0]
/**
 * By default the window of 2 seconds fills the 4 beats exactly, so there is no loop and nothing to
 * cut. Overrides come last and win, even with values beyond the limits.
 */
const region = (fields: Partial<Fields> = {}) =>
  new AudioRegion({
    ...plainRegion,
    id: 'region',
    audioData: tenSeconds,
    dataStart: 0,
    dataEnd: 2,
    startBeat: 0,
    length: 4,
    tempo,
    ...fields,
  })

/** Start, length and window of each region. */
const places = (regions: readonly AudioRegion[]) =>
  regions.map(({ startBeat, length, dataStart, dataEnd }) => [startBeat, length, dataStart, dataEnd])
let ids = 0
const createId = () => `new ${++ids}`

// The shortest region is 1/64 beat, which is 1/128 or 0.0078125 seconds here; the shortest window
// is as long. When fades of 3 and 2 beats meet in 4 beats, the fade-in gives way.
test.each<[string, Partial<Fields>, Partial<Fields>]>([
  ['a length of nothing', { length: 0 }, { length: 1 / 64, dataEnd: 1 / 128 }],
  ['a window before the audio', { dataStart: -0.5 }, { dataStart: 0, dataEnd: 2 }],
  ['a window longer than the region', { length: 2, dataEnd: 4 }, { dataEnd: 1 }],
  ['a window of nothing', { length: 2, dataEnd: 0.001 }, { dataEnd: 0.0078125 }],
  ['fades longer than the region', { fadeInBeats: 3, fadeOutBeats: 2 }, { fadeInBeats: 2, fadeOutBeats: 2 }],
])('limits %s', (_, fields, expected) => {
  expect(region(fields).constrain()).toMatchObject(expected)
})

// Identity is checked, not equality, and the tempo passed in is a new object with the same number,
// so `modify` may not take it for a change.
test('edits that change nothing return the very same region', () => {
  const same = region()
  const edits = [
    same.modify({ startBeat: 0, tempo: new ITempo(120) }),
    same.trimStart(0),
    same.trimEnd(0),
    same.trimLoop(0),
    same.stretch(0, ''),
  ]
  expect(edits.every((edited) => edited === same)).toBe(true)
})

// One beat has room for 0.5 seconds, yet the window of 2 stays while the audio keeps its id. Only
// audio with another id cuts it.
test('content that was loaded or uploaded cuts nothing, other content does', () => {
  const long = region({ length: 1 })
  expect(long.setData(tenSeconds.setServerId('s')).dataEnd).toBe(2)
  expect(long.setData(tenSeconds.copy({ id: 'other' })).dataEnd).toBe(0.5)
})

// Four beats last 4 seconds at 60, so the window of 2 still fits; at 240 they last 1 second, and
// it is cut to that.
test('a changed tempo keeps the beats and cuts audio that lasts longer than them', () => {
  expect(region().modify({ tempo: new ITempo(60) })).toMatchObject({ length: 4, dataEnd: 2 })
  expect(region().modify({ tempo: new ITempo(240) })).toMatchObject({ length: 4, dataEnd: 1 })
})

const unknownAudio = AudioData.unloaded('audio')
// The nearer limit wins. With 1 second of audio before the window, the start can go back 2 beats;
// with 3 seconds there would be 6, but the project starts 1 beat earlier.
test.each<[string, number, number, Partial<Fields>]>([
  ['start, to the start of the audio', -10, -2, { startBeat: 8, dataStart: 1, dataEnd: 3 }],
  ['start, to the start of the project', -10, -1, { startBeat: 1, dataStart: 3, dataEnd: 5 }],
  ['start, to a rest of the region', 10, 4 - 1 / 64, {}],
])('clamps the trim of the %s', (_, delta, expected, fields) => {
  expect(region(fields).clampTrimStart(delta)).toBe(expected)
})
// Ten seconds are 20 beats, so 4 beats can grow by 16. While the length of the audio is unknown,
// the end can only move inwards.
test.each<[string, number, number, Partial<Fields>]>([
  ['to the end of the audio', 100, 16, {}],
  ['to a rest of the region', -100, 1 / 64 - 4, {}],
  ['not at all beyond audio of unknown length', 1, 0, { audioData: unknownAudio }],
  ['within audio of unknown length', -1, -1, { audioData: unknownAudio }],
])('clamps the trim of the end %s', (_, delta, expected, fields) => {
  expect(region(fields).clampTrimEnd(delta)).toBe(expected)
})

// The looped region repeats 2 beats of audio over 8. Trimming its end by 1 widens each pass to 3
// beats, or 1.5 seconds, and keeps the length; `trimLoop` changes the length and keeps the window.
test('trims move the window with the region, or only the loop', () => {
  const looped = region({ length: 8, dataEnd: 1 })
  expect(places([region().trimStart(1), region().trimEnd(1), looped.trimEnd(1), looped.trimLoop(3)])).toEqual(
    [
      [1, 3, 0.5, 2],
      [0, 5, 0, 2.5],
      [0, 8, 0, 1.5],
      [0, 5, 0, 1],
    ],
  )
})

// The window scales with the length. An empty region first counts as 1/64 beat, hence 10/64 as its
// upper limit.
test.each([
  [4, 100, 40, 20],
  [4, -3.9, 0.4, 0.2],
  [0, 100, 10 / 64, 5 / 64],
])('stretches %d beats by %d, within a tenth and ten times the length', (from, delta, length, dataEnd) => {
  const stretched = region({ length: from }).stretch(delta, '')
  expect(stretched.length).toBeCloseTo(length, 12)
  expect(stretched.dataEnd).toBeCloseTo(dataEnd, 12)
})

const twoBeatLoop = { length: 8, dataEnd: 1, fadeInBeats: 1, fadeOutBeats: 0.5 }
// Passes of the loop start at beats 0, 2, 4 and 6. A cut at 3 leaves half a pass, which needs a
// window of its own and so becomes a third piece before the loop goes on at 4. A cut at 1/128
// leaves less than the shortest region on the left, so only the right piece remains.
test.each<[string, Partial<Fields>, number, number[][]]>([
  ['a plain region', {}, 1, [[0, 1, 0, 0.5], [1, 3, 0.5, 2]]], // biome-ignore format: one row each
  ['a loop within a pass', twoBeatLoop, 3, [[0, 3, 0, 1], [3, 1, 0.5, 1], [4, 4, 0, 1]]], // biome-ignore format: one row each
  ['a loop between two passes', twoBeatLoop, 4, [[0, 4, 0, 1], [4, 4, 0, 1]]], // biome-ignore format: one row each
  ['a loop in its last pass', twoBeatLoop, 7, [[0, 7, 0, 1], [7, 1, 0.5, 1]]], // biome-ignore format: one row each
  ['right behind the start', {}, 1 / 128, [[1 / 128, 4 - 1 / 128, 1 / 256, 2]]],
])('splits %s', (_, fields, beat, expected) => {
  const pieces = region(fields).split(createId, beat)
  expect(places(pieces)).toEqual(expected)
  expect(new Set(pieces.map(({ id }) => id)).size).toBe(pieces.length)
  // Pieces must already lie within the limits, so that constraining them later moves nothing.
  expect(pieces.map((piece) => piece.constrain())).toEqual(pieces)
  expect(pieces.slice(0, -1).every(({ fadeOutBeats }) => fadeOutBeats === 0)).toBe(true)
  expect(pieces.at(-1)).toMatchObject({ fadeInBeats: 0, fadeOutBeats: fields.fadeOutBeats ?? 0 })
})

// Two beats in seconds are often not an exact number, as at 70 BPM; rounding must not leave a
// sliver as a third piece.
test('a cut between two passes makes two pieces at any tempo', () => {
  for (let bpm = 60; bpm <= 200; bpm++) {
    const [steady, passes] = [new ITempo(bpm), [1, 2, 3, 5, 7]]
    const loop = region({ tempo: steady, dataEnd: steady.beatToPosition(2), length: 16 })
    expect(passes.map((pass) => loop.split(createId, 2 * pass).length)).toEqual(passes.map(() => 2))
  }
})

test.each([0, 4, 5])('refuses to split at beat %d', (beat) => {
  expect(() => region().split(createId, beat)).toThrow(`split ${beat}`)
})

// The cut at beat 1 falls at 0.5 seconds, inside the word from 0.2 to 0.8. Both pieces share one
// transcript, in which the word now starts at the cut.
test('a split keeps the words: cut when they are here, else to be loaded', () => {
  const words = TranscriptBlob.of([new WordInfo({ word: 'hello', start: 0.2, end: 0.8 })])
  const loaded = new Transcript({ id: 'words', serverId: 's', transcriptBlob: words })
  const [left, right] = region({ transcript: loaded }).split(createId, 1)
  expect(left?.transcript).toBe(right?.transcript)
  expect(left?.transcript?.toJson()).toEqual({ v: 1, words: [{ w: 'hello ', s: '0.500', e: '0.800' }] })
  expect(left?.transcript?.isDirty).toBe(true)

  const coming = Transcript.unloaded('words', 's')
  const pieces = region({ transcript: coming }).split(createId, 1)
  expect(pieces.map(({ transcript }) => transcript)).toEqual([coming, coming])
})

const audioDatas = SortedMap.by([tenSeconds], ({ id }) => id)
const transcripts = SortedMap.by([Transcript.unloaded('words')], ({ id }) => id)
const read = (json: JsonObject) => AudioRegion.fromJson(json, transcripts, audioDatas, tempo)

// Reading must not constrain: the window starts before the audio and outlasts the region's half
// second. Comparing text also fixes the order of the keys and keeps the metadata whole.
test('comes back as it was stored, beyond its limits too', () => {
  const stored =
    '{"v":1,"id":"region","data_id":"audio","data_start":-0.25,"data_end":1,"start_beat":3,"length":1,' +
    '"fade_in_beats":1,"fade_out_beats":0.5,"name":"Hook","muted":true,"transcript_client_id":"words",' +
    '"region_metadata":[{"type":"Lanes","x":1}]}'
  expect(encodeJson(read(JSON.parse(stored)).toJson())).toBe(stored)
})

test.each([
  ['another version', { v: 2 }, 'Bad version, please reload 2'],
  ['unknown audio', { data_id: 'x' }, 'data missing: x'],
  ['a missing fade', { fade_in_beats: null }, 'Not a number: null'],
])('refuses %s', (_, changes, message) => {
  expect(() => read({ ...region().toJson(), ...changes })).toThrow(message)
})

// An overlap of 0.0005 beats counts as touching, one of 0.0015 does not. Splitting is stricter
// about the ends and accepts 0.0001 beats behind the start.
test('overlapping and splitting leave out the very ends', () => {
  const fourToEight = region({ startBeat: 4 })
  expect([
    fourToEight.overlaps(8, 12),
    fourToEight.overlaps(7.9985, 12),
    fourToEight.overlaps(0, 4.0005),
    fourToEight.canSplit(4),
    fourToEight.canSplit(4.0001),
  ]).toEqual([false, true, false, false, true])
})

test('regions that differ only in tempo are equal', () => {
  expect(region().equals(region({ tempo: new ITempo(99) }))).toBe(true)
  expect(region().equals(region({ muted: true }))).toBe(false)
})
