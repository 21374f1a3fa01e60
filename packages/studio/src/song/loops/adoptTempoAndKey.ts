import { MusicKey } from '@quavella/qpitch/MusicKey'
import type { Project } from '@quavella/qproject/project/Project'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'

const cMajor = MusicKey.getByShortName('C')

const hasMelody = ({ isNote, type, noteRegions }: Track): boolean =>
  isNote &&
  type !== TrackType.drums &&
  type !== TrackType.drummer &&
  noteRegions.values.some(({ noteData }) => !noteData.isEmpty)

/** The project as it would be with the loop: whatever fixes neither tempo nor key takes them from it. */
export function adoptTempoAndKey(project: Project, tracks: readonly Track[], loop: Loop1): Project {
  const key = project.key ?? (tracks.some(hasMelody) ? cMajor : loop.key)
  if (tracks.length > 0) return project.copy({ key, ownBpm: project.bpm })
  // A loop that is not to be stretched has no tempo to give.
  return project.copy({ key, ownBpm: project.ownBpm ?? (loop.bpm || undefined) })
}
