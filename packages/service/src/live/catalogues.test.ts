/*
 * Runs whole clients against one started service and checks what the preset and loop catalogues
 * bring into a song: samples, audio loops, note loops and a user's own presets. Members sign in,
 * open a song made directly on the service, edit through their store, and the tests then wait
 * until state on the same or another device fits. Addresses live in the shared, mutable Origins,
 * so a test that swaps them affects whatever runs after it until they are set back. Files that
 * should outlive a client are kept in a MemoryFiles, which is handed from one run to the next.
 */
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { type LoopPlace, LoopsController } from '@quavella/acp/loops/LoopsController'
import { LoopsState } from '@quavella/acp/loops/LoopsState'
import { PresetsController } from '@quavella/acp/presets/PresetSlice'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import {
  LoadProject,
  SetBpm,
  SetKey,
  SetPickup,
} from '@quavella/acp/project_management/commands/projectCommands'
import { keyMapDataOf } from '@quavella/acp/sampler/sampledTracks'
import { SetUser } from '@quavella/acp/user/UserState'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import { Origins } from '@quavella/qapirequest/Origins'
import { answerFrom } from '@quavella/qapirequest/testing/answerFrom'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { type AudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { TrackType } from '@quavella/qproject/TrackType'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { Member } from '../testing/Member.ts'
import { TestProcess } from '../testing/TestProcess.ts'

const service = new TestProcess()
type Person = Awaited<ReturnType<TestProcess['signIn']>>
let ada: Person
let ben: Person
beforeAll(async () => {
  await service.start()
  // The port is read after start, and the addresses are set before the first sign-in.
  Origins.web = Origins.storage = `http://localhost:${service.port}`
  ada = await service.signIn('ada')
  ben = await service.signIn('ben')
})
beforeEach(() => {
  // Some tests point static at a server of their own. Deriving it anew from web before each test
  // undoes that, provided web itself has been put back.
  Origins.static = `${Origins.web}/static`
})
afterAll(() => service.close())

/** A song of both. */
function createSong(): string {
  // The song is made on the service without a client, and its fresh id keeps the tests from seeing
  // each other's tracks.
  const projectId = createUuid()
  service.projects.create(projectId, 'Song', ada.user)
  service.projects.join(projectId, ben.user.id, '')
  return projectId
}

/**
 * Resolves only when both catalogues are there. The default preset and the loops are looked up
 * without waiting later on, and those lookups throw on an empty catalogue.
 */
async function open(person: Person, song: string): Promise<Member> {
  const member = await Member.signIn(person, service.port)
  await member.open(song)
  await member.until(() => presetsOf(member).viewHasBeenLoaded && loopsOf(member).length > 0)
  return member
}

/**
 * Both read the state of the moment, so a waiting condition has to call them again each time
 * instead of keeping a result.
 */
const presetsOf = (member: Member) => member.store.get(PresetsState)
const loopsOf = (member: Member) => member.store.get(LoopsState).loops.values

/** Files of the samples that a track can play, and of those that it still lacks. */
function samplesOf(member: Member, trackId: string) {
  // Without the track or its key map the list is empty. Object.groupBy creates only groups that
  // occur, so an undefined 'missing' means that nothing is missing.
  const track = member.project.tracks.get(trackId)
  const blobs = [...((track && keyMapDataOf(track))?.sampleAudioBlobs ?? [])]
  return Object.groupBy(blobs, ([, { isPlayable }]) => (isPlayable ? 'here' : 'missing'))
}
/**
 * Asks for 'here' as well, since a track without a key map has no 'missing' either. No samples
 * give false, two playable and one not give false, three playable give true.
 */
const canPlay = (member: Member, trackId: string) => {
  const { here, missing } = samplesOf(member, trackId)
  return here !== undefined && missing === undefined
}

/**
 * Resolves once the track is added, which can be before its samples are there, so callers wait for
 * canPlay. The id is made here to let them find the track on any device.
 */
async function addDrums(member: Member): Promise<string> {
  const trackId = createUuid()
  const preset = presetsOf(member).getDefaultForTrackType(TrackType.drums)
  if (!preset) throw new Error('The catalogue has no drums')
  await member.store.perform(new AddTrack('Drums', preset, TrackType.drums, { trackId }), 'persist', 'Add')
  return trackId
}

test('an instrument sounds on all devices, and at once again after undo and redo', async () => {
  const song = createSong()
  const [hers, his] = await Promise.all([open(ada, song), open(ben, song)])
  const drums = await addDrums(hers)
  await Promise.all([hers, his].map((member) => member.until(() => canPlay(member, drums))))
  await hers.store.perform(new Undo(), 'persist', 'Undo')
  expect(hers.project.tracks.size).toBe(0)
  await hers.store.perform(new Redo(), 'persist', 'Redo')
  // Checked straight after the redo, without waiting, so samples that had to be fetched again
  // would fail here.
  expect(canPlay(hers, drums)).toBe(true)
  await Promise.all([hers.close(), his.close()])
})

test('a device that has an instrument of before gets its new recordings once, and plays what it has offline', async () => {
  const song = createSong()
  const files = new MemoryFiles()
  const storage = files.getProjectStorageManager(song).getFileStorage('instrument')
  const first = await Member.signIn(ada, service.port, undefined, files)
  await first.open(song)
  await first.until(() => presetsOf(first).viewHasBeenLoaded)
  const drums = await addDrums(first)
  await first.until(() => canPlay(first, drums))
  const keys = await storage.listKeys()
  const mapKey = keys.find((key) => `${key}`.endsWith('keymap_l_single.json'))
  const soundKey = keys.find((key) => `${key}`.endsWith('.ogg'))
  if (!(mapKey && soundKey)) throw new Error('Nothing was kept')
  const [map, sound] = [await storage.read(mapKey), await storage.read(soundKey)]
  // Closing earlier could leave the added track unsent, and the runs below open this song again
  // for its drums.
  await first.until(() => first.history.unacknowledged.length === 0)
  await first.close()

  // Makes the kept files differ from the served ones: the first number in "sizes" becomes 9, so
  // "120,80" would turn into "9,80", and the recording shrinks to nine characters.
  await storage.write(mapKey, new Blob([`${await map?.text()}`.replace(/"sizes":"\d+/, '"sizes":"9')]))
  await storage.write(soundKey, new Blob([`${await sound?.text()}`.slice(0, 9)]))
  const second = await Member.signIn(ada, service.port, undefined, files.reopen())
  await second.open(song)
  await second.until(() => canPlay(second, drums))
  const renewed = await storage.read(soundKey)
  // The full size shows that the stub was replaced, not merely accepted as playable.
  expect(renewed?.size).toBe(sound?.size)
  await second.close()

  const next = await Member.signIn(ada, service.port, undefined, files.reopen())
  await next.open(song)
  await next.until(() => canPlay(next, drums))
  // Compares by identity, so a new Blob with equal bytes would not do: this run must leave the
  // kept recording alone.
  expect(await storage.read(soundKey)).toBe(renewed)
  await next.close()

  const { web } = Origins
  const isDown = await answerFrom((_, response) => response.writeHead(503).end())
  // Never answers, whereas the server above refuses at once. A client that waits for the network
  // to fail before it turns to its own files would get stuck on this one.
  const hangs = await answerFrom(() => {})
  for (const network of [isDown, hangs]) {
    const third = await Member.signIn(ada, service.port, undefined, files.reopen())
    await third.open(createSong())
    await third.until(() => presetsOf(third).viewHasBeenLoaded)
    // Switched only after the presets have loaded and before the drums are added, so the samples
    // for this new song have to come from the device.
    Origins.web = Origins.static = network
    const others = await addDrums(third)
    await third.until(() => canPlay(third, others))
    // The next round signs in through web, and beforeEach derives static from it. Static itself
    // keeps the failing address until then.
    Origins.web = web
    await third.close()
  }
})

/**
 * Tells a sample that was given up from one still on its way. The defaults let it take an absent
 * entry, for which it is false.
 */
const isLost = ([, blob]: [file?: string, blob?: AudioBlob] = []) =>
  blob instanceof NonLoadedAudioBlob && blob.failedLoading

test('files that are missing keep no others back', async () => {
  // Key maps are passed on with one more sample, whose file does not exist. Any sound asked for
  // here gets a 404, so those that do play must come from another address. The fetch goes to web,
  // since static would lead back to this server.
  Origins.static = await answerFrom(async ({ url = '' }, response) => {
    if (!url.endsWith('.json')) return response.writeHead(404).end()
    const keyMap = await (await fetch(`${Origins.web}/static${url}`)).json()
    keyMap.samples.push({ ...keyMap.samples[0], name: 'gone', file: 'gone.ogg' })
    return response.end(JSON.stringify(keyMap))
  })
  const hers = await open(ada, createSong())
  const drums = await addDrums(hers)
  // At first other samples may be missing too. Only when one is left is the first entry sure to be
  // the one to check.
  await hers.until(() => samplesOf(hers, drums).missing?.length === 1)
  await hers.until(() => isLost(samplesOf(hers, drums).missing?.[0]))
  expect(samplesOf(hers, drums).missing).toMatchObject([['gone.ogg', {}]])
  await hers.close()
})

const placeAt = (startBeat: number): LoopPlace => ({
  startBeat,
  trackId: createUuid(),
  regionId: createUuid(),
})

/** Adds a loop as the loop browser does. */
async function addLoop(member: Member, loop: Loop1, place = placeAt(0)) {
  const loops = member.platform.getController(LoopsController)
  // Taken off its object, the method loses its this, hence build.call below.
  const build = loop.type === 'midi' ? loops.buildAddNoteLoopCommand : loops.buildAddAudioLoopCommand
  const command = await build.call(loops, loop, member.project, place)
  // Gives the placed track and region, or undefined if the loop could not go there.
  return member.store.perform(command, 'persist', 'Add loop')
}

const findLoop = (member: Member, fits: (loop: Loop1) => boolean): Loop1 => {
  const loop = loopsOf(member).find(fits)
  if (!loop) throw new Error(`The catalogue lacks a loop: ${fits}`)
  return loop
}

test('loops keep their length in any song, and go to it when another one is open by then', async () => {
  const [song, other] = [createSong(), createSong()]
  const [hers, his] = await Promise.all([open(ada, song), open(ben, song)])
  const fit = new SetBpm({ newBpm: 97 }).andThen(new SetPickup({ newPickup: 1 }))
  await hers.store.perform(
    fit.andThen(new SetKey({ newKey: MusicKey.getByShortName('F#m') })),
    'persist',
    'Fit',
  )
  // Picks a loop with a tempo of its own, as its audio has to be stretched to 97 bpm.
  const loop = findLoop(hers, ({ type, bpm, isOneShot }) => type === 'audio' && bpm > 0 && !isOneShot)
  const placed = await addLoop(hers, loop)
  // A loop of 16 beats, for instance, lasts 16 * 60 / 97, or about 9.9 seconds.
  const seconds = (loop.lengthInBeats * 60) / 97
  expect(placed?.region).toMatchObject({ startBeat: 0, length: loop.lengthInBeats, dataEnd: seconds })
  // Twice the length on the same track: the region grows, but dataEnd stays at one pass of the
  // audio.
  const again = { ...placeAt(4), trackId: `${placed?.track.id}`, length: 2 * loop.lengthInBeats }
  expect((await addLoop(hers, loop, again))?.region).toMatchObject({ length: again.length, dataEnd: seconds })
  // A drum track takes no audio loop, so nothing is placed and the song keeps two audio regions.
  expect(await addLoop(hers, loop, { ...placeAt(8), trackId: await addDrums(hers) })).toBeUndefined()
  // Leaves without waiting for the uploads, which must finish while the other song is open for Ben
  // to hear both regions.
  await hers.store.perform(new LoadProject(other), 'persist')

  const audioOf = ({ project }: Member) => project.audioRegions.map(({ audioData }) => audioData)
  await his.until(() => audioOf(his).length === 2 && audioOf(his).every(({ isLoaded }) => isLoaded))
  await hers.open(song)
  await hers.until(() => audioOf(hers).every(({ serverId }) => serverId !== undefined))
  // Both regions share one file on the service. A size of one also rules out an empty list, for
  // which the wait above would end at once.
  expect(new Set(audioOf(hers).map(({ serverId }) => serverId)).size).toBe(1)
  expect(audioOf(his)[0]?.duration).toBeCloseTo(seconds, 3)
  expect(audioOf(his)[0]?.ancestor).toMatchObject({ loopId: loop.id, stretchBpm: 97 })
  await Promise.all([hers.close(), his.close()])
})

test('a loop that is only listened to takes no lasting place on the device', async () => {
  const song = createSong()
  const files = new MemoryFiles()
  const hers = await Member.signIn(ada, service.port, undefined, files)
  await hers.open(song)
  await hers.until(() => presetsOf(hers).viewHasBeenLoaded && loopsOf(hers).length > 0)
  const storage = files.getProjectStorageManager(song).getFileStorage('project')
  const kept = async () => (await storage.listKeys()).filter((key) => `${key}`.endsWith('.ogg')).length
  const loop = findLoop(hers, ({ type }) => type === 'audio')
  await hers.platform.getController(LoopsController).getAudioLoopData(loop, hers.project)
  expect(await kept()).toBe(0)
  await addLoop(hers, loop)
  // Polled because the file may be written after the command is done.
  await expect.poll(kept).toBe(1)
  await hers.close()
})

test("a loop of notes comes in the song's key, with the sound that plays it", async () => {
  const song = createSong()
  const [hers, his] = await Promise.all([open(ada, song), open(ben, song)])
  await hers.store.perform(new SetKey({ newKey: MusicKey.getByShortName('D') }), 'persist', 'Fit')
  const loop = findLoop(hers, ({ type }) => type === 'midi')
  const placed = await addLoop(hers, loop, { ...placeAt(4), length: 3 * loop.lengthInBeats })
  expect(placed?.region).toMatchObject({ startBeat: 4, length: 3 * loop.lengthInBeats })
  const [written] = hers.project.noteRegions
  // Also fails if there is no region at all, so the comparison below cannot pass with undefined on
  // both sides.
  expect(written?.noteData.notes.length).toBeGreaterThan(0)
  await his.until(() => his.project.noteRegions[0]?.noteData.isLoaded === true)
  expect(his.project.noteRegions[0]?.noteData.toJson()).toEqual(written?.noteData.toJson())
  expect(his.project.tracks.values[0]?.trackPreset.id).toBe(placed?.track.trackPreset.id)
  await Promise.all([hers.close(), his.close()])
})

test('two who use one device one after the other see nothing of each other', async () => {
  // A copy, because Object.assign below overwrites it with Ben and then Ada, and the shared ada
  // must stay as she is.
  const session = { ...ada }
  const device = await open(session, createSong())
  const own = () =>
    presetsOf(device)
      .views.getView('user')
      .values.map(({ displayName }) => displayName)
  const preset = presetsOf(device).getDefaultForTrackType(TrackType.vocals)
  if (!preset) throw new Error('The catalogue has no sound for vocals')
  const presets = device.platform.getController(PresetsController)
  await presets.save(preset.copy({ id: createUuid(), displayName: 'My voice' }))
  expect(own()).toEqual(['My voice'])

  await device.store.perform(new SetUser(undefined))
  expect(own()).toEqual([])
  // The session has to hold the new person before become runs for that id.
  Object.assign(session, ben)
  await device.become(ben.user.id)
  await presets.save(preset.copy({ id: createUuid(), displayName: 'His voice' }))
  const seen: string[][] = []
  const subscription = device.store.stateStream(PresetsState).subscribe(() => seen.push(own()))
  Object.assign(session, ada)
  await device.become(ada.user.id)
  await device.until(() => own().length > 0)
  subscription.unsubscribe()
  // The exact list rules out any state in between that shows Ben's preset to Ada or both together:
  // his, then nothing, then hers.
  expect(seen).toEqual([['His voice'], [], ['My voice']])
  await presets.delete(presetsOf(device).views.getView('user').keys[0] ?? '')
  expect(own()).toEqual([])
  await device.close()
})
