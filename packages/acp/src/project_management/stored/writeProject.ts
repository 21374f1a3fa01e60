import type { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import type { SoftwareInstrumentState } from '@quavella/qproject/instruments/SoftwareInstrumentState'
import type { TrackPreset } from '@quavella/qproject/presets/TrackPreset'
import type { Project } from '@quavella/qproject/project/Project'
import { Track } from '@quavella/qproject/tracks/Track'
import { encodeJson, type Json, type JsonObject } from '@quavella/qutils/json'
import type { SortedMap } from '@quavella/qutils/SortedMap'
import { fromMixerChannelState } from '../channelSettings.ts'

/** The stored form of a project, without its identity. */
export const writeProject = (project: Project): JsonObject => ({
  datas: writeDatas(project),
  buses: encodeJson(Object.fromEntries(project.buses.map((bus, index) => [index, writeChannel(bus)]))),
  bpm: project.bpm,
  // The project still takes the tempo of its first loop.
  ...(project.isBpmDefault && { is_bpm_default: true }),
  key: project.key?.shortName ?? '',
  pickup: project.pickup,
  time_signature: project.timeSignature.code,
  tracks: writeMembers(project.tracks, writeTrack),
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

const writeMembers = <Value>(members: SortedMap<Value>, write: (value: Value) => JsonObject): Json =>
  Object.fromEntries([...members].map(([name, value]) => [name, write(value)]))

const writeChannel = (channel: MixerChannelState): string =>
  encodeJson(fromMixerChannelState(channel).toJson())

function writeDatas(project: Project): Json {
  const datas = new Map<string, JsonObject>()
  // Of regions that share content, some may not know yet that it is uploaded.
  const add = (id: string, entry: JsonObject) => {
    if (!datas.get(id)?.server_id) datas.set(id, entry)
  }
  for (const { audioRegions, noteRegions, videoRegions } of project.tracks.values) {
    for (const { audioData, transcript } of audioRegions.values) {
      add(audioData.id, writeContent('audio', audioData))
      if (transcript) add(transcript.id, { type: 'transcript', server_id: transcript.serverId ?? null })
    }
    for (const { noteData } of noteRegions.values) add(noteData.id, writeContent('note', noteData))
    for (const { videoData } of videoRegions.values) {
      const { clientId, serverId = null, videoMetadataId = null, duration = null } = videoData
      add(clientId, {
        type: 'video',
        server_id: serverId,
        video_metadata_id: videoMetadataId,
        duration,
      })
    }
  }
  return Object.fromEntries(datas)
}

const writeContent = (type: string, { serverId, origin, ancestor }: AudioData | NoteData): JsonObject => ({
  type,
  server_id: serverId ?? null,
  origin: origin?.toJson() ?? null,
  ancestor: ancestor?.toJson() ?? null,
})

const writeTrack = (track: Track): JsonObject => ({
  name: track.nameExplicit ?? '',
  instrument_type: track.type.typeCode,
  audio_regions: writeMembers(track.audioRegions, (region) => region.toJson()),
  note_regions: writeMembers(track.noteRegions, (region) => region.toJson()),
  video_regions: writeMembers(track.videoRegions, (region) => region.toJson()),
  channel_settings: writeChannel(track.mixerChannelState),
  ...writeTrackPreset(track.trackPreset),
  ...writeInstrument(track.softwareInstrumentState),
  index: track.index,
  automations: writeMembers(track.automations, (automation) => automation.toJson()),
  track_metadata: track.trackMetadata.map((metadata) => metadata.toJson()),
  color: track.color || Track.getPredefinedColorForIndex(track.index % 10),
  transcript_visible: track.transcriptVisible,
})

const writeTrackPreset = ({ id, displayName, quickControls }: TrackPreset): JsonObject => ({
  patch_id: id,
  patch_name: displayName,
  quick_controls: quickControls.map((control) => control.toMap()),
})

const writeInstrument = (state: SoftwareInstrumentState | undefined): JsonObject => {
  const { engine, marshalled } = state?.instrumentData ?? {}
  return {
    patch: state?.profile.patchText ?? null,
    patch_siparams: Object.fromEntries(
      state?.paramStates.values.map(({ name, value }) => [name, value]) ?? [],
    ),
    instrument_data: engine && marshalled !== undefined ? { engine: engine.id, data: marshalled } : null,
  }
}
