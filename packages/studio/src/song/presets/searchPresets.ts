import type { PresetsState } from '@quavella/acp/presets/PresetsState'
import type { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { filterListByString } from '../../ui/lists/filterListByString.ts'
import { getTopCategoryByName, type PresetTopCategory, presetTopCategories } from './PresetTopCategory.ts'

/** The sounds of one kind, or those without a kind of their own. */
export interface PresetGroup {
  readonly name: string
  readonly presets: readonly Preset[]
}

/** Old songs have it, and nobody chooses it any more. */
export const retiredDrumsId = 'drum3'

const { guitar, bass, orchestral, keys, synths, drums, voice, sampler } = presetTopCategories
const playedOnKeys: readonly PresetTopCategory[] = [guitar, bass, keys, synths, orchestral, sampler]

const compareTexts = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0)

/** The published sounds of a category. A query also finds those of related ones, which suit the same tracks. */
export function searchPresets(
  { views }: PresetsState,
  query: string | undefined,
  topCategory: PresetTopCategory,
): readonly PresetGroup[] {
  const isCandidate = query ? isRelatedTo(topCategory) : (name: string) => name === topCategory.name
  const candidates = views
    .getView('public')
    .values.filter(({ id, meta }) => id !== retiredDrumsId && meta && isCandidate(meta.topCategoryName))
  const found = filterListByString(candidates, query, ({ displayName }) => displayName)
  const groups = Map.groupBy(found, ({ meta }) => meta?.subCategoryName ?? '')
  return [...groups]
    .map(([name, presets]) => ({
      name,
      presets: presets.toSorted((a, b) => compareTexts(a.displayName, b.displayName)),
    }))
    .sort((a, b) => compareTexts(a.name, b.name))
}

function isRelatedTo({ trackType }: PresetTopCategory): (name: string) => boolean {
  const categoryOf = getTopCategoryByName
  if (trackType.dataType === 'AudioBased') {
    return (name) => categoryOf(name)?.trackType.dataType === 'AudioBased'
  }
  if (trackType === TrackType.drums) return (name) => categoryOf(name)?.trackType === TrackType.drums
  return (name) => playedOnKeys.some((category) => category.name === name)
}

/** What kind of sound the track has; without a known one, what kind suits it. */
export function topCategoryFromTrack(presets: PresetsState, track: Track | undefined): PresetTopCategory {
  const meta = track && presets.getPresetById(track.trackPreset.id)?.meta
  const category = meta && getTopCategoryByName(meta.topCategoryName)
  if (category) return category
  if (track?.isAudio) return voice
  return track?.type === TrackType.drums ? drums : synths
}

/** The sounds through which one steps from the track's own. */
export const availablePresetsForPicker = (presets: PresetsState, track: Track): readonly Preset[] =>
  searchPresets(presets, undefined, topCategoryFromTrack(presets, track)).flatMap((group) => group.presets)
