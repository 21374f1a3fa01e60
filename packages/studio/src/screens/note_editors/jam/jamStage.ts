import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { selectedRegion, selectedTrack } from '../../../song/workspace/selection.ts'

/** How far a jam is: nothing played, notes that only this device has, or a region of the song. */
export type JamStage = 'idle' | 'jamming' | 'saved'

export function jamStageOf(root: RootState): JamStage {
  const area = root.get(CompositionAreaState)
  const { project } = root.get(ProjectState)
  const { jamRegionId } = area
  if (jamRegionId !== undefined && selectedTrack(area, project)?.getRegion(jamRegionId)) return 'jamming'
  return selectedRegion(area, project) instanceof NoteRegion ? 'saved' : 'idle'
}
