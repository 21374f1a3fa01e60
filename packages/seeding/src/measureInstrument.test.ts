/*
 * Plays four instruments through `measureInstrument` and holds the findings to limits for tuning,
 * evenness, loss in mono, constant, decay and overtones.
 */
import { expect, test } from 'vitest'
import { measureInstrument } from './measureInstrument.ts'

/**
 * `parseFloat` stops at the bracket and the sign is dropped, so `-1.5 (0.45)` gives 1.5.
 */
const size = (finding: string) => Math.abs(Number.parseFloat(finding))

test.each([
  ['concert-grand', -50, 4],
  ['tine-piano', -50, 5],
  ['finger-bass', -50, 4],
  ['trumpet', -3, 1],
])(
  '%s is in tune and even, rings as long as the real one and opens when it is struck hard',
  async (id, ringsAt, opens) => {
    const findings = await measureInstrument(id)
    expect(size(findings['cents off'])).toBeLessThan(5)
    expect(size(findings['key to key'])).toBeLessThan(2)
    expect(size(findings.leap)).toBeLessThan(2)
    expect(size(findings['lost in mono'])).toBeLessThan(2.5)
    expect(findings.constant).toBeLessThan(0.1)
    expect(findings['after 10 s']).toBeGreaterThan(ringsAt)
    expect(findings.opens).toBeGreaterThan(opens)
  },
)
