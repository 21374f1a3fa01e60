import { expect, test } from 'vitest'
import { LatencyMeter } from './LatencyMeter.ts'

test('a latency changes once for good, and not with every estimate', () => {
  const meter = new LatencyMeter()
  const estimates = [0.06, 0.061, 0.2, 0.059, 0.06, 0.2, 0.21, 0.2, 0.199]
  const changes = estimates.flatMap((estimate) => (meter.add(estimate) ? meter.latency : []))
  expect(changes).toEqual([0.06, 0.2])
})
