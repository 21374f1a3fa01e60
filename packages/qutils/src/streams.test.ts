/*
 * Checks the order, skipping and pairing of stream events. The two async listeners let failures
 * surface as unhandled rejections, so their tests run inside `uncaughtDuring`, which swaps the
 * process listeners for its own and returns what it caught. Events are sent without waiting in
 * between, so that they pile up behind a handler that is still busy.
 */
import { setTimeout as delay } from 'node:timers/promises'
import { BehaviorSubject, of, Subject, toArray } from 'rxjs'
import { expect, test } from 'vitest'
import { asyncListen, collect, latestAsyncListen, withPrevious } from './streams.ts'

/** The failures that nobody caught meanwhile; the test runner would take them for its own. */
async function uncaughtDuring(work: () => Promise<unknown>): Promise<unknown[]> {
  const uncaught: unknown[] = []
  const others = process.listeners('unhandledRejection')
  process.removeAllListeners('unhandledRejection').on('unhandledRejection', (error) => uncaught.push(error))
  try {
    await work()
  } finally {
    // Runs even when the work fails, so that the test runner gets its own listeners back.
    process.removeAllListeners('unhandledRejection')
    for (const listener of others) process.on('unhandledRejection', listener)
  }
  return uncaught
}

test('asyncListen handles events one after another, across all listeners of a stream', async () => {
  const stream = new Subject<number>()
  const handled: string[] = []
  const listen = (name: string) =>
    asyncListen(stream, async (event) => {
      // Event 1 takes longest, so without a queue the later events would overtake it.
      await delay(event === 1 ? 10 : 0)
      handled.push(`${name}${event}`)
      if (event === 2) throw new Error(`refused by ${name}`)
    })
  const subscription = listen('a')
  listen('b')
  const uncaught = await uncaughtDuring(async () => {
    for (const event of [1, 2, 3]) stream.next(event)
    // Ends only new deliveries to `a`: its events 2 and 3 are already queued and still run. Event
    // 4 reaches `b` alone, which makes 3 + 3 + 1 = 7 entries.
    subscription.unsubscribe()
    stream.next(4)
    await expect.poll(() => handled).toHaveLength(7)
  })
  expect(handled).toEqual(['a1', 'b1', 'a2', 'b2', 'a3', 'b3', 'b4'])
  expect(uncaught).toEqual([new Error('refused by a'), new Error('refused by b')])
})

test('latestAsyncListen skips to the newest event, and keeps the last one handled well', async () => {
  const stream = new Subject<number>()
  const calls: [number | undefined, number][] = []
  latestAsyncListen(stream, async (previous, current) => {
    calls.push([previous, current])
    await delay(1)
    if (current === 4) throw new Error('refused')
  })
  const uncaught = await uncaughtDuring(async () => {
    // Event 1 starts at once; 2 and 3 are each replaced while it is handled, so 4 follows it. As 4
    // fails, event 5 still gets 1 as the previous one.
    for (const event of [1, 2, 3, 4]) stream.next(event)
    await expect.poll(() => calls).toHaveLength(2)
    stream.next(5)
    await expect.poll(() => calls).toHaveLength(3)
  })
  expect(calls).toEqual([
    [undefined, 1],
    [1, 4],
    [1, 5],
  ])
  expect(uncaught).toEqual([new Error('refused')])
})

test('withPrevious pairs the events for each listener on its own', () => {
  const stream = new BehaviorSubject(5)
  const pairs = withPrevious(stream)
  const [first, second]: unknown[][] = [[], []]
  pairs.subscribe((pair) => first?.push(pair))
  stream.next(6)
  // The second listener joins when the subject holds 6, so its pairs start there and not at 5.
  pairs.subscribe((pair) => second?.push(pair))
  stream.next(7)
  expect(first).toEqual([
    [undefined, 5],
    [5, 6],
    [6, 7],
  ])
  expect(second).toEqual([
    [undefined, 6],
    [6, 7],
  ])
})

test('collect drops only what gives nothing', () => {
  collect(of(0, 1, 2), (event) => (event % 2 ? undefined : event))
    .pipe(toArray())
    .subscribe((events) => expect(events).toEqual([0, 2]))
  // `of` emits synchronously, so the check inside `subscribe` has already run here.
  expect.assertions(1)
})
