/*
 * Guards the tables of effects and instruments as a whole. A snapshot pins names, ranges and
 * defaults; tables of examples pin the texts that users read; a sweep over all effects checks that
 * each control can be moved and shown. The rest covers single rules, such as the shared balance
 * parameter, local release dates and the note mask.
 */
import { panFactory } from '@quavella/qproject/channels/MixerChannelState'
import { ITempo } from '@quavella/qtime/ITempo'
import { expect, test } from 'vitest'
import { allSoftwareInstrumentDefinitions } from '../../instrument_registry/SoftwareInstrumentDefinitionsState.ts'
import { fx } from '../FxDefinition.ts'
import { allFxDefinitions, FxDefinitionsState } from '../FxDefinitionsState.ts'
import { pitchesToNoteMask } from './hidden.ts'

/**
 * Takes "effect.parameter". An unknown path throws with its name, so a misspelt row is told apart
 * from a wrong text.
 */
const param = (path: string) => {
  const [id = '', name = ''] = path.split('.')
  const found = FxDefinitionsState.empty.get(id)?.getParamFactory(name)
  if (!found) throw new Error(`No parameter ${path}`)
  return found
}

// The sound engine takes the same names and ranges; projects keep the names.
test('names, ranges and defaults of all parameters are those of the table', async () => {
  const effects = FxDefinitionsState.empty.definitions.values
  const instruments = allSoftwareInstrumentDefinitions.map(({ engine, defaultParams }) => ({
    id: engine.id,
    params: defaultParams.values.map(({ factory }) => factory),
  }))
  // One line of JSON for each effect or instrument, so that a changed default shows up as one
  // changed line. Parameters stay in the order of their definition, which makes a mere reordering
  // fail too.
  const rows = [...effects, ...instruments].map(({ id, params }) =>
    JSON.stringify([
      id,
      Object.fromEntries(params.map(({ name, min, max, value }) => [name, [min, max, value]])),
    ]),
  )
  await expect(`${rows.join('\n')}\n`).toMatchFileSnapshot('../parameters.jsonl')
})

// Several rows sit on either side of a threshold. For the low cut 15 / 1500 is just 0.01 and still
// off, while 16 is shown; for the high cut (19,804 - 500) / 19,500 is just below 0.99, and 19,805
// reaches it.
test.each([
  ['parametricequalizerfx.lowfreq', 0.5, '145 Hz'],
  ['filterfx.low', 20, 'OFF'],
  ['filterfx.low', 100, '100 Hz'],
  ['filterfx.high', 20_000, 'OFF'],
  ['bassshaperfx.frequency', 20.5, 'OFF'],
  ['bassshaperfx.frequency', 21, '21 Hz'],
  ['bassshaperfx.resonance', 1.4, 'High'],
  ['compressorfx.rate', 3.0691, '3.1 : 1'],
  ['compressortwo.amount', 50, '50 %'],
  ['dynamicscompressor.knee', 0.5, '10.0 dB'],
  ['hardlimiter.release', 0.03835, '0.15'],
  ['chorusfx.depth', 0.00206125, '15.4 %'],
  ['rotaryprofx.treblebassmix', 40, 'Treble 40 %'],
  ['tapefx.flutterdepth', 0.00426, '0.43'],
  ['envelopefilterfx.filterslope', 12, '12'],
  ['envelopefilterfx.filtertype', 1.6, 'HP'],
  ['doublerfx.strength', 0.25, '50 %'],
  ['doublerfx.boost', 1, '1'],
  ['vocalclarityfx.clarity', 6, '50 %'],
  ['delayfx.lowcut', 15, 'OFF'],
  ['delayfx.lowcut', 16, '16.0 Hz'],
  ['delayfx.highcut', 19_804, '19.8 kHz'],
  ['delayfx.highcut', 19_805, 'OFF'],
  ['repeaterfx.repeat_size', 2.7, '1/8'],
  ['repeaterfx.capture_interval', 9, '1/8'],
  ['reverbprofx.room', 0.99, '100 %'],
  ['clipfx.amount', 10, '24 %'],
  ['guitarampfx.treble', 0.4, '-3.6 dB'],
  ['guitarampfx5.mid', 0.42, '-2.6 dB'],
  ['bassampfx.treble', 0.8, '10.8 dB'],
])('%s at %d shows "%s"', (path, value, text) => {
  expect(param(path).formatter(value)).toBe(text)
})

// The text can depend on a neighbouring parameter: a delay time of 0.5 reads 500 ms or 1/8 note,
// as `bpmsync` says. The rows with `{}` give no neighbour at all; for the delay that must be the
// same as a switch at 0.
test.each([
  ['delayfx.time', 0.5, { bpmsync: 0 }, '500 ms'],
  ['delayfx.time', 0.5, {}, '500 ms'],
  ['delayfx.time', 0.5, { bpmsync: 1 }, '1/8 note'],
  ['instantsidechainfx.duration', 0.25, {}, '1/16 note'],
  ['instantsidechainfx.duration', 0, {}, '1/32 note'],
  ['spaceshifterfx.lfo_rate', 0.01, { lfo_sync: 1 }, '1/16'],
  ['spaceshifterfx.lfo_rate', 2.5, { lfo_sync: 1 }, '1/2'],
  ['spaceshifterfx.lfo_rate', 5, { lfo_sync: 1 }, '1/1'],
  ['spaceshifterfx.lfo_rate', 2.5, { lfo_sync: 0 }, '2.5 Hz'],
])('%s at %d beside %o shows "%s"', (path, value, others: Record<string, number>, text) => {
  expect(param(path).formatValue(value, (name) => others[name], new ITempo())).toBe(text)
})

test.each([
  [0, -5000],
  [0.25, -33.46],
  [0.5, 0],
  [0.75, 33.46],
  [0.9, 676.5],
  [1, 5000],
])('the frequency shift at %d of the travel is %d Hz', (travel, hertz) => {
  const frequency = param('spaceshifterfx.frequency')
  expect(frequency.denormalizeValue(travel)).toBeCloseTo(hertz, 1)
  // Back from hertz to travel, a control must land where it was, or it would jump when touched.
  expect(frequency.normalizeValue(frequency.denormalizeValue(travel))).toBeCloseTo(travel, 9)
})

test('every control can be moved from end to end and shows something everywhere', () => {
  // Catches what failed arithmetic or a missing list entry leaves in a text.
  const withoutText = (text: string) => text === '' || /NaN|undefined|Infinity/.test(text)
  for (const { id, params } of allFxDefinitions) {
    for (const factory of params) {
      // The 0.3 must survive as well, so `denormalizeValue` may not round to steps, even for
      // parameters that show only a few choices. A range of no width would fail here too.
      const travelled = [0, 0.3, 1].map((travel) => factory.normalizeValue(factory.denormalizeValue(travel)))
      expect(travelled, `${id}.${factory.name}`).toEqual(
        [0, 0.3, 1].map((travel) => expect.closeTo(travel, 6)),
      )
      // `map` calls the formatter detached from its factory and with the index as a second
      // argument, so a formatter may rely on neither `this` nor further parameters.
      expect([factory.min, factory.value, factory.max].map(factory.formatter).some(withoutText)).toBe(false)
    }
  }
})

// `toBe` asks for the same object, not an equal copy. The switch of the equalizer is an exception,
// since `fx` puts "on" before the given parameters.
test('the balance is the very parameter of the channels, and the equalizer has its switch last', () => {
  expect(param('balancefx.pan')).toBe(panFactory)
  expect(FxDefinitionsState.empty.get('equalizerfx')?.params.at(-1)?.name).toBe('on')
})

test('a release date is midnight where the user is', () => {
  // The zone belongs to the whole process, so it is put back even when the expectation fails.
  const zone = process.env.TZ
  try {
    process.env.TZ = 'America/New_York'
    const { releaseDate } = fx('new', 'New', 'eq', {}, { releaseDate: '2026-04-20' })
    // New York is four hours behind UTC in April. Read as UTC, the date would give 00:00 here.
    expect(releaseDate?.toISOString()).toBe('2026-04-20T04:00:00.000Z')
  } finally {
    // Assigning `undefined` to an environment variable would store the text "undefined", so it is
    // deleted instead.
    if (zone === undefined) delete process.env.TZ
    else process.env.TZ = zone
  }
})

// One bit for each of the twelve pitch classes, whatever the octave: 60, 64 and 67 are the classes
// 0, 4 and 7, which gives 1 + 16 + 128 = 145. Octaves such as 12 and 24 share a bit, and -1 must
// wrap round to class 11, or 2048, where a bare `%` would leave -1.
test.each([
  [[], 0],
  [[60, 64, 67], 145],
  [[12, 24], 1],
  [[-1], 2048],
])('the note mask of %j is %d', (pitches, mask) => {
  expect(pitchesToNoteMask(new Set(pitches))).toBe(mask)
})
