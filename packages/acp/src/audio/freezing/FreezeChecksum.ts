import { FxParamPath, SoftwareInstrumentParamPath } from '@quavella/qparam/ParamPath'
import type { ChannelId } from '@quavella/qproject/channels/ChannelId'
import { KeyMapInstrumentData } from '@quavella/qproject/instruments/KeyMapInstrumentData'
import type { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import type { Project } from '@quavella/qproject/project/Project'
import type { Track } from '@quavella/qproject/tracks/Track'
import { encodeJson, type Json } from '@quavella/qutils/json'
import type { SortedMap } from '@quavella/qutils/SortedMap'
import { md5 } from 'js-md5'

interface Known {
  readonly track: Track
  readonly bpm: number
  readonly checksum: string
}

/** The last checksum of each track, by the id of its channel, which all edits keep. */
const known = new WeakMap<ChannelId, Known>()

export const FreezeChecksum = {
  /** The same on every device for a track that sounds the same. Refuses a track that the project does not hold. */
  calculate(project: Project, trackId: string): string {
    const track = project.tracks.get(trackId)
    if (!track) throw new RangeError(`Track ${trackId} does not exist in project ${project.id}`)
    const { bpm } = project
    const { id } = track.mixerChannelState
    const last = known.get(id)
    // A fader that moves gives many tracks a second.
    if (last?.bpm === bpm && haveSameParts(last.track, track)) return last.checksum
    const checksum = md5(encodeJson({ bpm, track: trackForm(track) }))
    known.set(id, { track, bpm, checksum })
    return checksum
  },
}

/** Whether nothing was replaced that `trackForm` reads. */
const haveSameParts = (a: Track, b: Track): boolean =>
  a.audioRegions === b.audioRegions &&
  a.noteRegions === b.noteRegions &&
  a.trackPreset === b.trackPreset &&
  a.softwareInstrumentState === b.softwareInstrumentState &&
  a.automations === b.automations &&
  a.mixerChannelState.inserts === b.mixerChannelState.inserts

/** All that a rendering in front of the track's channel settings depends on. */
function trackForm(track: Track): Json {
  const { inserts } = track.mixerChannelState
  const effects = new Set(inserts.map(({ id }) => id))
  const automations = track.automations.filter(
    ({ path }) =>
      path instanceof SoftwareInstrumentParamPath || (path instanceof FxParamPath && effects.has(path.fxId)),
  )
  return {
    audio_regions: forms(track.audioRegions),
    note_regions: forms(track.noteRegions),
    patch_id: track.trackPreset.id,
    software_instrument_state: track.softwareInstrumentState
      ? instrumentForm(track.softwareInstrumentState)
      : null,
    inserts: inserts.map((insert) => insert.toJson()),
    automations: forms(automations),
  }
}

const forms = (values: SortedMap<{ toJson(): Json }>): Json =>
  Object.fromEntries([...values].map(([key, value]) => [key, value.toJson()]))

const instrumentForm = ({ profile, paramStates, instrumentData }: SoftwareInstrumentState): Json => ({
  profile: profile.patchText,
  params: Object.fromEntries([...paramStates].map(([key, { value }]) => [key, value])),
  instrument_data:
    instrumentData instanceof KeyMapInstrumentData
      ? { engine: instrumentData.engine.id, data: instrumentData.marshalled ?? null }
      : null,
})
