/*
 * Collects what the timeline needs from five states of the store into one object. It is built anew
 * on each call, so two results can only be compared field by field.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import { PeakDataState } from '../../../song/peaks/PeakDataState.ts'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { StudioState } from '../../../song/workspace/StudioState.ts'
import type { TimelineContent } from './Timeline.ts'

/** What the timeline shows of a state of the store. */
export function contentOf(root: RootState): TimelineContent {
  const { studioEditors, studioSheet } = root.get(StudioState)
  // A cycle that is off counts as none: moving its range then leaves `cycle` undefined before and
  // after.
  const { enabled, rangeBeats } = root.get(AudioState).cycleState
  return {
    project: root.get(ProjectState).project,
    area: root.get(CompositionAreaState),
    topEditor: studioEditors[0],
    openSheet: studioSheet,
    cycle: enabled ? rangeBeats : undefined,
    peaks: root.get(PeakDataState),
  }
}
