/*
 * Checks that song pictures are drawn, survive a restart and are dropped again, using
 * SongPictureService with an in-memory storage and a stubbed loader. The helper openPictures
 * stands for one start of the app: passing the same preferences to it twice plays a restart, while
 * the store and the load counter begin anew.
 */
import { SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { createProjectStore } from '@quavella/acp/testing/projectStore'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Project } from '@quavella/qproject/project/Project'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import { expect, test, vi } from 'vitest'
import { PeakDataSlice, PeakDataState } from '../peaks/PeakDataState.ts'
import type { ProjectListItemData } from './ProjectListService.ts'
import { SongPictureService } from './SongPictureService.ts'

/**
 * C3 sounds on beats 0 to 2 and C5 on 2 to 4. They are 24 semitones apart, so the low note is
 * marked ceil(1/25 * 9) = 1 and the high one 9.
 */
const [low, high] = ['C3', 'C5'].map((name, beat) => {
  return new Note({ beat: beat * 2, length: 2, pitch: Pitch.getByName(name), velocity: 1 })
}) as [Note, Note]

/** A song of eight beats; only whoever has heard it knows its notes. */
function songOf(noteData: NoteData, startBeat = 0): Project {
  const song = Project.empty.copy({ id: 'p' }).addTrack('a', TrackType.keyboard, 'Keys')
  // Four beats of data fill a region of eight, so they play twice. With 64 columns a column is
  // 0.125 beats, and each note covers 16.
  const region = NoteRegion.empty().copy({ noteData, startBeat, length: 8, dataEndBeat: 4 })
  return song.modifyTrack(
    (song.getTrack('a') as NonNullable<ReturnType<Project['getTrack']>>).addRegion(region),
  )
}
/**
 * Both have the same data ids and timing, but only this one has its notes, so marks above 0 must
 * come from it.
 */
const heard = songOf(NoteData.create('d', 's', [low, high]))
const listed = songOf(NoteData.unloaded('d', 's'))

const itemOf = (project: Project, version?: number): ProjectListItemData => ({
  ...{ project, version, mixDuration: 5, mixStatus: 'ready', coverPhotoIconUrl: undefined },
})

async function openPictures(preferences = new MemoryStorage()) {
  const store = await createProjectStore(new PeakDataSlice())
  const load = vi.fn(async () => ({ project: heard, peaks: PeakDataState.empty }))
  const pictures = new SongPictureService({
    ...{ audioEngineService: { store }, preferences, songContentService: { load } },
  })
  await pictures.init()
  const draw = (item: ProjectListItemData) => pictures.draw(item, new AbortController().signal)
  const marks = () => pictures.get('p')?.lanes.map((lane) => lane.marks)
  return { store, load, pictures, preferences, draw, marks }
}

/** A low note and a high one, and both again. */
const sounding = [`${'1'.repeat(16)}${'9'.repeat(16)}`.repeat(2)]

test('a song that was seen once is there at the next start, and looked at again only when it was edited', async () => {
  const { draw, marks, preferences } = await openPictures()
  // Not awaited yet, because the picture has to be there at once, if only with the empty marks of
  // unloaded notes.
  const drawing = draw(itemOf(listed, 3))
  expect(marks()).toEqual(['0'.repeat(64)])
  await drawing
  expect(marks()).toEqual(sounding)

  const next = await openPictures(preferences)
  expect(next.marks()).toEqual(sounding)
  // Eight beats last 4 seconds at this tempo, while the 5 is the item's mixDuration: the two are
  // independent.
  expect(next.pictures.get('p')).toMatchObject({ duration: 5, end: 4 })
  await next.draw(itemOf(listed, 3))
  expect(next.load).not.toHaveBeenCalled()
  await next.draw(itemOf(listed, 4))
  expect(next.load).toHaveBeenCalledOnce()

  next.pictures.keepOnly([])
  expect((await openPictures(preferences)).marks()).toBeUndefined()
})

test('a song that is left looks as it was left, until the service knows of more', async () => {
  const { store, draw, load, marks } = await openPictures()
  await store.perform(new SetProject(heard))
  await store.perform(new SetProject(Project.empty))
  expect(marks()).toEqual(sounding)
  // An item with neither regions nor a version must not wipe the picture.
  await draw(itemOf(Project.empty.copy({ id: 'p' })))
  expect(marks()).toEqual(sounding)
  await draw(itemOf(listed, 3))
  expect(load).not.toHaveBeenCalled()
  // Other note data, a later start and a newer version: now the content has to be loaded.
  await draw(itemOf(songOf(NoteData.unloaded('e', 't'), 8), 4))
  expect(load).toHaveBeenCalledOnce()
})

test('whatever else lies under the name of a picture is forgotten', async () => {
  // This is valid JSON, but the picture lacks end and lanes, which songPicture requires. The entry
  // must also leave the storage.
  const preferences = new MemoryStorage(new Map([['song_pictures/p', '{"picture":{}}']]))
  expect((await openPictures(preferences)).marks()).toBeUndefined()
  expect(preferences.texts.size).toBe(0)
})
