/*
 * Reads, replaces and edits the project as a whole, from tempo, key and title to mastering and
 * active processes. GetProject, SetProject and LoadProject are plain commands, while the others
 * are journaled and have codecs for their fields. An unknown key, time signature or template kind
 * reads as a fallback and doesn't stop the command. Commands whose fields match the project's
 * share takeFields; the rest have handlers of their own, and mastering also needs the effect
 * definitions from the root state.
 */
import { Command, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { journaled } from '@quavella/freedux/journaled'
import { Logger } from '@quavella/qlogger/Logger'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { MasterChannelId } from '@quavella/qproject/channels/ChannelId'
import { volumeFactory } from '@quavella/qproject/channels/MixerChannelState'
import { ActiveProcess } from '@quavella/qproject/project/ActiveProcess'
import { LocalOverride } from '@quavella/qproject/project/LocalOverride'
import { MasteringPreference } from '@quavella/qproject/project/MasteringPreference'
import { Project } from '@quavella/qproject/project/Project'
import { findTemplateKindByName, type TemplateKind } from '@quavella/qproject/project/TemplateKind'
import { TimeSignature, TS_4_4 } from '@quavella/qtime/TimeSignature'
import {
  type Codec,
  flag,
  integer,
  type Members,
  named,
  number,
  optional,
  text,
} from '@quavella/qutils/codecs'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { FxDefinitionsState } from '../../fx_registry/FxDefinitionsState.ts'
import { hydrateParams } from '../channelSettings.ts'
import { edit } from '../editing.ts'
import { always, flagOrFalse, preset } from '../journalCodecs.ts'
import { ProjectState } from '../ProjectState.ts'

const logger = new Logger('ProjectCommands', { scope: 'ACP' })

/**
 * Changes nothing; a program such as AddTrack yields it to get the project as it is at that step.
 */
export class GetProject extends Command<Project> {}

export class SetProject extends ValueCommand<Project> {}

/** Opens a project: it stays empty until its content has come from the service. */
export class LoadProject extends ValueCommand<string> {}

/** No key is written as the empty text; a name that no key has reads as none. */
const musicKey: Codec<MusicKey | undefined> = {
  write: (key) => key?.shortName ?? '',
  read: (json) => MusicKey.getByShortName(text.read(json)),
}

const timeSignature: Codec<TimeSignature> = {
  write: ({ code }) => code,
  read(json) {
    const code = text.read(json)
    const found = TimeSignature.fromCode(code)
    if (!found) logger.error(`Invalid time signature code: ${code}`)
    // An unknown code is logged and read as 4/4, so the command still runs and sets 4/4.
    return found ?? TS_4_4
  },
}

const templateKind: Codec<TemplateKind> = {
  write: (kind) => kind,
  // Unlike an unknown time signature, an unknown kind becomes standard without a log entry.
  read: (json) => findTemplateKindByName(text.read(json)) ?? 'standard',
}

const masteringPreference: Members<MasteringPreference> = {
  // The preset has another name in the journal: masteringPreset is written as masteringFxPreset
  // and has to be read back under that name. Either member may be missing.
  toMembers: ({ masteringType, masteringPreset }) => ({ masteringType, masteringFxPreset: masteringPreset }),
  fromMembers: ({ masteringType, masteringFxPreset }) =>
    MasteringPreference.fromType(optional(text).read(masteringType), optional(text).read(masteringFxPreset)),
}

/** A process stands in the journal with its own members. */
const process: Members<ActiveProcess> = {
  toMembers: (value) => value.toInternalJson(),
  fromMembers: ActiveProcess.fromMap,
}

export class SetBpm extends journaled('SetBpm', { newBpm: number }) {}
export class SetKey extends journaled('SetKey', { newKey: musicKey }) {}
export class SetTimeSignature extends journaled('SetTimeSignature', { timeSignature }) {}
export class SetPickup extends journaled('SetPickup', { newPickup: integer }) {}
/**
 * takeFields hands the field on by its name, so it must stay templateKind like the project's own;
 * name belongs to the journal form.
 */
export class SetTemplateKind extends journaled('SetTemplateKind', {
  templateKind: named('name', templateKind),
}) {}
export class SetProjectTitle extends journaled('SetProjectTitle', { title: text }) {}
export class SetProjectId extends journaled('SetProjectId', { id: text }) {}
export class SetProjectVersion extends journaled('SetProjectVersion', { version: integer }) {}
export class SetProjectForkOnSave extends journaled('SetProjectForkOnSave', { forkOnSave: flag }) {}
/**
 * The field carries no choice: the handler passes over it and sets forkOnSave to false. takeFields
 * wouldn't do here, since the project's field has another name.
 */
export class ClearForkOnSave extends journaled('ClearForkOnSave', { clearForkOnSave: always }) {}
export class ClearOpenedOldVersion extends journaled('ClearOpenedOldVersion', {
  clearOpenedOldVersion: always,
}) {}
export class SetMasteringPreference extends journaled('SetMasteringPreference', { masteringPreference }) {}
/** Switches a user's private view of solo and mute. */
export class SetProjectLocalOverride extends journaled('SetProjectLocalOverride', {
  localOverrideEnabled: flag,
  userId: text,
}) {}
/** Puts a mastering sound on the master channel, or takes it away. */
export class ApplyMasteringFxPreset extends journaled('ApplyMasteringFxPreset', {
  preset: optional(preset),
  liveMastering: flagOrFalse,
}) {}
export class AddActiveProcess extends journaled('AddActiveProcess', { process }) {}
export class RemoveActiveProcess extends journaled('RemoveActiveProcess', { id: text }) {}

/** For commands whose fields bear the names of the project's own. */
const takeFields = edit((project, fields: Parameters<Project['copy']>[0]) => project.copy(fields))

/**
 * The call edit(switchLocalOverride) runs while this module loads, above the function it names.
 * That works because function declarations are hoisted; a const in its place would throw.
 * takeFields is a const and so has to stand above the interpreter.
 */
export const projectInterpreter = new Interpreter(ProjectState.projectLens)
  .on(GetProject, (_, run) => run.getSlice())
  .on(SetProject, ({ value: project }, run) => run.setSlice(project))
  .on(
    LoadProject,
    edit((project, { value: projectId }) =>
      project.id === projectId ? project : Project.empty.copy({ id: projectId }),
    ),
  )
  .on(
    SetBpm,
    edit((project, { newBpm }) => project.setBpm(newBpm)),
  )
  .on(
    SetKey,
    edit((project, { newKey }) => project.copy({ key: newKey })),
  )
  .on(
    SetTimeSignature,
    edit((project, { timeSignature }) => project.setTimeSignature(timeSignature)),
  )
  .on(
    SetPickup,
    edit((project, { newPickup }) => project.setPickup(newPickup)),
  )
  .on(SetTemplateKind, takeFields)
  .on(SetProjectTitle, takeFields)
  .on(SetProjectId, takeFields)
  .on(SetProjectVersion, takeFields)
  .on(SetProjectForkOnSave, takeFields)
  .on(
    ClearForkOnSave,
    edit((project) => project.copy({ forkOnSave: false })),
  )
  .on(
    ClearOpenedOldVersion,
    edit((project) => project.copy({ openedOldVersion: false })),
  )
  .on(SetMasteringPreference, takeFields)
  .on(SetProjectLocalOverride, edit(switchLocalOverride))
  .on(ApplyMasteringFxPreset, ({ preset, liveMastering }, run) => {
    const { definitions } = run.rootState.get(FxDefinitionsState)
    run.modifySlice((project) => {
      const { mixerChannelState: master } = project.masterTrack
      const { volume } = master
      // With live mastering the volume is left alone. Otherwise a master volume above the value of
      // volumeFactory is set to 0, and one at or below it stays; this holds even when no preset is
      // given.
      const tooLoud = !liveMastering && volume.value > volumeFactory.value
      // The new chain replaces the old one, so a second preset doesn't pile up effects, and no
      // preset leaves the master channel with an empty chain.
      const inserts = (preset?.channelSettings.fx ?? []).map((effect) => hydrateParams(effect, definitions))
      const mastered = master.copy({ inserts, volume: tooLoud ? volume.copy({ value: 0 }) : volume })
      return project.setChannel(new MasterChannelId(), mastered) ?? project
    })
  })
  .on(
    AddActiveProcess,
    edit((project, { process }) => project.addActiveProcess(process)),
  )
  .on(
    RemoveActiveProcess,
    edit((project, { id }) => project.removeActiveProcess(id)),
  )

/** Each time it is switched on, the private view starts as everybody's. */
function switchLocalOverride(
  project: Project,
  { localOverrideEnabled: enabled, userId }: SetProjectLocalOverride,
): Project {
  if (enabled) return project.enableLocalSoloMuteOverride(userId)
  // Switching off keeps the user's track overrides and changes only the flag. A user without an
  // entry gets one here.
  const override = project.localOverrides.get(userId) ?? noLocalOverride
  return project.copy({
    localOverrides: project.localOverrides.set(userId, override.copy({ enabled })),
  })
}

/**
 * Stands for a user who has no entry yet. It is one shared object, so change a copy, as
 * switchLocalOverride does.
 */
export const noLocalOverride = new LocalOverride({ enabled: false, trackOverrides: SortedMap.empty })
