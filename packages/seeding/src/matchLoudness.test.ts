/*
 * Checks the loudness stored with the seed's presets, first against each other and then, for three
 * of them, against a new rendering through `measure`.
 */
import { readSeed } from '@quavella/service/catalogue/Seed'
import { expect, test } from 'vitest'
import { measure } from './matchLoudness.ts'

const { presets } = readSeed()

test('all presets are about as loud as each other', () => {
  const heard = presets.flatMap(({ isHidden, preview }) => (isHidden || !preview ? [] : [preview.loudness]))
  // Without this an empty list would pass, as its maximum minus its minimum is -Infinity, which is
  // below 3.
  expect(heard.length).toBeGreaterThan(100)
  expect(Math.max(...heard) - Math.min(...heard)).toBeLessThan(3)
})

test.each([
  ['a sampled instrument', 'NIyZok7xR9yA6p0lfWH3og'],
  ['a synthesizer', '7J1ek9dYQ9CseTPzMfad4g'],
  ['effects', '-CgQdX0iQOykPY-kKoVwCQ'],
])('the engine still plays a preset as loud as when it was made: %s', async (_, presetId) => {
  const preset = presets.find(({ id }) => id === presetId)
  if (!preset) throw new Error(`No preset ${presetId}`)
  const { loudness } = await measure(preset, presets)
  expect(Math.abs(loudness - (preset.preview?.loudness ?? 0))).toBeLessThan(0.5)
})
