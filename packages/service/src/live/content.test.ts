/*
 * Follows recordings, notes, imported files, transcripts, videos and rendered tracks from the
 * device that makes them to the one that should hear them, while connections break, apps close and
 * the service dies. Web and storage traffic of the clients goes through a proxy whose list of
 * faults decides what happens to each request. Helpers add content in one edit and return its
 * client-side id, by which the tests look it up on any member. Two waits matter: content is heard
 * when its data is loaded, and shared when its server id is known. Every test has to close its
 * members, and the faults are cleared after each.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { FreezeChecksum } from '@quavella/acp/audio/freezing/FreezeChecksum'
import {
  FreezeState,
  MaterializeTrackFreeze,
  TrackFreezeState,
} from '@quavella/acp/audio/freezing/TrackFreezeState'
import { Undo } from '@quavella/acp/history/historyCommands'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { AddChannelFx2, RemoveChannelFx } from '@quavella/acp/project_management/commands/channelCommands'
import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import {
  AddAudioRegion,
  AddNoteRegion,
  AddVideoRegion,
  SetRegionData,
  SetRegionTranscript,
} from '@quavella/acp/project_management/commands/regionCommands'
import { RemoveTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { ResourceController } from '@quavella/acp/resources/ResourceSlice'
import { AudioFileImportController } from '@quavella/acp/user_audio/AudioFileImportController'
import { WavWriter } from '@quavella/acp_platform/audio_files/WavWriter'
import { traverseCommand } from '@quavella/freedux/Command'
import { Origins } from '@quavella/qapirequest/Origins'
import { Pitch } from '@quavella/qpitch/Pitch'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Transcript, TranscriptBlob, WordInfo } from '@quavella/qproject/content/Transcript'
import { VideoData } from '@quavella/qproject/content/VideoData'
import { Preset } from '@quavella/qproject/presets/Preset'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { cutAfterRequest, cutBeforeRequest, type Fault, FaultProxy, passOn } from '../testing/FaultProxy.ts'
import type { Member } from '../testing/Member.ts'
import { Phone } from '../testing/Phone.ts'
import { TestProcess } from '../testing/TestProcess.ts'

const service = new TestProcess()
/**
 * Reads the port through a function, since it is not known before the service has started.
 */
const proxy = new FaultProxy(() => service.port)
type Person = Awaited<ReturnType<TestProcess['signIn']>>
let ada: Person
let ben: Person
beforeAll(async () => {
  await service.start()
  Origins.web = await proxy.listen()
  // Storage goes through the proxy too, so faults also strike the transfer of content.
  Origins.storage = Origins.web
  ada = await service.signIn('ada')
  ben = await service.signIn('ben')
})
// Keeps faults that a test left behind, even one that failed, from breaking the next.
afterEach(goOnline)
afterAll(async () => {
  proxy.close()
  await service.close()
})

/**
 * One channel at 48 kHz: two seconds are 96000 samples. The sine repeats about every 126 samples,
 * which is roughly 382 Hz.
 */
const tone = (seconds: number) => {
  const samples = Float32Array.from({ length: seconds * 48000 }, (_, index) => Math.sin(index / 20))
  return new BufferAudioBlob([samples], 48000)
}

/**
 * Each call makes another Phone. A test about a second run on the same device has to keep the
 * object and open it again.
 */
const phoneOf = (person: Person) => new Phone(person, service.port)

const rest = { ...plainRegion, startBeat: 0, length: 4 }

const record = (member: Member, seconds: number): Promise<string> =>
  add(member, new AudioData({ id: createUuid(), blob: tone(seconds) }))

/**
 * Track and region go into one command, so a single undo takes both away. Resolves when the edit
 * is made, also without a connection. The upload goes on by itself, and tests wait for it with
 * isShared.
 */
async function add(member: Member, data: AudioData): Promise<string> {
  const [trackId, regionId] = [createUuid(), createUuid()]
  const region = {
    ...rest,
    trackId,
    regionId,
    data,
    dataStart: 0,
    dataEnd: data.duration,
    transcript: undefined,
  }
  const command = new AddTrack('Take', Preset.empty, TrackType.vocals, { trackId }).andThen(
    new AddAudioRegion(region),
  )
  await member.store.perform(command, 'persist', 'Record')
  return data.id
}

/**
 * The region shows beats 0 to 4 of its data, so notes should start before beat 4.
 */
async function write(member: Member, ...beats: readonly number[]): Promise<string> {
  const notes = beats.map((beat) => new Note({ beat, pitch: Pitch.fromMidi(60), velocity: 1 }))
  const noteData = NoteData.create(createUuid(), undefined, notes)
  const [trackId, regionId] = [createUuid(), createUuid()]
  const region = { ...rest, trackId, regionId, noteData, dataStartBeat: 0, dataEndBeat: 4 }
  const command = new AddTrack('Hook', Preset.empty, TrackType.keyboard, { trackId }).andThen(
    new AddNoteRegion(region),
  )
  await member.store.perform(command, 'persist', 'Write')
  return noteData.id
}

/**
 * Finds content by the id its maker gave it, and gives undefined as long as no region here uses
 * it.
 */
const contentOf = ({ project }: Member, id: string) =>
  project.trackRegions.map(({ data }) => data).find((data) => data.id === id)
/**
 * Content that is unknown here counts as not loaded, so this waits for the edit as well as for the
 * data.
 */
const hears = (member: Member, ...ids: readonly string[]) =>
  member.until(() => ids.every((id) => contentOf(member, id)?.isLoaded))
/**
 * Says more than hears on the maker's side, where a recording is loaded from the start, before
 * anything has been sent.
 */
const isShared = (member: Member, ...ids: readonly string[]) =>
  member.until(() => ids.every((id) => contentOf(member, id)?.serverId !== undefined))

function goOffline() {
  // Each request uses up one fault, so the list is made far longer than any test needs.
  proxy.faults = Array(100_000).fill(cutBeforeRequest)
}
function goOnline() {
  proxy.faults = []
}

/** A song of both. */
function createSong(): string {
  const projectId = createUuid()
  service.projects.create(projectId, 'Song', ada.user)
  service.projects.join(projectId, ben.user.id, '')
  return projectId
}

test('what one records and writes the other hears, over a connection that breaks', async () => {
  const song = createSong()
  const [hers, his] = await Promise.all([phoneOf(ada).open(song), phoneOf(ben).open(song)])
  // Index n stands for the nth request from here, counted from 0, and the holes let theirs pass.
  // Of those set, 3 and 5 are odd and lose the answer after the service has acted, while 8 and 12
  // never reach it.
  proxy.faults = Array(20)
  for (const request of [3, 5, 8, 12])
    proxy.faults[request] = request % 2 ? cutAfterRequest : cutBeforeRequest
  const [take, hook] = [await record(hers, 60), await write(hers, 1, 2.5)]
  await hears(his, take, hook)
  // The frames are compared exactly: 60 * 48000 makes 2880000, so a part lost or sent twice would
  // show.
  expect(contentOf(his, take)).toMatchObject({ duration: 60, blob: { frames: 60 * 48000 } })
  expect((contentOf(his, hook) as NoteData).notes.map(({ beat }) => beat)).toEqual([1, 2.5])
  await Promise.all([isShared(hers, take, hook), isShared(his, take, hook)])
  await Promise.all([hers.close(), his.close()])
})

test('what was made without a connection goes up with the next run of the app, whatever project is open then', async () => {
  const [song, other] = [createSong(), createSong()]
  const phone = phoneOf(ada)
  const hers = await phone.open(song)
  goOffline()
  const [take, hook] = [await record(hers, 2), await write(hers, 3)]
  await wait(300)
  await hers.close()
  goOnline()

  // The same phone opens another project, and Ben must hear the content before the song itself is
  // opened there again. What is still to be sent therefore cannot depend on the open project.
  const elsewhere = await phone.open(other)
  const his = await phoneOf(ben).open(song)
  await hears(his, take, hook)
  await elsewhere.close()

  // Back in the song, her own copy must learn the server id too, though the upload ran while
  // another project was open.
  const again = await phone.open(song)
  await isShared(again, take, hook)
  await isShared(his, take, hook)
  await Promise.all([again.close(), his.close()])
})

test('a project that is closed in the middle of an upload, and a service that is killed, lose nothing', async () => {
  const [song, other] = [createSong(), createSong()]
  const hers = await phoneOf(ada).open(song)
  const his = await phoneOf(ben).open(song)
  // Two minutes are 5760000 samples, enough to be still on their way when the service is killed
  // 100 ms later.
  const take = await record(hers, 120)
  await wait(100)
  await service.kill()
  // The project is left while the service is down, so the upload has neither its project nor its
  // service until the start below. Ben's client stays open all the while and has to find its way
  // back.
  await hers.store.perform(new LoadProject(other), 'persist')
  await service.start()
  await hears(his, take)
  await hers.open(song)
  await Promise.all([isShared(hers, take), isShared(his, take)])
  // Both must name the same file on the service, also after an upload that was begun twice.
  expect(contentOf(hers, take)).toMatchObject({ serverId: contentOf(his, take)?.serverId })
  await Promise.all([hers.close(), his.close()])
})

/** Edits get through, also where the live connection is still on its way. Content does not. */
const cutContent: Fault = async (forward, response) => {
  // Only the paths of the journal and of live collaboration are passed on. A request without a url
  // matches neither and is cut.
  const isOfEdits = /^\/api\/(projectjournals|livecollaboration)\//.test(response.req.url ?? '')
  if (isOfEdits) await passOn(await forward(), response)
  else response.destroy()
}

test('what somebody takes away before it is sent comes back with an undo, though its maker has gone', async () => {
  const [song, other] = [createSong(), createSong()]
  const phone = phoneOf(ada)
  const [hers, his] = await Promise.all([phone.open(song), phoneOf(ben).open(song)])
  proxy.faults = Array(100_000).fill(cutContent)
  const [take, hook] = [await record(hers, 2), await write(hers, 3)]
  // Ben has the regions but not their data, so this checks only that they exist. Waiting with
  // hears would never end here.
  await his.until(() => contentOf(his, take) !== undefined && contentOf(his, hook) !== undefined)
  // Closing before the takes are stored on the phone would leave nothing to send later.
  await expect.poll(() => phone.hasTakes(hers)).toBe(true)
  // The removals form one command, so that one undo brings back both tracks.
  const removals = his.project.tracks.keys.map((trackId) => new RemoveTrack({ trackId }))
  await his.store.perform(
    traverseCommand(removals, (removal) => removal),
    'persist',
    'Remove',
  )
  // Her project must have lost the tracks before she closes. From then on only what the phone has
  // stored can bring the content back.
  await hers.until(() => hers.project.tracks.size === 0)
  await hers.close()
  goOnline()

  await his.store.perform(new Undo(), 'persist', 'Undo')
  // The undo alone does not bring the data. It comes from her phone, which now has a different
  // project open.
  const elsewhere = await phone.open(other)
  await hears(his, take, hook)
  await Promise.all([elsewhere.close(), his.close()])
})

test('a file is taken in as often as the user likes, and goes to the others', async () => {
  const song = createSong()
  const [hers, his] = await Promise.all([phoneOf(ada).open(song), phoneOf(ben).open(song)])
  const files = hers.platform.getController(AudioFileImportController)
  const wav = WavWriter.encode(tone(3))
  // The same bytes twice must give two contents with ids of their own, or contentOf would find
  // only the first.
  const imported = [await files.importAudioFile(wav, 'wav'), await files.importAudioFile(wav, 'wav')]
  const ids = await Promise.all(imported.map((data) => add(hers, data)))
  expect(new Set(ids).size).toBe(2)
  await hears(his, ...ids)
  expect(contentOf(his, `${ids[1]}`)).toMatchObject({ duration: 3 })
  await Promise.all([hers.close(), his.close()])
})

test('audio is found also when its place on the service is wrong', async () => {
  const song = createSong()
  const hers = await phoneOf(ada).open(song)
  const take = await record(hers, 2)
  await isShared(hers, take)
  // The casts hold because the song has exactly one recording on one track.
  const [{ id: regionId }] = hers.project.audioRegions as [AudioRegion]
  const [trackId] = hers.project.tracks.keys as [string]
  // Keeps the client id but names a server id that does not exist, so the audio can be found only
  // by the former.
  const data = AudioData.unloaded(take, 'gone')
  const command = new SetRegionData({ trackId, regionId, data, ignoreOnClientIdMismatch: false })
  await hers.store.perform(command, 'persist', 'Break')
  // Ben must get the changed region when he opens the song, so the edit has to be on the service
  // first.
  await hers.until(() => hers.history.unacknowledged.length === 0)
  const his = await phoneOf(ben).open(song)
  await hears(his, take)
  await Promise.all([hers.close(), his.close()])
})

test('recordings that the service has lost or damaged are soon given up, and back with the connection', async () => {
  const song = createSong()
  const hers = await phoneOf(ada).open(song)
  const takes = [await record(hers, 2), await record(hers, 2), await record(hers, 2)]
  await isShared(hers, ...takes)
  await hers.until(() => hers.history.unacknowledged.length === 0)
  // Read while the project is open, since they name the files on the service's disk that are
  // spoiled below.
  const serverIds = takes.map((id) => contentOf(hers, id)?.serverId ?? '')
  await hers.close()
  const files = serverIds.map((id) => join(service.folder, 'files', id))
  const [gone, empty, garbled] = files as [string, string, string]
  // All three takes are the same two seconds of tone, so the bytes of one can restore all of them
  // later.
  const whole = readFileSync(gone)
  rmSync(gone)
  writeFileSync(empty, '')
  // Neither absent nor empty, but nothing that can be decoded as audio: the third way to lose a
  // recording.
  writeFileSync(garbled, 'x'.repeat(9000))

  const fetched: string[] = []
  // Lets everything pass and only notes which content is asked for.
  const watch: Fault = async (forward, response) => {
    const { url = '' } = response.req
    if (url.includes('/blob2/')) fetched.push(url)
    await passOn(await forward(), response)
  }
  proxy.faults = Array(100_000).fill(watch)
  const his = await phoneOf(ben).open(song)
  await his.until(() => his.project.audioRegions.filter(({ isLost }) => isLost).length === takes.length)
  // Leaves time for repeated requests to show up. With three takes, a client that kept on trying
  // would soon pass the limit below.
  await wait(500)
  // Each from both of its addresses, and once more.
  expect(fetched.length).toBeLessThan(10)
  // Taken before lookAgain, which has to cause new requests for recordings already given up.
  const before = fetched.length
  his.platform.getController(ResourceController).lookAgain()
  await expect.poll(() => fetched.length).toBeGreaterThan(before)
  await wait(500)
  // Counts since Ben opened the song, lookAgain included, and only addresses that contain the
  // server id.
  expect(fetched.filter((url) => url.includes(basename(garbled)))).toHaveLength(2)

  // The files are mended while the service is down. Nobody calls lookAgain this time, so the
  // returning connection alone must make the client search again.
  await service.kill()
  for (const file of files) writeFileSync(file, whole)
  await service.start()
  await hears(his, ...takes)
  await his.close()
})

test('audio that was on its way when its project was closed comes when it is opened again', async () => {
  const [song, other] = [createSong(), createSong()]
  const hers = await phoneOf(ada).open(song)
  const take = await record(hers, 2)
  await isShared(hers, take)
  const [{ id: regionId }] = hers.project.audioRegions as [AudioRegion]
  const [trackId] = hers.project.tracks.keys as [string]
  // Only the server id tells where this is.
  const data = AudioData.unloaded(createUuid(), contentOf(hers, take)?.serverId)
  const command = new SetRegionData({ trackId, regionId, data, ignoreOnClientIdMismatch: false })
  let met = 0
  // Holds each request for a second and then cuts it, which leaves time to close the project while
  // the audio is being fetched.
  const hold: Fault = async (_, response) => {
    met++
    await wait(1000)
    response.destroy()
  }
  proxy.faults = Array(100).fill(hold)
  await hers.store.perform(command, 'persist', 'Copy')
  // The edit itself, and the audio.
  await expect.poll(() => met).toBeGreaterThan(1)
  // Happens while the requests are still held. The failure then arrives when the project is gone,
  // and must not keep the audio from being fetched on the next opening.
  await hers.store.perform(new LoadProject(other), 'persist')
  goOnline()
  await hers.open(song)
  await hears(hers, data.id)
  await hers.close()
})

test('words, videos and tracks that somebody else must render come along', async () => {
  const song = createSong()
  const [hers, his] = await Promise.all([phoneOf(ada).open(song), phoneOf(ben).open(song)])
  const take = await record(hers, 2)
  await isShared(hers, take)

  const [region] = hers.project.audioRegions as [AudioRegion]
  const [trackId] = hers.project.tracks.keys as [string]
  const words = [new WordInfo({ word: 'Hello', start: 0, end: 1 })]
  const transcript = new Transcript({ id: createUuid(), transcriptBlob: TranscriptBlob.of(words) })
  const place = { trackId, regionId: region.id, ignoreOnClientIdMismatch: false }
  await hers.store.perform(new SetRegionTranscript({ ...place, source: { transcript } }), 'persist', 'Write')
  await his.until(() => his.project.audioRegions[0]?.transcript?.isLoaded === true)
  expect(his.project.audioRegions[0]?.transcript?.toJson()).toEqual(transcript.toJson())

  const { serverId } = contentOf(hers, take) as AudioData
  // Borrows the server id of the recording, as only the address made from it is checked and no
  // film is played. The text 'clip' is the id of the content, while the constant clip below is
  // that of the region.
  const videoData = new VideoData({ clientId: 'clip', serverId, failedLoading: false })
  const [film, clip] = [createUuid(), createUuid()]
  const video = { ...rest, trackId: film, regionId: clip, videoData, dataStart: 0, dataEnd: 2 }
  const addFilm = new AddTrack('Film', Preset.empty, TrackType.video, { trackId: film })
  await hers.store.perform(addFilm.andThen(new AddVideoRegion(video)), 'persist', 'Film')
  await his.until(() => (contentOf(his, 'clip') as VideoData | undefined)?.videoUrl !== undefined)
  expect(contentOf(his, 'clip')).toMatchObject({ videoUrl: expect.stringContaining(`${serverId}.mp4`) })

  const fxInfo = new FxInfo({ id: 'fx', name: 'vst', pluginId: 'vst', params: SortedMap.empty })
  const channelId = new TrackChannelId(trackId)
  await hers.store.perform(new AddChannelFx2({ channelId, fxInfo, index: 0 }), 'persist', 'Add')
  const rendering = new AudioData({ id: createUuid(), blob: tone(2) })
  // Calculated after the effect was added, because the checksum depends on the effects of the
  // track. An earlier one would not fit the project that Ben sees.
  const freezeChecksum = FreezeChecksum.calculate(hers.project, trackId)
  const freeze = new FreezeState({ freezeChecksum, data: rendering, startPosition: 0.5 })
  await hers.store.perform(new MaterializeTrackFreeze({ trackId, freezeState: freeze }))
  // Asks Ben's state anew at each call, so the same function serves before and after his edits.
  const frozen = () => his.store.get(TrackFreezeState).getFreezeStateForTrack(trackId)
  await his.until(() => frozen().isFrozen)
  expect(frozen()).toMatchObject({ freezeChecksum, startPosition: 0.5, data: { duration: 2 } })
  await his.store.perform(new RemoveChannelFx({ channelId, fxId: 'fx' }), 'persist', 'Remove')
  // Holds at once, without waiting: with the effect gone, the rendering no longer fits the track.
  expect(frozen().isFrozen).toBe(false)
  await his.store.perform(new Undo(), 'persist', 'Undo')
  // The undo restores the effect and with it the old checksum, so the rendering counts again
  // without her making a new one.
  await his.until(() => frozen().isFrozen)
  await Promise.all([hers.close(), his.close()])
})
