import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import { distinctUntilChanged, filter, map } from 'rxjs'
import { CompositionAreaState } from '../../song/workspace/CompositionAreaState.ts'
import { selectedRegion, selectedTrack } from '../../song/workspace/scale.ts'
import { clearStudio } from '../../song/workspace/studio_commands.ts'
import type { EditorAnimations } from './EditorAnimations.ts'

/** Whether the selected track or region is no longer in the song: an undo or somebody else may have removed it. */
function hasLostSelection(root: RootState): boolean {
  const [area, { project }] = [root.get(CompositionAreaState), root.get(ProjectState)]
  if (area.selectedTrackId === undefined) return false
  const hasRegion = area.selectedRegionId === undefined || selectedRegion(area, project) !== undefined
  return !selectedTrack(area, project) || !hasRegion
}

/** Puts away the editors and sheets of what is no longer there. Answers how to stop. */
export function closeWithSelection(store: BaseStore, editors: EditorAnimations): () => void {
  const losses = store.rootStateStream
    .pipe(
      map(hasLostSelection),
      distinctUntilChanged(),
      filter((isLost) => isLost),
    )
    .subscribe(async () => {
      await editors.collapseAll()
      // An undo can bring it back meanwhile.
      if (hasLostSelection(store.rootStateStream.value)) await store.perform(clearStudio)
    })
  return () => losses.unsubscribe()
}
