import { AudioData } from '@quavella/qproject/content/AudioData'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { SetRegionData } from '../project_management/commands/regionCommands.ts'
import { RegionContent } from '../resources/RegionContent.ts'

/** The audio of a project's regions, wherever it came from. */
export const audioContent = new RegionContent<AudioData, AudioRegion>({
  type: AudioData,
  areRegionsEqual: (a, b) => a.areTrackAudioRegionsEqual(b),
  regionsOf: (track) => track.audioRegions,
  contentOf: (region) => region.audioData,
  isMissing: (data) => data.isLoading,
  withContent: (region, { blob, serverId }) =>
    region.set({ audioData: region.audioData.copy({ blob, serverId }) }),
  share: (place, { audioData: data }) =>
    new SetRegionData({ ...place, ignoreOnClientIdMismatch: true, data }),
})
