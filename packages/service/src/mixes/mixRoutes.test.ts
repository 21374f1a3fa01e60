/*
 * Follows mixes through the service's routes, from a new song to the downloaded file, including
 * sharing, late recordings and access. Rendering goes on in the background, so the tests ask for
 * the status until it is "ready". They share one studio with its database and folder, so each
 * signs in users of its own, and what one does to all mixes also touches those of the tests before
 * it.
 */
import { join } from 'node:path'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { keyMapDataOf, sampledProfileOf } from '@quavella/acp/sampler/sampledTracks'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { decodeAudio } from '@quavella/acp_platform/codecs/decodeAudio'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import { Origins } from '@quavella/qapirequest/Origins'
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainAudioRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { encodeJson } from '@quavella/qutils/json'
import { createUuid, toUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import { mixCalls, snapshotCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { folderCalls, projectCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, expect, test } from 'vitest'
import { readSong, songFolder } from '../catalogue/Seed.ts'
import { Contents } from '../content/Contents.ts'
import { StoredFiles } from '../content/StoredFiles.ts'
import { Uploads } from '../content/Uploads.ts'
import { FirstSong } from '../FirstSong.ts'
import { Journal } from '../journal/Journal.ts'
import { loudnessOf } from '../sound/measuring.ts'
import { playProject } from '../sound/playPattern.ts'
import { collect } from '../sound/soundFiles.ts'
import { Member } from '../testing/Member.ts'
import { TestStudio, type Visitor } from '../testing/TestStudio.ts'
import { Mixes } from './Mixes.ts'

/**
 * A moment before the studio is made, so that a request with this time seems to come from an
 * earlier run of the service.
 */
const beforeStart = Date.now() - 1
const studio = new TestStudio()
afterAll(() => studio.close())

async function singer(name: string) {
  const visitor = await studio.signIn(name)
  // Gives the song directly instead of through a route; the project id is then read from the first
  // folder, as a client would find it.
  new FirstSong(studio.database, studio.folder).give(visitor.user)
  const [{ projects }] = (await visitor.get(folderCalls.searchSkeleton.path)).json()
  return { visitor, projectId: projects[0].id as string }
}

type Singer = Awaited<ReturnType<typeof singer>>

/**
 * The two views may differ for the same project: "my" reports what can be heard already, while
 * "mixStatus" can still say "rendering" for the files to take along.
 */
const describe = async (visitor: Visitor, id: string, view: 'my' | 'mixStatus') =>
  (await visitor.get(projectCalls.project.path, { id, view })).json()

const urlOf = async (visitor: Visitor, projectId: string, format: string): Promise<URL> => {
  const answer = await visitor.get(pathTo(mixCalls.download.path, { projectId }), { format })
  return new URL(answer.json().url)
}

/**
 * Only the path of the URL is used, since the visitor asks the studio's service itself.
 */
async function readMix(visitor: Visitor, { pathname }: URL): Promise<BufferAudioBlob> {
  const { rawPayload } = await visitor.get(pathname)
  return collect(await decodeAudio(new Blob([new Uint8Array(rawPayload)]), 2 ** 16))
}

/**
 * A track without a sampled instrument needs only its regions. With one, a key map that is still
 * missing gives undefined, which is not true, so the track isn't ready yet.
 */
const isReady = (track: Track): boolean =>
  track.regions.every(({ data }) => data.isLoaded) &&
  (!sampledProfileOf(track) ||
    keyMapDataOf(track)?.sampleAudioBlobs.values.every((blob) => blob.isPlayable) === true)

test('a new user hears their song at once, and can soon take it along as the app plays it', async () => {
  // Port 0 lets the system pick a free one. The member connects to it for real, so the origins
  // must name that port before anybody signs in.
  const port = Number(new URL(await studio.service.listen({ port: 0 })).port)
  Origins.web = Origins.storage = `http://localhost:${port}`
  Origins.static = `${Origins.web}/static`
  const { visitor, projectId } = await singer('ada')
  const { mixStatus, mixDuration } = await describe(visitor, projectId, 'my')
  expect(mixStatus).toBe('ready')
  const early = await readMix(visitor, await urlOf(visitor, projectId, 'mp3'))
  // Zero digits allow half a second of difference, enough for the MP3 that came with the song; the
  // rendered WAV below must agree within half a millisecond.
  expect(early.duration).toBeCloseTo(mixDuration, 0)

  const status = async () => (await describe(visitor, projectId, 'mixStatus')).mixStatus
  // The song can be heard already, but not yet in every format, so asking for this status finds it
  // being rendered.
  expect(await status()).toBe('rendering')
  await expect.poll(status, { timeout: 100_000, interval: 200 }).toBe('ready')
  const wav = await urlOf(visitor, projectId, 'wav')
  expect(wav.searchParams.get('response-content-disposition')).toContain("UTF-8''")
  expect((await visitor.get(wav.pathname)).headers['content-type']).toBe('audio/wav')
  const mix = await readMix(visitor, wav)
  expect(mix.duration).toBeCloseTo(mixDuration, 3)
  expect(loudnessOf(early)).toBeCloseTo(loudnessOf(mix), 0)

  // The test keeps hold of the map behind the member's files, to read from it afterwards the very
  // sounds that the member has loaded.
  const files = new Map<string, Map<string, Blob>>()
  const member = await Member.signIn(visitor, port, undefined, new MemoryFiles(files))
  await member.open(projectId)
  // The size is checked as well, because every is true for a project whose tracks haven't arrived.
  await member.until(() => member.project.tracks.size > 0 && member.project.tracks.values.every(isReady))
  const open = (path: string, blockFrames: number) => {
    // A path may be in any of the member's folders; the first one that has it will do.
    const found = [...files.values()].flatMap((folder) => folder.get(path) ?? [])[0]
    return decodeAudio(found as Blob, blockFrames)
  }
  // Plays from beat 0 to the end of the last region.
  const ends = member.project.tracks.values.flatMap(({ regions }) => regions.map(({ endBeat }) => endBeat))
  const heard = await playProject(member.project, [0, Math.max(...ends)], open)
  await member.close()
  let difference = 0
  for (const [channel, samples] of heard.channels.entries()) {
    // A frame that the mix lacks counts as 0, so a mix that ends too early shows up as a
    // difference wherever there is sound.
    for (const [frame, sample] of samples.entries())
      difference = Math.max(difference, Math.abs(sample - (mix.channels[channel]?.[frame] ?? 0)))
  }
  // What would be too loud for a loudspeaker is turned down a little.
  expect(difference).toBeLessThan(0.001)
}, 200_000)

test('a mix that was broken off with the service is made again at once', async () => {
  const { visitor, projectId } = await singer('eva')
  const journal = new Journal(studio.database)
  journal.begin(projectId, visitor.user, '[]')
  const latest = journal.highestNumber(projectId)
  // The request is for the latest entry but older than the service, like one whose rendering was
  // cut short. Waiting for it would never end.
  new Mixes(studio.database, studio.folder).noteRequest(projectId, latest, beforeStart)
  expect(await describe(visitor, projectId, 'mixStatus')).toMatchObject({ mixStatus: 'rendering' })
})

test('the song that newcomers are given is mixed once for all of them, until they change it', async () => {
  const mixes = new Mixes(studio.database, studio.folder)
  // Takes the files away from all mixes so far, or the newcomers could share one that is whole
  // already. The extra millisecond is needed because archive compares with "less than", and a mix
  // may have been wanted just now.
  await mixes.archive(Date.now() + 1)
  const newcomers = await Promise.all(['fay', 'gil', 'hal'].map(singer))
  const ask = () =>
    Promise.all(
      newcomers.map(
        async ({ visitor, projectId }) =>
          (await describe(visitor, projectId, 'mixStatus')).mixStatus as string,
      ),
    )
  expect(await ask()).toEqual(['rendering', 'rendering', 'rendering'])
  await expect.poll(ask, { timeout: 100_000, interval: 200 }).toEqual(['ready', 'ready', 'ready'])
  // Projects with the same song keep rows of their own but name the same files, so three projects
  // give one name.
  const files = new Set(newcomers.map(({ projectId }) => mixes.newest(projectId)?.files))
  expect(files.size).toBe(1)

  const [fay, gil] = newcomers as [Singer, Singer]
  // The new entry raises the journal's highest number above the one noted with the given song, so
  // this project no longer counts as that song and needs a mix of its own.
  new Journal(studio.database).begin(fay.projectId, fay.visitor.user, '[]')
  await fay.visitor.post(pathTo(snapshotCalls.makeLatest.path, { projectId: fay.projectId }))
  expect(await describe(fay.visitor, fay.projectId, 'mixStatus')).toMatchObject({ mixStatus: 'rendering' })
  // One's own mix takes nothing from the others.
  await mixes.clean([...files].flatMap((name) => name ?? []))
  // The shared name was just handed to clean as unneeded, but a row that still names it takes
  // precedence, so the file is still served.
  expect((await gil.visitor.get((await urlOf(gil.visitor, gil.projectId, 'mp3')).pathname)).statusCode).toBe(
    200,
  )
}, 200_000)

test('a recording that comes after its song was mixed is in the next mix', async () => {
  const visitor = await studio.signIn('cleo')
  const [projectId, trackId, id] = ['take', createUuid(), createUuid()]
  await visitor.post(projectCalls.create.path, { id: projectId, title: 'Take', opData: '[]' })
  const { store, marshaller } = await createHistoryStore()
  await store.perform(new LoadProject(projectId), 'persist')
  // The data has an id but no server id, as for a recording that is still being sent. That is what
  // makeMix notes as lacking.
  const region = {
    ...plainAudioRegion,
    ...{ trackId, regionId: createUuid(), startBeat: 0, length: 8, dataStart: 0, dataEnd: 4 },
    data: AudioData.unloaded(id, undefined),
  }
  const take = new AddTrack('Take', Preset.empty, TrackType.vocals, { trackId })
  await store.perform(take.andThen(new AddAudioRegion(region)), 'persist', 'Record')
  // The store performs the commands as the app would; what it hasn't had acknowledged is turned
  // into the entries that the journal takes.
  const entries = store.get(HistoryState).unacknowledged.map(({ id, name, ops }) => ({
    clientUuid: id,
    name: name ?? '',
    opData: encodeJson(marshaller.marshal(ops)),
  }))
  const status = async (view: 'my' | 'mixStatus') => (await describe(visitor, projectId, view)).mixStatus
  const patience = { timeout: 60_000, interval: 200 }
  // The empty song is mixed first, so that there is an older mix when the take is added.
  await visitor.post(pathTo(snapshotCalls.makeLatest.path, { projectId }))
  await expect.poll(() => status('mixStatus'), patience).toBe('ready')
  new Journal(studio.database).append(projectId, visitor.user, entries)
  // The one of the empty song won't do any more.
  expect(await status('my')).toBe('rendering')
  const loudness = async () => {
    const { channels } = await readMix(visitor, await urlOf(visitor, projectId, 'wav'))
    // A reduce, since so many samples are too many to spread into arguments. It begins at 0, so
    // silence gives exactly 0.
    return Math.max(...channels.map((samples) => samples.reduce((most, sample) => Math.max(most, sample), 0)))
  }

  await visitor.post(pathTo(snapshotCalls.makeLatest.path, { projectId }))
  await expect.poll(() => status('mixStatus'), patience).toBe('ready')
  // The missing recording makes the mix silent; it doesn't make it fail.
  expect(await loudness()).toBe(0)

  const files = new StoredFiles(join(studio.folder, 'files'))
  const contents = new Contents(studio.database, files, new Uploads(studio.database, files))
  const [recording] = readSong().recordings
  const sung = files.copyInNow(join(songFolder, `${recording}.ogg`))
  // The reference is the id of the region's data in its URL-safe form, which ties the file to the
  // take already in the journal.
  contents.keep({ projectId, kind: 'track', reference: toUrlSafeUuid(id) }, sung, null)
  // The journal hasn't changed, so the mix has the right number and is whole. It is made again
  // only because an id it lacked has now come.
  expect(await status('mixStatus')).toBe('rendering')
  // Meanwhile the old one can be heard.
  const heard = () => describe(visitor, projectId, 'my')
  // Fetched while the old mix is still the one to hear, to compare with the new one later.
  const old = await urlOf(visitor, projectId, 'mp3')
  expect(await heard()).toMatchObject({ mixStatus: 'ready', isMixOutdated: true })
  await expect.poll(heard, patience).toMatchObject({ mixStatus: 'ready', isMixOutdated: false })
  expect(await status('mixStatus')).toBe('ready')
  // The same measure gave exactly 0 before, so the sound can only come from the recording.
  expect(await loudness()).toBeGreaterThan(0.01)
  // A browser that has the old one would not ask for it again.
  const renewed = await urlOf(visitor, projectId, 'mp3')
  expect(renewed.href).not.toBe(old.href)

  // The last edits come when their author has gone already.
  new Journal(studio.database).append(projectId, visitor.user, [
    { clientUuid: createUuid(), name: '', opData: '[]' },
  ])
  // Asking for the file gives the mix that is there instead of waiting for one with the new entry.
  expect((await urlOf(visitor, projectId, 'mp3')).href).toBe(renewed.href)
  const next = async () => (await urlOf(visitor, projectId, 'mp3')).pathname
  // Neither a snapshot nor a status is asked for after the last edit: asking for the download is
  // enough to get a newer mix made.
  await expect.poll(next, patience).not.toBe(renewed.pathname)
}, 200_000)

test('members get pieces of each format, and nobody else', async () => {
  const { visitor, projectId } = await singer('ben')
  await visitor.post(pathTo(snapshotCalls.makeLatest.path, { projectId }))
  const status = async () => (await describe(visitor, projectId, 'mixStatus')).mixStatus
  await expect.poll(status, { timeout: 100_000, interval: 200 }).toBe('ready')
  const stranger = await studio.signIn('eve')
  // How a file of each format begins. An MP3 starts with either an ID3 tag or the byte 255 of its
  // first frame.
  for (const [format, beginning] of [
    ['wav', 'RIFF'],
    ['ogg', 'OggS'],
    ['mp3', /^(ID3|\xff)/],
  ] as const) {
    const { pathname } = await urlOf(visitor, projectId, format)
    // Asks for the first ten bytes, so the answer must be 206, partial content, and not the whole
    // file with 200.
    const piece = await visitor.request({ method: 'GET', url: pathname, headers: { range: 'bytes=0-9' } })
    expect(piece.statusCode).toBe(206)
    // Latin-1 turns each byte into one character, so that the pattern can match the byte 255.
    expect(piece.rawPayload.toString('latin1')).toMatch(beginning)
    // The stranger is signed in and has the exact path, yet is refused: knowing the address
    // doesn't replace membership.
    expect((await stranger.get(pathname)).statusCode).toBe(403)
  }
}, 200_000)
