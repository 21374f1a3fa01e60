/*
 * Gathers from several slices of the store the values that the timeline draws, without changing
 * any of them.
 */
import { AudioState } from '@quavella/acp/audio/AudioState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import { PeakDataState } from '../../../creator/peaks/PeakDataState.ts'
import { StudioState } from '../../studio/state/StudioState.ts'
import { CompositionAreaState } from '../state/CompositionAreaState.ts'
import type { TimelineContent } from './Timeline.ts'

/** What the timeline shows of a state of the store. */
export function contentOf(root: RootState): TimelineContent {
  const { studioEditors, studioSheet } = root.get(StudioState)
  // A cycle that is switched off still has its range in the store, but the timeline gets undefined
  // for it.
  const { enabled, rangeBeats } = root.get(AudioState).cycleState
  // A new object at each call, so compare its fields, not the object, to find out what changed.
  return {
    project: root.get(ProjectState).project,
    area: root.get(CompositionAreaState),
    topEditor: studioEditors[0],
    openSheet: studioSheet,
    cycle: enabled ? rangeBeats : undefined,
    peaks: root.get(PeakDataState),
  }
}
