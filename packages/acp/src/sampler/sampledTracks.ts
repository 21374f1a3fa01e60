/*
 * Gives the sampler a typed view of a track's instrument and one way to replace its data across
 * the project. Both getters answer undefined for other kinds of instruments, so callers need no
 * checks of their own.
 */
import { SampledInstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import { KeyMapInstrumentData } from '@quavella/qproject/instruments/KeyMapInstrumentData'
import type { Project } from '@quavella/qproject/project/Project'
import type { Track } from '@quavella/qproject/tracks/Track'

export const sampledProfileOf = ({ softwareInstrumentState }: Track): SampledInstrumentProfile | undefined =>
  softwareInstrumentState?.profile instanceof SampledInstrumentProfile
    ? softwareInstrumentState.profile
    : undefined

/**
 * Data can be here while its key map or samples are not loaded yet; callers check those
 * separately.
 */
export const keyMapDataOf = ({ softwareInstrumentState }: Track): KeyMapInstrumentData | undefined =>
  softwareInstrumentState?.instrumentData instanceof KeyMapInstrumentData
    ? softwareInstrumentState.instrumentData
    : undefined

/** The project with other data for some sampled instruments; the same when `change` gives none or what there was. */
export function changeInstrumentData(
  project: Project,
  change: (
    profile: SampledInstrumentProfile,
    data: KeyMapInstrumentData | undefined,
  ) => KeyMapInstrumentData | undefined,
): Project {
  const tracks = project.tracks.mapValues((track) => {
    const [profile, data] = [sampledProfileOf(track), keyMapDataOf(track)]
    // Tracks without a sampled profile never reach `change`. Several tracks may share an
    // instrument, and each is asked about separately.
    const instrumentData = profile && change(profile, data)
    if (!instrumentData || instrumentData === data) return track
    return track.copy({ softwareInstrumentState: track.softwareInstrumentState?.copy({ instrumentData }) })
  })
  // Keeping the identity of an unchanged project lets a comparison by reference see that nothing
  // happened. It rests on mapValues giving back the same map when no track differs.
  return tracks === project.tracks ? project : project.copy({ tracks })
}
