import { RemoveNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { type Command, empty } from '@quavella/freedux/Command'
import { AttemptCommand } from '@quavella/freedux/meta_commands'
import { SetJamRegionId, SetSelectedRegion, SetSelectedTrack } from './CompositionAreaState.ts'

/** A track without any of its regions, or nothing. The track can change only while no region is selected. */
export const selectTrack = (trackId?: string): Command =>
  new SetSelectedRegion(undefined).andThen(new SetSelectedTrack(trackId))

export const setSelectedTrackAndRegion = (trackId: string, regionId: string): Command =>
  selectTrack(trackId).andThen(new SetSelectedRegion(regionId))

/** Forgets the region of a jam, whether or not it is still there. */
export const cleanupJamGhostRegion = (regionId: string): Command =>
  new AttemptCommand(new RemoveNoteRegion({ regionId }), () => empty).andThen(new SetJamRegionId(undefined))
