/*
 * Checks how an automation orders, pairs, stores and samples its points. Points are built with a
 * small helper, gathered into a lane, and then either listed as short texts or sampled on a value
 * scale. The identity scale keeps the expected curve values simple; a logarithmic one covers
 * values that it cannot represent.
 */
import { ParamFactory } from '@quavella/qparam/ParamFactory'
import { ParamPath } from '@quavella/qparam/ParamPath'
import { paramSlopeExpFrom } from '@quavella/qparam/ParamSlope'
import { identityScale } from '@quavella/qparam/ValueScale'
import { expect, test } from 'vitest'
import { APoint } from './APoint.ts'
import { Automation } from './Automation.ts'
import { sampleSegment, valueAtPositionInSegment } from './AutomationCurve.ts'

const path = ParamPath.parse('channelparam.volume')
/**
 * Leaves out `pairOrder`, so points start at 0 and a 1 in a result was assigned by the automation.
 */
const point = (id: string, beat: number, value = 0, precedingCurve = 0) =>
  new APoint({ id, beat, value, precedingCurve })
const lane = (...points: APoint[]) => Automation.fromList(path, true, points)
const places = ({ points }: Automation) =>
  points.map(({ id, beat, pairOrder }) => `${id}@${beat}/${pairOrder}`)

// When q moves to the beat of p, it takes order 0 and p is pushed to 1; a third point on the beat
// drops q, the earlier leaving one.
test.each([
  [
    'a third point replaces the leaving one',
    lane(point('p', 1), point('q', 1), point('r', 1)),
    ['p@1/0', 'r@1/1'],
  ],
  [
    'a leaving point that moves leaves the other alone',
    lane(point('p', 1), point('q', 1)).addOrReplacePoint(point('q', 3)),
    ['p@1/0', 'q@3/0'],
  ],
  [
    'a lone point moved onto another arrives there',
    lane(point('p', 1), point('q', 3)).addOrReplacePoint(point('q', 1)),
    ['q@1/0', 'p@1/1'],
  ],
])('%s', (_, automation, expected) => {
  expect(places(automation)).toEqual(expected)
})

test('reads what it writes, with points in beat order whatever their names', () => {
  // JavaScript lists the integer-like keys 2 and 9 before "a", so the order of the object differs
  // from the order of the beats.
  const points = {
    2: { id: '2', beat: 4, value: 0, precedingCurve: 0 },
    a: { id: 'a', beat: 1, value: 1, precedingCurve: 0.25, pairOrder: 1 },
    9: { id: '9', beat: 1, value: 0.5, precedingCurve: 0 },
  }
  const stored = { path: path.key, enabled: false, points }
  const automation = Automation.fromJson(stored)
  expect(places(automation)).toEqual(['9@1/0', 'a@1/1', '2@4/0'])
  // Holds because `APoint.toJson` writes `pairOrder` only when it is not 0, as for point a.
  expect(automation.toJson()).toEqual(stored)
})

test('rounds points and forgives flags that are none', () => {
  const json = { path: path.key, enabled: 1, points: { x: { id: 7, beat: 1.23456, value: 0.123456789 } } }
  const automation = Automation.fromJson(json)
  expect(automation.enabled).toBe(true)
  expect(automation.points[0]).toMatchObject({ id: '7', beat: 1.235, value: 0.12346, precedingCurve: 0 })
})

test('a point has finite numbers', () => {
  const read = (json: string) => APoint.fromJson(JSON.parse(json))
  // `JSON.parse` turns 1e999 into Infinity, which the optional fields replace with 0.
  expect(read('{"beat":1,"value":1,"precedingCurve":1e999,"pairOrder":1e999}')).toMatchObject({
    precedingCurve: 0,
    pairOrder: 0,
  })
  // 1e307 is itself finite and passes the first reading; rounding to 3 decimals overflows it, and
  // the check in the constructor catches that.
  expect(() => read('{"beat":1e307,"value":1}')).toThrow('Not a number: Infinity')
  expect(() => point('a', 0, 0, Number.NaN)).toThrow('Not a number: NaN')
})

test.each([
  [2, 16],
  [0.1, 4],
  [40, 128],
])('a bent segment of %d beats becomes %i straight ones', (beats, count) => {
  // The counts fit eight pieces per beat, held between 4 and 128: 2 beats give 16, 0.1 is raised
  // to 4 and 40 is cut to 128.
  expect(sampleSegment(point('a', 0), point('b', beats, 1, 0.5), identityScale)).toHaveLength(count)
})

test.each([
  [0, 1000],
  [1000, -5],
])('a bent segment from %d to %d stays straight where the scale is logarithmic', (from, to) => {
  // Zero and negative numbers have no logarithm, so a segment that touches one comes back as its
  // two end points.
  const scale = new ParamFactory('high', { min: 20, max: 20_000, slope: paramSlopeExpFrom(20, 20_000) }).scale
  const points = lane(point('a', 0, from), point('b', 4, to, 0.5)).sampledPoints(scale)
  expect(points.map(({ beat, value }) => [beat, value])).toEqual([
    [0, from],
    [4, to],
  ])
})

test('positive curves rise early, within limits', () => {
  const middle = (curve: number) => valueAtPositionInSegment(curve, identityScale, 0, 1, 0.5)
  expect(middle(0.5)).toBeCloseTo(0.75, 12)
  expect(middle(-0.5)).toBeCloseTo(0.25, 12)
  // The bend is capped, so a curve of 5 gives the same value as 0.96.
  expect(middle(5)).toBe(middle(0.96))
})

test('straight segments stay as they are; bent ones end on their own points', () => {
  const straight = lane(point('a', 0), point('b', 1, 1))
  // Without a bend the very same array comes back, not a copy.
  expect(straight.sampledPoints(identityScale)).toBe(straight.points)
  const bent = lane(point('a', 0), point('b', 1, 1, 0.5), point('c', 1, 0)).sampledPoints(identityScale)
  // The first point, eight pieces for the bent beat, and c, whose segment is straight.
  expect(bent).toHaveLength(1 + 8 + 1)
  // Point b keeps its id and value but loses its curve, since the pieces before it already carry
  // the bend.
  expect(bent.slice(-2)).toMatchObject([
    { id: 'b', beat: 1, value: 1, precedingCurve: 0 },
    { id: 'c', beat: 1, value: 0, pairOrder: 1 },
  ])
  // Beats are kept to 3 decimals, so just one place, 1.001, fits between the ends, and no beat
  // appears twice.
  const short = lane(point('a', 1), point('b', 1.002, 1, 0.5)).sampledPoints(identityScale)
  expect(short.map(({ beat }) => beat)).toEqual([1, 1.001, 1.002])
})
