/*
 * Picks the background of the first track, in track order, that has regions; with no such track,
 * or no theme set for its colour index, the result is the app's plain background variable.
 */
import type { Project } from '@quavella/qproject/project/Project'
import { themedColor } from '../../ui/themes/tamaroColor.ts'
import { getTrackThemeSetByColorIndex } from '../../ui/themes/track_colors.ts'
import { regionsOn } from '../arranger/timeline/Timeline.ts'
import { tracksInOrder } from '../arranger/timeline/trackRows.ts'

/** The colour of the first track that plays. */
export function tintOf(project: Project): string {
  const first = tracksInOrder(project).find((track) => regionsOn(track).length > 0)
  const themeSet = getTrackThemeSetByColorIndex(first?.predefinedColorIndex)
  return themeSet ? themedColor('backgroundBase', themeSet) : 'var(--background-base)'
}
