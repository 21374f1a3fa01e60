import type { FlatInsert, FlatProject, FlatTrack } from '@quavella/korvane_flat/FlatProject'
import { test } from 'vitest'
import { audioRegion, channel, EngineRun, noteRegion, sampleRate, sine, unity } from '../testing/EngineRun.ts'

const insert = (id: number, name: string, controls = {}): FlatInsert => ({
  id,
  name,
  controls: { on: 1, ...controls },
})
/** An equalizer with so many of its ten bands in use, and a compressor. */
const strip = (bands: number) => [
  insert(
    1,
    'equalizerfx',
    Object.fromEntries(Array.from({ length: bands }, (_, i) => [`band${i + 1}`, i % 2 ? 3 : -3])),
  ),
  insert(2, 'compressorfx', { rate: 4 }),
]

const audioTrack = (id: number, inserts: readonly FlatInsert[]): FlatTrack => ({
  id,
  channel: channel({ ...unity, inserts, sends: [-10] }),
  audioRegions: [audioRegion({ id, dataEnd: 4, length: 2 ** 53 })],
  noteRegions: [],
  automations: [],
})

/** Chords of four notes, two to a beat. */
const synthTrack = (id: number, engine: string): FlatTrack => ({
  ...audioTrack(id, []),
  audioRegions: [],
  instrument: { engine, controls: {}, data: '', samples: {} },
  noteRegions: [
    noteRegion({
      length: 2 ** 53,
      windowLength: 1,
      notes: Float64Array.from(
        [0, 0.5].flatMap((beat) => [48, 55, 60, 64].flatMap((pitch) => [beat, 0.4, pitch, 0.8])),
      ),
    }),
  ],
})

const buses = [channel({ inserts: [insert(1, 'convolverfx', { wet: 1, dry: 0, highpass: 125 })] })]
const tracks = (count: number, inserts: readonly FlatInsert[]) =>
  Array.from({ length: count }, (_, i) => audioTrack(i + 1, inserts))
const synths = ['synth78', 'synth84', 'synth78', 'synth84'].map((engine, i) => synthTrack(100 + i, engine))

const projects: [name: string, tracks: readonly FlatTrack[], rate: number][] = [
  ['8 audio tracks', tracks(8, []), sampleRate],
  ['32 audio tracks', tracks(32, []), sampleRate],
  ['32 audio tracks at another sample rate', tracks(32, []), 44100],
  ['32 audio tracks, equalizer and compressor each', tracks(32, strip(4)), sampleRate],
  ['the same with four synthesizers', [...tracks(32, strip(4)), ...synths], sampleRate],
  ['the same with all ten bands in use', [...tracks(32, strip(10)), ...synths], sampleRate],
]

/** What each of 32 tracks has, one after the other; `track` is for reverbs that all differ. */
const strips: readonly (readonly [name: string, insertsOf: (track: number) => readonly FlatInsert[]])[] = [
  ['alone', () => []],
  ['an equalizer', () => strip(4).slice(0, 1)],
  ['a compressor', () => strip(4).slice(1)],
  ['a reverb', () => [insert(3, 'reverbprofx')]],
  ['a reverb unlike the others', (track) => [insert(3, 'reverbprofx', { room: track / 40 })]],
  ['a room', () => [insert(3, 'roomfx')]],
  ['a room unlike most others', (track) => [insert(3, 'roomfx', { type: track % 11 })]],
  ['all three, with a reverb', () => [...strip(4), insert(3, 'reverbprofx')]],
  [
    'all three, with a reverb unlike the others',
    (track) => [...strip(4), insert(3, 'reverbprofx', { room: track / 40 })],
  ],
  ['all three, with a room', () => [...strip(4), insert(3, 'roomfx')]],
]
/** Sends would keep their reverbs from sharing a room. */
const stripTracks = (insertsOf: (track: number) => readonly FlatInsert[]) =>
  Array.from({ length: 32 }, (_, i) => ({
    ...audioTrack(i + 1, []),
    channel: channel({ ...unity, inserts: insertsOf(i) }),
  }))

// A second of sound each time, so that the milliseconds are thousandths of real time.
const play = (tracks: readonly FlatTrack[], rate = sampleRate, rest: Partial<FlatProject> = {}) => {
  const run = new EngineRun().audio(1, [sine(440, 4 * rate), sine(550, 4 * rate)], rate).open(tracks, rest)
  run.ask({ type: 'TransportPlay', runtime: 1 })
  return () => void run.render(sampleRate)
}

test('a second of sound', { timeout: 60_000 }, async ({ bench }) => {
  const runs = projects.map(([name, tracks, rate]) => bench(name, play(tracks, rate, { buses })))
  const [first, second, ...others] = runs
  if (first && second) await bench.compare(first, second, ...others, { time: 1000, iterations: 5 })
})

test('a second of 32 tracks, each with', { timeout: 60_000 }, async ({ bench }) => {
  const runs = strips.map(([name, insertsOf]) => bench(name, play(stripTracks(insertsOf))))
  const [first, second, ...others] = runs
  if (first && second) await bench.compare(first, second, ...others, { time: 1000, iterations: 5 })
})
