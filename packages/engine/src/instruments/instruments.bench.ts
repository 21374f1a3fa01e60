/*
 * Measures how long instruments take to render one second with eight notes started, both plain and
 * with costly settings. The runs are prepared once, outside the measured function, so loading and
 * note starts do not count.
 */
import { test } from 'vitest'
import { InstrumentRun, loopedSine, type Settings } from '../testing/InstrumentRun.ts'

const everything84 = {
  'pulse-enabled': 1,
  'sub-osc-enabled': 1,
  'noise-level': 0.5,
  'amplifier-level': 6,
  'chorus-1-enabled': 1,
}
const everything78 = { ampsustain: 1, filtertype: 1, lfo1enabled: 1, lfo2enabled: 1 }

const instruments: readonly (readonly [name: string, engine: string, settings: Settings])[] = [
  ['sampler1', 'sampler1', {}],
  ['sampler1, filtered', 'sampler1', { velfilterenv: 30 }],
  ['synth78', 'synth78', { ampsustain: 1 }],
  ['synth78, everything on', 'synth78', everything78],
  ['synth84', 'synth84', {}],
  ['synth84, everything on', 'synth84', everything84],
  ['bass808, its one voice', 'bass808', {}],
]

// A second of eight held notes each time, so that the milliseconds are thousandths of real time.
test('a second of eight notes', { timeout: 60_000 }, async ({ bench }) => {
  const [first, second, ...others] = instruments.map(([name, engine, settings]) => {
    const run = new InstrumentRun(engine, settings).load(loopedSine.keyMap, loopedSine.recording)
    // Pitches from 45 to 80 in steps of 5. They are never stopped, so repeated renders go on with
    // the same held notes.
    for (let i = 0; i < 8; i++) run.start(45 + 5 * i, 0.8)
    return bench(name, () => void run.render(1))
  })
  // The comparison takes its first two entries separately, and the check rules out `undefined` for
  // them.
  if (first && second) await bench.compare(first, second, ...others, { time: 1000, iterations: 5 })
})
