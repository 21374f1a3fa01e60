/*
 * Checks that presets survive being stored and read again, that malformed ones are refused, and
 * that effect ids, quick controls and sorting behave as agreed. Most cases start from one stored
 * form and change single entries of it.
 */
import type { JsonObject } from '@quavella/qutils/json'
import { md5 } from 'js-md5'
import { expect, test } from 'vitest'
import { Preset } from './Preset.ts'
import { PresetMetadata } from './PresetMetadata.ts'

/**
 * The second effect has no id on purpose, so that reading has to make one. The changes are spread
 * last and replace whole entries, nested ones included.
 */
const stored = (changes: JsonObject = {}): JsonObject => ({
  v: 1,
  id: 'p',
  displayName: 'Warm',
  url: 'lead.s78',
  channelSettings: { v: 1, fx: [{ name: 'a', id: 'one' }, { name: 'a' }] },
  siParams: { cutoff: 0.5 },
  quickControls: [{ name: 'Mix', selector: 'fxid.one.mix' }],
  meta: { status: 'published', category: 'Synths/Lead' },
  ...changes,
})
/**
 * Without a category the preset gets no metadata at all. Going through PresetMetadata.fromJson
 * would give it the category "null" instead.
 */
const named = (displayName: string, category?: string) =>
  Preset.empty.copy({
    id: displayName,
    displayName,
    meta: category === undefined ? undefined : PresetMetadata.fromJson({ category }),
  })

test.each([{}, { id: '', displayName: '' }])('comes back as it was written, with %j', (changes) => {
  const preset = Preset.fromJson(stored(changes))
  expect(preset.siParams.get('cutoff')).toBe(0.5)
  // The comparison goes through the fields; Preset.equals would be content with equal ids.
  expect(Preset.fromJson(preset.toJson())).toEqual(preset)
  expect(Preset.fromJson(JSON.parse(`${preset}`))).toEqual(preset)
})

test('shows in its form what it lacks, and its place in the catalogue', () => {
  const preset = Preset.fromJson(stored())
  expect(preset.toJson()).toMatchObject({ url: 'lead.s78', meta: { previewUrl: null, isNew: false } })
  expect(preset.fullName).toBe('Synths/Lead/Warm')
})

test('effects without ids get the same ones with each reading', () => {
  const [first, second] = [stored(), stored()].map((json) => Preset.fromJson(json).channelSettings.fx)
  expect(first).toEqual(second)
  // The made-up id is a hash of the preset's id and the effect's position, here "p" and 1, so it
  // does not change between readings.
  expect(first?.map(({ id }) => id)).toEqual(['one', md5('p-fx-1')])
})

test.each([
  [{ v: 2 }, 'Wrong version, please reload: 2'],
  [{ displayName: null }, 'Presets require id and displayName'],
  [{ quickControls: [{ name: 'Mix' }] }, TypeError],
  [{ meta: [] }, TypeError],
])('refuses %j', (changes, error) => {
  expect(() => Preset.fromJson(stored(changes))).toThrow(error)
})

test('quick controls follow effects to their new ids', () => {
  // Only "one" is in the map; the other effect gets a fresh id.
  const renamed = Preset.fromJson(stored()).newEffectIds(new Map([['one', 'two']]))
  expect(renamed.channelSettings.fx[0]?.id).toBe('two')
  expect(renamed.quickControls[0]?.selector.key).toBe('fxid.two.mix')
})

test('are sorted by category and name, those without a category first', () => {
  // The category outranks the name: "z" in A comes before "a" in B.
  const sorted = [named('a', 'B'), named('z', 'A'), named('own')].sort((a, b) => a.compareTo(b))
  expect(sorted.map(({ displayName }) => displayName)).toEqual(['own', 'z', 'a'])
})

test('metadata falls back', () => {
  const metadata = PresetMetadata.fromJson({ status: 'new' })
  expect(metadata).toMatchObject({ status: 'private', category: 'null', isFeatured: false })
  const deep = metadata.copy({ category: 'A/B/C' })
  // Only the first slash divides the two names.
  expect([deep.topCategoryName, deep.subCategoryName]).toEqual(['A', 'B/C'])
})
