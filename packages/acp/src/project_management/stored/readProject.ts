/*
 * Builds a project from its stored JSON, which must be in the form that migration leaves. The
 * song's own settings come first, because regions are read with the tempo that follows from them.
 * Then all content is gathered in maps by key, and the tracks look up what their regions name
 * there. Solo states are settled last, when all tracks are known. Several unknown or missing
 * values fall back to the base or a default, while an instrument engine without a definition makes
 * the reading fail.
 */
import { ParamPath } from '@quavella/qparam/ParamPath'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { Automation } from '@quavella/qproject/automation/Automation'
import {
  BusChannelId,
  type ChannelId,
  MasterChannelId,
  TrackChannelId,
} from '@quavella/qproject/channels/ChannelId'
import { ChannelSettings } from '@quavella/qproject/channels/ChannelSettings'
import { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import { QuickControl } from '@quavella/qproject/channels/QuickControl'
import { Ancestor } from '@quavella/qproject/content/Ancestor'
import { NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Origin } from '@quavella/qproject/content/Origin'
import { Transcript } from '@quavella/qproject/content/Transcript'
import { VideoData } from '@quavella/qproject/content/VideoData'
import { Engine } from '@quavella/qproject/instruments/Engine'
import { AnonymousInstrumentData, type InstrumentData } from '@quavella/qproject/instruments/InstrumentData'
import { type InstrumentProfile, parsePatchText } from '@quavella/qproject/instruments/InstrumentProfile'
import type { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import { TrackPreset } from '@quavella/qproject/presets/TrackPreset'
import { ActiveProcess } from '@quavella/qproject/project/ActiveProcess'
import { LocalOverride } from '@quavella/qproject/project/LocalOverride'
import { MasteringPreference } from '@quavella/qproject/project/MasteringPreference'
import { Part } from '@quavella/qproject/project/Part'
import type { Project } from '@quavella/qproject/project/Project'
import { findTemplateKindByName } from '@quavella/qproject/project/TemplateKind'
import { TrackGroup } from '@quavella/qproject/project/TrackGroup'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { VideoRegion } from '@quavella/qproject/regions/VideoRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import { MasterTrack } from '@quavella/qproject/tracks/MasterTrack'
import { Track } from '@quavella/qproject/tracks/Track'
import { readTrackMetadata } from '@quavella/qproject/tracks/TrackMetadata'
import { type ITempo, isTempo, isWithinReach } from '@quavella/qtime/ITempo'
import { TimeSignature } from '@quavella/qtime/TimeSignature'
import { flag, integer, list, number, object, optional, text } from '@quavella/qutils/codecs'
import { isObject, type Json, type JsonObject } from '@quavella/qutils/json'
import { SortedMap } from '@quavella/qutils/SortedMap'
import type { FxDefinitionsState } from '../../fx_registry/FxDefinitionsState.ts'
import type { SoftwareInstrumentDefinitionsState } from '../../instrument_registry/SoftwareInstrumentDefinitionsState.ts'
import { toMixerChannelState } from '../channelSettings.ts'
import { getSoftwareInstrumentState } from '../instrumentStates.ts'
import { audioShape } from '../journalCodecs.ts'
import { readEach, readWithPlace } from './readWithPlace.ts'

/** What this device knows of effects and instruments. */
export interface Registries {
  readonly fxDefinitions: FxDefinitionsState
  /**
   * It must have the engine of each instrument in the project: reading a track throws without it.
   */
  readonly instrumentDefinitions: SoftwareInstrumentDefinitionsState
}

/** Lays a stored project in its present form over one that has the identity: id, title, version. */
export const readProject = (base: Project, stored: JsonObject, registries: Registries): Project =>
  readWithPlace(stored, (project) => read(base, project, registries))

function read(base: Project, stored: JsonObject, registries: Registries): Project {
  // It is read even when the project says that its tempo is the default, so it must be a number in
  // either case. With bpm 90 and is_bpm_default true, ownBpm is undefined.
  const bpm = number.read(stored.bpm)
  const project = base.copy({
    ownBpm: stored.is_bpm_default !== true && isTempo(bpm) ? bpm : undefined,
    key: MusicKey.getByShortName(text.read(stored.key)),
    pickup: readPickup(stored.pickup) ?? base.pickup,
    timeSignature: TimeSignature.fromCode(text.read(stored.time_signature)) ?? base.timeSignature,
  })
  // The tempo is taken from the copy above and not from the base, so that copy has to come first.
  // The content maps are made once and shared by all tracks.
  const readTrack = trackReader(readDatas(object.read(stored.datas)), project.tempo, registries)
  // Missing groups and parts stay as the base has them, but a missing mastering preference gives
  // the general default and an unknown template kind gives "standard".
  return project.copy({
    buses: readBuses(text.read(stored.buses), registries),
    tracks: markOthersSoloed(mapMembers(stored.tracks, readTrack)),
    masterTrack: readMasterTrack(object.read(stored.master_track), registries),
    trackGroups: byId(stored.trackGroups, TrackGroup.fromJson) ?? base.trackGroups,
    parts: byId(stored.parts, Part.fromJson) ?? base.parts,
    activeProcesses: readEach(stored.active_processes, (process) =>
      ActiveProcess.fromMap(object.read(process)),
    ),
    masteringPreference: readMastering(optional(object).read(stored.mastering_preference)),
    templateKind: findTemplateKindByName(text.read(stored.template_kind)) ?? 'standard',
    localOverrides: mapMembers(stored.local_overrides ?? {}, readLocalOverride),
  })
}

/** One that no song reaches counts as none. */
export function readPickup(stored: Json | undefined): number | undefined {
  // A fraction such as 1.5 is refused as no integer, while a whole number out of reach gives
  // undefined, and the project then keeps the pickup of its base.
  const pickup = optional(integer).read(stored)
  return pickup !== undefined && isWithinReach(pickup) ? pickup : undefined
}

/** The members of a stored object under the same names. */
export const mapMembers = <Value>(
  stored: Json | undefined,
  read: (member: JsonObject, name: string) => Value,
): SortedMap<Value> =>
  SortedMap.of(readEach(stored, (member, name) => [name, read(object.read(member), name)]))

/** What lies out of reach is left out: nobody could get to it, but it would keep the song from opening. */
export const readRegions = <Kind extends Region>(
  stored: Json | undefined,
  read: (region: JsonObject) => Kind,
): SortedMap<Kind> => mapMembers(stored, read).filter(({ fault }) => !fault)

export const byId = <Value extends { readonly id: string }>(
  stored: Json | undefined,
  read: (json: JsonObject) => Value,
): SortedMap<Value> | undefined => {
  // A missing list gives undefined, so that callers can fall back on what they have. An empty list
  // gives an empty map, which replaces it.
  const values = optional(list(object)).read(stored)?.map(read)
  return values && SortedMap.by(values, ({ id }) => id)
}

/** Content by the keys under which regions name it. All of it is still to be loaded. */
interface Datas {
  /**
   * These keys may differ from the id that the content itself bears.
   */
  readonly audio: Map<string, AudioData>
  readonly note: Map<string, NoteData>
  readonly transcript: Map<string, Transcript>
  readonly video: Map<string, VideoData>
}

function readDatas(stored: JsonObject): Datas {
  const datas: Datas = { audio: new Map(), note: new Map(), transcript: new Map(), video: new Map() }
  readEach(stored, (entry, key) => {
    const data = object.read(entry)
    // An entry under "a" with the client_id "b" is found by regions as "a" but has the id "b".
    // Entries that migration adds have no client_id, so there key and id are the same.
    const id = optional(text).read(data.client_id) ?? key
    const serverId = optional(text).read(data.server_id)
    const origin = optional(object).read(data.origin)
    const ancestor = optional(object).read(data.ancestor)
    // Ancestor first, then origin: the pair is spread as the last arguments of the unloaded
    // contents below.
    const lineage = [ancestor && Ancestor.fromJson(ancestor), origin && Origin.fromJson(origin)] as const
    if (data.type === 'audio') {
      // Stored projects may lack the shape of audio, which journal entries must have. Its length
      // is then unknown until something else supplies it.
      const blob = optional(audioShape).read(data.blob) ?? NonLoadedAudioBlob.unknown
      datas.audio.set(key, AudioData.unloaded(id, serverId, ...lineage).copy({ blob }))
    }
    if (data.type === 'note') datas.note.set(key, NoteData.unloaded(id, serverId, ...lineage))
    if (data.type === 'transcript') datas.transcript.set(key, Transcript.unloaded(id, serverId))
    // An entry of a type other than these four is passed over, though its ids and lineage have
    // been read by then and must be well formed.
    if (data.type === 'video') datas.video.set(key, readVideo(id, serverId, data))
  })
  return datas
}

const readVideo = (clientId: string, serverId: string | undefined, data: JsonObject) =>
  new VideoData({
    clientId,
    serverId,
    videoMetadataId: optional(text).read(data.video_metadata_id),
    duration: optional(number).read(data.duration),
    failedLoading: false,
  })

/** The buses have the keys "0", "1" and so on; the first that is missing ends them. */
function readBuses(stored: string, registries: Registries): MixerChannelState[] {
  // The JSON is nested as text: the whole is parsed here, and the settings of each bus are again a
  // text that readChannel parses.
  const settings = object.read(JSON.parse(stored))
  const buses: MixerChannelState[] = []
  // With the keys "0", "1" and "3" this gives two buses. The position in the list is thus also the
  // index in the bus id.
  for (let index = 0; settings[index] !== undefined; index++) {
    buses.push(readChannel(new BusChannelId(index), settings[index], registries))
  }
  return buses
}

/**
 * Buses, master and tracks all store their settings as JSON text and share this path; they differ
 * only in the id.
 */
const readChannel = (id: ChannelId, stored: Json | undefined, { fxDefinitions }: Registries) =>
  toMixerChannelState(
    id,
    ChannelSettings.fromJson(object.read(JSON.parse(text.read(stored)))),
    fxDefinitions.definitions,
  )

/**
 * Missing names become empty text, but the list of quick controls has to be there, even if it is
 * empty.
 */
export const readTrackPreset = (stored: JsonObject) =>
  new TrackPreset({
    id: optional(text).read(stored.patch_id) ?? '',
    displayName: optional(text).read(stored.patch_name) ?? '',
    quickControls: list(object).read(stored.quick_controls).map(QuickControl.fromMap),
  })

/**
 * The settings are those inside the stored master track. The project's own channel_settings, from
 * which migration fills a missing master track, are not looked at here.
 */
const readMasterTrack = (stored: JsonObject, registries: Registries) =>
  new MasterTrack({
    mixerChannelState: readChannel(new MasterChannelId(), stored.channel_settings, registries),
    trackPreset: readTrackPreset(stored),
  })

/**
 * The outer call binds what all tracks share. The inner function then fits mapMembers, which hands
 * it the stored track and its key, and that key becomes the track's id.
 */
const trackReader =
  (datas: Datas, tempo: ITempo, registries: Registries) =>
  (stored: JsonObject, id: string): Track => {
    // Without a stored index, the field is left out of the new track's values altogether instead
    // of being passed as undefined.
    const index = optional(integer).read(stored.index)
    // A type code that isn't known gives a loop track here, whereas migration throws for one.
    // Regions are all built before those with a fault are dropped, so one that can't be read at
    // all still stops the project.
    return new Track({
      id,
      type: TrackType.getByCode(text.read(stored.instrument_type)) ?? TrackType.loop,
      nameExplicit: text.read(stored.name),
      softwareInstrumentState: readInstrument(stored, registries),
      audioRegions: readRegions(stored.audio_regions, (region) =>
        AudioRegion.fromJson(region, datas.transcript, datas.audio, tempo),
      ),
      noteRegions: readRegions(stored.note_regions, (region) =>
        NoteRegion.fromJson(region, datas.note, tempo),
      ),
      videoRegions: readRegions(stored.video_regions ?? {}, (region) =>
        VideoRegion.fromJson(region, datas.video, tempo),
      ),
      mixerChannelState: readChannel(new TrackChannelId(id), stored.channel_settings, registries),
      trackPreset: readTrackPreset(stored),
      ...(index !== undefined && { index }),
      automations: readAutomations(stored.automations ?? {}),
      trackMetadata: readMetadata(stored.track_metadata ?? []),
      color: text.read(stored.color),
      transcriptVisible: optional(flag).read(stored.transcript_visible) ?? false,
    })
  }

/**
 * The map is keyed by what the parsed path gives as its key, not by the stored spelling. Lookups
 * have to use that form too.
 */
export const readAutomations = (stored: Json) =>
  SortedMap.of(
    readEach(stored, (automation, key) => [
      ParamPath.parse(key).key,
      Automation.fromJson(object.read(automation)),
    ]),
  )

const readMetadata = (stored: Json) => {
  if (!Array.isArray(stored)) throw new TypeError('Track metadata is not a list')
  // Entries that are no objects are skipped, although anything but a list is refused as a whole.
  return stored.filter(isObject).map(readTrackMetadata)
}

/** Among tracks of which one is soloed, the others know that they are silent. */
function markOthersSoloed(tracks: SortedMap<Track>): SortedMap<Track> {
  // This needs the complete map, so it can't be done while single tracks are read.
  if (!tracks.values.some(({ mixerChannelState }) => mixerChannelState.soloed)) return tracks
  // If only A is soloed among A, B and C, then B and C get true and A gets false. If A and B both
  // are, only C gets true.
  return tracks.mapValues((track) => {
    const { mixerChannelState } = track
    return track.copy({
      mixerChannelState: mixerChannelState.copy({ otherChannelSolo: !mixerChannelState.soloed }),
    })
  })
}

function readInstrument(
  stored: JsonObject,
  { instrumentDefinitions }: Registries,
): SoftwareInstrumentState | undefined {
  // A missing or empty patch means a track without an instrument. A patch that ends in no known
  // engine suffix gets the sampler's before it is parsed.
  const patch = optional(text).read(stored.patch)
  const profile = patch ? parsePatchText(withEngineSuffix(patch)) : undefined
  if (!profile) return undefined
  const definition = instrumentDefinitions.get(profile.engine)
  // Without a definition there are no default parameters to build the state from, so this ends the
  // reading of the project instead of leaving the track silent.
  if (!definition) throw new Error(`No definition of the instrument engine ${profile.engine.id}`)
  // Each parameter gives a list of one pair or of none, and flat() below joins them. From cutoff
  // 0.5 and resonance null only the pair for cutoff remains, and the definition's default fills in
  // resonance. A stored 0 is kept as a value.
  const values = readEach(stored.patch_siparams, (value, name) =>
    // Null stands for the default.
    value === null ? [] : [[name, number.read(value)] as const],
  )
  const data = readInstrumentData(
    profile,
    optional(object).read(stored.instrument_data),
    instrumentDefinitions,
  )
  // The definition decides which parameters exist, so stored names that it lacks have no effect.
  return getSoftwareInstrumentState(profile, definition, SortedMap.of(values.flat()), data)
}

/** Old patches don't name their engine: it is the sampler. */
const withEngineSuffix = (patch: string): string =>
  Engine.all.some(({ suffix }) => patch.endsWith(`.${suffix}`)) ? patch : `${patch}.${Engine.sampler1.suffix}`

function readInstrumentData(
  profile: InstrumentProfile,
  stored: JsonObject | undefined,
  definitions: SoftwareInstrumentDefinitionsState,
): InstrumentData | undefined {
  // A missing engine is looked up as empty text; if that finds none, the instrument has no data of
  // its own.
  const engine = Engine.fromId(optional(text).read(stored?.engine) ?? '')
  // Only a missing data field counts as none. A stored null passes, and the instrument data is
  // then made without text.
  if (!engine || stored?.data === undefined) return undefined
  const data = new AnonymousInstrumentData({ engine, data: optional(text).read(stored.data) })
  // The registry may turn the anonymous data into something more specific for this profile; if it
  // gives nothing, the anonymous data stays.
  return definitions.getUpdatedInstrumentData(undefined, data, profile) ?? data
}

const readMastering = (stored: JsonObject | undefined): MasteringPreference =>
  stored
    ? MasteringPreference.fromType(
        text.read(stored.mastering_type),
        optional(text).read(stored.mastering_fx_preset),
      )
    : MasteringPreference.default

function readLocalOverride(stored: JsonObject): LocalOverride {
  // Mute and solo are stored as numbers here: 1 means on, and anything else, also a missing value,
  // means off. The flag enabled is read as a flag instead.
  const states = mapMembers(
    stored.track_overrides,
    ({ muted, soloed }, id) =>
      new MixerChannelState({ id: new TrackChannelId(id), muted: muted === 1, soloed: soloed === 1 }),
  )
  // Whether anybody is soloed is known only once all overrides are read, hence the second pass. It
  // looks at the overrides alone: the solo states of the project's own tracks play no part.
  const anySoloed = states.values.some(({ soloed }) => soloed)
  return new LocalOverride({
    enabled: flag.read(stored.enabled),
    trackOverrides: states.mapValues((state) =>
      anySoloed && !state.soloed ? state.copy({ otherChannelSolo: true }) : state,
    ),
  })
}
