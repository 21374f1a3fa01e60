/*
 * Checks which addresses share a count: fourth groups `1234` and `12ff` both become `12`, as their
 * last eight bits are dropped.
 */
import { expect, test } from 'vitest'
import { networkOf } from './networkOf.ts'

test.each([
  ['192.0.2.7', '192.0.2.7'],
  ['::ffff:192.0.2.7', '::ffff:192.0.2.7'],
  ['2001:db8:1:1234:5:6:7:8', '2001:db8:1:12'],
  ['2001:db8:1:12ff::6', '2001:db8:1:12'],
  ['2001:db8:1:2::6', '2001:db8:1:0'],
  ['2001:db8::6', '2001:db8:0:0'],
  ['::1', '0:0:0:0'],
])('%s counts as %s', (ip, network) => {
  expect(networkOf(ip)).toBe(network)
})
