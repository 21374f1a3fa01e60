/*
 * Turns the stored JSON of a project into a Project in two passes. Content and tempo are read
 * first, because the regions of the tracks look up the one and are placed with the other. Content
 * stays unloaded: it carries ids and lineage, but no notes or samples. Channel settings of tracks,
 * buses and the master channel all go through readChannel, which lays them over a base channel.
 */
import {
  byId,
  mapMembers,
  readAutomations,
  readPickup,
  readRegions,
  readTrackPreset,
} from '@quavella/acp/project_management/stored/readProject'
import { SoftwareInstrumentParamPath } from '@quavella/qparam/ParamPath'
import { ParamState } from '@quavella/qparam/ParamState'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { BusChannelId, TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { MixerChannelState, send0Factory, sendState } from '@quavella/qproject/channels/MixerChannelState'
import { Ancestor } from '@quavella/qproject/content/Ancestor'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Origin } from '@quavella/qproject/content/Origin'
import { Transcript } from '@quavella/qproject/content/Transcript'
import { parsePatchText } from '@quavella/qproject/instruments/InstrumentProfile'
import { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import { ActiveProcess } from '@quavella/qproject/project/ActiveProcess'
import { LocalOverride } from '@quavella/qproject/project/LocalOverride'
import { Part } from '@quavella/qproject/project/Part'
import type { Project } from '@quavella/qproject/project/Project'
import { findTemplateKindByName } from '@quavella/qproject/project/TemplateKind'
import { TrackGroup } from '@quavella/qproject/project/TrackGroup'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import { MasterTrack } from '@quavella/qproject/tracks/MasterTrack'
import { Track } from '@quavella/qproject/tracks/Track'
import { type ITempo, isTempo } from '@quavella/qtime/ITempo'
import { TimeSignature } from '@quavella/qtime/TimeSignature'
import {
  dictionary,
  encoded,
  flag,
  integer,
  list,
  number,
  object,
  optional,
  text,
} from '@quavella/qutils/codecs'
import type { Json, JsonObject } from '@quavella/qutils/json'
import { SortedMap } from '@quavella/qutils/SortedMap'

/**
 * Reads as much of a stored project as its picture in a list needs: without the registries of effects and
 * instruments, and without videos. Whatever doesn't fit fails the whole project.
 */
export const AppProjectDataDeserializer = {
  /** Lays what is stored over a project that has the identity: id and title. */
  fromProjectData(project: Project, data: JsonObject): Project {
    // Has to precede the tracks: a region whose content is not in these maps fails the project.
    const datas = readDatas(data.datas)
    // Read even when the default tempo applies, so a bpm that is no number fails either way.
    const bpm = number.read(data.bpm)
    // This first copy exists for its tempo, which the tracks below need. A bpm of 90 becomes the
    // song's own unless is_bpm_default is true; a missing flag counts as own. A number that
    // isTempo refuses leaves the song without a tempo of its own.
    const song = project.copy({
      ownBpm: data.is_bpm_default !== true && isTempo(bpm) ? bpm : undefined,
      key: MusicKey.getByShortName(text.read(data.key)),
      timeSignature: TimeSignature.fromCode(text.read(data.time_signature)) ?? project.timeSignature,
    })
    // Tracks and buses replace those of the given project, while groups, parts and pickup keep its
    // values when nothing is stored. An unknown template kind becomes 'standard', and missing
    // local overrides count as none.
    return song.copy({
      buses: readBuses(data.buses),
      tracks: mapMembers(data.tracks, (track, id) => readTrack(id, track, datas, song.tempo)),
      masterTrack: readMasterTrack(
        optional(object).read(data.master_track),
        optional(text).read(data.channel_settings),
      ),
      trackGroups: byId(data.trackGroups, TrackGroup.fromJson) ?? project.trackGroups,
      parts: byId(data.parts, Part.fromJson) ?? project.parts,
      activeProcesses: Object.values(dictionary(object).read(data.active_processes)).map(
        ActiveProcess.fromMap,
      ),
      templateKind: findTemplateKindByName(text.read(data.template_kind)) ?? 'standard',
      localOverrides: mapMembers(data.local_overrides ?? {}, readLocalOverride),
      pickup: readPickup(data.pickup) ?? project.pickup,
    })
  },
}

/** Content by the keys under which regions name it. */
interface Datas {
  readonly audio: Map<string, AudioData>
  readonly note: Map<string, NoteData>
  readonly transcript: Map<string, Transcript>
}

function readDatas(stored: Json | undefined): Datas {
  const datas: Datas = { audio: new Map(), note: new Map(), transcript: new Map() }
  for (const [id, data] of Object.entries(dictionary(object).read(stored))) {
    // None while a recording is still on the phone of whoever made it.
    const serverId = optional(text).read(data.server_id)
    const origin = optional(object).read(data.origin)
    const ancestor = optional(object).read(data.ancestor)
    // The order is that of the last parameters of unloaded, and the fixed tuple lets both be
    // spread into them. What isn't stored stays undefined in its place, so an origin can't slip
    // into the place of a missing ancestor.
    const lineage = [ancestor && Ancestor.fromJson(ancestor), origin && Origin.fromJson(origin)] as const
    if (data.type === 'audio') datas.audio.set(id, AudioData.unloaded(id, serverId, ...lineage))
    if (data.type === 'note') datas.note.set(id, NoteData.unloaded(id, serverId, ...lineage))
    // Transcripts have no lineage. Content of another type, such as 'video', enters none of the
    // maps and raises no error.
    if (data.type === 'transcript') datas.transcript.set(id, Transcript.unloaded(id, serverId))
  }
  return datas
}

/**
 * For settings that are stored as text: decodes the JSON in it and expects an object.
 */
const settingsText = encoded(object)

/**
 * The base gives the channel its id and the levels that aren't stored. The lists fx and sends have
 * no such fallback: without them reading fails, as it does for a send without a numeric volume.
 */
function readChannel(base: MixerChannelState, stored: Json | undefined): MixerChannelState {
  const settings = settingsText.read(stored)
  // Replaces only the value and keeps the rest of the base's parameter. A stored 0 counts, since
  // only a missing level falls back on the base.
  const level = (name: 'volume' | 'preGain' | 'pan') =>
    base[name].copy({ value: optional(number).read(settings[name]) ?? base[name].value })
  // The three switches are stored as numbers: 1 is on, and anything else, even true, is off.
  return base.copy({
    inserts: list(object).read(settings.fx).map(FxInfo.fromJson),
    sends: list(object)
      .read(settings.sends)
      .map(({ volume }) => sendState(number.read(volume))),
    volume: level('volume'),
    preGain: level('preGain'),
    pan: level('pan'),
    soloed: settings.soloed === 1,
    muted: settings.muted === 1,
    fxBypassed: settings.fxBypassed === 1,
  })
}

/** The buses have the keys "0", "1" and so on; the first that is missing ends them. */
function readBuses(stored: Json | undefined): MixerChannelState[] {
  // Text within text: the whole is encoded once, and the settings of each bus once more inside it.
  const settings = settingsText.read(stored)
  const buses: MixerChannelState[] = []
  // With the keys 0, 1 and 3 this ends at 2 and gives two buses. Going on past a gap would give
  // buses whose index no longer equals their position.
  for (let index = 0; settings[index] !== undefined; index++) {
    buses.push(readChannel(new MixerChannelState({ id: new BusChannelId(index) }), settings[index]))
  }
  return buses
}

function readTrack(id: string, stored: JsonObject, datas: Datas, tempo: ITempo): Track {
  // Optional, and passed on below only when present, so that otherwise the track's own default
  // holds.
  const index = optional(integer).read(stored.index)
  // An unknown instrument type becomes a loop track, whereas name and color must be texts. The id
  // is the key under which the track is stored, and its channel gets the same one.
  return new Track({
    id,
    type: TrackType.getByCode(text.read(stored.instrument_type)) ?? TrackType.loop,
    nameExplicit: text.read(stored.name),
    color: text.read(stored.color),
    ...(index !== undefined && { index }),
    transcriptVisible: optional(flag).read(stored.transcript_visible) ?? false,
    audioRegions: readRegions(stored.audio_regions, (region) =>
      AudioRegion.fromJson(region, datas.transcript, datas.audio, tempo),
    ),
    noteRegions: readRegions(stored.note_regions, (region) => NoteRegion.fromJson(region, datas.note, tempo)),
    mixerChannelState: readChannel(MixerChannelState.track(new TrackChannelId(id)), stored.channel_settings),
    trackPreset: readTrackPreset(stored),
    softwareInstrumentState: readInstrument(stored),
    automations: readAutomations(object.read(stored.automations)),
  })
}

function readInstrument(stored: JsonObject): SoftwareInstrumentState | undefined {
  // A missing patch is read as empty text. Without a profile the method returns before it touches
  // patch_siparams, so tracks without an instrument needn't have any; with one, they must be
  // numbers by name.
  const profile = parsePatchText(optional(text).read(stored.patch) ?? '')
  if (!profile) return undefined
  const values = Object.entries(dictionary(number).read(stored.patch_siparams))
  const states = values.map(([name, value]) => {
    // Nothing shows these values, so any definition will do.
    return new ParamState({ path: new SoftwareInstrumentParamPath(name), factory: send0Factory, value })
  })
  // Sorted under the full key of the path, not the stored name: 'cutoff' is found as
  // 'softinstparam.cutoff'.
  return new SoftwareInstrumentState({ profile, paramStates: SortedMap.by(states, ({ path }) => path.key) })
}

/** Older projects have the settings of the master channel alone. */
function readMasterTrack(stored: JsonObject | undefined, settings: string | undefined): MasterTrack {
  const { empty } = MasterTrack
  // A stored master track wins, even when the project has channel settings besides. Otherwise
  // those settings are laid over the empty master track, which keeps its empty preset, and with
  // neither it stays empty.
  if (stored) {
    return new MasterTrack({
      mixerChannelState: readChannel(empty.mixerChannelState, stored.channel_settings),
      trackPreset: readTrackPreset(stored),
    })
  }
  return settings === undefined
    ? empty
    : empty.copy({ mixerChannelState: readChannel(empty.mixerChannelState, settings) })
}

/**
 * Only mute and solo are taken from what is stored; the other values are those of a fresh track
 * channel, not of the track with that id. Here too, only the number 1 means on.
 */
const readLocalOverride = (stored: JsonObject): LocalOverride =>
  new LocalOverride({
    enabled: flag.read(stored.enabled),
    trackOverrides: mapMembers(stored.track_overrides, ({ muted, soloed }, id) =>
      MixerChannelState.track(new TrackChannelId(id)).copy({ muted: muted === 1, soloed: soloed === 1 }),
    ),
  })
