/*
 * Tests the wheel's logic and its scales without a browser, on a clock that moves only when told
 * to. Scales are asked directly for the value at an offset. Wheels are dragged, tapped, stepped or
 * led by their owner, and the order of their reports is compared, often together with where they
 * come to rest.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../../testing/ManualClock.ts'
import { formatDecimals, itemScale, numberScale } from './scales.ts'
import { Wheel, type WheelScale } from './Wheel.ts'

function setUp<Value>(value: Value, scale: WheelScale<Value>) {
  const clock = new ManualClock()
  // Changes and ends share one list, so that a test also sees their order.
  const reports: string[] = []
  const wheel = new Wheel<Value>(
    value,
    scale,
    { onChanged: (now) => reports.push(`${now}`), onChangeEnd: (now) => reports.push(`end ${now}`) },
    clock,
  )
  // Sets the range that `ScrollStrip` would set from the scale's extent.
  wheel.scroller.resize({ max: scale.extent, viewport: 300 })
  // A whole gesture: it lets go without speed, then allows enough time for the wheel to settle on
  // a value.
  const drag = (distance: number) => {
    wheel.scroller.beginDrag()
    wheel.scroller.dragBy(distance)
    wheel.scroller.endDrag(0)
    clock.advance(500)
  }
  return { clock, wheel, reports, drag }
}

const keys = ['C', 'D', 'E', 'F']
const volume = numberScale({ min: -20, max: 6, step: 0.1, continuous: true })
const tempo = numberScale({ min: 30, max: 300, step: 1, continuous: false })

// Items change halfway: 59 / 40 rounds to 1 and 60 / 40 to 2. In the last row the offset is first
// limited to 0.26, then rounded to the step 0.3 and limited again, so the end stays reachable.
test.each([
  ['an item', itemScale(keys, 40), 59, 'D'],
  ['the further of two items', itemScale(keys, 40), 60, 'E'],
  ['the last item', itemScale(keys, 40), 900, 'F'],
  ['a volume', volume, 700, -10],
  ['a volume between two ticks', volume, 703, -9.9571428571],
  ['a tempo on its step', tempo, 7.2 * 7, 37],
  ['the slowest tempo', tempo, -30, 30],
  [
    'the end of a range that is no whole number of steps',
    numberScale({ min: 0, max: 0.26, step: 0.1, continuous: false }),
    99,
    0.26,
  ],
])('finds %s under the middle', (_, scale: WheelScale<string> | WheelScale<number>, offset, value) => {
  expect(scale.valueAt(offset)).toBe(value)
})

test('a ruler of 260 steps is 1820 pixels long', () => expect(volume.extent).toBeCloseTo(1820))

test('an item wheel reports each item that passes, and once where the user leaves it', () => {
  const { wheel, reports, drag, clock } = setUp('C', itemScale(keys, 40))
  drag(50)
  expect(reports.splice(0)).toEqual(['D', 'end D'])
  expect(wheel.scroller.offset).toBe(40)

  // The way from offset 40 to 120 leads past E, which is reported too, but the tap has only one
  // end.
  wheel.tap('F')
  clock.advance(300)
  expect(reports.splice(0)).toEqual(['E', 'F', 'end F'])
  // The wheel is already at F, so this tap starts no movement and must not leave a gesture open
  // for the owner's value that follows.
  wheel.tap('F')
  wheel.follow('E')
  clock.advance(300)
  expect(reports).toEqual([])
})

test('a stepped wheel settles on a step and reports it again', () => {
  const { wheel, reports, drag } = setUp(120, tempo)
  // 120 lies at 90 × 7 = 630. Offset 647 is 92.4 steps, so 122, and the wheel settles back to 644.
  drag(17)
  expect(reports).toEqual(['122', '122', 'end 122'])
  expect(wheel.scroller.offset).toBe(92 * 7)
})

test('a continuous wheel stays where it is left', () => {
  const { wheel, reports, drag } = setUp(0, volume)
  drag(-3)
  expect(reports).toEqual(['-0.0428571429', '-0.0428571429', 'end -0.0428571429'])
  expect(wheel.scroller.offset).toBeCloseTo(1397)
})

test('a double tap reports the default before the wheel gets there', () => {
  const { wheel, reports, clock } = setUp('F', itemScale(keys, 40))
  wheel.reset('C')
  expect(reports.splice(0)).toEqual(['end C'])
  clock.advance(300)
  // The wheel already holds C when it starts to move, so the F it is still leaving counts as a
  // change again.
  expect(reports).toEqual(['F', 'E', 'D', 'C'])
})

test('follows its owner without talking back, however fast the values come', () => {
  const { wheel, reports, clock, drag } = setUp(120, tempo)
  wheel.follow(121)
  clock.advance(50)
  wheel.follow(122)
  clock.advance(300)
  expect([wheel.value, wheel.scroller.offset, reports]).toEqual([122, 92 * 7, []])

  wheel.scroller.beginDrag()
  wheel.follow(200)
  // The user has the wheel, so 200 is noted as the owner's value but not turned to.
  expect(wheel.value).toBe(122)
  wheel.scroller.endDrag(0)
  reports.length = 0

  wheel.follow(90)
  clock.advance(50)
  // A touch that stops the wheel halfway without dragging does not make the value the user's: the
  // wheel turns on to 90 in silence.
  wheel.scroller.hold()
  wheel.scroller.settle()
  clock.advance(500)
  expect([wheel.value, wheel.scroller.offset, reports]).toEqual([90, 60 * 7, []])
  drag(7)
  expect(reports).toEqual(['91', '91', 'end 91'])
})

test('takes the value that it turns to for whoever cannot wait, and says no more on its way there', () => {
  const { wheel, reports, clock } = setUp(60, tempo)
  wheel.scroller.beginDrag()
  wheel.scroller.endDrag(300)
  clock.advance(100)
  const { destination } = wheel.scroller
  reports.length = 0
  wheel.takeDestination()
  const chosen = tempo.valueAt(destination)
  expect(chosen).toBeGreaterThan(65)
  expect(reports).toEqual([`${chosen}`, `end ${chosen}`])
  clock.advance(3000)
  expect([wheel.scroller.offset, wheel.value, reports.length]).toEqual([destination, chosen, 2])
  wheel.takeDestination()
  // A new drag ends the silence that `takeDestination` began, and 7 pixels are one step.
  wheel.scroller.beginDrag()
  wheel.scroller.dragBy(7)
  expect(reports.slice(2)).toEqual([`${chosen + 1}`])
})

test('each key press is a gesture of its own', () => {
  const { wheel, reports } = setUp(-9.957, volume)
  wheel.step(1)
  wheel.step(Number.POSITIVE_INFINITY)
  wheel.step(1)
  // -9.957 plus 0.1 is rounded to the step -9.9. The third press finds the wheel at its maximum
  // and reports nothing.
  expect(reports).toEqual(['-9.9', 'end -9.9', '6', 'end 6'])
})

test.each([
  [-0.4, 0, '0'],
  [-12.5, 0, '-13'],
  [1.005, 2, '1.01'],
  [0.1 + 0.2, 1, '0.3'],
])('writes %f with %i decimals', (value, decimals, text) => {
  expect(formatDecimals(value, decimals)).toBe(text)
})
