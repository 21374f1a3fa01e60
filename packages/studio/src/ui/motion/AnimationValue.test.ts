/*
 * Checks `AnimationValue` against a clock that is moved by hand, so times are exact and no test
 * waits. The tests start motions, advance the clock, then compare the value, the recorded statuses
 * and the promises' answers.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../../testing/ManualClock.ts'
import { type AnimationStatus, AnimationValue } from './AnimationValue.ts'
import { easeOutQuad, linear } from './curves.ts'

/**
 * The listener joins after construction, so the starting status is not in the list.
 */
function setUp(value = 0) {
  const clock = new ManualClock()
  const animation = new AnimationValue({ value, clock })
  const statuses: AnimationStatus[] = []
  animation.onStatus((status) => statuses.push(status))
  return { clock, animation, statuses }
}

test('expands in 250 ms, collapses in 200 ms, and tells each status once', async () => {
  const { clock, animation, statuses } = setUp()
  const opened = animation.forwardTo(1, linear)
  // 130 of 250 ms is 0.52 of the way. The next 110 ms make 240, still short of the end, and 20
  // more pass it.
  clock.advance(130)
  expect(animation.value).toBeCloseTo(0.52)
  clock.advance(110)
  expect(animation.status).toBe('forward')
  clock.advance(20)
  expect([animation.value, await opened]).toEqual([1, true])

  animation.backTo(0, linear)
  clock.advance(100)
  expect(animation.value).toBeCloseTo(0.5)
  clock.advance(110)
  expect(statuses).toEqual(['forward', 'completed', 'reverse', 'dismissed'])

  // Already at 0, it answers true without starting the loop or reporting a status.
  await animation.backTo(0, linear)
  expect(statuses).toHaveLength(4)
  expect(clock.isBusy).toBe(false)
})

test('goes on from where it stood after slow work, before its first frame or on the way', () => {
  const { clock, animation } = setUp()
  animation.forwardTo(1, linear)
  // Moves the time without drawing a frame, as blocking work does. Counted in full, 410 ms would
  // exceed the 250 of the whole way and the value would already be 1.
  clock.now += 400
  clock.advance(10)
  expect(animation.value).toBeLessThan(0.1)
  clock.now += 400
  clock.advance(10)
  expect(animation.value).toBeLessThan(0.3)
  clock.advance(200)
  expect(animation.value).toBe(1)
})

test.each([
  ['opens once it is ready', false],
  ['stays closed when it was closed before', true],
])('one that waits is on its way up, and %s', async (_, closes) => {
  const { clock, animation, statuses } = setUp()
  const load = Promise.withResolvers<void>()
  const waited = animation.waitFor(load.promise)
  expect([animation.value, statuses]).toEqual([0, ['forward']])
  // Taking over answers the waiting promise with false. As the value never left 0, the status goes
  // straight to 'dismissed' without 'reverse'.
  if (closes) animation.backTo(0, linear)
  // Comes too late in the closed case: a settled promise ignores the second answer.
  load.resolve()
  expect(await waited).toBe(!closes)
  expect([clock.isBusy, statuses]).toEqual([false, closes ? ['forward', 'dismissed'] : ['forward']])
})

test('takes only the time for the way that is left', () => {
  const { clock, animation } = setUp()
  animation.set(0.8)
  // The way left is 0.2, which takes 0.2 × 250 = 50 ms.
  animation.forwardTo(1, easeOutQuad)
  clock.advance(60)
  expect(animation.status).toBe('completed')
})

test('a finger takes over at once, and closes at the bottom', async () => {
  const { clock, animation, statuses } = setUp(1)
  const closed = animation.backTo(0, linear)
  clock.advance(50)
  // At 50 of 200 ms the value was 0.75. Setting it stops the loop, and between the ends the status
  // stays 'reverse'.
  animation.set(0.6)
  expect(await closed).toBe(false)
  clock.advance(500)
  expect(animation.value).toBe(0.6)
  animation.set(1.4)
  expect(animation.value).toBe(1)
  animation.set(-0.2)
  expect(statuses).toEqual(['reverse', 'completed', 'dismissed'])
})

test.each([
  [0, 'dismissed'],
  [0.5, 'forward'],
  [1, 'completed'],
])('one that starts at %f is %s', (value, status) => expect(setUp(value).animation.status).toBe(status))

test('a new start is no dismissal', () => {
  const { animation, statuses } = setUp(1)
  const ticks: number[] = []
  animation.onTick((value) => ticks.push(value))
  // The status is changed silently before the value moves, so ticks are heard but no status is.
  animation.reset(0)
  animation.reset(1)
  expect(ticks).toEqual([0, 1])
  expect(statuses).toEqual([])
})

test.each([
  ['closes from the top', 1, -20, 0, 230],
  ['closes from near the bottom', 0.05, -20, 0, 10],
  ['opens from the middle', 0.5, 20, 1, 60],
])('a fling %s', (_, value, velocity, end, time) => {
  const { clock, animation } = setUp()
  animation.set(value)
  // A fling ends within 0.01 of its target or beyond it, and then lands exactly on it.
  animation.fling(velocity)
  clock.advance(time)
  expect(animation.value).toBe(end)
  expect(animation.status).toBe(end ? 'completed' : 'dismissed')
})

test('a listener may start the next motion', () => {
  const { clock, animation } = setUp()
  animation.onStatus((status) => {
    // Runs inside the frame that completes the way up, so that frame must not stop the motion
    // started here.
    if (status === 'completed') animation.backTo(0, linear)
  })
  animation.forwardTo(1, linear)
  // Enough for both ways, 250 + 200 ms.
  clock.advance(500)
  expect(animation.status).toBe('dismissed')
  animation.onTick((value) => {
    // Leaving out 1 keeps `set(1)` from calling itself through its own tick. Its 'completed'
    // starts the way down, and a step down that lands above 0.5 sends it back to 1, so the status
    // ends at 'reverse'.
    if (value > 0.5 && value < 1) animation.set(1)
  })
  animation.forwardTo(1, linear)
  clock.advance(200)
  expect(animation.status).toBe('reverse')
})

test('arrives at once where little motion is wanted', () => {
  const { clock, animation } = setUp()
  clock.reducesMotion = true
  animation.forwardTo(1, linear)
  // The jump still happens in a frame, not within `forwardTo`.
  clock.advance(10)
  expect(animation.status).toBe('completed')
})
