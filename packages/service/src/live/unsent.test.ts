/*
 * Checks what becomes of edits that an app could not get to the service: they are kept, sent
 * later, taken back or dropped. Apps, made with Member, reach the service of one TestStudio
 * through one FaultProxy, whose list of faults decides request by request what goes wrong; an
 * empty list lets requests pass. A typical test goes offline, edits, closes the app, goes online
 * and starts another app on the same MemoryStorage. The tests share studio, proxy and database, so
 * they use project ids and users of their own, and the faults are emptied after each test.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { Undo } from '@quavella/acp/history/historyCommands'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { LoadProject, SetBpm } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion, AddNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { removeSeenTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { SyncController } from '@quavella/acp/sync/SyncSlice'
import { AskAgain, SyncState } from '@quavella/acp/sync/SyncState'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import type { Command } from '@quavella/freedux/Command'
import { Origins } from '@quavella/qapirequest/Origins'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainAudioRegion, plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { realtimeCalls } from '@quavella/qv_api_client/contract/collaboration'
import { journalCalls, type NewEntry, snapshotCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { Journal } from '../journal/Journal.ts'
import { Projects } from '../projects/Projects.ts'
import {
  cutAfterRequest,
  cutBeforeRequest,
  type Fault,
  FaultProxy,
  passOn,
  refuseSaving,
} from '../testing/FaultProxy.ts'
import { Member } from '../testing/Member.ts'
import { TestStudio } from '../testing/TestStudio.ts'

const studio = new TestStudio()
const projects = new Projects(studio.database)
let port: number
/**
 * The port is known once the service listens, so the proxy gets a function that reads it later
 * instead of the number.
 */
const proxy = new FaultProxy(() => port)

beforeAll(async () => {
  port = Number(new URL(await studio.service.listen({ port: 0 })).port)
  Origins.web = await proxy.listen()
})
afterEach(goOnline)
afterAll(() => {
  proxy.close()
  return studio.close()
})

function goOffline() {
  // A request uses up one fault, so the list has to be longer than the number of requests a test
  // makes, repeated attempts included.
  proxy.faults = Array(100_000).fill(cutBeforeRequest)
}
function goOnline() {
  proxy.faults = []
}

/** Saves are answered as the service answers what it will never take, or otherwise. */
function refuseSaves(status = 400, body = '{"name":"BadRequestException"}') {
  // The defaults make a refusal that counts as final: status 400 with a JSON body that names an
  // exception. With 404 and a page of HTML the edits stay waiting instead.
  proxy.faults = Array(100_000).fill(refuseSaving(() => true, status, body))
}

/**
 * The name serves as the id of the track too, so getTrack('a') finds what edit(member, 'a') added.
 * 'Add' is the name of the step in the undo stack.
 */
const edit = (member: Member, name: string) =>
  member.store.perform(new AddTrack(name, Preset.empty, TrackType.loop, { trackId: name }), 'persist', 'Add')
const tracks = (member: Member) => member.project.tracks.values.map(({ name }) => name)
/**
 * Built from the track as this member has it now, so it must be called while the track is still in
 * the member's project.
 */
const removeTrack = ({ project }: Member) => removeSeenTrack(project.getTrack('a') as Track)
const sync = (member: Member) => member.store.get(SyncState)

test('what an app could not send before it ended is sent by the next one, however much it is', async () => {
  const ada = await studio.signIn('ada')
  await ada.post(projectCalls.create.path, { id: 'long', title: '', opData: '[]' })
  const storage = new MemoryStorage()
  const member = await Member.signIn(ada, port, storage)
  await member.open('long')
  goOffline()
  const names = Array.from({ length: 1010 }, (_, index) => `${index}`.padStart(4, '0'))
  for (const name of names) await edit(member, name)
  await member.close()
  goOnline()

  const next = await Member.signIn(ada, port, storage)
  await next.open('long')
  expect(tracks(next)).toEqual(names)
  await next.close()
  // What has been sent must leave the storage too, or a later start could send it again.
  expect([...storage.texts.keys()]).toEqual([])
})

/**
 * A function of the member instead of a finished command, because removeTrack needs the track that
 * is in the member's project at that moment.
 */
type Edit = (member: Member) => Command<unknown>
test.each<[string, Edit]>([
  ['undone', () => new Undo()],
  ['removed', removeTrack],
])('what others sing on a track that was %s without knowing of it stays', async (change, edited) => {
  const [ada, ben] = [await studio.signIn(`ada-${change}`), await studio.signIn(`ben-${change}`)]
  await ada.post(projectCalls.create.path, { id: change, title: '', opData: '[]' })
  projects.join(change, ben.user.id, '')
  const storage = new MemoryStorage()
  const [hers, his] = [await Member.signIn(ada, port, storage), await Member.signIn(ben, port)]
  await Promise.all([hers.open(change), his.open(change)])
  await edit(hers, 'a')
  await his.until(() => tracks(his).length > 0)
  goOffline()
  await hers.store.perform(edited(hers), 'persist', 'Edit')
  expect(tracks(hers)).toEqual([])
  // Her edit is still unsent and stays in the storage until another app starts on it, although the
  // connection is back before that.
  await hers.close()
  goOnline()

  const data = new AudioData({ id: createUuid(), blob: BufferAudioBlob.create(1000, 1, 1000) })
  const span = { startBeat: 0, length: 2, dataStart: 0, dataEnd: 1 }
  const sing = new AddAudioRegion({ ...plainAudioRegion, ...span, trackId: 'a', regionId: 'take', data })
  await his.store.perform(sing, 'persist', 'Sing')
  // His recording has to be in the journal before her edit is sent, so that the undo or removal
  // comes after it in the order of the service.
  await his.until(() => his.history.unacknowledged.length === 0)
  const { lastSequenceNumber } = his.history
  const next = await Member.signIn(ada, port, storage)
  await next.open(change)
  // The number goes up when her late edit has reached him. Without this wait the check below could
  // pass before there is anything to withstand.
  await his.until(() => his.history.lastSequenceNumber > lastSequenceNumber)
  for (const { project } of [his, next]) {
    expect(project.getTrack('a')?.regions.map(({ id }) => id)).toEqual(['take'])
  }
  await Promise.all([his.close(), next.close()])
})

const play = () => {
  const window = { startBeat: 0, length: 4, dataStartBeat: 0, dataEndBeat: 4 }
  const noteData = NoteData.create(createUuid())
  return new AddNoteRegion({ ...plainRegion, ...window, trackId: 'a', regionId: 'jam', noteData })
}

// A row tells what happens to the track online, what the other did offline, both as commands, and
// the regions expected at the end. In the last row that list is empty, not undefined: the track is
// back, with nothing on it.
test.each<[string, string, edit: Edit, work: readonly Edit[], regions: readonly string[]]>([
  ['undone', 'plays on it', () => new Undo(), [play], ['jam']],
  ['removed', 'plays on it', removeTrack, [play], ['jam']],
  ['undone', 'undoes removing it', () => new Undo(), [removeTrack, () => new Undo()], []],
])(
  'a track that was %s, and the song stored, comes back when somebody %s who had no connection',
  async (change, did, edited, work, regions) => {
    const projectId = `${change}-${did}`.replaceAll(' ', '-')
    const [ada, ben] = [await studio.signIn(`ida-${projectId}`), await studio.signIn(`jon-${projectId}`)]
    await ada.post(projectCalls.create.path, { id: projectId, title: '', opData: '[]' })
    projects.join(projectId, ben.user.id, '')
    const storage = new MemoryStorage()
    const [hers, his] = [await Member.signIn(ada, port), await Member.signIn(ben, port, storage)]
    await Promise.all([hers.open(projectId), his.open(projectId)])
    const keys = new AddTrack('Keys', Preset.empty, TrackType.keyboard, { trackId: 'a' })
    await hers.store.perform(keys, 'persist', 'Add')
    await his.until(() => tracks(his).length > 0)
    goOffline()
    // One after the other, since the Undo of the last row must find the removal as the latest
    // step.
    for (const edit of work) await his.store.perform(edit(his), 'persist', 'Work')
    await his.close()
    goOnline()

    // The undo has to come before the change of tempo, or it would take back the tempo instead of
    // the track.
    await hers.store.perform(edited(hers), 'persist', 'Edit')
    await hers.store.perform(new SetBpm({ newBpm: 90 }), 'persist', 'Tempo')
    await hers.until(() => hers.history.unacknowledged.length === 0)
    await ada.post(pathTo(snapshotCalls.makeLatest.path, { projectId }))
    const latest = () =>
      ada.get(pathTo(snapshotCalls.latestData.path, { projectId }), { maxSequenceNo: '99' })
    // The snapshot is not ready at once, so the test asks until its number is that of her last
    // entry. Then it covers the loss of the track.
    await expect.poll(async () => (await latest()).json().sequenceNo).toBe(hers.history.lastSequenceNumber)
    const late = await Member.signIn(ada, port)
    await late.open(projectId)
    expect(tracks(late)).toEqual([])

    const next = await Member.signIn(ben, port, storage)
    await next.open(projectId)
    const members = [hers, late, next]
    const found = () => members.map(({ project }) => project.getTrack('a')?.regions.map(({ id }) => id))
    await expect.poll(found).toEqual([regions, regions, regions])
    await ada.post(pathTo(snapshotCalls.makeLatest.path, { projectId }))
    // The snapshot's data is JSON text inside the JSON answer, hence the second parse. While the
    // old snapshot is still the latest, it lacks 'a' and the poll goes on.
    await expect.poll(async () => JSON.parse((await latest()).json().data).tracks).toHaveProperty('a')
    await Promise.all(members.map((member) => member.close()))
  },
)

/**
 * Makes a fault that holds up saving alone: a request whose URL ends in 'wrappedEntries' waits for
 * the pause, others are passed on at once. When the pause rejects, forward is not called and the
 * service gets nothing of that save.
 */
const delaySaves =
  (pause: () => Promise<unknown>): Fault =>
  async (forward, response) => {
    if (response.req.url?.endsWith('wrappedEntries')) await pause()
    await passOn(await forward(), response)
  }

/** An app whose last run has not sent the track "a" of a song. */
async function startWithUnsent(name: string, projectId: string) {
  const visitor = await studio.signIn(name)
  await visitor.post(projectCalls.create.path, { id: projectId, title: '', opData: '[]' })
  const storage = new MemoryStorage()
  const member = await Member.signIn(visitor, port, storage)
  await member.open(projectId)
  goOffline()
  await edit(member, 'a')
  await member.close()
  // Loading works from here on while saving fails. This has to hold before the new app signs in,
  // because it may send what the storage has without a song being opened, and then 'a' would not
  // be unsent any more. The faults stay on for the caller.
  proxy.faults = Array(100_000).fill(delaySaves(() => Promise.reject(new Error('Cut'))))
  return Member.signIn(visitor, port, storage)
}

test('a song that waits for the service opens with all that one did to it, however slowly that is sent', async () => {
  const member = await startWithUnsent('una', 'late')
  goOffline()
  await member.store.perform(new LoadProject('late'), 'persist')
  await member.until(() => sync(member).loadFailure?.isWaiting === true)
  // Longer than people go without being told.
  proxy.faults = Array(100_000).fill(delaySaves(() => wait(3500)))
  await member.store.perform(new AskAgain())
  // The version rises above 0 when the song is loaded. The track is checked right then, so loading
  // must have waited for the save that takes 3.5 seconds.
  await member.until(() => member.project.version > 0)
  expect(tracks(member)).toEqual(['a'])
  expect(sync(member).saveFailure).toBeUndefined()
  await member.close()
})

test('a song opens also when what one did to it does not get through, and has that later', async () => {
  const member = await startWithUnsent('zoe', 'stuck')
  await member.open('stuck')
  // Saving still fails here, so the song shows what the service has. The unsent track joins it
  // later, without the song being opened anew.
  expect(tracks(member)).toEqual([])
  goOnline()
  await member.until(() => tracks(member).length > 0)
  await member.close()
})

test('edits belong to who made them, whoever signs in next', async () => {
  const browser = await studio.signIn('bea')
  const [bea, dan] = [browser.user, await studio.createUser('dan')]
  await browser.post(projectCalls.create.path, { id: 'hers', title: '', opData: '[]' })
  const member = await Member.signIn(browser, port)
  await member.open('hers')
  goOffline()
  await edit(member, 'a')
  goOnline()

  // The app shares the session of this browser, so logging in changes whom its requests come from;
  // become then tells the app.
  Object.assign(browser, { user: dan })
  await browser.logIn(dan.email)
  await member.become(dan.id)
  expect([member.project.id, member.history.undoStack]).toEqual(['', []])
  await member.store.perform(new LoadProject('hers'), 'persist')
  // Dan is no member of this project, so loading it has to fail for him.
  await member.until(() => sync(member).loadFailure?.projectId === 'hers')
  await browser.post(projectCalls.create.path, { id: 'his', title: '', opData: '[]' })
  await member.open('his')
  await edit(member, 'b')
  await member.until(() => member.history.unacknowledged.length === 0)

  Object.assign(browser, { user: bea })
  await browser.logIn(bea.email)
  await member.become(bea.id)
  await member.open('hers')
  expect(tracks(member)).toEqual(['a'])
  await member.close()
})

test('edits that the service does not take now say so, and are sent once it takes them', async () => {
  const [fay, other] = [await studio.signIn('fay'), await studio.createUser('other')]
  await fay.post(projectCalls.create.path, { id: 'closed', title: '', opData: '[]' })
  const member = await Member.signIn(fay, port)
  await member.open('closed')
  // In another window.
  await fay.logIn(other.email)
  await edit(member, 'a')
  await member.until(() => sync(member).saveFailure !== undefined)
  // The same exception leads to 'dropped' for a user who has left a project. Here somebody else
  // than the maker of the edit is logged in, so the refusal says nothing about Fay, and the edit
  // waits.
  expect(sync(member).saveFailure).toMatchObject({
    projectId: 'closed',
    error: { name: 'AccessDeniedException' },
    edits: 'waiting',
  })
  await fay.logIn(fay.user.email)
  await member.until(() => member.history.unacknowledged.length === 0)
  expect([tracks(member), sync(member).saveFailure]).toEqual([['a'], undefined])
  await member.close()
})

test('a project that its user has left on another device closes, and keeps nothing that waits for it', async () => {
  const [owner, guest] = [await studio.signIn('owner'), await studio.signIn('guest')]
  await owner.post(projectCalls.create.path, { id: 'left', title: '', opData: '[]' })
  projects.join('left', guest.user.id, '')
  const storage = new MemoryStorage()
  // The two devices share one storage, so the laptop also meets what the tablet leaves there.
  const open = async () => {
    const member = await Member.signIn(guest, port, storage)
    await member.open('left')
    return member
  }
  const [laptop, tablet] = [await open(), await open()]
  goOffline()
  const keys = new AddTrack('Keys', Preset.empty, TrackType.keyboard, { trackId: 'a' })
  await tablet.store.perform(keys.andThen(play()), 'persist', 'Play')
  await tablet.close()
  goOnline()
  await guest.delete(projectCalls.delete.path, { id: 'left' })
  await laptop.until(() => laptop.project.id === '')
  // The laptop made no edit itself: what it reports as dropped is the one that the tablet left
  // unsent.
  expect(sync(laptop).saveFailure).toMatchObject({
    edits: 'dropped',
    error: { name: 'AccessDeniedException' },
  })
  await laptop.close()

  const next = await Member.signIn(guest, port, storage)
  await expect.poll(() => storage.texts.size).toBe(0)
  expect(sync(next).saveFailure).toBeUndefined()
  await next.close()
})

test('nothing is dropped for an answer that is not from the service', async () => {
  const joe = await studio.signIn('joe')
  await joe.post(projectCalls.create.path, { id: 'hotel', title: '', opData: '[]' })
  const member = await Member.signIn(joe, port)
  await member.open('hotel')
  // The status alone would look like a deleted project. The body names no exception of the
  // service, though, so the edit must wait instead of being dropped.
  refuseSaves(404, '<h1>Welcome to our network</h1>')
  await edit(member, 'a')
  await member.until(() => sync(member).saveFailure?.edits === 'waiting')
  goOnline()
  await member.until(() => member.history.unacknowledged.length === 0)
  expect([tracks(member), sync(member).saveFailure]).toEqual([['a'], undefined])
  await member.close()
})

test('an edit that is refused for good is taken back, put aside and holds up no other', async () => {
  const kim = await studio.signIn('kim')
  await kim.post(projectCalls.create.path, { id: 'strict', title: '', opData: '[]' })
  const storage = new MemoryStorage()
  const member = await Member.signIn(kim, port, storage)
  await member.open('strict')
  goOffline()
  await edit(member, 'a')
  // The service refuses the name of the step, not the track, so 'b' looks like a good edit until
  // it is sent.
  const tooLong = 'x'.repeat(2001)
  const odd = new AddTrack('b', Preset.empty, TrackType.loop, { trackId: 'b' })
  await member.store.perform(odd, 'persist', tooLong)
  await edit(member, 'c')
  expect(tracks(member)).toEqual(['a', 'b', 'c'])
  goOnline()
  // The list becomes empty although one edit fails, since a refused edit leaves it too.
  await member.until(() => member.history.unacknowledged.length === 0)

  expect(tracks(member)).toEqual(['a', 'c'])
  expect(member.history.undoStack.map(({ name }) => name)).toEqual(['Add', 'Add'])
  const error = { name: 'ApiValidationException' }
  // What only waits for a while does not cover it.
  refuseSaves(404, '<h1>Welcome to our network</h1>')
  await edit(member, 'd')
  // A fault that is used up shows that a request has met the wrong answer. Going online sooner
  // might leave nothing to recover from.
  await expect.poll(() => proxy.faults.length).toBeLessThan(100_000)
  goOnline()
  await member.until(() => member.history.unacknowledged.length === 0)
  // This is still the refusal of 'b': the passing trouble with 'd' has neither replaced nor
  // cleared it.
  expect(sync(member).saveFailure).toMatchObject({ projectId: 'strict', edits: 'refused', error })
  // One text remains, under a key whose first part is 'refused'. That there are no others tells
  // that the edits that were sent are no longer kept.
  const [[key = '', kept = ''] = [], ...others] = storage.texts
  expect([key.split('/')[0], JSON.parse(kept).name, others]).toEqual(['refused', tooLong, []])
  await member.close()
  const next = await Member.signIn(kim, port, storage)
  await next.open('strict')
  expect([tracks(next), sync(next).saveFailure]).toEqual([['a', 'c', 'd'], undefined])
  await next.close()
})

test('edits that are too long together go one by one', async () => {
  const una = await studio.signIn('una-long')
  await una.post(projectCalls.create.path, { id: 'wordy', title: '', opData: '[]' })
  const member = await Member.signIn(una, port)
  await member.open('wordy')
  goOffline()
  // edit uses the name as the track id as well, so one command holds 3 million characters and the
  // three together 9 million. One alone gets through.
  const names = ['a', 'b', 'c'].map((letter) => letter.repeat(1_500_000))
  for (const name of names) await edit(member, name)
  goOnline()
  await member.until(() => member.history.unacknowledged.length === 0)
  expect(tracks(member)).toEqual(names)
  await member.close()
})

test('an undo that is refused for good can be done again', async () => {
  const moe = await studio.signIn('moe')
  await moe.post(projectCalls.create.path, { id: 'stubborn', title: '', opData: '[]' })
  const member = await Member.signIn(moe, port)
  await member.open('stubborn')
  for (const name of ['a', 'b']) await edit(member, name)
  // Both must be acknowledged before the refusals start, or they would be refused as well.
  await member.until(() => member.history.unacknowledged.length === 0)
  const shown = () => [tracks(member), member.history.undoStack.length, member.history.redoStack.length]
  refuseSaves()
  await member.store.perform(new Undo(), 'persist', 'Undo')
  expect(shown()).toEqual([['a'], 1, 1])
  await member.until(() => member.history.unacknowledged.length === 0)
  // The refused undo has been taken back: 'b' is there again and both steps can be undone, while
  // nothing is left to redo.
  expect(shown()).toEqual([['a', 'b'], 2, 0])
  await member.close()
})

test('a project that was deleted is closed, and its unsent edits are dropped', async () => {
  const lee = await studio.signIn('lee')
  await lee.post(projectCalls.create.path, { id: 'gone', title: '', opData: '[]' })
  const storage = new MemoryStorage()
  const member = await Member.signIn(lee, port, storage)
  await member.open('gone')
  // Removed in the database directly, so the app learns of it from the answer to a request of its
  // own.
  projects.remove('gone')
  await edit(member, 'a')
  await member.until(() => member.project.id === '')
  const error = { name: 'NotFoundException' }
  expect(sync(member)).toMatchObject({
    loadFailure: { projectId: 'gone', error },
    saveFailure: { projectId: 'gone', error, edits: 'dropped' },
  })
  await expect.poll(() => [...storage.texts.keys()]).toEqual([])
  await member.close()
})

test('an edit whose answer was lost is not done again on top of a snapshot that has it', async () => {
  const ivy = await studio.signIn('ivy')
  const projectId = 'twice'
  await ivy.post(projectCalls.create.path, { id: projectId, title: '', opData: '[]' })
  const takeSnapshot = async (number: number) => {
    await ivy.post(pathTo(snapshotCalls.makeLatest.path, { projectId }))
    const path = pathTo(snapshotCalls.latestData.path, { projectId })
    const latest = async () => (await ivy.get(path, { maxSequenceNo: '99' })).json().sequenceNo
    await expect.poll(latest).toBe(number)
  }
  const earlier = await Member.signIn(ivy, port)
  await earlier.open(projectId)
  for (const name of ['lasting', 'undone']) await edit(earlier, name)
  await earlier.until(() => earlier.history.unacknowledged.length === 0)
  const undone = earlier.history.entries.last?.id
  await earlier.close()
  // Creating the project makes the first entry and the two edits make the second and third, hence
  // 3.
  await takeSnapshot(3)

  const member = await Member.signIn(ivy, port)
  await member.open(projectId)
  const token = (await ivy.get(pathTo(realtimeCalls.authenticate.path, { projectId }))).json()
  const isLive = async () => {
    const headers = { authorization: `Bearer ${token}` }
    const url = pathTo(realtimeCalls.channel.path, { projectId })
    return (await ivy.request({ method: 'GET', url, headers })).json().status.isActive
  }
  await expect.poll(isLive).toBe(true)
  // The request arrives but its answer is lost, so the service has the edit as number 4 while the
  // app still takes it for unsent.
  proxy.faults = Array(100_000).fill(cutAfterRequest)
  await edit(member, 'new')
  await expect.poll(() => new Journal(studio.database).highestNumber(projectId)).toBe(4)
  // Elsewhere the new track is removed, and something undone that this app knows only from the snapshot.
  const commands = [
    { type: 'RemoveTrack', trackId: 'new' },
    { type: 'SetJournalEntryEnabled', journalEntryId: undone, enabled: false },
  ]
  const entry: NewEntry = {
    projectId,
    sequenceNo: 0,
    opData: JSON.stringify(commands),
    clientUuid: 'elsewhere',
    name: '',
    externalUserId: ivy.user.id,
  }
  const path = pathTo(journalCalls.save.path, { projectId })
  await ivy.post(path, { connectionKey: '', entries: [entry], publish: false })
  // Snapshot 5 holds both the adding of 'new' and its removal. Doing the edit once more on top of
  // it would bring the track back.
  await takeSnapshot(5)
  goOnline()

  await member.until(() => member.history.lastSequenceNumber === 5)
  expect(tracks(member)).toEqual(['lasting'])
  expect(member.history.unacknowledged).toEqual([])
  await member.close()
})

test('edits are sent also when the device has no room to keep them', async () => {
  const hal = await studio.signIn('hal')
  await hal.post(projectCalls.create.path, { id: 'full', title: '', opData: '[]' })
  const storage = new MemoryStorage()
  storage.write = () => Promise.reject(new Error('QuotaExceededError'))
  const member = await Member.signIn(hal, port, storage)
  await member.open('full')
  const sync = member.platform.getController(SyncController)
  expect(sync.isAnythingAtRisk).toBe(false)
  goOffline()
  await edit(member, 'a')
  // At risk is an edit that is neither sent nor kept: it would be lost if the app ended now. Once
  // acknowledged it is out of danger, even though writing still fails.
  await expect.poll(() => sync.isAnythingAtRisk).toBe(true)
  goOnline()
  await member.until(() => member.history.unacknowledged.length === 0)
  await expect.poll(() => sync.isAnythingAtRisk).toBe(false)
  await member.close()
})

test('a project opens at once and is live, even when the one before hangs', async () => {
  const gus = await studio.signIn('gus')
  for (const id of ['slow', 'fast']) await gus.post(projectCalls.create.path, { id, title: '', opData: '[]' })
  const member = await Member.signIn(gus, port)
  // The first two requests hang for good, as these promises do not settle. The wait below for an
  // empty list makes sure that the slow project uses the faults up, not the fast one.
  proxy.faults = Array(2).fill(() => new Promise(() => {}))
  await member.store.perform(new LoadProject('slow'), 'persist')
  await expect.poll(() => proxy.faults.length).toBe(0)
  await member.open('fast')

  const other = await Member.signIn(gus, port)
  await other.open('fast')
  await edit(other, 'a')
  // An edit from another app arriving here shows that the project is live, not merely loaded.
  await member.until(() => member.project.tracks.has('a'))
  await Promise.all([member.close(), other.close()])
})
