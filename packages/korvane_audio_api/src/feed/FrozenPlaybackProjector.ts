/*
 * Derives the project that is to be heard from the one that is edited, without changing the
 * latter. One function swaps the content of frozen tracks for a single audio region, the other
 * applies a user's private mutes and solos. Both go through changeTracks and hand back the same
 * objects where nothing differs, so that a comparison by identity finds no change.
 */
import type { FreezeState, TrackFreezeState } from '@quavella/acp/audio/freezing/TrackFreezeState'
import type { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import type { Track } from '@quavella/qproject/tracks/Track'
import type { ITempo } from '@quavella/qtime/ITempo'
import { SortedMap } from '@quavella/qutils/SortedMap'

interface Frozen {
  readonly freeze: FreezeState
  readonly tempo: ITempo
  readonly playback: Track
}

/** What each frozen track last played, so that an edit elsewhere leaves it the same. */
const known = new WeakMap<Track, Frozen>()

/** Lets frozen tracks play their rendered audio instead of regions, instrument and effects. */
export const FrozenPlaybackProjector = {
  project(project: Project, freezes: TrackFreezeState): Project {
    return changeTracks(project, (track) => {
      const freeze = freezes.getFreezeStateForTrack(track.id)
      return freeze.isFrozen ? freezeTrack(track, freeze, project.tempo) : track
    })
  },
}

/** Mutes and solos the tracks as this user has chosen for themselves, if they have. */
export function applyLocalOverride(project: Project, userId: string): Project {
  const override = project.localOverrides.get(userId)
  if (!override?.enabled) return project
  return changeTracks(project, (track) => {
    const own = override.trackOverrides.get(track.id)
    const { mixerChannelState } = track
    if (!own || (own.muted === mixerChannelState.muted && own.soloed === mixerChannelState.soloed))
      return track
    const { muted, soloed } = own
    return track.copy({ mixerChannelState: mixerChannelState.copy({ muted, soloed }) })
  })
}

function changeTracks(project: Project, change: (track: Track) => Track): Project {
  const tracks = project.tracks.mapValues(change)
  // Relies on mapValues to return its own map when no track was replaced.
  return tracks === project.tracks ? project : project.copy({ tracks })
}

function freezeTrack(track: Track, freeze: FreezeState, tempo: ITempo): Track {
  const last = known.get(track)
  // The track and its freeze are compared by identity, the tempo by value. An edited track is a
  // new key and is projected afresh; the weak map drops the old entry along with its track.
  if (last?.freeze === freeze && last.tempo.equals(tempo)) return last.playback
  const playback = playFrozen(track, freeze, tempo)
  known.set(track, { freeze, tempo, playback })
  return playback
}

function playFrozen(track: Track, { data, startPosition = 0 }: FreezeState, tempo: ITempo): Track {
  // Frozen, but without audio: the track plays its own regions as before.
  if (!data) return track
  // The start is in seconds. At 120 bpm, 4 seconds of audio from 0.5 on start at beat 1 and last 8
  // beats.
  const startBeat = tempo.positionToBeat(startPosition)
  const region = new AudioRegion({
    ...plainRegion,
    id: `${track.id} frozen`,
    audioData: data,
    dataStart: 0,
    dataEnd: data.duration,
    startBeat,
    length: data.duration * tempo.beatsPerSecond,
    tempo,
  })
  // Volume, mutes and the rest of the channel still apply to the rendered audio; the inserts go,
  // or they would be heard twice.
  return track.copy({
    audioRegions: SortedMap.of([[region.id, region]]),
    noteRegions: SortedMap.empty,
    softwareInstrumentState: undefined,
    mixerChannelState: track.mixerChannelState.copy({ inserts: [] }),
  })
}
