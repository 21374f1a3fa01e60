import { Project } from '@quavella/qproject/project/Project'
import type { Track } from '@quavella/qproject/tracks/Track'
import { equals } from '@quavella/qutils/equals'

/**
 * Lets a track sound as before until its next instrument can play. Recordings take a while to come, and a song has no
 * holes while somebody tries one sound after the other.
 */
export class SoundKeeper {
  private readonly canPlay: (track: Track) => boolean
  private played = Project.empty
  /** Some track sounds as before. */
  isWaiting = false

  constructor(canPlay: (track: Track) => boolean) {
    this.canPlay = canPlay
  }

  /** What to play for the time being of the open project. */
  adapt(project: Project): Project {
    const { played } = this
    this.played = project
    this.isWaiting = false
    if (project.id !== played.id) return project
    const tracks = project.tracks.mapValues((track) => {
      const before = played.tracks.get(track.id)
      const isWaiting =
        before && before !== track && hasOtherInstrument(before, track) && !this.canPlay(track)
      return isWaiting ? withSoundOf(before, track) : track
    })
    if (tracks === project.tracks) return project
    this.isWaiting = true
    this.played = project.copy({ tracks })
    return this.played
  }
}

const hasOtherInstrument = ({ softwareInstrumentState: before }: Track, after: Track): boolean =>
  before !== undefined && !equals(before.profile, after.softwareInstrumentState?.profile)

const withSoundOf = ({ softwareInstrumentState, mixerChannelState }: Track, track: Track): Track =>
  track.copy({
    softwareInstrumentState,
    mixerChannelState: track.mixerChannelState.copy({ inserts: mixerChannelState.inserts }),
  })
