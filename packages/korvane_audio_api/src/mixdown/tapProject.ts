/*
 * Makes a copy of a project whose mixer does less, depending on where the sound is tapped.
 * `postMaster` changes nothing, `preMaster` resets only the master channel, and the other points
 * also reset the buses and strip each track's channel.
 */
import type { TapPoint } from '@quavella/acp/audio/state/ProjectMixdownOptions'
import { FxParamPath } from '@quavella/qparam/ParamPath'
import { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import type { Project } from '@quavella/qproject/project/Project'
import type { Track } from '@quavella/qproject/tracks/Track'

/** Undoes what a track's channel takes off each side at the centre. */
const trackVolume = -20 * Math.log10(Math.SQRT1_2)

/** The project with everything behind the tap point out of the way. */
export function tapProject(project: Project, tapPoint: TapPoint): Project {
  if (tapPoint === 'postMaster') return project
  const { masterTrack } = project
  const tapped = project.copy({
    masterTrack: masterTrack.copy({ mixerChannelState: MixerChannelState.master }),
  })
  if (tapPoint === 'preMaster') return tapped
  return tapped.copy({
    buses: project.buses.map(({ id }) => new MixerChannelState({ id })),
    tracks: project.tracks.mapValues((track) => tapTrack(track, tapPoint === 'postTrackInserts')),
  })
}

function tapTrack(track: Track, keepsInserts: boolean): Track {
  // The volume becomes about +3.01 dB, which makes up for a factor of 0.7071. Only automations of
  // effect parameters stay, as one of the volume would override this value.
  const { id, volume, inserts } = track.mixerChannelState
  return track.copy({
    mixerChannelState: new MixerChannelState({
      id,
      volume: volume.copy({ value: trackVolume }),
      inserts: keepsInserts ? inserts : [],
    }),
    automations: track.automations.filter(({ path }) => path instanceof FxParamPath),
  })
}
