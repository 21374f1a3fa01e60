/*
 * Checks how snapshots are made, thinned out and used to open projects, against a real service on
 * a local port. Most tests build a project through helpers that edit as a member or save raw
 * entries, ask for a snapshot and compare what is stored or what a newly opened member sees.
 * Others write snapshots or journal entries straight into the database to set up states that are
 * hard to reach by editing. All share one studio, so each test has project ids of its own.
 */
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { SetBpm, SetPickup } from '@quavella/acp/project_management/commands/projectCommands'
import { AddNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { SetTrackColor, SetTrackName } from '@quavella/acp/project_management/commands/trackCommands'
import { writeProject } from '@quavella/acp/project_management/stored/writeProject'
import type { Command } from '@quavella/freedux/Command'
import { Origins } from '@quavella/qapirequest/Origins'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { encodeJson } from '@quavella/qutils/json'
import { journalCalls, type SnapshotInfo, snapshotCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { Member } from '../testing/Member.ts'
import { TestStudio } from '../testing/TestStudio.ts'
import { Journal } from './Journal.ts'
import { SnapshotMaker } from './SnapshotMaker.ts'
import { Snapshots } from './Snapshots.ts'
import { takeSnapshot } from './takeSnapshot.ts'

const studio = new TestStudio()
let ada: Awaited<ReturnType<TestStudio['signIn']>>
let port: number
// Port 0 lets the system choose a free port, so the origin can be set only after the service
// listens, and before any member signs in.
beforeAll(async () => {
  port = Number(new URL(await studio.service.listen({ port: 0 })).port)
  Origins.web = `http://localhost:${port}`
  ada = await studio.signIn('ada')
})
afterAll(() => studio.close())

/**
 * Creating a project already writes entry 1, though it holds no commands. Numbers expected in the
 * tests count it: four saved entries end at 5.
 */
async function makeProject(projectId: string) {
  await ada.post(projectCalls.create.path, { id: projectId, title: projectId, opData: '[]' })
  const open = async () => {
    const member = await Member.signIn(ada, port)
    await member.open(projectId)
    return member
  }
  // Asks for a single snapshot in a range wide enough for all the numbers used here; the tests
  // rely on getting the newest.
  const list = async (): Promise<SnapshotInfo[]> => {
    const range = { minSequenceNo: '1', maxSequenceNo: '4294967296', count: '1' }
    return (await ada.get(pathTo(snapshotCalls.list.path, { projectId }), range)).json()
  }
  const data = () =>
    ada.get(pathTo(snapshotCalls.latestData.path, { projectId }), { maxSequenceNo: '4294967296' })
  const request = () => ada.post(pathTo(snapshotCalls.makeLatest.path, { projectId }))
  /** Until there is one at this number. Each starts a worker, which takes its time on a busy machine. */
  const take = async (number: number) => {
    // The answer comes before the snapshot exists, hence the polling. The number must be that of
    // the project's last entry, or the polling runs out.
    expect((await request()).json()).toEqual({})
    await expect.poll(list).toMatchObject([{ sequenceNo: number }])
  }
  // Each argument is one entry with its list of commands. The client ids begin at e0 again in each
  // call, so a test calls this just once per project.
  const save = (...entries: object[][]) => {
    const newEntries = entries.map((commands, index) => ({
      projectId,
      opData: JSON.stringify(commands),
      clientUuid: `e${index}`,
      name: '',
      externalUserId: ada.user.id,
    }))
    const body = { connectionKey: '', entries: newEntries, publish: false }
    return ada.post(pathTo(journalCalls.save.path, { projectId }), body)
  }
  return { open, list, data, request, take, save }
}

/** Edits as a user does, and waits until the service has all of it. */
async function edit(member: Member, ...commands: Command<unknown>[]) {
  // One after the other, so that the entries get their numbers in the order given. The last number
  // is returned because it is where the next snapshot should lie.
  for (const command of commands) await member.store.perform(command, 'persist', 'Edit')
  await member.until(() => member.history.unacknowledged.length === 0)
  return member.history.lastSequenceNumber
}

const addTrack = (trackId: string) => new AddTrack(trackId, Preset.empty, TrackType.keyboard, { trackId })
/**
 * The region lies on track 'a', which has to be added first.
 */
const addNotes = new AddNoteRegion({
  ...plainRegion,
  trackId: 'a',
  regionId: 'r',
  startBeat: 4,
  length: 4,
  dataStartBeat: 0,
  dataEndBeat: 4,
  name: 'Hook',
  noteData: NoteData.create('n'),
})

test('a project opens from its snapshot as it was, with what is undone and brought back since', async () => {
  const { open, data, take } = await makeProject('song')
  const editor = await open()
  // A newcomer opens the project from what the service holds, while the editor has lived through
  // all edits. Both are parsed, so the order of keys does not count.
  const compare = async () => {
    const newcomer = await open()
    expect(JSON.parse(newcomer.stored)).toEqual(JSON.parse(editor.stored))
    await newcomer.close()
  }
  const edits = [addTrack('a'), addNotes, new SetTrackName({ trackId: 'a', name: 'Lead' }), addTrack('b')]
  // The edits become entries 2 to 5 and the undo entry 6. It takes back track 'b', which must
  // therefore be absent from the snapshot at 6.
  await take(await edit(editor, ...edits, new Undo()))
  const { data: stored } = (await data()).json()
  expect(JSON.parse(stored)).toMatchObject({
    tracks: { a: { name: 'Lead' } },
    datas: { n: { type: 'note' } },
  })
  expect(stored).not.toContain('"b":')
  await compare()

  // Redo brings back track 'b', which the snapshot at 6 does not contain. The next one, at 8,
  // therefore has to be built from an earlier start.
  const colour = new SetTrackColor({ trackId: 'b', color: 'predefined:5' })
  await take(await edit(editor, new Redo(), colour))
  expect(JSON.parse((await data()).json().data).tracks.b.color).toBe('predefined:5')
  await compare()
  // Three steps back undo the colour, track 'b' and the name 'Lead', so track 'a' has its first
  // name again. The last of these lies before both snapshots.
  await take(await edit(editor, new Undo(), new Undo(), new Undo()))
  expect(JSON.parse((await data()).json().data)).toMatchObject({ tracks: { a: { name: 'a' } } })
  await compare()
  await editor.close()
})

test('few snapshots stay: the latest, and the last with content of each thousand entries', async () => {
  await makeProject('thinned')
  const snapshots = new Snapshots(studio.database)
  // The five latest, 3003 to 3007, stay even without content. Of the older ones, 998 stays because
  // 999 has no content, and 1000 gives way to 1900, which is in the same thousand. 3001 and 3002
  // have no content and go.
  const kept: Record<number, string | null> = { 998: '{}', 999: null, 1000: '{}', 1900: '{}', 2100: '{}' }
  for (const [number, data] of Object.entries(kept)) snapshots.keep('thinned', Number(number), data)
  for (let number = 3001; number <= 3007; number++) snapshots.keep('thinned', number, null)
  const rows = studio.database.all("SELECT number FROM snapshots WHERE project_id = 'thinned'")
  const numbers = [998, 1900, 2100, 3003, 3004, 3005, 3006, 3007]
  expect(rows).toEqual(numbers.map((number) => ({ number })))

  // The project may have been deleted while the snapshot was taken.
  snapshots.keep('deleted', 1, '{}')
  expect(snapshots.newest('deleted', 1, 1)).toBeUndefined()
})

test('a song that was never left for very long is stored piece by piece', async () => {
  await makeProject('endless')
  // After entry 1 the edits fill 2 to 20001, so entry n sets the tempo to 60 + (n - 2) % 90. At
  // 20000 that is 60 + 19998 % 90 = 78, and at 20001 it is 79.
  const edits = Array.from(
    { length: 20_000 },
    (_, step) => `[{"type":"SetBpm","newBpm":${60 + (step % 90)}}]`,
  )
  new Journal(studio.database).begin('endless', ada.user, ...edits)
  // The way from 0 to 20001 is longer than the 20000 entries allowed between snapshots, so there
  // is a stop at 20000 and another at the end.
  await takeSnapshot(studio.database, 'endless')
  const snapshots = new Snapshots(studio.database)
  const found = [20_000, 20_001].map((number) => snapshots.newestToOpen('endless', number))
  expect(found.map((snapshot) => JSON.parse(snapshot?.data ?? '').bpm)).toEqual([78, 79])
})

test('what lies before all snapshots can be undone', async () => {
  const { open, take } = await makeProject('old')
  const editor = await open()
  const snapshots = new Snapshots(studio.database)
  // The eight tracks are entries 2 to 9, each with a snapshot. Only the latest stay, so none is
  // left up to 4 although the first tracks were added there.
  for (const trackId of 'abcdefgh') {
    const number = await edit(editor, addTrack(trackId))
    snapshots.keep('old', number, encodeJson(writeProject(editor.project)))
  }
  expect(snapshots.newest('old', 1, 4)).toBeUndefined()
  const collaborator = await open()
  // Seven undos, entries 10 to 16, take back the tracks from 'h' to 'b'. Track 'b' came with entry
  // 3, before all snapshots that are left.
  await edit(editor, ...Array.from({ length: 7 }, () => new Undo()))
  await collaborator.until(() => collaborator.history.lastSequenceNumber === 16)
  const newcomer = await open()
  await take(16)
  // They arrived by different ways: by editing, by opening before the undos, after them, and after
  // the snapshot at 16.
  const members = [editor, collaborator, newcomer, await open()]
  for (const { project } of members) expect(project.tracks.keys).toEqual(['a'])
  await Promise.all(members.map((member) => member.close()))
})

test('one can undo what has gone into a snapshot since', async () => {
  const { open } = await makeProject('again')
  const editor = await open()
  const snapshots = new Snapshots(studio.database)
  // The first track is entry 2 and the collaborator's track the one after it. The collaborator
  // opens from a snapshot that already contains the first.
  const first = await edit(editor, addTrack('a'))
  snapshots.keep('again', first, editor.stored)
  const collaborator = await open()
  await edit(collaborator, addTrack('b'))
  await editor.until(() => editor.project.tracks.has('b'))
  // The collaborator opens the project anew, for the first track came before what is known there.
  snapshots.keep('again', first + 2, encodeJson(writeProject(editor.project.removeTrack('a'))))
  // This takes back the editor's own track 'a' and becomes entry first + 2, the number for which a
  // snapshot without that track is already kept.
  await edit(editor, new Undo())
  await collaborator.until(() => collaborator.history.lastSequenceNumber === first + 2)
  // Track 'b' was added at first + 1 and is by now part of the snapshot at first + 2. Its author
  // must still be able to undo it.
  await collaborator.store.perform(new Undo(), 'persist', 'Undo')
  expect(collaborator.project.tracks.keys).toEqual([])
  await editor.until(() => editor.history.lastSequenceNumber === first + 3)
  expect(editor.project.tracks.keys).toEqual([])
  await Promise.all([editor, collaborator].map((member) => member.close()))
})

test('a project has no stored form until it has a track or a tempo', async () => {
  const { open, data, take } = await makeProject('blank')
  const editor = await open()
  // A snapshot is listed at this number, yet it holds no data, which is why asking for the data
  // gives 404.
  await take(await edit(editor, new SetPickup({ newPickup: 1 })))
  expect((await data()).statusCode).toBe(404)
  // A tempo of its own gives the project a stored form. The pickup from the earlier entry must be
  // in it, although the snapshot before kept nothing of it.
  await take(await edit(editor, new SetBpm({ newBpm: 95 })))
  expect(JSON.parse((await data()).json().data)).toMatchObject({ bpm: 95, pickup: 1, tracks: {} })
  await editor.close()
})

test('entries that cannot be read are passed over', async () => {
  const { data, save, take } = await makeProject('odd')
  const bpm = (newBpm: unknown) => ({ type: 'SetBpm', newBpm })
  // Entries 2 to 5: a good one, one with an unknown command, one with a value of the wrong type,
  // and one that first mutes a track that does not exist. The final tempo of 97 shows that the
  // replay reaches the last command.
  await save(
    [bpm(95)],
    [{ type: 'Unheard' }, bpm(96)],
    [bpm('fast')],
    [{ type: 'SetTrackMute', trackId: 'x', mute: true }, bpm(97)],
  )
  await take(5)
  expect(JSON.parse((await data()).json().data).bpm).toBe(97)
})

test('a repeated request does nothing, and a snapshot that fails holds up no other', async () => {
  // Keeps the expected failure out of the output and records it for the check below. It is
  // restored at the end, so that later tests print their errors.
  const errors = vi.spyOn(console, 'error').mockReturnValue()
  const [done, broken, next] = [
    await makeProject('done'),
    await makeProject('broken'),
    await makeProject('next'),
  ]
  await done.take(1)
  const before = await done.list()
  // The next snapshot of this project would start from this one, whose tempo is no number, and so
  // it fails. The entry saved next gives the service a reason to try.
  new Snapshots(studio.database).keep('broken', 1, '{"bpm":"fast"}')
  await broken.save([{ type: 'SetBpm', newBpm: 95 }])
  for (const { request } of [done, broken, done]) await request()
  await next.take(1)
  // The finished project is asked for twice more without any new entry, and its list stays the
  // same. The failed one still has just the snapshot put there by hand.
  expect(await done.list()).toEqual(before)
  expect(await broken.list()).toMatchObject([{ sequenceNo: 1 }])
  expect(errors.mock.calls).toContainEqual([
    expect.stringMatching(/^The snapshot of project broken failed: .*Not a number/),
  ])
  errors.mockRestore()
})

test('a service that stops in the midst of it leaves nothing half done', async () => {
  const { list, save, take } = await makeProject('long')
  await save(...Array.from({ length: 900 }, (_, step) => [{ type: 'SetBpm', newBpm: 60 + (step % 90) }]))
  // The different waits stop the work at different stages. Either there is no snapshot or the one
  // at 901, entry 1 and the 900 saved ones, but nothing in between. This maker is separate from
  // the service's, which takes the last snapshot.
  for (const wait of [0, 50, 150]) {
    const maker = new SnapshotMaker(studio.database, studio.folder)
    maker.request('long')
    await new Promise((resolve) => setTimeout(resolve, wait))
    await maker.close()
    expect([undefined, 901]).toContain((await list())[0]?.sequenceNo)
  }
  await take(901)
})
