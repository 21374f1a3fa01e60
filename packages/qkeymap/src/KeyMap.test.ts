/*
 * Checks how key maps are read, queried and written back. Most tests build a small JSON object
 * with `sample` and `zones`, pass it through `read` and look at the resulting `KeyMap` or at its
 * `toJson`.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import { encodeJson } from '@quavella/qutils/json'
import { expect, test } from 'vitest'
import { KeyMap } from './KeyMap.ts'

const sample = (name: string, more = {}) => ({ name, file: `${name}.ogg`, ...more })
const read = (json: object) => KeyMap.fromJson({ ...json }, 'l')
/**
 * Entries are key, sample and velocity. An undefined key is left out of the JSON, which is not the
 * same as an empty one: the former covers no key, the latter all 128.
 */
const zones = (...entries: [string | undefined, string, string?][]) =>
  entries.map(([key, of, velocity]) => ({
    sample: of,
    ...(key !== undefined && { key }),
    ...(velocity !== undefined && { velocity }),
  }))

test('key maps write every number in the form it was read', () => {
  const stored = {
    version: 'qv3',
    samples: [
      {
        name: 'a',
        blobId: null,
        file: 'a.ogg',
        volume: '0.0',
        pan: '1',
        oneshot: 'true',
        detune: '1.0',
        offset: '0.25',
        fadeinduration: '0',
        fadeoutduration: '0.5',
        crossfade: '0.0',
        crossfadetype: 'linear',
        loop: '1.5-3',
        root: 'DbM1',
        duration: '2',
      },
    ],
    zones: [{ key: 'C4-E4,G4-G4', sample: 'a', velocity: '0.5-1.0', group: 'g' }],
    velocitysensibility: '1.0',
    pitchtype: 'relative',
    envelope: { attack: '0.01', decay: '0', sustain: '1', release: '0.2' },
    volume: '1',
  }
  // Comparing texts rather than objects also fixes the order of the fields. It tells "0" from
  // "0.0" too, which `Numeral.equals` would not.
  expect(encodeJson(read(stored).toJson())).toBe(JSON.stringify(stored))
})

test.each([
  ['0', '0.0'],
  ['-6', '-6.0'],
  ['-1000', '-1000'],
])('key maps write a volume of %s as %s', (stored, written) => {
  const keyMap = read({ samples: [sample('a', { volume: stored })] })
  expect(keyMap.toJson().samples).toMatchObject([{ volume: written }])
})

// An unknown version is read as qv1. That version has no params, counts as persisted without any
// blob id and refuses to take one; in the others the missing blob id makes `persisted` false.
test.each([
  ['qv1', true, true, 'none'],
  ['qv2', false, false, 'has'],
  ['qv3', true, false, 'has'],
  ['other', true, true, 'none'],
])('key maps of version %s', (version, oneShot, persisted, params) => {
  const keyMap = read({
    version,
    samples: [sample('a', { oneshot: 'true' })],
    envelope: { attack: '0', decay: '0', sustain: '1', release: '0' },
    volume: '1',
    pitchtype: 'x',
  })
  expect(keyMap).toMatchObject({ persisted, samples: [{ oneShot }] })
  expect(keyMap.params ? 'has' : 'none').toBe(params)
  const stored = keyMap.updateSampleBlobId('a.ogg', 'blob')
  expect(stored.samples[0]?.blobId).toBe(params === 'has' ? 'blob' : undefined)
  // The same object comes back: under qv1 because nothing is noted, otherwise because the first
  // blob id stays.
  expect(stored.updateSampleBlobId('a.ogg', 'other')).toBe(stored)
})

test.each([
  ['*', 128],
  ['', 128],
  ['C4,E4', 2],
  ['C4-E4,D4', 5],
  ['G4-C4', 0],
  ['-CM2', 1],
  ['G8-', 1],
  [undefined, 0],
])('the keys %s are %i', (key, count) => {
  // Counts keys that have a zone, not zones. A reversed range such as "G4-C4" is empty rather than
  // an error.
  const { keyZones } = read({ zones: zones([key, 'a']) })
  expect(keyZones.filter((covering) => covering.length > 0)).toHaveLength(count)
})

test('key maps choose samples by key and velocity, each once', () => {
  const keyMap = read({
    samples: [sample('soft'), sample('loud'), sample('noise')],
    zones: zones(['C3', 'loud', '0.5-'], ['C3', 'soft', '-0.5'], ['*', 'noise']),
  })
  const names = (velocity: number) =>
    keyMap.sampleDataForToneIndexes([{ pitch: Pitch.C3, velocity }]).map(({ name }) => name)
  // A zone's lower bound is exclusive and its upper one inclusive. So 0.5 belongs to "-0.5" and
  // not to "0.5-", and velocity 0 sounds nothing, not even the zone without bounds.
  expect([names(0.5), names(0.6), names(0)]).toEqual([['soft', 'noise'], ['loud', 'noise'], []])
})

test.each([
  ['a loop without an end', { samples: [sample('a', { loop: '2' })] }],
  ['an unknown pitch', { zones: zones(['H4', 'a']) }],
  ['a range with three ends', { zones: zones(['C4-E4-G4', 'a']) }],
  ['a number that is none', { samples: [sample('a', { detune: 'x' })] }],
  ['a zone without a sample', { zones: [{ key: 'C4' }] }],
])('key maps refuse %s', (_, json) => {
  expect(() => read(json)).toThrow()
})
