/*
 * Measures edits in a store with a large project, and then with a long history. The first
 * benchmark sets a previewed move against one that is committed with a journal entry. The second
 * lets one entry of somebody else arrive after 100 and after 24,000 others, while the user has an
 * edit of their own in the history. The entries are computed from their numbers, so both histories
 * follow the same pattern.
 */
import type { Command } from '@quavella/freedux/Command'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Project } from '@quavella/qproject/project/Project'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { test } from 'vitest'
import { SetProject } from '../project_management/commands/projectCommands.ts'
import {
  AddNoteRegion,
  RemoveNoteRegion,
  SetRegionData,
  SetRegionStartBeat,
} from '../project_management/commands/regionCommands.ts'
import { createHistoryStore } from '../testing/historyStore.ts'
import { AcknowledgeEntries } from './AcknowledgeEntries.ts'
import { SetJournalEntryEnabled } from './historyCommands.ts'

/** 50 tracks with 40 regions each. */
const project = Array.from({ length: 50 }, (_, index) => `track ${index}`).reduce(
  (built, id) => {
    // The regions lie side by side from beat 0 to 160, clear of the ones that editInClass adds at
    // beat 200. Their ids, "0" to "39", repeat on every track.
    const track = Array.from({ length: 40 }, (_, place) =>
      NoteRegion.empty().modify({
        startBeat: place * 4,
        length: 4,
        noteData: NoteData.create(`${id} ${place}`),
      }),
    ).reduce<Track>(
      (each, region, place) => each.addRegion(region.copy({ id: `${place}` })),
      new Track({ id, type: TrackType.drums }),
    )
    return built.modifyTrack(track)
  },
  Project.empty.copy({ id: 'song' }),
)

test('an edit of one of 2,000 regions', async ({ bench }) => {
  const { store } = await createHistoryStore()
  await store.perform(new SetProject(project), 'persist')
  let startBeat = 0
  // The track is chosen before the count goes up: the first call moves a region on track 0 to beat
  // 1, the second one on track 1 to beat 2. A beat is never used twice, so no move repeats an
  // earlier one.
  const move = () =>
    new SetRegionStartBeat({ trackId: `track ${startBeat % 50}`, regionId: '7', startBeat: ++startBeat })
  await bench.compare(
    bench('made and previewed (reference)', () => store.perform(move())),
    bench('committed with its journal entry', () => store.perform(move(), 'persist', 'Move region')),
    { time: 500, iterations: 100 },
  )
})

/** What a class does to one song: 20 people, each with a region of notes on a track of their own. */
function editInClass(number: number): Command<unknown>[] {
  // Number 45 is person 5 in turn 2, who works on the region "of 5 since 0". Every twenty turns
  // the region id changes.
  const [person, turn] = [number % 20, Math.floor(number / 20)]
  const place = { trackId: `track ${person}`, regionId: `of ${person} since ${Math.floor(turn / 20)}` }
  const window = { startBeat: 200, length: 4, dataStartBeat: 0, dataEndBeat: 4 }
  const notesOf = (each: number) => NoteData.create(`of ${person} in turn ${each}`)
  switch (turn % 20) {
    case 0:
      return [new AddNoteRegion({ ...plainRegion, ...place, ...window, noteData: notesOf(turn) })]
    case 10:
      // Twenty numbers back is the same person's entry from the turn before, so people undo only
      // their own edits.
      return [new SetJournalEntryEnabled({ journalEntryId: `${number - 20}`, enabled: false })]
    case 15:
      return [new SetRegionStartBeat({ ...place, startBeat: 200 + turn })]
    case 19:
      // The last turn with this region id; turn 20 adds a region under the next one.
      return [new RemoveNoteRegion(place)]
    default:
      return [
        new SetRegionData({ ...place, data: notesOf(turn - 1), ignoreOnClientIdMismatch: true }),
        new SetRegionData({ ...place, data: notesOf(turn), ignoreOnClientIdMismatch: false }),
      ]
  }
}

/** A song with so many entries. Gives what happens when others go on while the user is at work, too. */
async function workInClass(entries: number) {
  const { store } = await createHistoryStore()
  await store.perform(new SetProject(project), 'persist')
  let number = 0
  // The number runs on from call to call, because AcknowledgeEntries skips entries that are not
  // above the last sequence number.
  const receive = (count: number) => {
    const news = Array.from({ length: count }, () => {
      const [id, ops] = [`${++number}`, editInClass(number)]
      const entry = { id, ops, name: 'Edit', originator: Originator.empty, locallyCreated: new Date(0) }
      return new JournalEntry({ ...entry, sequenceNumber: number })
    })
    // The id must be that of the project set above, or the command would return without taking
    // anything in.
    return store.perform(new AcknowledgeEntries('song', news))
  }
  await receive(entries)
  // The class works on tracks 0 to 19, so this move on track 30 meets none of its edits. It gets
  // no number here, so entries received afterwards have to be placed before it.
  await store.perform(
    new SetRegionStartBeat({ trackId: 'track 30', regionId: '7', startBeat: 0 }),
    'persist',
    'Move',
  )
  // Only this last arrival is measured; building up the history is done by then.
  return () => receive(1)
}

// Twenty people with two edits a second make 40 entries a second, which is 24,000 in ten minutes.
test('an edit of somebody else in a class of 20, of whom each makes two in a second', async ({ bench }) => {
  await bench.compare(
    bench('in the first minute (reference)', await workInClass(100)),
    bench('after ten minutes', await workInClass(24_000)),
    { time: 1000, iterations: 100 },
  )
})
