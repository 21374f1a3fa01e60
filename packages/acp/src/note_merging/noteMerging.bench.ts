import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { test } from 'vitest'
import { AcknowledgeEntries } from '../history/AcknowledgeEntries.ts'
import { AddTrack } from '../project_management/commands/AddTrack.ts'
import { LoadProject } from '../project_management/commands/projectCommands.ts'
import { AddNoteRegion, SetRegionData } from '../project_management/commands/regionCommands.ts'
import { createHistoryStore } from '../testing/historyStore.ts'
import { NoteHistory } from './NoteHistory.ts'
import { findOverwritten, type NoteSource } from './overwrittenNotes.ts'
import { findStrayNotes } from './strayNotes.ts'

const regions = 200
const window = { startBeat: 0, length: 4, dataStartBeat: 0, dataEndBeat: 4 }
const place = (step: number) => ({ trackId: 'keys', regionId: `${step % regions}` })
const notes = (step: number) =>
  NoteData.create(
    `${step}`,
    undefined,
    Array.from({ length: 40 }, (_, beat) => new Note({ beat, pitch: Pitch.fromMidi(60), velocity: 1 })),
  )

/** All notes are here. */
const source: NoteSource = { load: (contents) => contents, find: (content) => content }

/** A song in which somebody else has written so often. Gives what happens when they go on. */
async function play(edits: number) {
  const { store } = await createHistoryStore()
  await store.perform(new LoadProject('song'), 'persist')
  const add = (step: number) =>
    new AddNoteRegion({ ...plainRegion, ...window, ...place(step), noteData: notes(step) })
  const track = new AddTrack('Keys', Preset.empty, TrackType.keyboard, { trackId: 'keys' })
  const write = (step: number) => [
    new SetRegionData({ ...place(step), data: notes(step - regions), ignoreOnClientIdMismatch: true }),
    new SetRegionData({ ...place(step), data: notes(step), ignoreOnClientIdMismatch: false }),
  ]
  const first = [track, ...Array.from({ length: regions }, (_, step) => add(step))]
  const entryOf = (number: number) =>
    new JournalEntry({
      id: `${number}`,
      originator: Originator.empty,
      name: 'Note',
      ops: number === 1 ? first : write(number + regions - 2),
      sequenceNumber: number,
      locallyCreated: new Date(0),
    })
  const numbers = Array.from({ length: edits + 1 }, (_, index) => index + 1)
  await store.perform(new AcknowledgeEntries('song', numbers.map(entryOf)))
  const history = new NoteHistory()
  let number = edits + 1
  const goOn = async () => {
    await store.perform(new AcknowledgeEntries('song', [entryOf(++number)]))
    const root = store.rootStateStream.value
    findStrayNotes(root, history.follow(root), source)
    findOverwritten(root, history, source)
  }
  await goOn()
  return goOn
}

test('a note of somebody else', { timeout: 60_000 }, async ({ bench }) => {
  await bench.compare(
    bench('in a new song (reference)', await play(100)),
    bench('after 20,000 edits', await play(20_000)),
    { time: 1000, iterations: 100 },
  )
})
