/*
 * Asks each policy again and again about the same failure and compares the waits it gives. No
 * request is sent and no time passes.
 */
import { expect, test } from 'vitest'
import { NotFoundException } from './ApiException.ts'
import { NotYetAvailableException, OfflineException } from './RemoteException.ts'
import { DefaultRetry, ForeverRetry, NoRetry, type Retry } from './Retry.ts'

/**
 * Policies go by the class of a failure, so its details do not matter here.
 */
const details = { message: '', uri: '', statusCode: 0 }
const offline = new OfflineException(details)
const notYetAvailable = new NotYetAvailableException(details)
const notFound = new NotFoundException(details)

const delays = (policy: Retry, failure: Error, idempotent: boolean) => {
  const delays: number[] = []
  // Each answer brings the policy for the next round; asking the first one again would repeat the
  // first wait forever.
  for (let next = policy.iterate(failure, idempotent); next; next = next.retry.iterate(failure, idempotent)) {
    delays.push(next.delay)
    // The endless policy never returns `undefined`, so the walk stops after 13 waits, enough to
    // show the upper limit twice.
    if (delays.length === 13) break
  }
  return delays
}

// Two waits mean three attempts. The growing waits are multiplied by 1.5 and rounded down, 1125 to
// 1687, until 28815 would pass the limit of 30000.
test.each([
  ['default, no answer', new DefaultRetry(), offline, true, [0, 0]],
  ['default, no answer to what may do harm', new DefaultRetry(), offline, false, []],
  ['default, not made yet', new DefaultRetry(), notYetAvailable, false, [10_000, 10_000]],
  ['default, not found', new DefaultRetry(), notFound, true, []],
  [
    'forever, no answer',
    new ForeverRetry(),
    offline,
    true,
    [500, 750, 1125, 1687, 2530, 3795, 5692, 8538, 12807, 19210, 28815, 30000, 30000],
  ],
  ['forever, not found', new ForeverRetry(), notFound, true, []],
  ['none', new NoRetry(), notYetAvailable, true, []],
])('%s', (_, policy, failure, idempotent, expected) => {
  expect(delays(policy, failure, idempotent)).toEqual(expected)
})
