/*
 * Checks the arithmetic and texts behind the parameter wheels: tick sizes, snapping to steps,
 * choice lists and the sign of tiny values. The choice tests read real effect definitions, so they
 * also depend on the ids and parameter names registered there.
 */
import { FxDefinitionsState } from '@quavella/acp/fx_registry/FxDefinitionsState'
import { formatter0, formatter2, formatterDb, formatterVolDb } from '@quavella/qparam/formatters'
import { ParamFactory } from '@quavella/qparam/ParamFactory'
import { paramSlopePow2 } from '@quavella/qparam/ParamSlope'
import { ITempo } from '@quavella/qtime/ITempo'
import { TS_6_8 } from '@quavella/qtime/TimeSignature'
import { expect, test } from 'vitest'
import { choicesOf, nearestChoice, stepOf, textOf, valueAt } from './parameterControls.ts'

// A whole-numbered linear range of 10 to 100 moves by one unit per tick, so 24 gives 1/24, while a
// narrower one takes a hundred ticks per unit of width: 4 gives 0.04. Wider, fractional or curved
// ranges fall back to 0.01, and a stepSize overrules all of this: 0.5 / 10 is 0.05.
test.each([
  [{ max: 24 }, 1 / 24],
  [{ max: 4 }, 0.04],
  [{ max: 1000 }, 0.01],
  [{ max: 2.5 }, 0.01],
  [{ max: 24, slope: paramSlopePow2 }, 0.01],
  [{ max: 10, stepSize: 0.5 }, 0.05],
])('a parameter with %j moves by %d of its travel', (options, step) => {
  expect(stepOf(new ParamFactory('x', options))).toBeCloseTo(step, 12)
})

test('steps stay where they are, however they are reached', () => {
  const crush = new ParamFactory('x', { min: 1, max: 60, stepSize: 1 })
  // Ten decimals mimic a position that has lost precision: for 2 it is 0.0169491525, which gives
  // about 1.9999999975 before rounding. Since toBe compares exactly, the test fails without the
  // snap in valueAt.
  for (let value = 1; value <= 60; value++)
    expect(valueAt(crush, Number(((value - 1) / 59).toFixed(10)))).toBe(value)
})

const choices = (path: string, others: Record<string, number>, tempo = new ITempo()) => {
  const [id = '', name = ''] = path.split('.')
  const parameter = FxDefinitionsState.empty.get(id)?.getParamFactory(name)
  // An unknown path throws here, as choicesOf destructures the parameter, so a misspelt one cannot
  // pass as having no choices.
  return choicesOf(id, parameter as ParamFactory, (other) => others[other], tempo)
}

// An undefined label means that there is no list and the numerical wheel serves. Sweep values are
// indexes from 0 to 4, so 2.4 finds index 2, and 7 ends at the last one.
test.each([
  ['delayfx.time', { bpmsync: 0 }, 0.5, undefined],
  ['delayfx.time', { bpmsync: 1 }, 1, '1/4 note'],
  ['slapbackfx.delay', { bpmsync: 1 }, 0.1, undefined],
  ['spaceshifterfx.lfo_rate', { lfo_sync: 1 }, 2.4, '1/4'],
  ['spaceshifterfx.lfo_rate', { lfo_sync: 1 }, 7, '1/1'],
  ['spaceshifterfx.lfo_rate', { lfo_sync: 0 }, 1, undefined],
  ['filterfx.DB', {}, 24, '-24dB / octave'],
  ['filterfx.low', {}, 24, undefined],
])('%s beside %j stands at %d on "%s"', (path, others, value, label) => {
  const found = choices(path, others)
  expect(found && nearestChoice(found, value).label).toBe(label)
})

test('all delay times of a song in 6/8 have names of their own', () => {
  const found = choices('delayfx.time', { bpmsync: 1 }, new ITempo(120, 0, TS_6_8)) ?? []
  expect(new Set(found.map(({ label }) => label)).size).toBe(16)
  // A beat is an eighth here, so the shortest delay of 0.125 beats gives 8 / 0.125 = 64.
  expect(found.at(-1)?.label).toBe('1/64 note')
  for (const choice of found) expect(nearestChoice(found, choice.value)).toBe(choice)
})

// The sign goes only when all shown digits are zero, so rounding decides: -0.04 shows as zero with
// one decimal, while -0.05 keeps its sign with one decimal or two.
test.each([
  [formatterDb, -0.04, '0.0 dB'],
  [formatterDb, -0.05, '-0.1 dB'],
  [formatterVolDb, 0.04, '0.0 dB'],
  [formatterVolDb, 10, '+10.0 dB'],
  [formatter2, -0.05, '-0.05'],
  [formatter0, -0.4, '0'],
])('%o shows %d as "%s"', (formatter, value, text) => {
  const parameter = new ParamFactory('gain', { formatter })
  expect(textOf(parameter, value, () => undefined, new ITempo())).toBe(text)
})
