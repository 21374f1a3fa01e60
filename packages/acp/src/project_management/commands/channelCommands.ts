/*
 * Edits the effect chains and parameters of mixer channels, as well as instrument parameters and
 * the automation of tracks. Each command is a class with codecs for its journal form, and the
 * interpreter turns it into a new version of the project. Chain edits pass through editInserts and
 * editChannel, so a channel that can't be found leaves the project alone, whereas a bad place in a
 * chain or a missing effect to copy throws. The commands that add effects also look up definitions
 * in the root state.
 */
import { SideEffect } from '@quavella/freedux/CommandResult'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { journaled } from '@quavella/freedux/journaled'
import { Logger } from '@quavella/qlogger/Logger'
import {
  ChannelParamPath,
  FxParamPath,
  ParamPath,
  SoftwareInstrumentParamPath,
} from '@quavella/qparam/ParamPath'
import { Automation } from '@quavella/qproject/automation/Automation'
import type { ChannelId } from '@quavella/qproject/channels/ChannelId'
import type { FxInfo } from '@quavella/qproject/channels/FxInfo'
import type { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import type { Project } from '@quavella/qproject/project/Project'
import type { Track } from '@quavella/qproject/tracks/Track'
import { type Codec, integer, list, number, object, optional, text } from '@quavella/qutils/codecs'
import { FxDefinitionsState } from '../../fx_registry/FxDefinitionsState.ts'
import { toFxInfo } from '../../fx_registry/FxStateUtil.ts'
import { hydrateParams } from '../channelSettings.ts'
import { edit, editTrack, requireTrack } from '../editing.ts'
import { channelId, flagOrFalse, fxInfo, model } from '../journalCodecs.ts'
import { ProjectState } from '../ProjectState.ts'

const logger = new Logger('ChannelCommands', { scope: 'ACP' })

/**
 * A path is written as its key alone. Parsing must give back the right class of path, since
 * SetParam chooses by class.
 */
const paramPath: Codec<ParamPath> = {
  write: ({ key }) => key,
  read: (json) => ParamPath.parse(text.read(json)),
}

/** A copied effect's id and the id of its copy. */
interface FxMapping {
  readonly fromFxId: string
  readonly newFxId: string
}
const fxMapping: Codec<FxMapping> = {
  write: ({ fromFxId, newFxId }) => ({ fromFxId, newFxId }),
  read(json) {
    const form = object.read(json)
    return { fromFxId: text.read(form.fromFxId), newFxId: text.read(form.newFxId) }
  },
}

/** Adds an effect with its defaults; one that this device doesn't know is passed over. */
export class AddChannelFx extends journaled('AddChannelFx', {
  fxId: text,
  fxName: text,
  index: optional(integer),
  channelId,
}) {}
/** Adds an effect as it is given. */
export class AddChannelFx2 extends journaled('AddChannelFx2', {
  fxInfo,
  index: optional(integer),
  channelId,
}) {}
export class RemoveChannelFx extends journaled('RemoveChannelFx', { channelId, fxId: text }) {}
/** Moves an effect to the place of another. */
export class MoveChannelFx extends journaled('MoveChannelFx', {
  channelId,
  fromFxId: text,
  toFxId: text,
}) {}
export class CopyChannelFx extends journaled('CopyChannelFx', {
  fxMappings: list(fxMapping),
  fromChannelId: channelId,
  toChannelId: channelId,
  index: optional(integer),
  replaceExisting: flagOrFalse,
}) {}

/** Sets one parameter: of a channel or its effects, or of the instrument of a track. The value is never clamped. */
export class SetParam extends journaled('SetParam', {
  channelId: optional(channelId),
  trackId: optional(text),
  path: paramPath,
  value: number,
}) {}

export class SetAutomation extends journaled('SetAutomation', {
  trackId: text,
  automation: model(Automation.fromJson),
}) {}
/**
 * Journal entries bear the type RemoveAutomation, without the Raw of the class.
 */
export class RemoveAutomationRaw extends journaled('RemoveAutomation', { trackId: text, paramPath }) {}

/** A built-in effect was added that this version doesn't know. */
export class MissingFxDefinitionSideEffect extends SideEffect {
  readonly fxName: string

  constructor(fxName: string) {
    super()
    this.fxName = fxName
  }
}

export const channelInterpreter = new Interpreter(ProjectState.projectLens)
  .on(AddChannelFx, ({ channelId, fxId, fxName, index }, run) => {
    const definition = run.rootState.get(FxDefinitionsState).get(fxName)
    if (!definition) return
    run.modifySlice((project) => insertFx(project, channelId, toFxInfo(definition, fxId), index))
  })
  .on(AddChannelFx2, ({ channelId, fxInfo, index }, run) => {
    const { definitions } = run.rootState.get(FxDefinitionsState)
    // Stored projects are read with all controls too.
    run.modifySlice((project) => insertFx(project, channelId, hydrateParams(fxInfo, definitions), index))
    // An effect with a pluginId counts as known without a definition. Any other unknown one has
    // been inserted all the same, with just the parameters it came with.
    const isKnown = fxInfo.pluginId !== undefined || definitions.has(fxInfo.name)
    if (!isKnown) run.sideEffect(new MissingFxDefinitionSideEffect(fxInfo.name))
  })
  .on(
    RemoveChannelFx,
    edit((project, { channelId, fxId }) =>
      editInserts(project, channelId, (inserts) => inserts.filter(({ id }) => id !== fxId)),
    ),
  )
  .on(
    MoveChannelFx,
    edit((project, { channelId, fromFxId, toFxId }) =>
      editInserts(project, channelId, (inserts) => {
        const [from, to] = [fromFxId, toFxId].map((fxId) => inserts.findIndex(({ id }) => id === fxId))
        const moved = inserts[from as number]
        // findIndex gives -1 for an id that isn't in the chain, and index -1 of an array reads as
        // undefined, so an unknown id on either side changes nothing.
        if (!moved || to === -1) return inserts
        // The target's index was taken before the removal, and the moved effect ends up at exactly
        // that index: in [a, b, c], moving a to c gives [b, c, a], and moving c to a gives [c, a,
        // b].
        return inserts.toSpliced(from as number, 1).toSpliced(to as number, 0, moved)
      }),
    ),
  )
  .on(
    CopyChannelFx,
    edit((project, { fxMappings, fromChannelId, toChannelId, index, replaceExisting }) => {
      // The source is read from the project before the edit, so its effects can still be found
      // when a channel is copied onto itself with replaceExisting.
      const source = project.getChannel(fromChannelId)
      return editInserts(project, toChannelId, (inserts) =>
        (source ? fxMappings : []).reduce<readonly FxInfo[]>(
          (chain, { fromFxId, newFxId }) => {
            const copied = source?.inserts.find(({ id }) => id === fromFxId)
            if (!copied) throw new Error(`No effect ${fromFxId} to copy`)
            // Without an index each copy goes to the end, so the copies keep the order of the
            // mappings. With replaceExisting the chain starts empty, and an index above 0 throws
            // on the first copy.
            return insertAt(chain, copied.copy({ id: newFxId }), index)
          },
          replaceExisting ? [] : inserts,
        ),
      )
    }),
  )
  .on(
    SetParam,
    edit((project, { channelId, trackId, path, value }) => {
      // The class of the path decides which id counts: an instrument path uses trackId and passes
      // over channelId, and any other path needs channelId. If the id it needs is missing, the
      // project stays as it is.
      if (path instanceof SoftwareInstrumentParamPath) {
        return trackId === undefined
          ? project
          : project.modifyTrack(setInstrumentParam(requireTrack(project, trackId), path, value))
      }
      return channelId
        ? editChannel(project, channelId, (channel) => setChannelParam(channel, path, value))
        : project
    }),
  )
  .on(
    SetAutomation,
    editTrack((track, { automation }) => track.setAutomation(automation)),
  )
  .on(
    RemoveAutomationRaw,
    editTrack((track, { paramPath }) => track.removeAutomation(paramPath)),
  )

/** Channels that don't exist, or have no settings, leave the project as it is. */
function editChannel(
  project: Project,
  id: ChannelId,
  change: (channel: MixerChannelState) => MixerChannelState,
): Project {
  const channel = project.getChannel(id)
  // The change runs only for a channel that exists, so a bad index or a missing effect goes
  // unnoticed for one that doesn't. The fallback also covers a setChannel that returns nothing.
  return (channel && project.setChannel(id, change(channel))) ?? project
}

const editInserts = (
  project: Project,
  id: ChannelId,
  change: (inserts: readonly FxInfo[]) => readonly FxInfo[],
): Project => editChannel(project, id, (channel) => channel.copy({ inserts: change(channel.inserts) }))

const insertFx = (project: Project, id: ChannelId, effect: FxInfo, index: number | undefined): Project =>
  editInserts(project, id, (inserts) => insertAt(inserts, effect, index))

function insertAt(inserts: readonly FxInfo[], effect: FxInfo, index = inserts.length): readonly FxInfo[] {
  // In a chain of 2, toSpliced would count -1 from the end and cut 5 down to 2, so both are
  // refused here. An index equal to the length is allowed and appends.
  if (index < 0 || index > inserts.length)
    throw new RangeError(`No place ${index} in a chain of ${inserts.length}`)
  return inserts.toSpliced(index, 0, effect)
}

function setInstrumentParam(track: Track, { key }: ParamPath, value: number): Track {
  const state = track.softwareInstrumentState
  const param = state?.paramStates.get(key)
  // Only parameters that the instrument already has can be set; a key it lacks, or a track without
  // an instrument state, gives back the same track.
  if (!state || !param) return track
  const paramStates = state.paramStates.set(key, param.copy({ value }))
  return track.copy({ softwareInstrumentState: state.copy({ paramStates }) })
}

function setChannelParam(channel: MixerChannelState, path: ParamPath, value: number): MixerChannelState {
  if (path instanceof FxParamPath) {
    const { fxId, paramName } = path
    return channel.copy({
      inserts: channel.inserts.map((effect) =>
        effect.id === fxId ? effect.setParamValue(paramName, value) : effect,
      ),
    })
  }
  if (!(path instanceof ChannelParamPath)) {
    logger.error(`Unhandled parameter path ${path}`)
    return channel
  }
  switch (path.paramName) {
    case 'pan':
    case 'volume':
    case 'preGain':
      // These names are also the channel's field names, so one line serves all three: for volume
      // it copies that field with the new value and leaves pan and preGain alone.
      return channel.copy({ [path.paramName]: channel[path.paramName].copy({ value }) })
    case 'send0':
      return channel.copy({ sends: channel.sends.map((send) => send.copy({ value })) })
    default:
      return channel
  }
}
