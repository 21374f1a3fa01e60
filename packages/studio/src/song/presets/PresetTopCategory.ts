/*
 * Fixes the top categories of presets, each with its track type and icon, and finds one by its
 * name. The names are also keys: searching and icons compare them with the category name in a
 * preset's metadata, so changing one here cuts its presets off.
 */
import { TrackType } from '@quavella/qproject/TrackType'
import type { TamaroIconName } from '../../ui/themes/TamaroIconName.ts'

export interface PresetTopCategory {
  readonly name: string
  readonly trackType: TrackType
  readonly icon: TamaroIconName
}

const category = (name: string, trackType: TrackType, icon: TamaroIconName): PresetTopCategory => ({
  name,
  trackType,
  icon,
})

/**
 * These are track types, not categories: the category 'Guitar' has the type keyboard, and only the
 * amps have the type guitar.
 */
const { keyboard, drums, vocals, guitar, sampler, loop } = TrackType

/** The kinds of sounds among which one browses. */
export const presetTopCategories = {
  guitar: category('Guitar', keyboard, 'instrumentGuitar'),
  bass: category('Bass & 808s', keyboard, 'instrument808'),
  orchestral: category('Orchestral', keyboard, 'instrumentBrass'),
  keys: category('Keys', keyboard, 'instrumentPiano'),
  synths: category('Synths', keyboard, 'instrumentSynth'),
  drums: category('Drums & Machines', drums, 'instrumentDrums'),
  voice: category('Voice & Mic', vocals, 'instrumentMic'),
  amps: category('Guitar and Bass Amps', guitar, 'instrumentAmp'),
  sampler: category('Sampler', sampler, 'audio'),
}

/** Its sounds are found, but nobody browses them. */
const mastering = category('Mastering', loop, 'effect')

/**
 * The match is exact, including case; callers choose their own fallback for undefined.
 */
export const getTopCategoryByName = (name: string): PresetTopCategory | undefined =>
  [...Object.values(presetTopCategories), mastering].find((each) => each.name === name)
