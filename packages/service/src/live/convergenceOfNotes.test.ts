import { setTimeout as wait } from 'node:timers/promises'
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { AddNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { removeSeenTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { Origins } from '@quavella/qapirequest/Origins'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { snapshotCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { afterAll, beforeAll, type ExpectStatic, expect, test } from 'vitest'
import { comesToRest } from '../testing/comesToRest.ts'
import { cutAfterRequest, cutBeforeRequest, type Fault, FaultProxy, passOn } from '../testing/FaultProxy.ts'
import type { Member } from '../testing/Member.ts'
import { erase, exchange, heard, noteAt, place, write } from '../testing/noteWork.ts'
import { Phone } from '../testing/Phone.ts'
import { createRandom, seconds, seed } from '../testing/random.ts'
import { TestProcess } from '../testing/TestProcess.ts'

const service = new TestProcess()
const proxy = new FaultProxy(() => service.port)
type Person = Awaited<ReturnType<TestProcess['signIn']>>
let people: [Person, Person, Person]
type Phones = [Phone, Phone, Phone]
let phones: Phones
beforeAll(async () => {
  await service.start()
  Origins.web = await proxy.listen()
  Origins.storage = Origins.web
  people = [await service.signIn('ada'), await service.signIn('ben'), await service.signIn('eve')]
  phones = buyPhones()
})
afterAll(async () => {
  proxy.close()
  await service.close()
})

const buyPhones = () => people.map((person) => new Phone(person, service.port)) as Phones

/** A song with one region of notes, open before all of them. */
const open = (...beats: readonly number[]) => openOn(phones, ...beats)
async function openOn(phones: Phones, ...beats: readonly number[]) {
  const song = createUuid()
  const [owner, ...others] = people
  service.projects.create(song, 'Song', owner.user)
  for (const { user } of others) service.projects.join(song, user.id, '')
  const members = await Promise.all(phones.map((phone) => phone.open(song)))
  const [ada, ben, eve] = members as [Member, Member, Member]
  const window = { startBeat: 0, length: 16, dataStartBeat: 0, dataEndBeat: 16 }
  const noteData = NoteData.create(createUuid(), undefined, beats.map(noteAt))
  const add = new AddNoteRegion({ ...place, ...plainRegion, ...window, noteData })
  const track = new AddTrack('Keys', Preset.empty, TrackType.keyboard, { trackId: place.trackId })
  await ada.store.perform(track.andThen(add), 'persist', 'Add')
  await Promise.all(members.map((member) => member.until(() => notesOf(member)?.isLoaded === true)))
  return { song, members, ada, ben, eve }
}

const notesOf = ({ committed }: Member) => committed.tracks.get('keys')?.noteRegions.get('hook')?.noteData
const beatsOf = (member: Member) => notesOf(member)?.notes.map(({ beat }) => beat)

/** They all get these notes, and keep them. Tests that run side by side have an `expect` each. */
const haveAllBy =
  (expect: ExpectStatic) =>
  async (members: readonly Member[], ...beats: readonly number[]) => {
    const expected = members.map(() => beats)
    const haveThem = () => expect.poll(() => members.map(beatsOf)).toEqual(expected)
    await haveThem()
    await wait(300)
    // Until the apps agree, notes may go and come.
    await haveThem()
  }
const haveAll = haveAllBy(expect)

/** Without a connection, in an app that is closed before there is one. */
async function writeAlone(member: Member, region: typeof place, ...beats: readonly number[]) {
  proxy.faults = Array(100_000).fill(cutBeforeRequest)
  for (const beat of beats) await write(member, beat, region)
  await wait(300)
  await member.close()
  proxy.faults = []
}

test('notes written without a connection, in an app that was closed since, join those of others', async () => {
  const { song, ada, ben, eve } = await open(0)
  // So many edits that they don't go to the service together.
  const alone = Array.from({ length: 100 }, (_, index) => 5 + index)
  await writeAlone(ada, place, ...alone)
  await Promise.all([write(ben, 1), write(eve, 2)])
  await haveAll([ben, eve], 0, 1, 2)
  await Promise.all([ben, eve].map((member) => member.close()))

  const again = await phones[0].open(song)
  await haveAll([again], 0, 1, 2, ...alone)
  await again.close()
})

test('notes written without a connection join those of others, though the song was stored before anybody opened it', async () => {
  const { song, ada, ben, eve } = await open(0)
  await writeAlone(ada, place, 5, 6)
  await Promise.all([write(ben, 1), write(eve, 2)])
  await haveAll([ben, eve], 0, 1, 2)
  await Promise.all([ben, eve].map((member) => member.close()))
  const countEntries = () => service.record(song).entries.length
  const count = countEntries()
  // The app sends what it still has, whatever song it opens.
  const elsewhere = await open()
  await expect.poll(countEntries).toBe(count + 2)
  await people[1].request(pathTo(snapshotCalls.makeLatest.path, { projectId: song }), {})
  const range = new URLSearchParams({ minSequenceNo: `${count + 2}`, maxSequenceNo: '9999', count: '1' })
  const stored = () => people[1].request(`${pathTo(snapshotCalls.list.path, { projectId: song })}?${range}`)
  await expect.poll(stored).toHaveLength(1)
  await Promise.all(elsewhere.members.map((member) => member.close()))

  const again = await phones[1].open(song)
  await haveAll([again], 0, 1, 2, 5, 6)
  await again.close()
})

/** Neither knows of the other's edit, and the service gets that of `late` second. */
async function meet(early: () => Promise<unknown>, late: () => Promise<unknown>, { user }: Person) {
  const keepsWaiting: Fault = async (forward, response) => {
    const { headers, url } = response.req
    const isTheirs = headers.cookie?.includes(`userId=${user.id}&`) && url?.endsWith('wrappedEntries')
    if (isTheirs) response.destroy()
    else await passOn(await forward(), response)
  }
  proxy.faults = Array(100_000).fill(keepsWaiting)
  await late()
  await early()
  await wait(300)
  proxy.faults = []
}

const present = ({ committed }: Member) =>
  committed.tracks.get(place.trackId)?.noteRegions.get(place.regionId) as NoteRegion
const replace = (member: Member, ...regions: readonly NoteRegion[]) =>
  exchange(member, place.regionId, regions)
const changes: Readonly<
  Record<string, readonly [change: (member: Member) => Promise<unknown>, further: readonly number[]]>
> = {
  'split it': [(member) => replace(member, ...present(member).split(createUuid, 8)), []],
  'remove it': [(member) => replace(member), []],
  'remove its track': [
    (member) =>
      member.store.perform(
        removeSeenTrack(member.committed.getTrack(place.trackId) as Track),
        'persist',
        'Remove',
      ),
    [],
  ],
  'play something else there': [
    (member) =>
      replace(
        member,
        present(member).copy({
          id: createUuid(),
          noteData: NoteData.create(createUuid(), undefined, [noteAt(7)]),
        }),
      ),
    [7],
  ],
}

test('who write in a region while others split, replace or remove it keep their notes', async () => {
  const songs = new Map<string, readonly Member[]>()
  const heardIn = (name: string) => songs.get(name)?.map(heard)
  for (const [name, [change, further]] of Object.entries(changes)) {
    for (const isFirst of [true, false]) {
      const { members, ada, ben } = await open(0, 9)
      const song = `${name}, ${isFirst ? 'later' : 'before'}`
      songs.set(song, members)
      const writeTwice = async () => {
        await write(ada, 5)
        await write(ada, 12)
      }
      if (isFirst) await meet(writeTwice, () => change(ben), people[1])
      else await meet(() => change(ben), writeTwice, people[0])
      const all = expect.arrayContaining([5, 12, ...further])
      await expect.poll(() => heardIn(song), { message: song }).toEqual([all, all, all])
    }
  }
  const all = [...songs.keys()].map((name) => [name, heardIn(name)] as const)
  // None is there twice, and nobody mends it once more.
  for (const [name, [notes] = []] of all) expect(new Set(notes).size, name).toBe(notes?.length)
  await wait(4000)
  expect([...songs.keys()].map((name) => [name, heardIn(name)])).toEqual(all)
  for (const [name, members] of songs) expect(new Set(members.map(({ stored }) => stored)).size, name).toBe(1)
  await Promise.all([...songs.values()].flat().map((member) => member.close()))
})

const undo = ({ store }: Member) => store.perform(new Undo(), 'persist', 'Undo')
const riff = { ...place, regionId: 'riff' }

/** One of them has put a region behind the other, with a note of its own. */
async function openWithRiff() {
  const song = await open(0)
  const window = { startBeat: 20, length: 16, dataStartBeat: 0, dataEndBeat: 16 }
  const noteData = NoteData.create(createUuid(), undefined, [noteAt(1)])
  const add = new AddNoteRegion({ ...riff, ...plainRegion, ...window, noteData })
  await song.ben.store.perform(add, 'persist', 'Add')
  await allHear(song.members, 0, 21)
  return song
}

const allHear = (members: readonly Member[], ...beats: readonly number[]) =>
  expect.poll(() => members.map(heard)).toEqual(members.map(() => beats))

test('who write in a region while somebody undoes adding it keep their notes', async () => {
  for (const isFirst of [true, false]) {
    const { members, ada, ben } = await openWithRiff()
    const writeThere = () => write(ada, 5, riff)
    if (isFirst) await meet(writeThere, () => undo(ben), people[1])
    else await meet(() => undo(ben), writeThere, people[0])
    await allHear(members, 0, 21, 25)
    await Promise.all(members.map((member) => member.close()))
  }
})

test.each([
  ['removed', (member: Member) => exchange(member, riff.regionId, [])],
  ['undone', undo],
])(
  'notes written without a connection come back when the region was %s, and the song stored, meanwhile',
  async (_, lose) => {
    const { song, ada, ben, eve } = await openWithRiff()
    await writeAlone(ada, riff, 5, 6)
    await lose(ben)
    await allHear([ben, eve], 0)
    await Promise.all([ben, eve].map((member) => member.close()))
    await people[1].request(pathTo(snapshotCalls.makeLatest.path, { projectId: song }), {})
    await expect.poll(() => service.record(song).snapshots.length).toBeGreaterThan(0)

    const newcomer = await phones[2].open(song)
    const again = await phones[0].open(song)
    await allHear([newcomer, again], 0, 21, 25, 26)
    await Promise.all([newcomer, again].map((member) => member.close()))
  },
)

test('a note that comes back by a redo stays when somebody writes at the same moment', async () => {
  const { members, ada, ben } = await open(0)
  await Promise.all([write(ada, 1), write(ben, 2)])
  await haveAll(members, 0, 1, 2)
  await ada.store.perform(new Undo(), 'persist', 'Undo')
  await haveAll(members, 0, 2)
  const redo = () => ada.store.perform(new Redo(), 'persist', 'Redo')
  await meet(() => write(ben, 3), redo, people[0])
  await haveAll(members, 0, 1, 2, 3)
  await Promise.all(members.map((member) => member.close()))
})

test('a note that was erased at once stays away, though somebody has met it whose edits were late', async () => {
  const { members, ada, ben } = await open(0)
  const writeAndErase = async () => {
    await write(ada, 1)
    await ben.until(() => beatsOf(ben)?.join() === '0,1,2')
    await erase(ada, 1)
  }
  await meet(writeAndErase, () => write(ben, 2), people[1])
  await haveAll(members, 0, 2)
  await Promise.all(members.map((member) => member.close()))
})

// These two take as long as they may, so they run side by side. The more notes there are, the slower people write: with
// each, all others of its region go to the service.

test.concurrent('over a connection that breaks, all get what each has written and not erased', {
  timeout: 3_600_000,
}, async ({ annotate, expect }) => {
  await annotate(`QUAVELLA_SEED=${seed}`)
  const random = createRandom(seed)
  const { song, members } = await openOn(buyPhones())
  const end = Date.now() + seconds * 1000
  const left = new Set<number>()
  let last = 0
  const work = async (member: Member) => {
    const own: number[] = []
    while (Date.now() < end) {
      const [erased] = random(4) === 0 ? own.splice(random(own.length), 1) : []
      if (erased !== undefined) {
        if (await erase(member, erased)) left.delete(erased)
      } else {
        const beat = ++last / 4
        own.push(beat)
        if (await write(member, beat)) left.add(beat)
      }
      if (random(10) === 0) proxy.faults = [random(2) === 0 ? cutAfterRequest : cutBeforeRequest]
      await wait(random(3) * random(300 + 2 * last))
    }
  }
  await Promise.all(members.map(work))
  proxy.faults = []
  await haveAllBy(expect)(members, ...[...left].sort((a, b) => a - b))
  expect(await comesToRest(() => service.record(song).entries.length)).toBe(true)
  await Promise.all(members.map((member) => member.close()))
})

test.concurrent('all that is written stays while one of them splits regions, over a connection that breaks', {
  timeout: 3_600_000,
}, async ({ annotate, expect }) => {
  await annotate(`QUAVELLA_SEED=${seed}`)
  const random = createRandom(seed)
  const { song, members, ada } = await openOn(buyPhones())
  const end = Date.now() + seconds * 1000
  const written: number[] = []
  const work = async (member: Member) => {
    while (Date.now() < end) {
      const regions = member.committed.tracks.get(place.trackId)?.noteRegions.values ?? []
      const region = regions[random(regions.length)] as NoteRegion
      const { id: regionId, startBeat, dataStartBeat, length } = region
      if (member === ada && length > 1 && random(6) === 0) {
        await exchange(member, regionId, region.split(createUuid, startBeat + length / 2))
      } else {
        const beat = random(length * 1024) / 1024
        const isWritten = await write(member, dataStartBeat + beat, { ...place, regionId })
        if (isWritten) written.push(startBeat + beat)
      }
      if (random(12) === 0) proxy.faults = [random(2) === 0 ? cutAfterRequest : cutBeforeRequest]
      await wait(random(3) * random(200 + 2 * written.length))
    }
  }
  await Promise.all(members.map(work))
  proxy.faults = []
  const findLost = (member: Member) => {
    const present = new Set(heard(member))
    return written.filter((beat) => !present.has(beat))
  }
  await expect.poll(() => members.map(findLost)).toEqual([[], [], []])
  expect(await comesToRest(() => service.record(song).entries.length)).toBe(true)
  await Promise.all(members.map((member) => member.close()))
})
