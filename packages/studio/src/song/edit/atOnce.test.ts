/*
 * Runs two signed-in members against one song on a local studio service and checks that edits made
 * at the same moment end up the same for both. The tests share the studio, the song and both
 * members, so each test works on a track of its own within that song. An edit goes through a
 * member's store, hearAll then waits for both sides to agree, and only after that are the
 * committed regions compared.
 */
import { Undo } from '@quavella/acp/history/historyCommands'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { SetRegionMute, SetRegionStartBeat } from '@quavella/acp/project_management/commands/regionCommands'
import type { Command } from '@quavella/freedux/Command'
import { Origins } from '@quavella/qapirequest/Origins'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import { snapshotCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { Projects } from '@quavella/service/projects/Projects'
import { Member } from '@quavella/service/testing/Member'
import { noteAt } from '@quavella/service/testing/noteWork'
import { TestStudio } from '@quavella/service/testing/TestStudio'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { notes, recording } from '../../testing/studioStore.ts'
import { addRegionByExample } from './region_editing.ts'
import { clearTrackSpace, copyRegions, removeRegion, splitRegions } from './track_util.ts'

const studio = new TestStudio()
let owner: Awaited<ReturnType<typeof studio.signIn>>
let members: readonly [Member, Member]

// Port 0 lets the system choose a free port, so the web origin can only be set once the service
// listens. Ben joins the song before the members open it, because Ada is the one who created it.
beforeAll(async () => {
  const port = Number(new URL(await studio.service.listen({ port: 0 })).port)
  Origins.web = `http://localhost:${port}`
  const [ada, ben] = [await studio.signIn('ada'), await studio.signIn('ben')]
  owner = ada
  await ada.post(projectCalls.create.path, { id: 'song', title: 'Song', opData: '[]' })
  new Projects(studio.database).join('song', ben.user.id, '')
  members = [await Member.signIn(ada, port), await Member.signIn(ben, port)]
  await Promise.all(members.map((member) => member.open('song')))
})
// The members close first, while the service that they are connected to still runs.
afterAll(async () => {
  await Promise.all(members.map((member) => member.close()))
  await studio.close()
})

const edit = <Value>({ store }: Member, command: Command<Value>) => store.perform(command, 'persist', 'Edit')

/** Until nothing is on its way any more, and both have the same. */
const hearAll = () =>
  expect
    .poll(() => {
      // Having nothing unacknowledged only means that both have sent their edits. Comparing what
      // is stored also waits until each has received the other's.
      const isSent = members.every(({ history }) => history.unacknowledged.length === 0)
      return isSent && members[0].stored === members[1].stored
    })
    .toBe(true)

/**
 * Sorted by start, so that the expected spans don't depend on the order in which regions arrived.
 * A missing track gives an empty list.
 */
const spansOf = ({ committed }: Member, trackId: string) =>
  (committed.getTrack(trackId)?.regions ?? [])
    .map(({ startBeat, endBeat }) => [startBeat, endBeat] as const)
    .toSorted(([a], [b]) => a - b)

const fourNotes = notes().copy({ noteData: NoteData.create('beat', undefined, [0, 1, 2, 3].map(noteAt)) })

/** She then moves the second part to beat 20, and he mutes it. */
test.each([
  ['split notes', fourNotes, splitRegions(['split notes'], 2), [0, 2], [20, 22]],
  ['split a recording', recording(), splitRegions(['split a recording'], 2), [0, 2], [20, 22]],
  ['duplicate', fourNotes, copyRegions(['duplicate'], 4), [0, 4], [20, 24]],
  ['make room', recording(), clearTrackSpace(new Set(), 'make room', 3, 1), [0, 1], [20, 21]],
])(
  'what two people make of a region at the same moment is there once: %s',
  async (id, region, change, ...spans) => {
    const [she, he] = members
    const type = region.data instanceof NoteData ? TrackType.keyboard : TrackType.vocals
    // The name of the row is the id of both the track and its region, which keeps the rows apart
    // in the shared song.
    const track = new AddTrack(id, Preset.empty, type, { trackId: id })
    await edit(she, track.andThen(addRegionByExample(region, id, id)))
    await hearAll()

    const partsOf = (member: Member) =>
      (member.committed.getTrack(id)?.regions ?? []).toSorted((a, b) => a.startBeat - b.startBeat)
    // Both make the change from the same state. createIds derives the ids from the region, the
    // beat and the minute, so both should get the same ones; with random ids every new part would
    // be there twice.
    await Promise.all(members.map((member) => edit<unknown>(member, change)))
    // Neither knows yet what the other has done.
    const [hers, his] = members.map((member) => partsOf(member)[1]?.id ?? '') as [string, string]
    await Promise.all([
      edit(she, new SetRegionStartBeat({ trackId: id, regionId: hers, startBeat: 20 })),
      edit(he, new SetRegionMute({ regionIds: new Set([his]), muted: true })),
    ])
    await hearAll()
    // For the row that makes room, clearing beats 1 to 3 of a region from 0 to 4 leaves 0 to 1 and
    // 3 to 4. Her move then takes the second part to 20 to 21.
    expect(partsOf(he).map(({ startBeat, endBeat }) => [startBeat, endBeat])).toEqual(spans)
    // His mute and her move have met on the same second part, though each used the id from their
    // own store.
    expect(partsOf(he).map(({ muted }) => muted)).toEqual([false, true])
  },
)

test('a copy stays where it is when somebody undoes what became of an earlier one that was gone before', async () => {
  const [she, he] = members
  const track = new AddTrack('Twice', Preset.empty, TrackType.keyboard, { trackId: 'twice' })
  await edit(she, track.andThen(addRegionByExample(fourNotes, 'twice', 'source')))
  const [copy] = await edit(she, copyRegions(['source'], 4))
  const regionId = copy?.id as string
  await edit(she, new SetRegionStartBeat({ trackId: 'twice', regionId, startBeat: 20 }))
  await edit(she, removeRegion(regionId))
  await hearAll()

  await he.store.perform(new LoadProject(''), 'persist')
  // Read after hearAll, so the number covers her removal of the first copy as well.
  const { lastSequenceNumber: last } = she.history
  await owner.post(pathTo(snapshotCalls.makeLatest.path, { projectId: 'song' }))
  const range = { minSequenceNo: `${last}`, maxSequenceNo: `${last}`, count: '1' }
  const stored = () => owner.get(pathTo(snapshotCalls.list.path, { projectId: 'song' }), range)
  // He opens the song again only when a snapshot with exactly that sequence number is listed. He
  // then starts from a state in which the first copy has already come and gone.
  await expect.poll(async () => (await stored()).json()).toHaveLength(1)
  await he.open('song')
  await edit(he, copyRegions(['source'], 4))
  await hearAll()
  // Her own last edit is the removal, so the first copy comes back at beat 20. Had his copy been
  // given the same id, the two could not stand side by side.
  await edit(she, new Undo())
  await hearAll()
  expect(spansOf(he, 'twice')).toEqual([
    [0, 4],
    [4, 8],
    [20, 24],
  ])
})
