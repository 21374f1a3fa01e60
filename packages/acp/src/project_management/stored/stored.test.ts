/*
 * Checks that projects survive the way between memory and their stored JSON. The first tests hand
 * small stored objects to `read`, which migrates and then reads them, and look at the defaults,
 * repairs and refusals that come out. The later ones build projects by performing commands on a
 * store, pass them through `write` and `read`, and compare the two sides. The builders for tracks
 * and regions give plain members, and a test overrides those that it is about. Several tests lean
 * on fixed ids, such as region `r`, content `d` and track `a`, so a change of these reaches far.
 */
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import type { Command } from '@quavella/freedux/Command'
import { Automation } from '@quavella/qproject/automation/Automation'
import { BusChannelId } from '@quavella/qproject/channels/ChannelId'
import { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Project } from '@quavella/qproject/project/Project'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { partition } from '@quavella/qutils/iterables'
import { encodeJson, isObject, type JsonObject } from '@quavella/qutils/json'
import { ignored } from '@quavella/qutils/promises'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { contentForms } from '../../testing/journalForms.ts'
import { SetProject } from '../commands/projectCommands.ts'
import '../../testing/quietLog.ts'
import { describe, expect, test } from 'vitest'
import { FxDefinitionsState } from '../../fx_registry/FxDefinitionsState.ts'
import { SoftwareInstrumentDefinitionsState } from '../../instrument_registry/SoftwareInstrumentDefinitionsState.ts'
import { createProjectStore, projectOf } from '../../testing/projectStore.ts'
import { SetProjectData } from '../commands/SetProjectData.ts'
import { ProjectManagementSlice } from '../ProjectManagementSlice.ts'
import { migrateProject } from './migrateProject.ts'
import { readProject } from './readProject.ts'
import { writeProject } from './writeProject.ts'

/**
 * Both registries are empty, so no effect or instrument that a test expects can come from a
 * registered definition.
 */
const registries = {
  fxDefinitions: FxDefinitionsState.empty,
  instrumentDefinitions: SoftwareInstrumentDefinitionsState.empty,
}
/**
 * Runs both steps in one call, so a refusal by the migration and one by the reader look alike to a
 * test.
 */
const read = (stored: JsonObject, base = Project.empty) =>
  readProject(base, migrateProject(stored), registries)
/**
 * Parsing the text again gives plain objects that share nothing with the project, so a comparison
 * sees what a store would hold and not live instances.
 */
const write = (project: Project): JsonObject => JSON.parse(encodeJson(writeProject(project)))

/**
 * `more` is spread last, so it can replace a default as well as add the members of one kind of
 * region.
 */
const region = (more: JsonObject = {}): JsonObject => ({
  v: 1,
  id: 'r',
  data_id: 'd',
  start_beat: 0,
  length: 4,
  name: '',
  muted: false,
  ...more,
})
const audioRegion = region({ data_start: 0, data_end: 2, fade_in_beats: 0, fade_out_beats: 0 })
/**
 * The channel settings are a text that holds JSON, not a nested object, and overrides have to keep
 * to that.
 */
const track = (more: JsonObject = {}): JsonObject => ({
  name: 'Loops',
  instrument_type: 't',
  audio_regions: {},
  note_regions: {},
  channel_settings: '[]',
  index: 0,
  ...more,
})

describe('an old project', () => {
  test('with nothing in it gets a reverb, a master and defaults', () => {
    const empty = read({})
    // A missing tempo becomes 120 that counts as chosen, whereas a stored tempo of 0 or -90,
    // tested further down, becomes 120 that is still a default.
    expect(empty).toMatchObject({ bpm: 120, isBpmDefault: false, pickup: 0, templateKind: 'standard' })
    // `toMatchObject` compares the lengths of arrays, so this also proves that there is one bus
    // with one effect.
    expect(empty.buses.map(({ inserts }) => inserts)).toMatchObject([
      [{ name: 'convolverfx', params: { size: 5 } }],
    ])
    expect(empty.masterTrack.mixerChannelState.inserts).toMatchObject([{ name: 'volumefx' }])
  })

  test('finds its content under the ids that its regions name', () => {
    const words = { ...audioRegion, transcript_client_id: 'w' }
    // `datas` has no entry for either id. The region's own references have to be enough to make
    // content that is still to be loaded.
    const old = read({ tracks: { a: track({ audio_regions: { r: words } }) }, datas: {} })
    const [found] = old.audioRegions
    expect(found?.audioData).toMatchObject({ id: 'd', serverId: 'd', isLoading: true })
    expect(found?.transcript).toMatchObject({ id: 'w', serverId: 'w' })
  })

  // Without a colour the index picks one of the predefined ones, and the results fit a remainder
  // by 10 that is kept from going negative: 13 gives 3 and -1 gives 9. An empty text counts as no
  // colour, while a stored colour wins over the index.
  test.each([
    [13, undefined, 'predefined:3'],
    [-1, '', 'predefined:9'],
    [0, 'predefined:5', 'predefined:5'],
  ])('colours track %i, of colour %s, with %s', (index, color, expected) => {
    // An undefined colour is left out altogether, because stored JSON can lack a member but cannot
    // hold undefined.
    const colours = { index, ...(color !== undefined && { color }) }
    expect(read({ tracks: { a: track(colours) } }).getTrack('a')?.color).toBe(expected)
  })

  test('has no instrument without a patch, and names no preset then', () => {
    // Track `a` lacks the patch id and track `b` has null for it. Both must end with the same
    // empty preset id.
    const old = read({ tracks: { a: track({ instrument_type: 'd' }), b: track({ patch_id: null }) } })
    expect(old.tracks.values.map(({ trackPreset }) => trackPreset.id)).toEqual(['', ''])
    expect(old.getTrack('a')?.softwareInstrumentState).toBeUndefined()
  })

  test('plays patches of the sampler that do not say so, with defaults for null', () => {
    // Nothing here names an engine, so the reader has to conclude it from the patch. The null for
    // `attack` must not make the reading fail.
    const patch = { patch: 'http://o/user-assets/si/v2/piano1/piano1', patch_siparams: { attack: null } }
    const piano = read({ tracks: { a: track({ instrument_type: 'k', patch_id: 'p', ...patch }) } })
    expect(piano.getTrack('a')?.softwareInstrumentState?.profile).toMatchObject({
      engine: { id: 'sampler1' },
      instrumentId: 'piano1',
    })
  })

  test('loses quick controls that every track has', () => {
    const controls = ['channelparam.pan', 'softinstparam.cutoff'].map((selector) => ({ name: 'n', selector }))
    // The fallback to an empty object lets a missing track fail at the expectation below instead
    // of at the destructuring.
    const { trackPreset } = read({ tracks: { a: track({ quick_controls: controls }) } }).getTrack('a') ?? {}
    expect(trackPreset?.quickControls.map(({ selector }) => selector.key)).toEqual(['softinstparam.cutoff'])
  })

  // The last case differs from the test with empty `datas` above: there the entry is absent and
  // the content counts as loading, here an entry exists but is of an unknown kind, and the region
  // is refused.
  test.each([
    ['a number for a text', { key: null }, 'Not a text'],
    ['settings of a newer version', { channel_settings: '{"v":2}' }, 'Old app version, please reload'],
    ['an unknown kind of track', { tracks: { a: track({ instrument_type: 'x' }) } }, 'Not a track type: x'],
    [
      'a region without its content',
      { tracks: { a: track({ audio_regions: { r: audioRegion } }) }, datas: { d: { type: 'image' } } },
      'data missing: d',
    ],
  ])('is refused with %s', (_, stored, message) => {
    // A text given to `toThrow` may stand anywhere in the message, so the path in front of it need
    // not be repeated in the table.
    expect(() => read(stored)).toThrow(message)
  })
})

test('a project opens without regions, and without a pickup, that lie out of reach', () => {
  // The far region starts at -1e12 and is 1e12 long, so it would end at beat 0. Its end alone
  // looks harmless, and the start has to be checked too.
  const regions = { near: audioRegion, far: { ...audioRegion, id: 'far', start_beat: -1e12, length: 1e12 } }
  const opened = read({ tracks: { a: track({ audio_regions: regions }) }, pickup: 2 ** 52 })
  expect(opened.audioRegions.map(({ id }) => id)).toEqual(['r'])
  expect(opened.pickup).toBe(0)
  // `toBe` asks for the very same project: a pickup out of reach is turned down without making a
  // copy.
  expect(opened.setPickup(-(2 ** 52))).toBe(opened)
})

test('a stored project takes the place of the content, not of the identity', async () => {
  const store = await createProjectStore()
  const set = (projectData: string) =>
    store.perform(new SetProjectData({ projectId: 'x', projectData, dataFormat: 3 }), 'persist')
  // The command names project `x`, yet the id stays empty afterwards. Null for the track groups
  // must pass as having none.
  await set('{"bpm": 95, "trackGroups": null}')
  expect(projectOf(store)).toMatchObject({ id: '', bpm: 95 })
  const before = projectOf(store)
  // The text is valid JSON but no object, so this refusal comes after parsing. The identity check
  // below shows that a failed command leaves the open project untouched.
  await expect(set('null')).rejects.toThrow('Not an object')
  expect(projectOf(store)).toBe(before)
})

/** A project of everything that commands can make, as other clients write them. */
async function editProject(): Promise<Project> {
  const store = await createProjectStore()
  const marshaller = new CombinedMarshaller(new ProjectManagementSlice().marshallers)
  const channelId = { type: 'track', id: 'a' }
  const data = { clientId: 'd', serverId: 's', ancestor: { loop_id: 'l' } }
  const place = { startBeat: 4, length: 8, fadeInBeats: 1, fadeOutBeats: 0, name: 'Take', muted: false }
  const add = { userInitiated: true, transcriptVisible: true }
  // The order counts: tracks come before their presets, regions, effects and automation, and the
  // group comes before the track that joins it.
  const commands: JsonObject[] = [
    { type: 'SetBpm', newBpm: 97.5 },
    { type: 'SetKey', newKey: 'Am' },
    { type: 'SetPickup', newPickup: 1 },
    { type: 'SetTimeSignature', timeSignature: '3/4' },
    { type: 'SetMasteringPreference', masteringType: 'live', masteringFxPreset: 'soft' },
    { type: 'AddTrack', trackId: 'a', name: 'Loops', typeCode: 't', color: 'predefined:3', ...add },
    { type: 'AddTrack', trackId: '7', name: 'Lead', typeCode: 'k', color: '#123456', index: 0, ...add },
    {
      type: 'SetTrackPreset',
      trackId: '7',
      bundled: false,
      preserveSoloMutePanVolume: false,
      preset: {
        v: 1,
        id: 'p',
        displayName: 'Warm',
        url: 'lead.s78',
        channelSettings: { v: 1, volume: -3, pan: 0.25, fx: [{ name: 'chorusfx' }] },
        quickControls: [{ name: 'Tone', selector: 'softinstparam.cutoff' }],
      },
    },
    {
      type: 'AddAudioRegion',
      trackId: 'a',
      regionId: 'r',
      dataStart: 0.5,
      dataEnd: 1,
      ...place,
      data: { ...data, blob: { duration: 0, frames: 0, sampleRate: 0, numberOfChannels: 0 } },
      transcript: { clientId: 'w' },
    },
    {
      type: 'AddNoteRegion',
      trackId: '7',
      regionId: 'n',
      dataStartBeat: 0,
      dataEndBeat: 4,
      ...place,
      noteData: { clientId: 'm' },
      regionMetadata: [{ version: '1', type: 'NoteTempo', note_tempo: 'eighth' }],
    },
    { type: 'AddChannelFx', fxId: 'f', fxName: 'chorusfx', channelId },
    { type: 'SetParam', channelId, path: 'channelparam.send0', value: -6 },
    { type: 'AddTrackGroup', trackGroupId: 'g', index: 0, name: 'Band', trackGroupType: 'lead' },
    { type: 'AddTrackToTrackGroup', trackGroupId: 'g', trackId: 'a' },
    { type: 'AddPart', partId: 'v', name: 'One', startBeat: 0, length: 16, songPartType: 'Verse' },
  ]
  // The automation goes through its own class first, so the command carries the form that `toJson`
  // writes and not this shorthand.
  const automation = { path: 'channelparam.volume', points: { 9: { id: 9, beat: 1, value: -3 } } }
  const lane = { type: 'SetAutomation', trackId: 'a', automation: Automation.fromJson(automation).toJson() }
  // One command is awaited before the next begins, since later ones work on what earlier ones have
  // made.
  for (const command of marshaller.unmarshal([...commands, lane])) await store.perform(command, 'persist')
  // The bus is put in by `copy` and not by a command. Its effect has the id `x`, by which a later
  // test tells it from the reverb that a project gets by default.
  const reverb = new FxInfo({ id: 'x', name: 'roomfx', params: SortedMap.empty })
  const bus = new MixerChannelState({ id: new BusChannelId(0), inserts: [reverb] })
  return projectOf(store).copy({ buses: [bus] })
}

test('a project without a tempo of its own still has none when it comes back, or when it was none', () => {
  // The empty project is stored with its default flag, while the other two have only a tempo that
  // is not positive. All three must read alike.
  for (const stored of [write(Project.empty), { bpm: 0 }, { bpm: -90 }]) {
    expect(read(stored)).toMatchObject({ bpm: 120, isBpmDefault: true })
  }
})

test('a project built by edits alone comes back from its stored form', async () => {
  const project = await editProject()
  const stored = write(project)
  // A form that is already the present one has to pass the migration unchanged.
  expect(migrateProject(stored)).toEqual(stored)
  const loaded = read(stored)
  // The reader completes effects with their defaults.
  expect(write(loaded)).toEqual(write(read(write(loaded))))
  // The buses are compared apart, by the effect's id alone, because reading may add parameters to
  // a reverb that was made with none.
  const { buses: _, ...fields } = { ...project }
  expect(loaded).toMatchObject({ ...fields, buses: [{ inserts: [{ id: 'x' }] }] })
})

/** The texts, numbers and flags of a song, its tracks and regions. */
const plainFields = (song: Project) =>
  [song, ...song.tracks.values, ...song.trackRegions].map((part) =>
    Object.fromEntries(
      Object.entries(part).filter(([, value]) => /string|number|boolean/.test(typeof value)),
    ),
  )

test.each([
  ['sound', 't'],
  ['notes', 'k'],
  ['a video', 'f'],
])('whatever an edit sets is stored, in a song with %s', async (_, typeCode) => {
  const store = await createProjectStore()
  const marshaller = new CombinedMarshaller(new ProjectManagementSlice().marshallers)
  /** Whatever region it is about, it finds this one. */
  const perform = async (form: JsonObject) => {
    // A form that names a region is sent to track `a`, and a list of regions is replaced by `r`.
    // Forms without these members stay as they are.
    const place = { ...(form.regionId && { trackId: 'a' }), ...(form.regionIds && { regionIds: ['r'] }) }
    const [command] = marshaller.unmarshal([{ ...form, ...place }]) as [Command<unknown>]
    // A form that does not suit this kind of track may fail, and that is let pass. The count of
    // changes at the end keeps the test from succeeding with nothing done.
    await ignored(store.perform(command, 'persist'))
  }
  const track = { trackId: 'a', name: '', typeCode, userInitiated: true, transcriptVisible: false }
  await perform({ ...track, type: 'AddTrack' })
  // Additions are performed first and build up in one song, so that the other forms find something
  // to change.
  const [additions, others] = partition(contentForms, ({ type }) => String(type).startsWith('Add'))
  for (const form of additions) await perform(form)
  const song = projectOf(store)
  let changes = 0
  for (const form of others) {
    // Each edit starts from the same song again, so one edit can neither hide nor prepare another.
    await store.perform(new SetProject(song), 'persist')
    await perform(form)
    const edited = projectOf(store)
    // Compares identity, not content: an edit counts as soon as the store holds another project
    // object.
    if (edited !== song) changes++
    // The second argument of `expect` is shown on failure and names the form whose edit was lost.
    expect(plainFields(read(write(edited))), encodeJson(form)).toMatchObject(plainFields(edited))
  }
  expect(changes).toBeGreaterThan(others.length / 2)
})

test('a stored project of a newer form is refused, not read as an old one', async () => {
  // Only the form number differs from a project that would open, so the refusal can have no other
  // cause.
  const newer = { ...write(await editProject()), form: 2 }
  expect(() => read(newer)).toThrow('form: Bad version, please reload 2')
})

/** The project once for each of its members, which then has a value of another kind; with the member's path. */
function* breakEach(json: JsonObject): Generator<[path: string, broken: JsonObject]> {
  // For `{a: {b: 1}}` this yields `a` with `{a: 7}`, and then `a.b` with `{a: {b: {not: 'it'}}}`.
  // Each result has one broken member, and the spread leaves the original as it was.
  for (const [name, member] of Object.entries(json)) {
    const isNested = typeof member === 'object' && member !== null
    yield [name, { ...json, [name]: isNested ? 7 : { not: 'it' } }]
    if (!isObject(member)) continue
    for (const [path, broken] of breakEach(member)) yield [`${name}.${path}`, { ...json, [name]: broken }]
  }
}

test('a stored project that does not open says which of its members is broken', async () => {
  // Without its form number the same project is taken for an old one, so both ways of reading are
  // put to the test.
  const { form: _, ...old } = write(await editProject())
  const refusals = [...breakEach({ ...old, form: 1 }), ...breakEach(old)].flatMap(([path, broken]) => {
    try {
      read(broken)
      // Some members may hold a wrong value and the project still opens. The empty list drops them
      // from the refusals.
      return []
    } catch (error) {
      return [[path, String(error)] as const]
    }
  })
  // Guards against a reader that accepts nearly everything, which would leave the checks below
  // with little to look at.
  expect(refusals.length).toBeGreaterThan(100)
  expect(refusals).toContainEqual(['tracks.a.audio_regions.r.start_beat', expect.anything()])
  // Where content is of an unknown kind, only the region that lacks it shows.
  const elsewhere = refusals.filter(([path, message]) => !message.startsWith(`TypeError: ${path}`))
  // The set merges the two rounds, with and without the form number, as both give these paths.
  expect(new Set(elsewhere.map(([path]) => path))).toEqual(new Set(['datas.d.type', 'datas.m.type']))
  // Content `m` comes first because `datas` keeps the order in which tracks were written, and
  // track `7` precedes `a`.
  expect(elsewhere[0]?.[1]).toBe('TypeError: tracks.7.note_regions.n.data_id: data missing: m')
})

test('regions keep what each of them knows of its content, even under the same id', () => {
  const regions = { r: audioRegion, s: { ...audioRegion, id: 's' } }
  const old = read({ tracks: { a: track({ audio_regions: regions }) }, datas: { d: { type: 'audio' } } })
  const [uploaded, waiting] = old.audioRegions as [AudioRegion, AudioRegion]
  // A third piece of content with the id `d`, this time notes, so that the same id also meets
  // across kinds.
  const notes = NoteRegion.empty().copy({ noteData: NoteData.unloaded('d') })
  // One region learns a server id and the other gets a blob of 480 frames at 48,000 a second,
  // which is the 0.01 seconds expected below.
  const project = old
    .modifyRegion(uploaded.setData(uploaded.audioData.setServerId('u')))
    .modifyRegion(waiting.setData(waiting.audioData.copy({ blob: BufferAudioBlob.create(480, 1, 48_000) })))
    .modifyTrack(new Track({ id: 'n', type: TrackType.drums }).addRegion(notes))
  const loaded = read(write(project))
  expect(loaded.trackRegions.map(({ data }) => data)).toMatchObject([
    { id: 'd', serverId: 'u', duration: 0 },
    { id: 'd', serverId: undefined, duration: 0.01 },
    { id: 'd', isLoading: true },
  ])
  // Writing again must give the same keys, although all three pieces come back with the plain id
  // `d`.
  expect(write(loaded)).toEqual(write(project))
})
