/*
 * Drives the recognizer with made-up pointer positions and compares the log of its callbacks. Each
 * test makes its own recognizer and log through setUp. Time comes from three sources: the stamps
 * on the positions decide double taps and speeds, the fake timers bring the long press, and the
 * manual clock brings the rest.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ManualClock } from '../../testing/ManualClock.ts'
import { type DragAxis, Gestures } from './Gestures.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function setUp(axis: DragAxis = 'both', { takesLongPress = true } = {}) {
  const events: string[] = []
  const clock = new ManualClock()
  const log = (name: string) => () => void events.push(name)
  const gestures = new Gestures(
    {
      onNothing: log('nothing'),
      onTap: log('tap'),
      onDoubleTap: log('double tap'),
      // push answers the new length, which is above 0 here, so the handler's answer is
      // takesLongPress.
      onLongPress: () => events.push('long press') > 0 && takesLongPress,
      onDragStart: log('start'),
      onDrag: ({ x, y }) => events.push(`drag ${x} ${y}`),
      onDragEnd: ({ x, y }) => events.push(`end ${x} ${y}`),
    },
    axis,
    clock,
  )
  const at = (time: number, x = 0, y = 0, id = 1) => ({ id, x, y, time })
  return { events, gestures, at, clock }
}

test('tells taps, double taps and long presses apart', () => {
  const { events, gestures, at } = setUp()
  // The third tap starts afresh after a double tap, the fourth comes 600 ms later, and the fifth
  // is 90 pixels away, so none of them makes a pair.
  for (const [time, x] of [[0], [200], [400], [1000, 0], [1200, 90]] as const) {
    gestures.down(at(time, x))
    // Five pixels are too few to start a drag.
    gestures.move(at(time + 10, x ?? 0, 5))
    gestures.up(at(time + 20, x))
  }
  expect(events.splice(0)).toEqual(['tap', 'double tap', 'tap', 'tap', 'tap'])

  gestures.down(at(2000))
  vi.advanceTimersByTime(500)
  gestures.up(at(2600))
  // The long press has used up the finger, so lifting it gives no tap.
  expect(events).toEqual(['long press', 'nothing'])
})

test('a finger of whose long press nothing has come taps and drags', () => {
  const { events, gestures, at } = setUp('both', { takesLongPress: false })
  for (const x of [0, 20]) {
    gestures.down(at(0))
    vi.advanceTimersByTime(500)
    gestures.move(at(600, x))
    gestures.up(at(800, x))
  }
  // A drag begins 8 pixels from the start, so a move to 20 reports 12. The finger then rests for
  // 200 ms, which leaves no speed.
  expect(events).toEqual(['long press', 'tap', 'long press', 'start', 'drag 12 0', 'end 0 0'])
})

test.each([
  ['rests and leaves', 100, 0, 'rest nothing'],
  ['rests and drags', 100, 20, 'rest start drag 12 0 end 0 0'],
  ['drags at once', 90, 20, 'start drag 12 0 end 0 0'],
  ['taps', 90, 0, 'tap'],
])('a finger that %s', (_, rest, x, expected) => {
  const { events, gestures, at, clock } = setUp()
  gestures.handlers = { ...gestures.handlers, onRest: () => events.push('rest') > 0 }
  gestures.down(at(0))
  clock.advance(rest)
  // The rest comes at 100 ms; 90 are not enough.
  expect(gestures.hasActed).toBe(rest === 100)
  gestures.move(at(rest, x))
  // In the row with 90 ms this passes the 100, and still no rest may come once the finger drags.
  if (x > 0) clock.advance(100)
  gestures.up(at(400, x))
  expect(events.join(' ')).toBe(expected)
})

test('drags from where the finger has decided itself, and flings at its speed', () => {
  const { events, gestures, at } = setUp()
  gestures.down(at(0))
  gestures.move(at(10, 6))
  gestures.move(at(20, 12))
  // A second finger far away must not disturb the drag of the first.
  gestures.down(at(25, 500, 0, 2))
  gestures.move(at(30, 18, 3))
  gestures.up(at(35, 18, 3))
  vi.advanceTimersByTime(1000)
  // The move to 12 reports 4, the next one its own step of 6 and 3. The speed is 18 and 3 pixels
  // in 30 ms, so 600 and 100 a second.
  expect(events).toEqual(['start', 'drag 4 0', 'drag 6 3', 'end 600 100'])
})

test.each([
  ['rested before it left', 200, 'end 0 0'],
  ['left in motion', 40, 'end 500 100'],
])('a finger that %s', (_, time, end) => {
  // The axis decides whether a drag starts, but the speed across it is still reported: 20 and 4
  // pixels in 40 ms give 500 and 100.
  const { events, gestures, at } = setUp('x')
  gestures.down(at(0))
  gestures.move(at(40, 20, 4))
  gestures.up(at(time, 20, 4))
  expect(events.at(-1)).toBe(end)
})

test('leaves movements across its axis, and cancelled ones, alone', () => {
  const { events, gestures, at } = setUp('x')
  gestures.down(at(0))
  // Mostly vertical, so this finger is given up for good, and the wide move after it starts
  // nothing.
  gestures.move(at(10, 3, 12))
  gestures.move(at(20, 90, 12))
  gestures.up(at(30, 90, 12))
  gestures.down(at(100))
  gestures.move(at(110, 20))
  // Ends the running drag without speed; the move that follows is ignored.
  gestures.cancel(1)
  gestures.move(at(120, 40))
  expect(events).toEqual(['nothing', 'start', 'drag 12 0', 'end 0 0'])
})
