/*
 * Stores one note in an older or newer form, loads it through loadContents and compares the pitch
 * that comes out.
 */
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Project } from '@quavella/qproject/project/Project'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { expect, test } from 'vitest'
import { loadContents } from './loadContents.ts'

// Drums of form 1 and keyboards of form 2 come out an octave lower than stored; from forms 2 and 3
// on, respectively, the pitch stays.
test.each([
  [1, TrackType.drums, 'D2', 'D1'],
  [2, TrackType.drums, 'D2', 'D2'],
  [2, TrackType.keyboard, 'C4', 'C3'],
  [3, TrackType.keyboard, 'C4', 'C4'],
])('notes of form %i sound as in the app', async (v, type, stored, heard) => {
  const region = NoteRegion.empty().copy({ noteData: NoteData.unloaded('d', 's') })
  const track = new Track({ id: 'a', type }).addRegion(region)
  const project = Project.empty.copy({ tracks: Project.empty.tracks.set('a', track) })
  const text = JSON.stringify({ v, data: [`0,${stored},0.8,1`] })
  // This find answers whatever it is asked, but the region still needs a server id, or its content
  // is never looked up.
  const sources = { contents: { find: () => ({ id: 's', text }) }, files: { path: () => '' } }
  const [loaded] = (await loadContents('song', project, sources)).noteRegions
  expect(loaded?.noteData.notes.map(({ pitch }) => `${pitch}`)).toEqual([heard])
})
