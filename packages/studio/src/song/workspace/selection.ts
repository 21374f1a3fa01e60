/*
 * Turns the selected ids into the track and region of a given project, and derives from them which
 * inspector fits and whether the selection still exists. The ids stay in the state when their
 * objects go, so the lookups may find nothing.
 */
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import type { Project } from '@quavella/qproject/project/Project'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { CompositionAreaState } from './CompositionAreaState.ts'
import type { StudioSheet } from './sheets.ts'

export const selectedTrack = (
  { selectedTrackId }: CompositionAreaState,
  project: Project,
): Track | undefined => (selectedTrackId === undefined ? undefined : project.getTrack(selectedTrackId))

/**
 * The region is searched on the selected track only, so it is lost together with that track.
 */
export const selectedRegion = (area: CompositionAreaState, project: Project): Region | undefined =>
  area.selectedRegionId === undefined
    ? undefined
    : selectedTrack(area, project)?.getRegion(area.selectedRegionId)

export function inspectorForSelection({
  selectedTrackId,
  selectedRegionId,
}: CompositionAreaState): StudioSheet | undefined {
  // A selected region comes with a selected track, so it has to be asked for first.
  if (selectedRegionId !== undefined) return 'regionInspector'
  return selectedTrackId === undefined ? undefined : 'trackInspector'
}

/** Whether the selected track or region is no longer in the song: an undo or somebody else may have removed it. */
export function hasLostSelection(root: RootState): boolean {
  const [area, { project }] = [root.get(CompositionAreaState), root.get(ProjectState)]
  if (area.selectedTrackId === undefined) return false
  // No selected region counts as nothing lost, which leaves the track to decide.
  const hasRegion = area.selectedRegionId === undefined || selectedRegion(area, project) !== undefined
  return !selectedTrack(area, project) || !hasRegion
}
