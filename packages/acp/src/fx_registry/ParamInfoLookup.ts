/*
 * Resolves a parameter path to its definition, present value and label. Instrument paths go to the
 * instrument of the track, the others to its mixer channel, which answers for its own parameters
 * and searches its inserts for those of effects. A path of neither kind is tried as the older form
 * with a place, rewritten to one with the entry's id and looked up like the rest.
 */
import { ParamInfo } from '@quavella/qparam/ParamInfo'
import {
  ChannelParamPath,
  FxParamPath,
  type ParamPath,
  SoftwareInstrumentParamPath,
} from '@quavella/qparam/ParamPath'
import { ParamState } from '@quavella/qparam/ParamState'
import type { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import type { Track } from '@quavella/qproject/tracks/Track'
import type { FxDefinitionsState } from './FxDefinitionsState.ts'

/** The parameter of a track that a path names, as it stands now. */
export function lookupParamInfo(
  track: Track,
  fxDefinitions: FxDefinitionsState,
  path: ParamPath,
): ParamInfo | undefined {
  return path instanceof SoftwareInstrumentParamPath
    ? track.softwareInstrumentState?.lookupParamInfo(path)
    : lookupMixerParamInfo(track.mixerChannelState, fxDefinitions, path)
}

/** Plug-ins keep their parameters to themselves: theirs are never found. */
export function lookupMixerParamInfo(
  channel: MixerChannelState,
  fxDefinitions: FxDefinitionsState,
  path: ParamPath,
): ParamInfo | undefined {
  if (path instanceof ChannelParamPath) return channel.lookupChannelParamInfo(path)
  if (path instanceof FxParamPath) return lookupFxParamInfo(channel, fxDefinitions, path)
  const byEntry = toFxParamPath(channel, path)
  return byEntry && lookupFxParamInfo(channel, fxDefinitions, byEntry)
}

function lookupFxParamInfo(
  channel: MixerChannelState,
  fxDefinitions: FxDefinitionsState,
  path: FxParamPath,
): ParamInfo | undefined {
  // The first entry counts if an id occurs twice.
  const entry = channel.inserts.find(({ id }) => id === path.fxId)
  const definition = entry && fxDefinitions.get(entry.name)
  const factory = definition?.getParamFactory(path.paramName)
  const value = entry?.params.get(path.paramName)
  // The definition gives range and name, the entry the value, and both are needed. The value is
  // compared with `undefined` because 0 is a valid one.
  if (!factory || value === undefined) return undefined
  return new ParamInfo({
    state: new ParamState({ path, factory, value }),
    label: `${definition?.name} ${factory.displayName}`,
  })
}

/** Old projects name an effect by its kind and its place among the entries of that kind: "delayfx.1.mix". */
function toFxParamPath(channel: MixerChannelState, { parts }: ParamPath): FxParamPath | undefined {
  const [name, place, param] = parts
  // The digits are checked before the conversion since `Number('')` is 0: "delayfx..mix" would
  // otherwise mean the first delay.
  if (parts.length !== 3 || place === undefined || param === undefined || !/^\d+$/.test(place))
    return undefined
  // Other kinds don't count. In a chain of delay, reverb, delay, "delayfx.1.mix" means the third
  // entry.
  const entry = channel.inserts.filter((insert) => insert.name === name)[Number(place)]
  return entry && new FxParamPath(entry.id, param)
}
