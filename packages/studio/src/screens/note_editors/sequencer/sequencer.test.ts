/*
 * Checks the sequencer from its geometry to its edits. The first tests lay out regions and compare
 * columns, widths and lanes with worked numbers. The middle ones perform commands on an opened
 * song and read the region back, since an edit shows only in the state of the store. The last ones
 * drive the finger logic on a fake clock and compare the drum names of the locales with the drum
 * lanes.
 */
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { afterEach, expect, test, vi } from 'vitest'
import { AppLocale } from '../../../i18n/AppLocale.ts'
import { loadTranslations } from '../../../i18n/loadTranslations.ts'
import { pitchesOf } from '../../../song/note_entry/note_scale.ts'
import {
  eightSequencerTemplate,
  quarterSequencerTemplate,
  type SequencerTemplate,
  sixteenthSequencerTemplate,
  thirtySecondSequencerTemplate,
} from '../../../song/note_entry/sequencer_template.ts'
import { notes, openSong } from '../../../testing/studioStore.ts'
import { StepFingers } from './StepFingers.ts'
import { StepLayout } from './StepLayout.ts'
import { addNote, extendRegion, removeNote, resizeNote } from './sequencer_commands.ts'

// One test swaps in fake timers; left in place, they could stall later tests that wait for real
// ones.
afterEach(() => vi.useRealTimers())

/**
 * From high to low, so C4 is lane 0, G3 lane 1 and C3 lane 2 in the expectations below.
 */
const pitches = [Pitch.C4, Pitch.G3, Pitch.C3]
const layOut = (region: NoteRegion, template: SequencerTemplate) =>
  new StepLayout({ region, pitches, template, cellSize: 32 })

test.each([
  [quarterSequencerTemplate, 'BAR - - -'],
  [eightSequencerTemplate, 'BAR - beat - beat - beat -'],
  [sixteenthSequencerTemplate, 'BAR - - - beat - - - beat - - - beat - - -'],
])('a bar in steps of $name', (template, marks) => {
  const { columns } = layOut(notes({ startBeat: 4 }), template)
  expect(columns.map(({ mark }) => (mark === 'bar' ? 'BAR' : (mark ?? '-'))).join(' ')).toBe(marks)
})

test('steps lie on the grid of the song, also where the region does not', () => {
  // The region starts at 3.3, so the next whole beat, 4, lies 0.7 into it and begins a bar. The
  // first and last columns are cut to 0.7 and 0.3, and the five lengths add up to 4 beats.
  const { columns } = layOut(notes({ startBeat: 3.3 }), quarterSequencerTemplate)
  expect(columns).toEqual([
    { start: 0, length: 0.7, mark: undefined },
    { start: 0.7, length: 1, mark: 'bar' },
    { start: 1.7, length: 1, mark: undefined },
    { start: 2.7, length: 1, mark: undefined },
    { start: 3.7, length: 0.3, mark: undefined },
  ])
  // In finer steps the half beats carry marks: 3.5 is 0.2 into the region, 4 is 0.7, and so on.
  const fine = layOut(notes({ startBeat: 3.3 }), thirtySecondSequencerTemplate).columns
  expect(fine.filter(({ mark }) => mark).map(({ start }) => start)).toEqual([
    0.2, 0.7, 1.2, 1.7, 2.2, 2.7, 3.2, 3.7,
  ])
  // A region shorter than one step still has a column, cut to the region's length.
  expect(layOut(notes({ length: 0.1 }), sixteenthSequencerTemplate).columns).toMatchObject([{ length: 0.1 }])
})

test('cells and notes have a place, and places have a cell', () => {
  const at = (beat: number, pitch: Pitch, length = 0.25) => new Note({ beat, pitch, velocity: 1, length })
  // The window runs from beat 1 to 5. The note at 0 ends before it and the note at 5 starts where
  // it ends, so two of the four are shown.
  const region = notes({ startBeat: 8, dataStartBeat: 1, dataEndBeat: 5 }).copy({
    noteData: NoteData.create('d', undefined, [
      at(0, Pitch.C3),
      at(1, Pitch.C3, 1 / 64),
      at(2, Pitch.G3, 6),
      at(5, Pitch.C4),
    ]),
  })
  const layout = layOut(region, sixteenthSequencerTemplate)
  const shown = layout.notes.map(({ note, lane, start }) => [
    lane,
    layout.widthOf(start),
    layout.widthOfNote(note),
  ])
  // A cell takes 33 pixels, 32 and a gap of 1. Beat 2 is one beat into the window, four
  // sixteenths, hence 4 * 33 = 132. Six beats are 24 cells less the last gap, even past the
  // window's end, and the tiny note still gets 12 pixels.
  expect(shown).toEqual([
    [2, 0, 12],
    [1, 132, 24 * 33 - 1],
  ])
  // Both coordinates hit the gap just after a cell, which belongs to that cell: column 4 and lane
  // 1. The beat counts from the start of the data, so it is 1 + 1 = 2.
  expect(layout.noteAt(132 + 32, 65)).toMatchObject({ beat: 2, pitch: Pitch.G3, length: 0.25, velocity: 1 })
  expect(layout.noteAt(0, 99)).toBeUndefined()
  // No length is below one step, and 86 pixels, about 2.6 cells, make three steps.
  expect([0, 15, 86].map((width) => layout.lengthOf(width))).toEqual([0.25, 0.25, 0.75])
  expect([Pitch.A3, Pitch.C8, Pitch.C1].map((pitch) => layout.laneOf(pitch))).toEqual([1, 0, 0])
})

async function openNotes(region: NoteRegion, ...others: readonly NoteRegion[]) {
  // The region under test is r0; the others follow as r1, r2 and so on in the same track.
  const regions = Object.fromEntries([region, ...others].map((each, index) => [`r${index}`, each]))
  const song = await openSong({ a: regions })
  const place = { trackId: 'a', regionId: 'r0' }
  const read = () => song.region('r0') as NoteRegion
  const written = () => read().noteData.notes.map(({ pitch, beat, length }) => `${pitch} ${beat} ${length}`)
  return { ...song, place, read, written }
}

test('each edit starts from the notes as they are by then', async () => {
  const { store, place, written, edit } = await openNotes(notes())
  const [a, b] = [0, 1].map((beat) => new Note({ beat, pitch: Pitch.C3, velocity: 1 })) as [Note, Note]
  // The third note has another id but the beat and pitch of the second, so it is not added. The
  // result is ordered by beat, though the later note was added first.
  await Promise.all([addNote(place, b), addNote(place, a), addNote(place, a.copy({ id: 99 }))].map(edit))
  expect(written()).toEqual(['C3 0 0.25', 'C3 1 0.25'])
  await store.perform(resizeNote(place, a, 2))
  expect(written()).toEqual(['C3 0 2', 'C3 1 0.25'])
  // While the finger rests on it, all notes may come anew with those of others.
  const touched = a.copy({ id: 98 })
  // The id 98 is unknown to the region, so the note is found by beat and pitch, and its old length
  // takes back the 2.
  await store.perform(resizeNote(place, touched, a.length))
  expect(written()).toEqual(['C3 0 0.25', 'C3 1 0.25'])
  await edit(removeNote(place, touched))
  await store.perform(new Undo(), 'persist')
  await store.perform(new Redo(), 'persist')
  expect(written()).toEqual(['C3 1 0.25'])
})

test('notes that are still on their way are not replaced', async () => {
  const { place, edit, read } = await openNotes(notes().copy({ noteData: NoteData.unloaded('d', 's') }))
  // The edit must yield no command here: writing data made from an unloaded state would put one
  // note in place of those to come.
  await edit(addNote(place, new Note({ beat: 0, pitch: Pitch.C3, velocity: 1 })))
  expect(read().noteData).toMatchObject({ id: 'd', isLoaded: false })
})

test('there is nothing to undo where a region has no room to grow', async () => {
  const { store, place, edit } = await openNotes(notes(), notes({ startBeat: 4 }))
  const steps = () => store.get(HistoryState).entries.length
  const before = steps()
  // Both limits meet at beat 4: wanted is 0 + 4 + 4 = 8, but the neighbour caps it at 4, which is
  // no longer than the region already is.
  await edit(extendRegion(place))
  expect(steps()).toBe(before)
})

// The expected numbers are length, data start and data end. In the window case 2 + 2 + 4 = 8 is
// wanted, so the length is 8 - 2 = 6 and the data ends at 2 + 6 = 8. With repeats, one pass grows
// from 4 to 8 while the length stays 16.
test.each([
  ['by a bar', notes(), [], [8, 0, 8]],
  ['as far as there is room', notes(), [notes({ startBeat: 6 })], [6, 0, 6]],
  ['not at all', notes(), [notes({ startBeat: 4 })], [4, 0, 4]],
  [
    'with the window where it is',
    notes({ startBeat: 2, length: 2, dataStartBeat: 2, dataEndBeat: 4 }),
    [],
    [6, 2, 8],
  ],
  ['inside its repeats', notes({ length: 16, dataEndBeat: 4 }), [], [16, 0, 8]],
])('a region grows %s', async (_, region, others, expected) => {
  const { place, edit, read } = await openNotes(region, ...others)
  await edit(extendRegion(place))
  const { length, dataStartBeat, dataEndBeat } = read()
  expect([length, dataStartBeat, dataEndBeat]).toEqual(expected)
})

test('a finger that may scroll sounds only once it rests', () => {
  vi.useFakeTimers()
  const heard: string[] = []
  const fingers = new StepFingers((pitch) => {
    heard.push(`${pitch}`)
    return () => heard.push('silence')
  })
  const place = { pitch: Pitch.C4, tap: () => heard.push('tap') }
  const finger = { id: 1, x: 0, y: 0, isTouch: true, time: 0 }
  fingers.down(finger, place)
  vi.advanceTimersByTime(90)
  // The finger moves 30 pixels after 90 ms, before any sound, so it counts as scrolling: neither
  // the long wait nor lifting it does anything.
  fingers.move({ ...finger, y: 30 })
  vi.advanceTimersByTime(500)
  fingers.up(1)
  expect(heard).toEqual([])
  fingers.down(finger, place)
  vi.advanceTimersByTime(110)
  expect(heard).toEqual(['C4'])
  fingers.up(1)
  // Lifting the finger runs the tap first and stops the sound after it.
  expect(heard).toEqual(['C4', 'tap', 'silence'])
})

test.each(Object.values(AppLocale))('each drum has a name of its own in %s', async (locale) => {
  const { drumNames } = (await loadTranslations(locale)).contributor
  // The names come as one comma-separated string. A name used twice shrinks the set, so it no
  // longer matches the number of drum pitches.
  expect(new Set(drumNames.split(', ')).size).toBe(pitchesOf('drum').length)
})
