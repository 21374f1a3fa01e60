/*
 * Checks which presets a search finds, how they are grouped and sorted, and which category a track
 * belongs to. Both tables run against the same small set of presets, built from paths. Found
 * groups are flattened into one text, so an expectation covers order as well as content.
 */
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { Preset } from '@quavella/qproject/presets/Preset'
import { PresetMetadata } from '@quavella/qproject/presets/PresetMetadata'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { expect, test } from 'vitest'
import { getTopCategoryByName, type PresetTopCategory } from './PresetTopCategory.ts'
import { searchPresets, topCategoryFromTrack } from './searchPresets.ts'

const names = [
  'Synths/Pads/Warm Light',
  'Synths/Leads/Warm Saw',
  'Synths/Leads/Acid',
  'Synths/Loose One',
  'Keys/Pianos/Warm Grand',
  'Sampler/Keys/Warm Tape',
  'Drums & Machines/Kits/Warm Room',
  'Voice & Mic/Clean/Warm Singer',
  'Guitar and Bass Amps/Clean/Warm Amp',
  'Mastering/Loud/Warm Master',
]
const metaOf = (category: string) =>
  new PresetMetadata({ category, status: 'published', isNew: false, isFeatured: false })
/**
 * What follows the last slash becomes id and display name, and what precedes it the category:
 * 'Synths/Pads/Warm Light' gives 'Warm Light' in 'Synths/Pads'. 'Synths/Loose One' has no
 * subcategory, hence the group without a name that sorts first.
 */
const published = names.map((name) => {
  const place = name.lastIndexOf('/')
  const displayName = name.slice(place + 1)
  return Preset.empty.copy({ id: displayName, displayName, meta: metaOf(name.slice(0, place)) })
})
/**
 * Would match "warm" among the drums, but its id is the retired one, so no row may show it.
 */
const retired = Preset.empty.copy({ id: 'drum3', displayName: 'Warm Old', meta: metaOf('Drums & Machines') })
/**
 * Has no category set, so searches pass it over, and a track that uses it is judged by its type.
 */
const nameless = Preset.empty.copy({ id: 'x', displayName: 'Warm Unknown' })
const presets = new PresetsState({
  views: PresetsState.empty.views.add('public', [...published, retired, nameless]),
})
const categoryNamed = (name: string) => getTopCategoryByName(name) as PresetTopCategory

// With a query, Synths also reach Keys and Sampler, but not drums. Groups go by subcategory alone,
// so 'Clean' holds a singer and an amp from two categories.
test.each([
  ['Synths', undefined, ': Loose One; Leads: Acid, Warm Saw; Pads: Warm Light'],
  ['Synths', 'wa', 'Keys: Warm Tape; Leads: Warm Saw; Pads: Warm Light; Pianos: Warm Grand'],
  ['Synths', 'wa gr', 'Pianos: Warm Grand'],
  ['Synths', 'nothing', ''],
  ['Drums & Machines', undefined, 'Kits: Warm Room'],
  ['Drums & Machines', 'warm', 'Kits: Warm Room'],
  ['Voice & Mic', 'warm', 'Clean: Warm Amp, Warm Singer; Loud: Warm Master'],
])('in %s a search for %s finds "%s"', (category, query, expected) => {
  const groups = searchPresets(presets, query, categoryNamed(category))
  const found = groups.map(
    (group) => `${group.name}: ${group.presets.map((preset) => preset.displayName).join(', ')}`,
  )
  expect(found.join('; ')).toBe(expected)
})

// The first two rows take the category from the preset, the others fall back on the track type.
test.each([
  [TrackType.keyboard, 'Warm Grand', 'Keys'],
  [TrackType.loop, 'Warm Master', 'Mastering'],
  [TrackType.vocals, '', 'Voice & Mic'],
  [TrackType.drums, 'x', 'Drums & Machines'],
  [TrackType.keyboard, 'gone', 'Synths'],
])('a track of type %s with the preset "%s" belongs to %s', (type, id, expected) => {
  const track = new Track({ id: 'track', type, trackPreset: Preset.empty.copy({ id }).toTrackPreset() })
  expect(topCategoryFromTrack(presets, track).name).toBe(expected)
})
