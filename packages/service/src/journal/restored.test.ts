/*
 * Plays through the loss of recent data: two apps have a song open while the service falls back to
 * an older copy of its database. One track is saved before the copy; recordings, notes and a new
 * name come after it. Once the service is back, the apps must supply the missing entries and
 * content, which a newly opened app then has to receive from the service. The helpers wait on
 * conditions in a member's state, since saving and hearing happen in the background.
 */
import { copyFileSync, rmSync } from 'node:fs'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { AddAudioRegion, AddNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { SetTrackName } from '@quavella/acp/project_management/commands/trackCommands'
import { Origins } from '@quavella/qapirequest/Origins'
import { Pitch } from '@quavella/qpitch/Pitch'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Database } from '../storage/Database.ts'
import { copyPath, databasePath } from '../storage/databaseCopies.ts'
import { databaseTasks } from '../storage/databaseTasks.ts'
import type { Member } from '../testing/Member.ts'
import { Phone } from '../testing/Phone.ts'
import { TestProcess } from '../testing/TestProcess.ts'
import { Journal } from './Journal.ts'

const service = new TestProcess()
beforeAll(() => service.start())
afterAll(() => service.close())

const { folder } = service
const day = '2026-12-01'

/** The service goes back to the copy, and somebody is quicker than the apps and gets the numbers that they know. */
async function restore(write: (journal: Journal) => void) {
  // The process has to be gone before its database files are replaced beneath it.
  await service.kill()
  const file = databasePath(folder)
  // SQLite keeps recent writes in the -wal file and its index in -shm. Left behind, they would
  // belong to the newer database and not to the copy put in its place. With force, a file that
  // does not exist is no error.
  for (const end of ['', '-wal', '-shm']) rmSync(file + end, { force: true })
  copyFileSync(copyPath(folder, day), file)
  // These writes happen while the service is down, so they have their numbers before any app can
  // connect again.
  const database = new Database(folder)
  write(new Journal(database))
  database.close()
  await service.start()
}

const add = (member: Member, trackId: string, type = TrackType.loop) =>
  member.store.perform(new AddTrack(trackId, Preset.empty, type, { trackId }), 'persist', 'Add')
const names = ({ project }: Member) => project.tracks.values.map(({ name }) => name).sort()
/**
 * Saved means that the journal has acknowledged all entries and that the content of each region
 * has an id from the service. While there are no regions, the second condition holds by itself.
 */
const isSaved = (member: Member) =>
  member.until(
    () =>
      member.history.unacknowledged.length === 0 &&
      member.project.trackRegions.every(({ data }) => data.serverId !== undefined),
  )
/**
 * The count matters: with no regions yet, the check on loaded content would pass at once.
 */
const hears = (member: Member) =>
  member.until(
    () =>
      member.project.trackRegions.length === 2 &&
      member.project.trackRegions.every(({ data }) => data.isLoaded),
  )

/**
 * Leaves one audio region and one note region, each on a track added just before it, so both kinds
 * of content have to survive. The audio has 48000 samples at a rate of 48000, one second, which
 * matches the data range from 0 to 1.
 */
async function record(member: Member) {
  const place = { ...plainRegion, startBeat: 0, length: 4 }
  await add(member, 'take', TrackType.vocals)
  const samples = Float32Array.from({ length: 48000 }, (_, index) => Math.sin(index / 20))
  const data = new AudioData({ id: createUuid(), blob: new BufferAudioBlob([samples], 48000) })
  const take = { ...place, trackId: 'take', regionId: 'take', data, dataStart: 0, dataEnd: 1 }
  await member.store.perform(new AddAudioRegion({ ...take, transcript: undefined }), 'persist', 'Record')
  await add(member, 'hook', TrackType.keyboard)
  const notes = [new Note({ beat: 1, pitch: Pitch.fromMidi(60), velocity: 1 })]
  const noteData = NoteData.create(createUuid(), undefined, notes)
  const hook = { ...place, trackId: 'hook', regionId: 'hook', noteData, dataStartBeat: 0, dataEndBeat: 4 }
  await member.store.perform(new AddNoteRegion(hook), 'persist', 'Write')
}

test('apps that have a song open bring back what a copy of the database lacks', async () => {
  // Both origins must point to the service before the first app opens the song.
  Origins.web = `http://localhost:${service.port}`
  Origins.storage = Origins.web
  const [ada, ben] = [await service.signIn('ada'), await service.signIn('ben')]
  service.projects.create('song', 'Song', ada.user)
  service.projects.join('song', ben.user.id, '')
  const one = await new Phone(ada, service.port).open('song')
  const other = await new Phone(ben, service.port).open('song')
  // This track is saved before the copy is made and is the only one that the copy holds.
  await add(one, 'before')
  await isSaved(one)
  databaseTasks.copy(folder, day)

  await record(one)
  await isSaved(one)
  await hears(other)
  // The new name comes from the other person, so each of the two apps has an entry of its own that
  // the copy lacks.
  await other.store.perform(new SetTrackName({ trackId: 'take', name: 'best take' }), 'persist', 'Name')
  await isSaved(other)
  await one.until(() => names(one).includes('best take'))

  // Twenty entries without commands change nothing in the song but take up numbers, so the apps'
  // missing entries cannot simply return to their old places.
  await restore((journal) => journal.begin('song', ada.user, ...Array(20).fill('[]')))
  await add(one, 'at last')
  await other.until(() => names(other).includes('at last'))
  await Promise.all([isSaved(one), isSaved(other)])
  // With both apps closed, what the newcomer shows can only come from the service. The track
  // 'take' must appear under its later name.
  await Promise.all([one.close(), other.close()])
  const newcomer = await new Phone(ben, service.port).open('song')
  expect(names(newcomer)).toEqual(['at last', 'before', 'best take', 'hook'])
  await hears(newcomer)
  await newcomer.close()
})
