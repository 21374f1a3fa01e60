import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import { CompositionAreaState } from './CompositionAreaState.ts'
import { selectedRegion, selectedTrack } from './scale.ts'

/** Whether the selected track or region is no longer in the song: an undo or somebody else may have removed it. */
export function hasLostSelection(root: RootState): boolean {
  const [area, { project }] = [root.get(CompositionAreaState), root.get(ProjectState)]
  if (area.selectedTrackId === undefined) return false
  const hasRegion = area.selectedRegionId === undefined || selectedRegion(area, project) !== undefined
  return !selectedTrack(area, project) || !hasRegion
}
