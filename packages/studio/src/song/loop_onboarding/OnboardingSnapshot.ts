/*
 * Gathers from three sub-states the few facts about a newcomer's progress with loops, as one flat
 * value. The preview track is left out of the track ids, so merely listening to a loop does not
 * look like adding a track to the song.
 */
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import { valueData } from '@quavella/qutils/data'
import { LoopBrowserState } from '../loops/LoopBrowserState.ts'
import { previewTrackId } from '../loops/previewTrack.ts'
import { StudioState } from '../workspace/StudioState.ts'

/** What tells how a newcomer gets on. */
export class OnboardingSnapshot extends valueData<{
  previewingLoopId: string | undefined
  trackIds: readonly string[]
  isLoopBrowserOpen: boolean
  hasSelectedTags: boolean
}>() {
  static of(root: RootState): OnboardingSnapshot {
    const { previewingLoop, selectedTagNames } = root.get(LoopBrowserState)
    return new OnboardingSnapshot({
      previewingLoopId: previewingLoop?.id,
      trackIds: root.get(ProjectState).project.tracks.keys.filter((id) => id !== previewTrackId),
      isLoopBrowserOpen: root.get(StudioState).studioEditors.includes('loopBrowser'),
      hasSelectedTags: selectedTagNames.length > 0,
    })
  }
}
