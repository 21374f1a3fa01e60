import { ComposedPlayheadPositionState } from '@quavella/acp/audio/state/ComposedPlayheadPositionState'
import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Region } from '@quavella/qproject/regions/Region'
import { filter, pairwise, startWith } from 'rxjs'
import { findRemoval } from '../../song/collaboration/removals.ts'
import { SetSelectedRegion } from '../../song/workspace/CompositionAreaState.ts'
import { StudioState } from '../../song/workspace/StudioState.ts'
import { hasLostSelection } from '../../song/workspace/selection.ts'
import { clearStudio } from '../../song/workspace/studio_commands.ts'
import { coverPlace } from '../../ui/gestures/coverPlace.ts'
import type { EditorAnimations } from './EditorAnimations.ts'

/** What somebody works on goes on in the part at the playhead. */
function partAtPlayhead(root: RootState, parts: readonly Region[]): Region | undefined {
  const beat = ComposedPlayheadPositionState.of(root).getCurrentPositionBeats()
  return parts.find(({ startBeat, endBeat }) => startBeat <= beat && beat < endBeat) ?? parts[0]
}

/** Puts away the editors and sheets of what is no longer there. Answers how to stop. */
export function closeWithSelection(store: BaseStore, editors: EditorAnimations): () => void {
  const losses = store.rootStateStream
    .pipe(
      startWith(undefined),
      pairwise(),
      filter(([before, now]) => hasLostSelection(now as RootState) && !(before && hasLostSelection(before))),
    )
    .subscribe(async ([before, now]) => {
      const root = now as RootState
      const removal = before && findRemoval(before, root)
      const part = partAtPlayhead(root, removal?.parts ?? [])
      if (part && root.get(StudioState).studioEditors.length > 0) {
        await store.perform(new SetSelectedRegion(part.id))
        return
      }
      const gone = editors.collapseAll()
      // Whoever takes back one step after the other goes on pressing where the button was.
      const touched = removal ? [editors.transportBar, editors.frame] : [editors.transportBar]
      for (const { current } of touched) if (current) void coverPlace(current.getBoundingClientRect(), gone)
      await gone
      // An undo can bring it back meanwhile.
      if (hasLostSelection(store.rootStateStream.value)) await store.perform(clearStudio)
    })
  return () => losses.unsubscribe()
}
