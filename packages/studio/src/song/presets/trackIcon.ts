/*
 * Picks a track's icon from its preset's category, with 'audio' instead for the subcategory
 * 'Utility'. Without a known category, audio tracks get 'audio' and the others 'music'.
 */
import type { PresetsState } from '@quavella/acp/presets/PresetsState'
import type { Track } from '@quavella/qproject/tracks/Track'
import type { TamaroIconName } from '../../ui/themes/TamaroIconName.ts'
import { getTopCategoryByName } from './PresetTopCategory.ts'

/** Shows what kind of sound a track has. */
export function trackIcon(presets: PresetsState, { trackPreset, isAudio }: Track): TamaroIconName {
  const meta = presets.getPresetById(trackPreset.id)?.meta
  const category = meta && getTopCategoryByName(meta.topCategoryName)
  if (category) return meta.subCategoryName === 'Utility' ? 'audio' : category.icon
  return isAudio ? 'audio' : 'music'
}
