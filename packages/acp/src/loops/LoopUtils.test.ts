/*
 * Checks how loops and their notes are fitted to a song's key and tempo, using small builders for
 * a loop, a project and a single C3 note.
 */
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { Project } from '@quavella/qproject/project/Project'
import { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { readLoopRecord } from '@quavella/qv_api_client/catalogues/LoopRecord'
import { expect, test } from 'vitest'
import { adjustToProject, fitNotes } from './LoopUtils.ts'

/**
 * The record is read by position, so the order of its values matters. A bpm of 0 marks a loop that
 * must not be stretched.
 */
const loopIn = (key: string, bpm = 126) =>
  Loop1.fromRecord(readLoopRecord(['l1', 'Street', 2, key, bpm, 4, '', 0, 0, [], [], null, 0, 2, 0]))
const projectIn = (key: string) => Project.empty.copy({ key: MusicKey.getByShortName(key), ownBpm: 97 })
const c3 = NoteBlob.of([new Note({ beat: 0, pitch: Pitch.C3, velocity: 1 })])

// Am and C share their notes, so nothing moves; for D the loop goes to Bm, up 2 semitones. From C
// to G it goes down 5 rather than up 7. If either key is missing, the pitch stays and no chord is
// noted.
test.each([
  ['Am', 'C', 'C3', 'Am'],
  ['Am', 'D', 'D3', 'Bm'],
  ['C', 'F', 'F3', 'F'],
  ['C', 'G', 'G2', 'G'],
  ['C', '', 'C3', undefined],
  ['', 'D', 'C3', undefined],
])('notes in %j come into a song in %j as %s, over %s', (key, songKey, pitch, chord) => {
  const { notes, ancestor } = fitNotes(loopIn(key), c3, projectIn(songKey))
  expect([`${notes[0]?.pitch}`, ancestor?.chord?.toString()]).toEqual([pitch, chord])
})

test('a loop takes the tempo of the song unless it must not be stretched', () => {
  expect(adjustToProject(loopIn('Am'), projectIn('D'))).toMatchObject({ bpm: 97, key: { shortName: 'Bm' } })
  expect(adjustToProject(loopIn('Am', 0), projectIn(''))).toMatchObject({ bpm: 0, key: { shortName: 'Am' } })
  expect(fitNotes(loopIn('', 0), c3, projectIn('')).ancestor).toMatchObject({ shouldNotStretch: true })
})
