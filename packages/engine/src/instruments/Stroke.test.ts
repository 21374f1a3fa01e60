import { expect, test } from 'vitest'
import { EngineRun, levelAt, noteRegion, sampleRate, sine } from '../testing/EngineRun.ts'
import { InstrumentRun, keyMapSample, keyMapZone, type Settings } from '../testing/InstrumentRun.ts'

const drum = {
  samples: [keyMapSample(0, { root: 'C1', oneshot: 'true' })],
  zones: [keyMapZone(0)],
}
const touch = { velfilterenv: 9, velfilterfreq: 2500 }
const beatFrames = sampleRate / 2
const recording = sine(440, beatFrames / 2)

/** How eight beats of the same stroke begin, from the beat on at which playing starts. */
function playSong(from: number): Float32Array[] {
  const notes = Float64Array.from(Array.from({ length: 8 }, (_, beat) => [beat, 0.25, 36, 0.75]).flat())
  const instrument = { engine: 'sampler1', controls: touch, data: JSON.stringify(drum), samples: { 0: 1 } }
  const run = new EngineRun()
    .audio(1, recording)
    .open([{ instrument, noteRegions: [noteRegion({ length: 8, windowLength: 8, notes })] }])
  run.ask({ type: 'TransportSeek', runtime: 1, position: from / 2 })
  const [left] = run.play((8 - from) * beatFrames)
  return Array.from({ length: 8 - from }, (_, i) => left.slice(i * beatFrames, (i + 0.4) * beatFrames))
}

const difference = (a: Float32Array, b: Float32Array) =>
  a.reduce((most, sample, i) => Math.max(most, Math.abs(sample - (b[i] as number))), 0)

test('no stroke of a song is like another, and each is the same whenever it is played', () => {
  const strokes = playSong(0)
  for (const [i, stroke] of strokes.entries())
    for (const other of strokes.slice(i + 1)) expect(difference(stroke, other)).toBeGreaterThan(0.005)
  for (const [i, stroke] of playSong(3).entries())
    expect(difference(stroke, strokes[i + 3] as Float32Array)).toBeLessThan(1e-6)
})

test.each([
  ['a drum that answers the touch', drum, touch, 1.5, 3.5],
  ['a machine, hardly', drum, { ...touch, velfilterenv: 1 }, 0.02, 0.4],
  ['what has no touch, not at all', drum, {}, 0, 0],
  ['a string, less', { ...drum, samples: [keyMapSample(0, { root: 'C1' })] }, touch, 0.4, 1.5],
  ['a bow, least', { ...drum, samples: [keyMapSample(0, { root: 'C1', loop: '0-0.2' })] }, touch, 0.2, 1],
])('strokes that somebody plays differ: %s', (_, keyMap, settings: Settings, least, most) => {
  const run = new InstrumentRun('sampler1', settings).load(keyMap, recording)
  const levels = Array.from({ length: 40 }, () => {
    const samples = run.start(36, 0.75).render(0.1)
    run.stop(36).render(0.3)
    return 20 * Math.log10(levelAt(440, samples))
  })
  const range = Math.max(...levels) - Math.min(...levels)
  expect(range).toBeGreaterThanOrEqual(least)
  expect(range).toBeLessThanOrEqual(most)
})

test('neighbouring strengths take turns as far as they are here', () => {
  const keyMap = {
    samples: [0, 1].map((place) => keyMapSample(place, { oneshot: 'true' })),
    zones: [keyMapZone(0, { velocity: '0-0.7' }), keyMapZone(1, { velocity: '0.7-1' })],
  }
  const run = new InstrumentRun('sampler1', { ...touch, transposable: 0 })
  const heard = () =>
    Array.from({ length: 20 }, () => {
      const samples = run.start(60, 0.72).render(0.4)
      return levelAt(300, samples) > levelAt(500, samples) ? 'soft' : 'hard'
    })
  run.load(keyMap, sine(300, 9600), sine(500, 9600))
  expect(new Set(heard())).toEqual(new Set(['soft', 'hard']))
  run.instrument.setData?.(JSON.stringify(keyMap), { 1: 1 })
  expect(new Set(heard())).toEqual(new Set(['hard']))
})
