/*
 * Checks parameter definitions together with the slopes and formatters they use: how a step size
 * is found or refused, how values and control positions convert into each other, and which
 * formatter gets to write a value. The slopes are also tested on their own, since the definitions
 * rely on `scale` and `descale` undoing each other.
 */
import { ITempo } from '@quavella/qtime/ITempo'
import { describe, expect, test } from 'vitest'
import { formatterHz } from './formatters.ts'
import { ParamFactory } from './ParamFactory.ts'
import {
  paramSlope40s,
  paramSlopeExpFrom,
  paramSlopeExpFromBase,
  paramSlopeLinear,
  paramSlopePow2,
  paramSlopePow3,
  paramSlopePow4,
  paramSlopeWebAudioExp,
} from './ParamSlope.ts'

describe('steps', () => {
  test('come from a count or from a size that fits', () => {
    const stepSize = (options: object) => new ParamFactory('step', options).stepSize
    // The range is 11000 long, and 11000 / 40 is 275.
    expect(stepSize({ min: 1000, max: 12000, stepCount: 40 })).toBe(275)
    expect(stepSize({ min: 0.1, max: 2.5, stepSize: 0.1 })).toBe(0.1)
    // The count wins, so 0.3 is not even checked, although it would not fit into 0 to 1.
    expect(stepSize({ stepCount: 4, stepSize: 0.3 })).toBe(0.25)
    expect(stepSize({})).toBeUndefined()
  })

  // 1 / 0.3 leaves a remainder. A step of 0 gives Infinity, whose remainder is NaN and so not 0
  // either, which is why it is refused with the same message.
  test.each([
    [{ stepSize: 0.3 }, 'Step size 0.3 does not fit evenly into range (0, 1)'],
    [{ stepSize: 0 }, 'Step size 0 does not fit evenly into range (0, 1)'],
    [{ stepCount: 0 }, 'Step count must be positive'],
  ])('%o is refused', (options, message) => {
    expect(() => new ParamFactory('step', options)).toThrow(message)
  })
})

test('a switch', () => {
  expect(ParamFactory.paramOnFactory).toMatchObject({
    name: 'on',
    displayName: 'on',
    value: 1,
    type: 'Bool',
    min: 0,
    max: 1,
  })
  expect(ParamFactory.bool('on', false).value).toBe(0)
})

test('controls travel along the slope', () => {
  const gain = new ParamFactory('gain', { min: -60, max: 0, slope: paramSlopePow2 })
  // Half the travel squared is a quarter of the range: 15 of 60 above -60.
  expect(gain.denormalizeValue(0.5)).toBe(-45)
  expect(gain.normalizeValue(-45)).toBe(0.5)
  // A value below the range gives a negative share, which the power slopes hold at 0.
  expect(gain.normalizeValue(-70)).toBe(0)
  // Taken off the object on purpose: both functions must work without their receiver.
  const { normalize, denormalize } = gain.scale
  expect([normalize(-45), denormalize(0.5)]).toEqual([0.5, -45])
})

// Halfway along an exponential slope lies the geometric mean of its ends. For 0.01 to 40 that is
// the root of 0.4, from which the third column takes the share of the range.
test.each([
  [paramSlopeLinear, 'linear', 0.5],
  [paramSlopePow2, 'pow2', 0.25],
  [paramSlopePow3, 'pow3', 0.125],
  [paramSlopePow4, 'pow4', 0.0625],
  [paramSlope40s, 'expStudio(0.0100, 40.0000, 2.7183)', (Math.sqrt(0.4) - 0.01) / 39.99],
  [paramSlopeExpFrom(0.1, 20), 'expStudio(0.1000, 20.0000, 2.7183)', (Math.sqrt(2) - 0.1) / 19.9],
  [paramSlopeExpFromBase(0.015625, 4, 2), 'expStudio(0.0156, 4.0000, 2.0000)', (0.25 - 0.015625) / 3.984375],
  [paramSlopeWebAudioExp, 'expWebAudio(10.0000, 22050.0000)', (10 * Math.sqrt(2205) - 10) / 22040],
])('slope %#: $name', (slope, name, middle) => {
  expect(slope.name).toBe(name)
  expect(slope.scale(0.5)).toBeCloseTo(middle, 12)
  for (const position of [0, 0.1, 0.5, 0.9, 1]) {
    expect(slope.descale(slope.scale(position))).toBeCloseTo(position, 12)
  }
  expect([slope.scale(0), slope.scale(1)]).toEqual([0, expect.closeTo(1, 12)])
})

test('a formatter may see the other values of the effect and the tempo', () => {
  const time = new ParamFactory('time', {
    formatter: formatterHz,
    fxAwareFormatter: (value, lookup, tempo) =>
      lookup('bpmsync') === 1 ? tempo.roundDecimalBeatToString(value) : `${value} s`,
  })
  expect(time.formatValue(1, () => 1, new ITempo())).toBe('1/4 note')
  // The lookup may know no such parameter; undefined is not 1, so the value is written in seconds.
  expect(time.formatValue(1, () => undefined, new ITempo())).toBe('1 s')
  expect(new ParamFactory('rate', { formatter: formatterHz }).formatValue(1, () => 1, new ITempo())).toBe(
    '1.00 Hz',
  )
})
