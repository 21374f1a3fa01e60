import type { FlatInsert, FlatTrack } from '@quavella/korvane_flat/FlatProject'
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

// A second of sound each time, so that the milliseconds are thousandths of real time.
test('a second of sound', { timeout: 60_000 }, async ({ bench }) => {
  const runs = projects.map(([name, tracks, rate]) => {
    const run = new EngineRun()
      .audio(1, [sine(440, 4 * rate), sine(550, 4 * rate)], rate)
      .open(tracks, { buses })
    run.ask({ type: 'TransportPlay', runtime: 1 })
    return bench(name, () => void run.render(sampleRate))
  })
  const [first, second, ...others] = runs
  if (first && second) await bench.compare(first, second, ...others, { time: 1000, iterations: 5 })
})
