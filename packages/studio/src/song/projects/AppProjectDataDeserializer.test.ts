/*
 * Writes a small project with writeProject, reads it back through fromProjectData and compares
 * what arrives. The other tests replace single members of that stored form to show which odd
 * values are tolerated and which fail the whole project. Each call of storeProject builds a new
 * object, so rows don't influence each other.
 */
import { writeProject } from '@quavella/acp/project_management/stored/writeProject'
import { BusChannelId } from '@quavella/qproject/channels/ChannelId'
import { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Project } from '@quavella/qproject/project/Project'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import { encodeJson, type JsonObject } from '@quavella/qutils/json'
import { expect, test } from 'vitest'
import { AppProjectDataDeserializer } from './AppProjectDataDeserializer.ts'

const listed = Project.empty.copy({ id: 'p', title: 'Song' })
const read = (stored: JsonObject) => AppProjectDataDeserializer.fromProjectData(listed, stored)
/**
 * Channel settings are JSON text inside the JSON, and both lists must be there, even when empty.
 */
const channel = (more: JsonObject = {}) => encodeJson({ fx: [], sends: [], ...more })

/** A project as the service keeps it. */
function storeProject(): JsonObject {
  const region = NoteRegion.empty().copy({ noteData: NoteData.unloaded('d', 's'), startBeat: 4, length: 8 })
  const buses = [0, 1].map((index) => new MixerChannelState({ id: new BusChannelId(index) }))
  const song = Project.empty
    .copy({ ownBpm: 90, pickup: 1, buses })
    .addTrack('a', TrackType.drums, 'Beat', { color: 'predefined:3' })
  const track = song.getTrack('a')?.addRegion(region)
  if (!track) throw new Error('No track')
  // The way through text leaves plain JSON values, as they would come from the service.
  return JSON.parse(encodeJson(writeProject(song.modifyTrack(track))))
}

/**
 * Replaces members of the track 'a' and keeps the rest of the project valid, so a result depends
 * on the change alone.
 */
const withTrack = (more: JsonObject): JsonObject => {
  const stored = storeProject()
  const { a } = stored.tracks as { a: JsonObject }
  return { ...stored, tracks: { a: { ...a, ...more } } }
}

test('a listed project shows its tracks and regions under its own name', () => {
  const project = read(storeProject())
  expect(project).toMatchObject({ id: 'p', title: 'Song', bpm: 90, pickup: 1, buses: { length: 2 } })
  expect(project.getTrack('a')).toMatchObject({ name: 'Beat', color: 'predefined:3' })
  expect(project.trackRegions).toMatchObject([{ startBeat: 4, length: 8, data: { serverId: 's' } }])
})

test.each([null, undefined])(
  'content that is not on the service yet has its place (server_id: %s)',
  (server_id) => {
    // For null the member is written as null; for undefined it is left out entirely. The key 'd'
    // must stay, because the region names its content by it.
    const datas = { d: { type: 'note', ...(server_id === null && { server_id }) } }
    const [region] = read({ ...storeProject(), datas }).trackRegions
    expect(region).toMatchObject({ startBeat: 4, length: 8, data: { id: 'd', serverId: undefined } })
  },
)

test('odd values are read as far as they go', () => {
  // Key 2 is missing, so the bus under 3 is not reached and two remain.
  const buses = encodeJson({ 0: channel(), 1: channel(), 3: channel() })
  // Without master_track the reader turns to the project's own channel_settings.
  const { datas, master_track: _, ...rest } = storeProject()
  const project = read({
    ...rest,
    buses,
    datas: { ...(datas as JsonObject), v: { type: 'video', server_id: 'x' } },
    template_kind: 'unheard of',
    channel_settings: channel({ volume: -6, soloed: true, sends: [{ volume: -3 }, { volume: -9 }] }),
  })
  expect(project.buses).toHaveLength(2)
  expect(project.templateKind).toBe('standard')
  // The stored soloed is true, but only the number 1 counts as on.
  expect(project.masterTrack).toMatchObject({
    mixerChannelState: { volume: { value: -6 }, soloed: false, sends: [{ value: -3 }, { value: -9 }] },
    trackPreset: { id: '' },
  })
})

// Only the first row yields an instrument. A null patch is read like an empty one, and
// patch_siparams is then not needed.
test.each([
  ['lead.s78', { patch_siparams: { cutoff: 0.5 } }, 0.5],
  ['', {}, undefined],
  [null, {}, undefined],
])('the instrument of the patch %j', (patch, more, cutoff) => {
  const instrument = read(withTrack({ patch, ...more })).getTrack('a')?.softwareInstrumentState
  expect(instrument?.paramStates.get('softinstparam.cutoff')?.value).toBe(cutoff)
})

// Each row takes away something for which the reader has no fallback: a required list, the content
// that a region names, or the text of the buses.
test.each([
  ['a channel without sends', withTrack({ channel_settings: '{"fx":[]}' })],
  ['a region without its content', { ...storeProject(), datas: {} }],
  ['no buses', { ...storeProject(), buses: null }],
])('a project with %s cannot be shown', (_, stored) => {
  expect(() => read(stored)).toThrow()
})
