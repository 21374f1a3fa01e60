/*
 * Turns a project in memory into the JSON object that is stored for it. Tracks are written first:
 * their regions hand their content to one shared `Datas` and keep only the key that it returns.
 * Once the tracks are done, the collected content and the song's own members are put beside them.
 * Absent values become null or an empty text, or the member is left out, depending on the member.
 */
import type { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import type { Transcript } from '@quavella/qproject/content/Transcript'
import type { VideoData } from '@quavella/qproject/content/VideoData'
import type { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import type { TrackPreset } from '@quavella/qproject/presets/TrackPreset'
import type { Project } from '@quavella/qproject/project/Project'
import type { Track } from '@quavella/qproject/tracks/Track'
import { encodeJson, type Json, type JsonObject } from '@quavella/qutils/json'
import type { SortedMap } from '@quavella/qutils/SortedMap'
import { fromMixerChannelState } from '../channelSettings.ts'
import { audioShape } from '../journalCodecs.ts'
import { presentForm } from './migrateProject.ts'

/** The stored form of a project, without its identity. */
export function writeProject(project: Project): JsonObject {
  const datas = new Datas()
  // Has to run before `datas.toJson()`, because writing the regions is what fills `datas`. Taken
  // earlier, the content would be empty while regions name keys in it.
  const tracks = writeMembers(project.tracks, (track) => writeTrack(track, datas))
  return { form: presentForm, datas: datas.toJson(), tracks, ...writeSong(project) }
}

/**
 * Channels are stored as texts, and the buses are encoded once more around them, so a reader has
 * to decode a bus twice. The default flag of the tempo is written only when it is set, and its
 * absence means that the tempo was chosen.
 */
const writeSong = (project: Project): JsonObject => ({
  buses: encodeJson(Object.fromEntries(project.buses.map((bus, index) => [index, writeChannel(bus)]))),
  bpm: project.bpm,
  // The project still takes the tempo of its first loop.
  ...(project.isBpmDefault && { is_bpm_default: true }),
  key: project.key?.shortName ?? '',
  pickup: project.pickup,
  time_signature: project.timeSignature.code,
  master_track: {
    name: project.masterTrack.name,
    channel_settings: writeChannel(project.masterTrack.mixerChannelState),
    ...writeTrackPreset(project.masterTrack.trackPreset),
  },
  // What older clients read in place of the master track.
  channel_settings: writeChannel(project.masterTrack.mixerChannelState),
  trackGroups: project.trackGroups.values.map((group) => group.toJson()),
  parts: project.parts.values.map((part) => part.toJson()),
  active_processes: Object.fromEntries(
    project.activeProcesses.map((process, index) => [index, process.toInternalJson()]),
  ),
  mastering_preference: {
    mastering_type: project.masteringPreference.masteringType,
    mastering_fx_preset: project.masteringPreference.masteringPreset,
  },
  template_kind: project.templateKind,
  local_overrides: writeMembers(project.localOverrides, ({ enabled, trackOverrides }) => ({
    enabled,
    track_overrides: writeMembers(trackOverrides, ({ muted, soloed }) => ({
      muted: Number(muted),
      soloed: Number(soloed),
    })),
  })),
})

/**
 * Calls `write` in the order of the map, which decides the keys that `Datas` gives out. The
 * resulting object lists names like `7` before names like `a`, as JavaScript does with integer
 * keys, so its order is no record of the map's.
 */
const writeMembers = <Value>(members: SortedMap<Value>, write: (value: Value) => JsonObject): Json =>
  Object.fromEntries([...members].map(([name, value]) => [name, write(value)]))

const writeChannel = (channel: MixerChannelState): string =>
  encodeJson(fromMixerChannelState(channel).toJson())

/**
 * `client_id` is required because `Datas` makes its keys from it.
 */
interface StoredData extends JsonObject {
  readonly client_id: string
}

/** The content of a project, each piece under the key by which its regions name it. */
class Datas {
  /**
   * An entry is not replaced once it is in, so a key already given to a region keeps its meaning.
   */
  private readonly entries = new Map<string, StoredData>()

  /** The key is the content's id, and another one where regions know different things of the same content. */
  add(data: StoredData): string {
    const text = encodeJson(data)
    // Three different pieces with the id `d` get the keys `d`, `d 2` and `d 3`. Adding the second
    // again stops at `d 2`, where the texts are equal. The loop ends at the latest at the first
    // free key.
    for (let count = 1; ; count++) {
      const key = count === 1 ? data.client_id : `${data.client_id} ${count}`
      const present = this.entries.get(key)
      if (!present) this.entries.set(key, data)
      // `present` was looked up before the entry was set, so a new piece and an equal one both end
      // here, and a different one goes on to the next number.
      if (!present || encodeJson(present) === text) return key
    }
  }

  toJson(): JsonObject {
    return Object.fromEntries(this.entries)
  }
}

/**
 * Leaves no member out: what is unknown is written as null.
 */
const writeContent = (
  type: string,
  { id, serverId, origin, ancestor }: AudioData | NoteData,
): StoredData => ({
  type,
  client_id: id,
  server_id: serverId ?? null,
  origin: origin?.toJson() ?? null,
  ancestor: ancestor?.toJson() ?? null,
})

const writeAudio = (data: AudioData): StoredData => ({
  ...writeContent('audio', data),
  blob: audioShape.write(data.blob),
})

const writeTranscript = ({ id, serverId }: Transcript): StoredData => ({
  type: 'transcript',
  client_id: id,
  server_id: serverId ?? null,
})

const writeVideo = ({ clientId, serverId, videoMetadataId, duration }: VideoData): StoredData => ({
  type: 'video',
  client_id: clientId,
  server_id: serverId ?? null,
  video_metadata_id: videoMetadataId ?? null,
  duration: duration ?? null,
})

/**
 * Adds to `datas` as it goes. The content key follows the spread of the region's own JSON, so it
 * wins over a member of the same name there.
 */
const writeTrack = (track: Track, datas: Datas): JsonObject => ({
  name: track.nameExplicit ?? '',
  instrument_type: track.type.typeCode,
  audio_regions: writeMembers(track.audioRegions, (region) => ({
    ...region.toJson(),
    data_id: datas.add(writeAudio(region.audioData)),
    ...(region.transcript && { transcript_client_id: datas.add(writeTranscript(region.transcript)) }),
  })),
  note_regions: writeMembers(track.noteRegions, (region) => ({
    ...region.toJson(),
    data_id: datas.add(writeContent('note', region.noteData)),
  })),
  video_regions: writeMembers(track.videoRegions, (region) => ({
    ...region.toJson(),
    video_data_id: datas.add(writeVideo(region.videoData)),
  })),
  channel_settings: writeChannel(track.mixerChannelState),
  ...writeTrackPreset(track.trackPreset),
  ...writeInstrument(track.softwareInstrumentState),
  index: track.index,
  automations: writeMembers(track.automations, (automation) => automation.toJson()),
  track_metadata: track.trackMetadata.map((metadata) => metadata.toJson()),
  color: track.color ?? '',
  transcript_visible: track.transcriptVisible,
})

/**
 * Serves the master track as well, so its names must not clash with the other members of either.
 */
const writeTrackPreset = ({ id, displayName, quickControls }: TrackPreset): JsonObject => ({
  patch_id: id,
  patch_name: displayName,
  quick_controls: quickControls.map((control) => control.toMap()),
})

const writeInstrument = (state: SoftwareInstrumentState | undefined): JsonObject => {
  // Without an instrument both names are undefined, and the result is null for the patch and the
  // data, and no parameters.
  const { engine, marshalled } = state?.instrumentData ?? {}
  // The data needs an engine to belong to and is otherwise null. An empty text still counts as
  // data, since only undefined is ruled out.
  return {
    patch: state?.profile.patchText ?? null,
    patch_siparams: Object.fromEntries(
      state?.paramStates.values.map(({ name, value }) => [name, value]) ?? [],
    ),
    instrument_data: engine && marshalled !== undefined ? { engine: engine.id, data: marshalled } : null,
  }
}
