/*
 * Makes new tracks from existing ones, either with the sound alone or with regions and automations
 * too. Both ways draw up a map from old effect ids to new ones and add the track through addLike,
 * directly after its model. A full copy uses the same map again for its automations, so that they
 * steer the effects of the new track and not those of the old one.
 */
import type { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { SetAutomation } from '@quavella/acp/project_management/commands/channelCommands'
import { type Command, program } from '@quavella/freedux/Command'
import { FxParamPath } from '@quavella/qparam/ParamPath'
import type { Automation } from '@quavella/qproject/automation/Automation'
import type { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { addRegionsCommands } from './track_util.ts'

interface CopyOptions {
  /**
   * Left out, the name is generated automatically and the type is that of the original track.
   */
  readonly autogenerateName?: boolean
  readonly newType?: TrackType
}

/** What both tracks have effects for, each with ids of its own. */
const newEffectIdsOf = ({ mixerChannelState }: Track): ReadonlyMap<string, string> =>
  new Map(mixerChannelState.inserts.map(({ id }) => [id, createUuid()]))

/** A track that sounds like another one, without what it plays. */
const addLike = (
  name: string,
  presets: PresetsState,
  track: Track,
  effectIds: ReadonlyMap<string, string>,
  { autogenerateName = true, newType = track.type }: CopyOptions = {},
): Command<Track> =>
  new AddTrack(name, presets.createPresetFromTrack(track).newEffectIds(effectIds), newType, {
    index: track.index + 1,
    autogenerateName,
    instrumentData: track.softwareInstrumentState?.instrumentData,
    color: track.color,
    trackMetadata: track.trackMetadata,
  })

export const addTrackByExample = (presets: PresetsState, track: Track): Command<Track> =>
  addLike(track.name, presets, track, newEffectIdsOf(track))

/** Copies a track with its regions and automations, and yields the new one. */
export const duplicateTrack = (
  name: string,
  presets: PresetsState,
  track: Track,
  options: CopyOptions = {},
): Command<Track> =>
  program(function* () {
    const effectIds = newEffectIdsOf(track)
    // The track has to be added first, because automations and regions are placed on it by its id.
    const copy = yield* addLike(name, presets, track, effectIds, options)
    for (const automation of track.automations.values) {
      yield* new SetAutomation({ trackId: copy.id, automation: withEffectIds(automation, effectIds) })
    }
    // The originals stay in the project, so each copied region needs an id of its own.
    // addRegionsCommands leaves videos out.
    const regions = track.regions.map((region) => region.copy({ id: createUuid() }))
    yield* addRegionsCommands(regions, copy.id)
    return copy
  })

function withEffectIds(automation: Automation, effectIds: ReadonlyMap<string, string>): Automation {
  const { path } = automation
  // Only paths of effect parameters contain an effect id; other automations are passed on
  // unchanged.
  if (!(path instanceof FxParamPath)) return automation
  const { fxId, paramName } = path
  // An id that isn't in the map, which holds only the inserts of the mixer channel, is kept as it
  // is.
  return automation.copy({ path: new FxParamPath(effectIds.get(fxId) ?? fxId, paramName) })
}
