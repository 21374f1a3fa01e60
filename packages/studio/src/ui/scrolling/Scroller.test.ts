/*
 * Tests the scroller on a manual clock: drags, flings, animations and jumps, and how one takes
 * over from another. The start and end events matter as much as the offsets, since `Wheel` relies
 * on them to tell a user's gesture from other movement and to know when it rests.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../../testing/ManualClock.ts'
import { linear } from '../motion/curves.ts'
import { gridSnap } from './gridSnap.ts'
import { Scroller } from './Scroller.ts'

function setUp({ offset = 0, max = 1000 } = {}) {
  const clock = new ManualClock()
  const scroller = new Scroller({ clock })
  scroller.resize({ max, viewport: 200 })
  // Comes before the listeners are added, so the list of events starts empty.
  scroller.jumpTo(offset)
  const events: string[] = []
  scroller.onStart(({ isDrag }) => events.push(isDrag ? 'drag' : 'start'))
  scroller.onEnd(() => events.push('end'))
  return { clock, scroller, events }
}

/**
 * Lets go with a speed but without having dragged, so all movement comes from the fling.
 */
function fling(scroller: Scroller, velocity: number) {
  scroller.beginDrag()
  scroller.endDrag(velocity)
}

test('a drag with its fling is one movement, a jump is none', () => {
  const { clock, scroller, events } = setUp()
  scroller.jumpTo(100)
  expect([scroller.offset, events]).toEqual([100, []])

  scroller.beginDrag()
  scroller.dragBy(50)
  scroller.endDrag(600)
  expect(scroller.isScrolling).toBe(true)
  clock.advance(3000)
  expect(scroller.isScrolling).toBe(false)
  expect(scroller.offset).toBeGreaterThan(400)
  // Letting go does not end the movement; the end comes once the fling has run out.
  expect(events).toEqual(['drag', 'end'])
  expect(clock.isBusy).toBe(false)
})

test('an animation scrolls until something takes over', async () => {
  const { clock, scroller, events } = setUp()
  const done = scroller.animateTo(100, 200, linear)
  clock.advance(100)
  expect(scroller.offset).toBeCloseTo(50)
  scroller.beginDrag()
  expect(await done).toBe(false)
  scroller.jumpTo(300)
  scroller.dragBy(10)
  // The jump has ended the drag, so the finger's further 10 pixels no longer count.
  expect(scroller.offset).toBe(300)
  // There is no end between the animation and the drag that takes over from it.
  expect(events).toEqual(['start', 'drag', 'end'])
  // Animating to where it already is succeeds without any event. `Wheel.tap` depends on this to
  // drop a gesture that moves nothing.
  expect(await scroller.animateTo(300, 200, linear)).toBe(true)
  expect(events).toHaveLength(3)
})

test('says where it is going', () => {
  const { clock, scroller } = setUp()
  scroller.snapTarget = gridSnap(100)
  fling(scroller, 600)
  clock.advance(50)
  const { destination } = scroller
  // The destination already includes the snapping while the fling is still under way.
  expect(destination % 100).toBe(0)
  expect(scroller.offset).toBeLessThan(destination)
  clock.advance(3000)
  expect([scroller.offset, scroller.destination]).toEqual([destination, destination])
  void scroller.animateTo(0, 200, linear)
  clock.advance(100)
  expect(scroller.destination).toBe(0)
  scroller.hold()
  expect(scroller.destination).toBe(scroller.offset)
})

test('a finger catches a fling and lets it go again', () => {
  const { clock, scroller, events } = setUp()
  fling(scroller, 1000)
  clock.advance(100)
  scroller.hold()
  const { offset } = scroller
  clock.advance(500)
  // A held scroller stands still but still counts as scrolling, so the end waits for `settle`.
  expect([scroller.offset, scroller.isHeld, scroller.isScrolling]).toEqual([offset, true, true])
  scroller.settle()
  expect([scroller.offset, events]).toEqual([offset, ['drag', 'end']])
})

test('follows heavily beyond its range and springs back', () => {
  const { clock, scroller } = setUp({ offset: 20 })
  scroller.beginDrag()
  scroller.dragBy(-40)
  scroller.dragBy(-40)
  expect(scroller.offset).toBeLessThan(-20)
  // Without resistance it would be at 20 - 80 = -60.
  expect(scroller.offset).toBeGreaterThan(-60)
  scroller.endDrag(0)
  clock.advance(1000)
  expect(scroller.offset).toBe(0)

  scroller.jumpTo(900)
  fling(scroller, 3000)
  clock.advance(60)
  expect(scroller.offset).toBeGreaterThan(1000)
  clock.advance(2000)
  expect(scroller.offset).toBe(1000)
})

// Without speed the nearest multiple of 5 wins: 122.4 / 5 = 24.48 goes down to 120, and 122.5 / 5
// = 24.5 goes up to 125. With speed it rests on a step in the direction of the fling.
test.each([
  ['on the step ahead', 100, 46, 125],
  ['on the step ahead, backwards', 100, -46, 75],
  ['slowly, on the nearest step', 122.4, 0, 120],
  ['halfway, on the further step', 122.5, 0, 125],
  ['where it is', 120, 0, 120],
  ['at the edge without a step', 998, 400, 1000],
])('with a grid it rests %s', (_, offset, velocity, expected) => {
  const { clock, scroller } = setUp({ offset })
  scroller.snapTarget = gridSnap(5)
  fling(scroller, velocity)
  clock.advance(3000)
  expect(scroller.offset).toBe(expected)
})

test('code can put it between the steps, and a new size leaves it there', () => {
  const { clock, scroller } = setUp()
  scroller.snapTarget = gridSnap(5)
  scroller.jumpTo(122)
  // 122 is neither a multiple of 5 nor within the new maximum of 100, and still a resize alone
  // moves nothing.
  scroller.resize({ max: 100, viewport: 300 })
  clock.advance(1000)
  expect(scroller.offset).toBe(122)
})
