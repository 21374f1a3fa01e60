import { BusChannelId } from '@quavella/qproject/channels/ChannelId'
import { ChannelSettings } from '@quavella/qproject/channels/ChannelSettings'
import {
  ChannelSettingsMigrator,
  migrateQuickControls,
} from '@quavella/qproject/channels/ChannelSettingsMigrator'
import { QuickControl } from '@quavella/qproject/channels/QuickControl'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { integer, list, object, optional, text } from '@quavella/qutils/codecs'
import { encodeJson, type Json, type JsonObject } from '@quavella/qutils/json'
import { parseInteger } from '@quavella/qutils/numbers'
import { readEach, readWithPlace } from './readWithPlace.ts'

/** Effects of the master channel without ids get them from this. */
const masterPrefix = '6D6173746572'

const silentSend = [{ volume: -20 }]
const mix = { volume: 0, muted: 0, soloed: 0, pan: 0.5, sends: silentSend }
const reverb = { name: 'convolverfx', controls: { on: 1, dry: 0, wet: 1, highpass: 125 } }
const masterVolume = { name: 'volumefx', controls: { on: 1, volume: 0, muted: 0 } }
const defaultBuses = encodeJson({ 0: encodeJson({ v: 1, fx: [reverb], ...mix }) })
const defaultMaster = encodeJson({ v: 1, fx: [masterVolume], ...mix })

const defaults: JsonObject = {
  bpm: 120,
  key: '',
  time_signature: '4/4',
  pickup: 0,
  tracks: {},
  datas: {},
  template_kind: 'standard',
  buses: defaultBuses,
  channel_settings: defaultMaster,
  parts: [],
  active_processes: {},
}

/** These controls of older presets are on every track's header now. */
const droppedSelectors = ['channelparam.send0', 'channelparam.pan', 'channelparam.volume']

/**
 * Says of a stored project that it has nothing to be migrated. Those of older clients don't name their form. It rises when
 * older versions would read a project wrongly, and not for a field that they may pass over.
 */
export const presentForm = 1

/**
 * Brings a stored project of any age to the present form; one that is in it stays as people left it. Refuses a newer
 * one: what this version doesn't know of it would be lost.
 */
export function migrateProject(stored: JsonObject): JsonObject {
  if (readWithPlace(stored, isPresent)) return stored
  return readWithPlace({ ...defaults, ...stored }, migrate)
}

function isPresent({ form = null }: JsonObject): boolean {
  if (form !== null && form !== presentForm) throw new TypeError(`Bad version, please reload ${form}`)
  return form === presentForm
}

function migrate(project: JsonObject): JsonObject {
  const channelSettings = migrateChannelSettings(project.channel_settings, masterPrefix)
  const tracks = readEach(project.tracks, (track, id) => [id, migrateTrack(object.read(track), id)] as const)
  return {
    ...project,
    datas: completeDatas(object.read(project.datas), readEach(project.tracks, object.read)),
    buses: migrateBuses(text.read(project.buses)),
    channel_settings: channelSettings,
    tracks: Object.fromEntries(tracks),
    master_track: project.master_track ?? {
      name: 'Master',
      channel_settings: channelSettings,
      patch_id: '',
      patch_name: '',
      quick_controls: [],
    },
  }
}

const migrateChannelSettings = (stored: Json | undefined, prefix: string): string =>
  encodeJson(new ChannelSettingsMigrator(stored ?? null, prefix).migrateChannelSettingsOld())

function migrateBuses(stored: string): string {
  const buses = Object.entries(object.read(JSON.parse(stored))).map(([index, settings]) => [
    index,
    migrateChannelSettings(text.read(settings), `${new BusChannelId(parseInteger(index))}`),
  ])
  return encodeJson(Object.fromEntries(buses))
}

/** Old projects don't list their content; it is stored under the ids by which regions name it. */
function completeDatas(datas: JsonObject, tracks: readonly JsonObject[]): JsonObject {
  const complete = new Map(Object.entries(datas))
  const add = (id: string | undefined, type: string) => {
    if (id !== undefined && !complete.get(id)) complete.set(id, { server_id: id, type })
  }
  for (const track of tracks) {
    for (const region of regionsOf(track.audio_regions)) {
      add(text.read(region.data_id), 'audio')
      add(optional(text).read(region.transcript_client_id), 'transcript')
    }
    for (const region of regionsOf(track.note_regions)) add(text.read(region.data_id), 'note')
  }
  return Object.fromEntries(complete)
}

const regionsOf = (regions: Json | undefined) => readEach(regions, object.read)

function migrateTrack(track: JsonObject, id: string): JsonObject {
  const channelSettings = migrateChannelSettings(track.channel_settings, id)
  return {
    transcript_visible: false,
    patch_siparams: {},
    automations: {},
    ...track,
    channel_settings: channelSettings,
    ...migratePatch(track),
    quick_controls: migrateTrackQuickControls(track.quick_controls, channelSettings),
    color: track.color || defaultColor(track),
  }
}

function migratePatch(track: JsonObject): JsonObject {
  const code = text.read(track.instrument_type)
  const type = TrackType.getByCode(code)
  if (!type) throw new TypeError(`Not a track type: ${code}`)
  if (type.dataType === 'NoteBased' && track.patch === undefined) {
    return { patch: null, patch_id: null, patch_name: null }
  }
  const [patch = null, patchId = null, patchName = null] = ['patch', 'patch_id', 'patch_name'].map((name) =>
    optional(text).read(track[name]),
  )
  return { patch, patch_id: patchId, patch_name: patchId === null ? null : patchName }
}

function migrateTrackQuickControls(stored: Json | undefined, channelSettings: string): JsonObject[] {
  const kept = (optional(list(object)).read(stored) ?? []).filter(
    ({ selector }) => !droppedSelectors.includes(selector as string),
  )
  const settings = ChannelSettings.fromJson(object.read(JSON.parse(channelSettings)))
  return migrateQuickControls(kept.map(QuickControl.fromMap), settings).map((control) => control.toMap())
}

function defaultColor(track: JsonObject): string {
  const index = integer.read(track.index)
  return Track.getPredefinedColorForIndex(((index % 10) + 10) % 10)
}
