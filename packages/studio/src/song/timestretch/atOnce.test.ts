/*
 * Runs TimestretchService for two people who have the same song open and checks what both of them
 * end up hearing. A test opens a song with one recording, lets the two edits overlap or follow
 * each other, and then polls until the sound behind a region has the expected tempo, length and
 * pitch. Requests pass a proxy whose faults hold some of them back, which fixes the order of
 * events without timers. The tests share that proxy, so those that set faults empty them again.
 */
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { LoopsController } from '@quavella/acp/loops/LoopsController'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { SetKey } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { keyOf } from '@quavella/acp/user_audio/audioFiles'
import { decodeAudio } from '@quavella/acp_platform/codecs/decodeAudio'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import { CompositeProgress } from '@quavella/qapirequest/CompositeProgress'
import { Origins } from '@quavella/qapirequest/Origins'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import type { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { DefaultJsonParser } from '@quavella/qv_api_client/catalogues/JsonParser'
import { LoopApi } from '@quavella/qv_api_client/catalogues/LoopApi'
import { collect } from '@quavella/service/sound/soundFiles'
import { type Fault, FaultProxy, passOn } from '@quavella/service/testing/FaultProxy'
import { Member } from '@quavella/service/testing/Member'
import { TestProcess } from '@quavella/service/testing/TestProcess'
import { clientOf } from '@quavella/service/testing/TestStudio'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { addRegionByExample } from '../edit/region_editing.ts'
import { TimestretchService } from './TimestretchService.ts'

const service = new TestProcess()
/**
 * The service has not started yet, so its port is handed over as a function and not read here.
 */
const proxy = new FaultProxy(() => service.port)
beforeAll(async () => {
  await service.start()
  // Web and storage requests both get the proxy's address, so a fault can hold back edits as well
  // as sound.
  Origins.web = Origins.storage = await proxy.listen()
})
afterAll(async () => {
  proxy.close()
  await service.close()
})

interface Tune {
  readonly bpm: number
  readonly key: string
}

const rate = 48000
const keyNamed = (name: string) => MusicKey.getByShortName(name) as MusicKey

/** Somebody with the song open. */
async function join(song: string) {
  const person = await service.signIn(createUuid())
  service.projects.join(song, person.user.id, '')
  // Each person has files of their own, so sound that one of them makes reaches the other only
  // through the service.
  const storageManagerFactory = new MemoryFiles()
  const member = await Member.signIn(person, service.port, new MemoryStorage(), storageManagerFactory)
  await member.open(song)
  const { store, platform } = member
  const audioEngineService = { store, getController: () => platform.getController(LoopsController) }
  const needs = { audioEngineService, httpClient: clientOf(person), storageManagerFactory }
  const stretching = new TimestretchService(needs as never)

  const change = async ({ bpm, key }: Partial<Tune>) => {
    const { signal: cancelToken } = new AbortController()
    const options = { adjustsAudio: true, progress: new CompositeProgress(), cancelToken }
    if (bpm) await stretching.setBpm(bpm, options)
    if (key) await stretching.setKey(keyNamed(key), options)
  }
  /** The song's tempo and key, and how many beats and semitones a recording has. */
  const hear = async (regionId = 'take') => {
    const { bpm, key } = member.committed
    const { data, dataLength } = member.committed.getRegion(regionId) as AudioRegion
    const storage = storageManagerFactory.getProjectStorageManager(song)
    const file = await storage.readAudioBytes(data.blob, 'ogg', keyOf(data), 'project')
    // The sound may not have arrived yet. Giving undefined makes the expectation fail for now, and
    // `expect.poll` asks again.
    if (!file) return undefined
    const { channels, frames } = await collect(await decodeAudio(file, rate))
    const middle = channels[0]?.subarray(rate / 2, rate) ?? []
    // Counts the upward zero crossings in the half second from 0.5 s to 1 s, so twice the count is
    // the frequency. At 440 Hz there are about 220, which gives 0 semitones; two semitones higher
    // there are about 247, and 12 * log2(494 / 440) rounds to 2.
    const rises = middle.filter((sample, frame) => sample >= 0 && (middle[frame - 1] ?? 0) < 0).length
    const beats = Math.round((frames / rate / 60) * bpm * 100) / 100
    const semitones = Math.round(12 * Math.log2((2 * rises) / 440))
    return { bpm, key: key?.shortName, dataLength, beats, semitones }
  }
  return { member, client: clientOf(person), userId: person.user.id, change, hear }
}

/** Four beats of one tone, at the song's first tempo. */
function recordTone(regionId: string, startBeat: number) {
  // A tone of 440 Hz that lasts 2 s, which is four beats at 120 BPM. `hear` relies on this pitch
  // as its zero.
  const tone = Float32Array.from({ length: 2 * rate }, (_, frame) => Math.sin((frame * 880 * Math.PI) / rate))
  return new AddAudioRegion({
    ...plainRegion,
    trackId: 'voice',
    regionId,
    startBeat,
    length: 4,
    data: new AudioData({ id: createUuid(), blob: new BufferAudioBlob([tone], rate) }),
    dataStart: 0,
    dataEnd: 2,
    transcript: undefined,
  })
}

/** Two people with a song of one recording. */
async function openSong() {
  const song = createUuid()
  // The song belongs to a third person; `join` then adds the two who edit it.
  service.projects.create(song, 'Song', (await service.signIn(createUuid())).user)
  const [ada, ben] = [await join(song), await join(song)]
  // The song needs a key to start from: without one, `semiDiff` gives 0 and a change to D would
  // leave the pitch as it was.
  const record = new SetKey({ newKey: keyNamed('C') })
    .andThen(new AddTrack('Voice', Preset.empty, TrackType.vocals, { trackId: 'voice' }))
    .andThen(recordTone('take', 0))
  await ada.member.store.perform(record, 'persist', 'Record')
  for (const { member } of [ada, ben]) {
    const data = () => member.committed.maybeGetRegion('take')?.data as AudioData | undefined
    // Both need the recording loaded and known to the service first, or the changes would start
    // from different states.
    await member.until(() => data()?.isLoaded === true && data()?.serverId !== undefined)
    await member.until(() => member.history.unacknowledged.length === 0)
  }
  return [ada, ben] as const
}

type People = Awaited<ReturnType<typeof openSong>>

/** Neither hears of the other before both have done it; the service numbers that of the first one first. */
async function changeAtOnce([ada, ben]: People, first: Partial<Tune>, second: Partial<Tune>) {
  // `done` lets Ada's entries out once both edits are made, and `numbered` lets Ben's out once
  // hers are acknowledged. Both promises stay resolved, so later requests pass at once.
  const [done, numbered] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  const hold: Fault = async (forward, response) => {
    const { url, headers } = response.req
    const isOfAda = headers.cookie?.includes(`userId=${ada.userId}&`)
    if (url?.endsWith('wrappedEntries')) await (isOfAda ? done : numbered).promise
    await passOn(await forward(), response)
  }
  proxy.faults = Array(100_000).fill(hold)
  // This can finish only because performing an edit doesn't wait for the service's answer; the
  // entries of both are still held here.
  await Promise.all([ada.change(first), ben.change(second)])
  done.resolve()
  await ada.member.until(() => ada.member.history.unacknowledged.length === 0)
  numbered.resolve()
  proxy.faults = []
}

async function changeInTurn([ada, ben]: People, first: Partial<Tune>, second: Partial<Tune>) {
  await ada.change(first)
  // Ben has to have Ada's change and a readable recording before he starts, so that his audio is
  // made from hers.
  await expect.poll(() => ben.hear()).toMatchObject(first)
  await ben.change(second)
}

test.each([
  ['at the same moment', changeAtOnce, { bpm: 90 }, { key: 'D' }],
  ['at the same moment', changeAtOnce, { key: 'D' }, { bpm: 90 }],
  ['at the same moment', changeAtOnce, { bpm: 90 }, { bpm: 140 }],
  ['one after the other', changeInTurn, { bpm: 90 }, { key: 'D' }],
])('a recording fits what two people change %s, and what is left when either undoes it', async (...row) => {
  const [, change, first, second] = row
  const people = await openSong()
  const allHear = async (...changes: readonly Partial<Tune>[]) => {
    // Later changes overwrite earlier ones, as they do in the song: 90 and then 140 BPM leave 140,
    // while 90 BPM and D leave both.
    const tune: Tune = Object.assign({ bpm: 120, key: 'C' }, ...changes)
    // The beats stay at 4 because the sound changes its duration with the tempo: 2 s at 120 BPM
    // become about 2.67 s at 90.
    const heard = { ...tune, dataLength: 4, beats: 4, semitones: tune.key === 'D' ? 2 : 0 }
    for (const { hear } of people) await expect.poll(() => hear()).toEqual(heard)
  }
  const [ada, ben] = people
  await change(people, first, second)
  await allHear(first, second)
  // Takes back Ada's own change although Ben's comes later. In the last row his audio was made
  // from hers at 90 BPM, so it has to be made to fit 120.
  await ada.member.store.perform(new Undo(), 'persist', 'Undo')
  await allHear(second)
  // In the last row the song now comes at 90 BPM again to the audio that was exchanged for 120, so
  // `holdInTune` has to switch that exchange off.
  await ada.member.store.perform(new Redo(), 'persist', 'Redo')
  await allHear(first, second)
  await ben.member.store.perform(new Undo(), 'persist', 'Undo')
  await allHear(first)
  await Promise.all(people.map(({ member }) => member.close()))
})

test('a recording that was adjusted twice and copied fits when somebody undoes an earlier key', async () => {
  const people = await openSong()
  const [ada, ben] = people
  await changeInTurn(people, { key: 'D' }, { bpm: 90 })
  // The second tempo change puts one more step between the recording and Ada's key. After her
  // undo, `isOutdated` has to go back from the audio for 140 to that for 90 to find that it was
  // made from her audio in D.
  await ben.change({ bpm: 140 })
  const { store, committed } = ben.member
  const take = committed.getRegion('take') as AudioRegion
  // The copy is younger than the tempo edits, so it is missing from the song as it was right after
  // them. The service finds it only by looking through the present project too.
  await store.perform(addRegionByExample(take.copy({ startBeat: 8 }), 'voice', 'copy'), 'persist', 'Copy')
  await ada.member.until(() => ada.member.committed.maybeGetRegion('copy') !== undefined)
  await ada.member.store.perform(new Undo(), 'persist', 'Undo')
  const heard = { bpm: 140, key: 'C', dataLength: 4, beats: 4, semitones: 0 }
  for (const id of ['take', 'copy']) await expect.poll(() => ada.hear(id)).toEqual(heard)
  await Promise.all(people.map(({ member }) => member.close()))
})

test('a recording that somebody makes while another changes the tempo follows it, however late it arrives', async () => {
  const people = await openSong()
  const [ada, ben] = people
  const isChanging = Promise.withResolvers<void>()
  const holdSound: Fault = async (forward, response) => {
    const { url, headers } = response.req
    const isOfAda = headers.cookie?.includes(`userId=${ada.userId}&`)
    // Ada's entries pass while her other requests wait, so Ben learns of the region before its
    // sound can reach him.
    if (isOfAda && !url?.endsWith('wrappedEntries')) await isChanging.promise
    await passOn(await forward(), response)
  }
  proxy.faults = Array(100_000).fill(holdSound)
  await ada.member.store.perform(recordTone('late', 8), 'persist', 'Record')
  await ben.member.until(() => ben.member.committed.maybeGetRegion('late') !== undefined)
  // Awaiting this here could block for good: the change waits for the content of recordings, and
  // Ada's sound is released only by the next line.
  const changed = ben.change({ bpm: 90 })
  isChanging.resolve()
  await changed
  // Left as recorded, the 2 s of `late` would be 3 beats at 90 BPM, so 4 beats show that it was
  // stretched.
  const heard = { bpm: 90, key: 'C', dataLength: 4, beats: 4, semitones: 0 }
  for (const { hear } of people)
    for (const id of ['take', 'late']) await expect.poll(() => hear(id)).toEqual(heard)
  proxy.faults = []
  await Promise.all(people.map(({ member }) => member.close()))
})

test('a loop is in tempo for everybody when somebody changes that before the list of loops has come', async () => {
  const holdList: Fault = async (forward, response) => {
    // A search for loops is neither forwarded nor answered, so the list stays away for the whole
    // test.
    if (!response.req.url?.includes('/loop/search')) await passOn(await forward(), response)
  }
  proxy.faults = Array(100_000).fill(holdList)
  const people = await openSong()
  const [ada, ben] = people
  const { store, platform, project } = ada.member
  // Fetches this one loop by name, which works while the search is held.
  const loop = await new LoopApi(ada.client, new DefaultJsonParser()).getLoop1('concrete-drums')
  const place = { trackId: 'loop', regionId: 'loop', startBeat: 0 }
  const add = await platform.getController(LoopsController).buildAddAudioLoopCommand(loop, project, place)
  await store.perform(add, 'persist', 'Add loop')
  await ben.member.until(() => ben.member.committed.maybeGetRegion('loop')?.data.isLoaded === true)
  // Makes two edits, tempo and then key. For each, `adjust` asks `findLoop` without the list being
  // there; if that found nothing, the loop would be stretched like a recording.
  await ben.change({ bpm: 90, key: 'D' })
  // Leaves out the semitones, since counting zero crossings gives a pitch only for a plain tone.
  const heard = { bpm: 90, key: 'D', beats: loop.lengthInBeats }
  for (const { hear } of people) await expect.poll(() => hear('loop')).toMatchObject(heard)
  proxy.faults = []
  await Promise.all(people.map(({ member }) => member.close()))
})
