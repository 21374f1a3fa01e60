import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { UserState } from '@quavella/acp/user/UserState'
import type { RootState } from '@quavella/freedux/RootState'
import type { Region } from '@quavella/qproject/regions/Region'
import { clamp } from '@quavella/qutils/numbers'
import { CollaboratorState } from '../../../song/collaboration/CollaboratorState.ts'
import { isOfSong } from '../../../song/loops/previewTrack.ts'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { getTrackThemeSetByColorIndex } from '../../../ui/themes/track_colors.ts'
import { opacityOf, opacityOfRepeats, tracksInOrder } from '../../arranger/timeline/trackRows.ts'
import type { SketchedPass, SongSketch } from './keptSketch.ts'
import { describeSong } from './StudioHeader.tsx'

const { viewportInSeconds } = CompositionAreaState.empty
/** No screen is higher. */
const mostTracks = 30
/** On a track; more would be too narrow to see, have no width at all, or lie on each other. */
const mostPasses = 100

/** The open song as it looks when it opens: with its beginning in the middle of the timeline. */
export function sketchSong(root: RootState): SongSketch {
  const { project } = root.get(ProjectState)
  const { user } = root.get(UserState)
  const people = root.get(CollaboratorState)
  const tracks = tracksInOrder(project).filter(isOfSong).slice(0, mostTracks)
  return {
    title: project.title,
    subtitle: describeSong(project),
    isEmpty: tracks.length === 0,
    invites: people.canUserInvite(user) && people.getCollaboratorsExcept(user).length === 0,
    tracks: tracks.map((track) => ({
      name: track.name,
      themeSet: getTrackThemeSetByColorIndex(track.predefinedColorIndex) ?? 'base',
      passes: track.regions
        .flatMap((region) => passesInSight(region, opacityOf(region, track)))
        .slice(0, mostPasses),
    })),
  }
}

function passesInSight({ startBeat, length, dataLength, tempo }: Region, opacity: number): SketchedPass[] {
  const width = (beats: number) => (beats / tempo.beatsPerSecond / viewportInSeconds) * 100
  const left = 50 + width(startBeat - tempo.startBeat)
  const count = Math.ceil(Math.min(length / dataLength, (100 - left) / width(dataLength)))
  return Array.from({ length: clamp(count, 0, mostPasses) }, (_, pass) => {
    const beat = pass * dataLength
    return [
      left + width(beat),
      width(Math.min(dataLength, length - beat)),
      pass === 0 ? opacity : opacity * opacityOfRepeats,
    ]
  })
}
