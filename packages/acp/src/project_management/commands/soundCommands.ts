/*
 * Gives tracks and the master their sound, from a preset or from new data for a sampled
 * instrument. A track preset replaces the instrument, the mix and part of the automation in one
 * step, with `instrumentOf` and `mixOf` deciding how much of the old track survives. Both commands
 * for instrument data run through `setInstrumentData`, which changes the track only when `isFor`
 * finds that the data fits its instrument. Definitions of effects and engines are read from other
 * states of the root, while writes go to the project alone.
 */
import { Command } from '@quavella/freedux/Command'
import { Interpreter, type Run } from '@quavella/freedux/Interpreter'
import { journaled, yields } from '@quavella/freedux/journaled'
import { Logger } from '@quavella/qlogger/Logger'
import { ChannelParamPath } from '@quavella/qparam/ParamPath'
import { Engine } from '@quavella/qproject/instruments/Engine'
import { AnonymousInstrumentData, type InstrumentData } from '@quavella/qproject/instruments/InstrumentData'
import { SampledInstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import type { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import type { Preset } from '@quavella/qproject/presets/Preset'
import type { Project } from '@quavella/qproject/project/Project'
import { TrackType } from '@quavella/qproject/TrackType'
import type { MasterTrack } from '@quavella/qproject/tracks/MasterTrack'
import type { Track } from '@quavella/qproject/tracks/Track'
import { flag, type Members, optional, text } from '@quavella/qutils/codecs'
import { FxDefinitionsState } from '../../fx_registry/FxDefinitionsState.ts'
import { SoftwareInstrumentDefinitionsState } from '../../instrument_registry/SoftwareInstrumentDefinitionsState.ts'
import { toMixerChannelState } from '../channelSettings.ts'
import { requireTrack } from '../editing.ts'
import { getSoftwareInstrumentState, switchEngine } from '../instrumentStates.ts'
import { preset } from '../journalCodecs.ts'
import { ProjectState } from '../ProjectState.ts'

const logger = new Logger('SetTrackInstrumentDataInterpreter', { scope: 'ACP' })

export class SetTrackPreset extends journaled(
  'SetTrackPreset',
  {
    trackId: text,
    preset,
    bundled: flag,
    /** Keeps the track's own mix and takes only effects and sends. */
    preserveSoloMutePanVolume: flag,
    /** None, as in older entries, keeps it on sampler tracks alone. */
    preserveInstrumentData: optional(flag),
  },
  yields<Track>(),
) {}
export class SetMasterTrackPreset extends journaled(
  'SetMasterTrackPreset',
  { preset },
  yields<MasterTrack>(),
) {}

/**
 * Stores the engine's id beside the marshalled text, and two nulls for no data. Data comes back
 * only when both parts are there.
 */
const instrumentData: Members<InstrumentData | undefined> = {
  toMembers: (data) => ({ engineId: data?.engine.id ?? null, instrumentData: data?.marshalled ?? null }),
  fromMembers(form) {
    const [engineId, marshalled] = [form.engineId, form.instrumentData].map((json) =>
      optional(text).read(json),
    )
    if (engineId === undefined || marshalled === undefined) return undefined
    // An engine id that is not known falls back to `sampler1`, so the entry can still be read.
    return new AnonymousInstrumentData({
      engine: Engine.fromId(engineId) ?? Engine.sampler1,
      data: marshalled,
    })
  },
}

/** Replaces the data of a track's sampled instrument, when that is the instrument with the given id. */
export class SetTrackInstrumentData extends journaled(
  'SetTrackInstrumentData',
  { trackId: text, instrumentData, instrumentId: optional(text) },
  yields<Track>(),
) {}

/** The same for data that every device finds by itself: it is neither journaled nor shared. */
export class NonPersistedSetTrackInstrumentData extends Command<Track> {
  readonly trackId: string
  /**
   * None clears the data that the instrument has.
   */
  readonly instrumentData: InstrumentData | undefined
  /**
   * None means whichever sampled instrument the track has.
   */
  readonly instrumentId: string | undefined

  constructor(fields: {
    trackId: string
    instrumentData: InstrumentData | undefined
    instrumentId: string | undefined
  }) {
    super()
    this.trackId = fields.trackId
    this.instrumentData = fields.instrumentData
    this.instrumentId = fields.instrumentId
  }
}

export const soundInterpreter = new Interpreter(ProjectState.projectLens)
  .on(SetTrackPreset, (command, run) => {
    // The track is read once, and both helpers below see it as it was before the preset. A missing
    // track or engine definition throws before anything is written.
    const track = requireTrack(run.getSlice(), command.trackId)
    const changed = track.copy({
      automations: track.automations.filter(({ path }) => path instanceof ChannelParamPath),
      softwareInstrumentState: instrumentOf(command, track, run),
      mixerChannelState: mixOf(command, track, run),
      trackPreset: command.preset.toTrackPreset(),
    })
    // The preset may bring another solo state with its mix, so the other channels are brought into
    // line once the track is in the project.
    run.modifySlice((project) => project.modifyTrack(changed).preserveOtherChannelSoloed())
    // Read again, because the step above may have altered the track; `changed` would lack that.
    return run.getSlice().tracks.get(track.id) as Track
  })
  .on(SetMasterTrackPreset, ({ preset }, run) => {
    // The master's present mix is passed as the base in any case, whereas a track's mix is passed
    // only on request.
    const { masterTrack } = run.getSlice()
    const { mixerChannelState: base } = masterTrack
    const { definitions } = run.rootState.get(FxDefinitionsState)
    const changed = masterTrack.copy({
      mixerChannelState: toMixerChannelState(base.id, preset.channelSettings, definitions, base),
      trackPreset: preset.toTrackPreset(),
    })
    run.modifySlice((project) => project.copy({ masterTrack: changed }))
    return changed
  })
  .on(SetTrackInstrumentData, setInstrumentData)
  .on(NonPersistedSetTrackInstrumentData, setInstrumentData)

/**
 * Takes a preset or an instrument state, and through its default also a track without one.
 * Profiles that are not sampled have no id here.
 */
const instrumentIdOf = ({ profile }: { profile?: Preset['profile'] } = {}): string | undefined =>
  profile instanceof SampledInstrumentProfile ? profile.instrumentId : undefined

function instrumentOf(
  { preset, preserveInstrumentData }: SetTrackPreset,
  track: Track,
  run: Run<Project>,
): SoftwareInstrumentState | undefined {
  const { profile, siParams } = preset
  // A preset without a profile leaves the track without an instrument.
  if (!profile) return undefined
  const definition = run.rootState.get(SoftwareInstrumentDefinitionsState).get(profile.engine)
  if (!definition) throw new Error(`No definition of the instrument engine ${profile.engine.id}`)

  const { softwareInstrumentState: current } = track
  const instrumentId = instrumentIdOf(preset)
  // Two instruments without an id also compare as equal, which is why `keeps` asks for a defined
  // id as well.
  const sameInstrument = instrumentIdOf(current) === instrumentId
  // Old data stays when the command asks for it, or on a sampler track when the command says
  // nothing. An explicit false overrules the sampler rule, yet data of the very same sampled
  // instrument is kept even then.
  const keeps =
    (preserveInstrumentData ?? track.type === TrackType.sampler) ||
    (sameInstrument && instrumentId !== undefined)
  const data = keeps ? current?.instrumentData : undefined
  // Kept data may belong to the same instrument under another engine and is then converted to the
  // preset's engine. Data of a different instrument is passed on unconverted.
  const switches = data && sameInstrument && data.engine !== profile.engine
  return getSoftwareInstrumentState(
    profile,
    definition,
    siParams,
    switches ? switchEngine(profile.engine, data) : data,
  )
}

/** A singer's vocal tuner outlives the preset. */
function mixOf({ preset, preserveSoloMutePanVolume }: SetTrackPreset, track: Track, run: Run<Project>) {
  const { channelSettings } = preset
  const { mixerChannelState: current } = track
  // With the flag set, the track's own mix serves as the base, but the choice of hidden controls
  // still comes from the preset.
  const base = preserveSoloMutePanVolume
    ? current.copy({ hiddenControls: channelSettings.hiddenControls })
    : undefined
  const { definitions } = run.rootState.get(FxDefinitionsState)
  const mix = toMixerChannelState(current.id, channelSettings, definitions, base)
  // Looks in the mix from before the preset, and on vocal tracks only; other tracks take the
  // preset's mix as it is.
  const tuner = track.type === TrackType.vocals && current.inserts.find(({ name }) => name === 'vocaltunerfx')
  if (!tuner) return mix
  // Many presets give their effects the same ids: the tuner may have come with one of them.
  const taken = new Set(mix.inserts.map(({ id }) => id))
  let { id } = tuner
  // Appends until the id is free: if 'a' is taken the tuner becomes 'a-kept', and if that is taken
  // too, 'a-kept-kept'.
  while (taken.has(id)) id += '-kept'
  // The tuner goes ahead of the preset's inserts.
  return mix.copy({ inserts: [tuner.copy({ id }), ...mix.inserts] })
}

/**
 * Throws for a missing track, but yields the track unchanged when it has no instrument state or
 * the data is not meant for it. Nothing is written in these cases.
 */
function setInstrumentData(
  command: SetTrackInstrumentData | NonPersistedSetTrackInstrumentData,
  run: Run<Project>,
): Track {
  const track = run.getSlice().getTrack(command.trackId)
  if (!track) throw new Error(`Track ${command.trackId} not found!`)
  const state = track.softwareInstrumentState
  if (!state || !isFor(command, state)) return track
  const { instrumentData: incoming } = command
  const definitions = run.rootState.get(SoftwareInstrumentDefinitionsState)
  // Without incoming data the result is undefined, and the copy below then clears the instrument's
  // data.
  const updated =
    incoming && definitions.getUpdatedInstrumentData(state.instrumentData, incoming, state.profile)
  const changed = track.copy({ softwareInstrumentState: state.copy({ instrumentData: updated }) })
  run.modifySlice((project) => project.modifyTrack(changed))
  return changed
}

/**
 * Sampled instruments alone qualify. Data for another engine is refused with a warning rather than
 * an error, and a command without data skips that test. A missing `instrumentId` matches any
 * sampled instrument.
 */
function isFor(
  { instrumentData, instrumentId }: SetTrackInstrumentData | NonPersistedSetTrackInstrumentData,
  { profile }: SoftwareInstrumentState,
): boolean {
  if (!(profile instanceof SampledInstrumentProfile)) return false
  if (instrumentData && instrumentData.engine !== profile.engine) {
    logger.warn(
      `InstrumentData engine ${instrumentData.engine} does not match track InstrumentProfile engine ${profile.engine}`,
    )
    return false
  }
  return instrumentId === undefined || instrumentId === profile.instrumentId
}
