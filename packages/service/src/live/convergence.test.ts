import { setTimeout as wait } from 'node:timers/promises'
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import * as project from '@quavella/acp/project_management/commands/projectCommands'
import * as region from '@quavella/acp/project_management/commands/regionCommands'
import * as track from '@quavella/acp/project_management/commands/trackCommands'
import type { Command } from '@quavella/freedux/Command'
import { Origins } from '@quavella/qapirequest/Origins'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import type { Project } from '@quavella/qproject/project/Project'
import { TrackType } from '@quavella/qproject/tracks/TrackType'
import { snapshotPaths } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { DefaultJournalApi } from '@quavella/qv_api_client/journals/DefaultJournalApi'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { answer503, cutAfterRequest, cutBeforeRequest, FaultProxy } from '../FaultProxy.ts'
import { createRandom } from '../random.ts'
import { TestProcess } from '../TestProcess.ts'
import { clientOf } from '../TestStudio.ts'
import { Member, MemoryStorage } from './Member.ts'

// QUAVELLA_SEED repeats the choices of a run, QUAVELLA_SECONDS makes it longer.
const seed = Number(process.env.QUAVELLA_SEED ?? Date.now() % 1_000_000)
const seconds = Number(process.env.QUAVELLA_SECONDS ?? 4)
const random = createRandom(seed)
const pick = <Item>(items: readonly Item[]): Item | undefined => items[random(items.length)]

const service = new TestProcess()
const proxy = new FaultProxy(() => service.port)
beforeAll(async () => {
  await service.start()
  Origins.web = await proxy.listen()
})
afterAll(async () => {
  proxy.close()
  await service.close()
})

const snapshotPath = pathTo(snapshotPaths.makeLatest, { projectId: 'song' })

let lastId = 0
const newId = () => `id${++lastId}`

/** Something that a person might do next. */
function chooseEdit({ tracks }: Project): Command<unknown> {
  const someTrack = pick(tracks.values)
  const some = pick(someTrack?.regions ?? [])
  const place = some && someTrack && { trackId: someTrack.id, regionId: some.id }
  if (!someTrack || random(12) === 0) {
    return new AddTrack(newId(), Preset.empty, TrackType.keyboard, { trackId: newId(), index: random(3) })
  }
  const { id: trackId } = someTrack
  switch (random(11)) {
    case 0:
      return new project.SetBpm({ newBpm: 60 + random(100) })
    case 1:
      return new project.SetPickup({ newPickup: random(4) })
    case 2:
      return new track.SetTrackSolo({ trackId, solo: random(2) === 0 })
    case 3:
      return new track.MoveTrack({ trackId, index: random(4) })
    case 4:
      return random(4) === 0
        ? new track.RemoveTrack({ trackId })
        : new track.SetTrackName({ trackId, name: newId() })
    case 5:
      return place
        ? new region.RemoveNoteRegion({ regionId: place.regionId })
        : new track.SetTrackColor({ trackId, color: `predefined:${random(9)}` })
    case 6:
      return new Undo()
    case 7:
      return new Redo()
    case 8:
      return place
        ? new region.SetRegionStartBeat({ ...place, startBeat: random(64) })
        : new track.SetTrackMute({ trackId, mute: random(2) === 0 })
    default:
      return new region.AddNoteRegion({
        trackId,
        regionId: newId(),
        startBeat: random(64),
        length: 4,
        dataStartBeat: 0,
        dataEndBeat: 4,
        fadeInBeats: 0,
        fadeOutBeats: 0,
        name: '',
        muted: false,
        regionMetadata: [],
        noteData: NoteData.create(newId()),
      })
  }
}

test('whatever happens, all come to the same project', { timeout: 3_600_000 }, async () => {
  console.log(`QUAVELLA_SEED=${seed}`)
  const people = await Promise.all(['ada', 'ben', 'eve'].map((name) => service.signIn(name)))
  const [owner] = people as [(typeof people)[number]]
  service.projects.create('song', 'Song', owner.user)
  for (const { user } of people.slice(1)) service.projects.join('song', user.id, '')

  const end = Date.now() + seconds * 1000
  const edits = new Set<string>()

  /** Edits until the time is up; now and then the app is closed in the midst of its work, and opened again. */
  const work = async (person: (typeof people)[number]): Promise<Member> => {
    const storage = new MemoryStorage()
    for (;;) {
      const member = await Member.signIn(person, service.port, storage)
      await member.open('song')
      for (let count = 20 + random(60); count > 0 && Date.now() < end; count--) {
        const before = new Set(member.history.entries)
        await member.store.perform(chooseEdit(member.project), 'persist', 'Edit').catch(() => {})
        for (const entry of member.history.entries) {
          if (!before.has(entry) && entry.originator.userId === person.user.id) edits.add(entry.id)
        }
        await wait(random(4) === 0 ? random(150) : 0)
      }
      if (Date.now() >= end) return member
      await member.close()
    }
  }
  const working = Promise.all(people.map(work))
  while (Date.now() < end) {
    await wait(random(800))
    if (random(3) === 0) await owner.request(snapshotPath, {}).catch(() => {})
    const fault = pick([answer503, cutAfterRequest, cutBeforeRequest, undefined])
    if (fault) proxy.faults = [fault]
    else if (random(3) === 0) {
      await service.kill()
      await wait(random(300))
      await service.start()
    }
  }
  const members = await working
  proxy.faults = []

  await Promise.all(members.map((member) => member.until(() => member.history.unacknowledged.length === 0)))
  const api = new DefaultJournalApi(clientOf(owner))
  const journal = await api.getAllJournalEntriesUpToSequenceNo(
    'song',
    1,
    (await api.getMaxSequenceNumber('song')) ?? 0,
  )
  const { length } = journal
  await Promise.all(members.map((member) => member.until(() => member.history.lastSequenceNumber === length)))

  expect(journal.map(({ sequenceNo }) => sequenceNo)).toEqual(journal.map((_, index) => index + 1))
  const stored = new Set(journal.map(({ clientUuid }) => clientUuid))
  expect([...edits].filter((id) => !stored.has(id))).toEqual([])
  expect(stored.size).toBe(length)

  const newcomer = await Member.signIn(owner, service.port)
  await newcomer.open('song')
  for (const member of members) expect(JSON.parse(member.stored)).toEqual(JSON.parse(newcomer.stored))
  console.log(`${edits.size} edits, ${length} entries, ${newcomer.project.tracks.size} tracks`)
  await Promise.all([...members, newcomer].map((member) => member.close()))
})
