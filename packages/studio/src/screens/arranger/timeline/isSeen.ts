import type { Project } from '@quavella/qproject/project/Project'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import type { Track } from '@quavella/qproject/tracks/Track'
import type { TimelineContent } from './Timeline.ts'

/**
 * Whether the timeline looks different with other content. While a song opens, recordings of its instruments arrive all
 * the time, and nobody sees them.
 */
export const isSeen = (before: TimelineContent, after: TimelineContent): boolean =>
  differ(before, after, 'project', 'area') ||
  // The timeline tells the state itself how wide it is.
  differ(before.area, after.area, 'viewportInPixels') ||
  isProjectSeen(before.project, after.project)

const isProjectSeen = (before: Project, after: Project): boolean =>
  differ(before, after, 'tracks', 'version') ||
  before.tracks.size !== after.tracks.size ||
  after.tracks.values.some((track) => isTrackSeen(before.tracks.get(track.id), track))

const isTrackSeen = (before: Track | undefined, after: Track): boolean =>
  !before ||
  differ(before, after, 'softwareInstrumentState', 'automations', 'audioRegions') ||
  before.audioRegions.size !== after.audioRegions.size ||
  after.audioRegions.values.some((region) => isRegionSeen(before.audioRegions.get(region.id), region))

/** Waves are painted from peaks, which come apart from the audio; of that itself one sees only whether it is lost. */
const isRegionSeen = (before: AudioRegion | undefined, after: AudioRegion): boolean =>
  !before ||
  differ(before, after, 'audioData') ||
  before.audioData.id !== after.audioData.id ||
  before.isLost !== after.isLost

function differ<Fields extends object>(
  before: Fields,
  after: Fields,
  ...unseen: readonly (keyof Fields)[]
): boolean {
  if (before === after) return false
  const names = Object.keys({ ...before, ...after }) as (keyof Fields)[]
  return names.some((name) => before[name] !== after[name] && !unseen.includes(name))
}
