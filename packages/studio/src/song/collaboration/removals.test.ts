/*
 * Plays edits of the user and of a second person, Ben, against a history store and checks what the
 * user is told when something they work on vanishes or comes back. openSong prepares a song and
 * returns helpers: hear brings in an edit of Ben's, send gives numbers to the user's own, and told
 * and isUndone report on the removals that findRemoval has found. The tests for returns subscribe
 * with tellOfReturn instead. Order matters throughout, since both functions compare neighbouring
 * states and look at sequence numbers.
 */
import { TrackRoutingState } from '@quavella/acp/audio/routing/TrackRoutingState'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { AcknowledgeEntries } from '@quavella/acp/history/AcknowledgeEntries'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { SetJournalEntryEnabled, Undo } from '@quavella/acp/history/historyCommands'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { LoadProject, SetProjectVersion } from '@quavella/acp/project_management/commands/projectCommands'
import {
  AddNoteRegion,
  RemoveNoteRegion,
  SetRegionData,
  SetRegionName,
  SetRegionStartBeat,
} from '@quavella/acp/project_management/commands/regionCommands'
import { RemoveTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { SetUser, type User } from '@quavella/acp/user/UserState'
import type { Command } from '@quavella/freedux/Command'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { Slice } from '@quavella/freedux/Slice'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import { pairwise } from 'rxjs'
import { expect, test } from 'vitest'
import { notes } from '../../testing/studioStore.ts'
import { CompositionAreaSlice } from '../workspace/CompositionAreaState.ts'
import { setSelectedTrackAndRegion } from '../workspace/composition_area_commands.ts'
import { CollaboratorSlice } from './CollaboratorState.ts'
import { findRemoval, isBack, type Removal } from './removals.ts'
import { tellOfReturn } from './returns.ts'

/**
 * Supplies the audio and routing state that findRemoval reads when a whole track is gone, to see
 * whether the user was recording on it. Nothing here changes them.
 */
class Silence extends Slice {
  override readonly subStates = [new AudioState(), TrackRoutingState.empty]
}

/**
 * The fixture's own id and tempo are dropped, so that each test can choose the region's id and
 * refer to it later.
 */
const addNotes = (regionId: string, startBeat: number, length: number) => {
  const { id, tempo, ...fields } = notes({ startBeat, length })
  return new AddNoteRegion({ ...fields, trackId: 'beat', regionId })
}
const removeNotes = new RemoveNoteRegion({ regionId: 'notes' })
const rename = new SetRegionName({ trackId: 'beat', regionId: 'notes', name: 'Mine' })

/** Four beats of notes on a track, made and then changed by others. */
async function openSong() {
  const { store } = await createHistoryStore(
    new CompositionAreaSlice(),
    new CollaboratorSlice(),
    new Silence(),
  )
  await store.perform(new LoadProject('song'), 'persist')
  // While the version is 0, findRemoval and tellOfReturn return early, and no test would hear
  // anything.
  await store.perform(new SetProjectVersion({ version: 1 }), 'local')
  const history = store.stateStream(HistoryState)
  const hearEdit = (name: string, ...ops: readonly Command<unknown>[]) => {
    // Numbers go on from the last one known, because an edit counts as news only if it raises
    // lastSequenceNumber. The ids follow them: the track below is made by "entry 1", the region by
    // "entry 2", and what a test hears first is "entry 3".
    const sequenceNumber = history.value.lastSequenceNumber + 1
    const originator = new Originator({ userId: 2, name: 'Ben' })
    const id = `entry ${sequenceNumber}`
    const entry = new JournalEntry({
      id,
      originator,
      name,
      ops,
      sequenceNumber,
      locallyCreated: new Date(0),
    })
    return store.perform(new AcknowledgeEntries('song', [entry]))
  }
  const hear = (...ops: readonly Command<unknown>[]) => hearEdit('', ...ops)
  /** The service numbers what the user has done. */
  const send = () => {
    const { unacknowledged, lastSequenceNumber } = history.value
    // With 2 as the last number, two waiting edits become 3 and 4. If nothing waits, an empty list
    // is acknowledged.
    const numbered = unacknowledged.map((entry, index) =>
      entry.copy({ sequenceNumber: lastSequenceNumber + 1 + index }),
    )
    return store.perform(new AcknowledgeEntries('song', numbered))
  }
  // The space after the name is intended: messages are expected to show it trimmed.
  await hear(new AddTrack('Beat ', Preset.empty, TrackType.keyboard, { trackId: 'beat' }))
  await hear(addNotes('notes', 0, 4))
  const removals: Removal[] = []
  // Subscribed after the track and the region are made, so that only what a test does itself is
  // judged, one step at a time.
  store.rootStateStream.pipe(pairwise()).subscribe(([before, after]) => {
    const removal = findRemoval(before, after)
    if (removal) removals.push(removal)
  })
  const told = () => removals.map(({ message, parts }) => [message, parts.map(({ id }) => id)])
  // Compares with the project as it is at the time of the call, so the same removal can first give
  // false and later true.
  const isUndone = () => removals.map((removal) => isBack(removal, store.get(ProjectState).project))
  return { store, hear, hearEdit, send, told, isUndone }
}

/**
 * The id is made from the beats, as in "notes at 0,1", so equal beats give equal ids. tellOfReturn
 * relies on such ids to find who wrote the notes.
 */
const contentOf = (...beats: readonly number[]) =>
  NoteData.create(
    `notes at ${beats}`,
    undefined,
    beats.map((beat) => new Note({ beat, pitch: Pitch.fromMidi(60), velocity: 1 })),
  )

const isGone = 'Your latest changes there are gone.'

// A split needs at least two new regions whose lengths add up to the old one. Here 3 and 1 fill
// the 4 beats, and the parts come back sorted by start although "right" was added first. The
// single region "new" fills the same 4 beats but counts as a plain removal.
test.each<[string, readonly Command<unknown>[], string, string[]]>([
  ['a track', [new RemoveTrack({ trackId: 'beat' })], 'Ben removed the track "Beat".', []],
  ['a region', [removeNotes], 'Ben removed the region that you worked on.', []],
  [
    'what made a region',
    [new SetJournalEntryEnabled({ journalEntryId: 'entry 2', enabled: false })],
    'Ben removed the region that you worked on.',
    [],
  ],
  [
    'a region for its parts',
    [removeNotes, addNotes('right', 1, 3), addNotes('left', 0, 1)],
    'Ben split the region that you worked on.',
    ['left', 'right'],
  ],
  [
    'a region for another one',
    [removeNotes, addNotes('new', 0, 4)],
    'Ben removed the region that you worked on.',
    [],
  ],
])('whoever has selected it hears who has removed %s', async (_, ops, message, parts) => {
  const { store, hear, told, isUndone } = await openSong()
  await store.perform(setSelectedTrackAndRegion('beat', 'notes'))
  await hear(...ops)
  expect(told()).toEqual([[message, parts]])
  expect(isUndone()).toEqual([false])
  // Turning off "entry 3" takes back what was just heard. "entry 2" is turned on as well for the
  // case in which it had been turned off.
  const ownUndo = new SetJournalEntryEnabled({ journalEntryId: 'entry 2', enabled: true })
  await hear(new SetJournalEntryEnabled({ journalEntryId: 'entry 3', enabled: false }), ownUndo)
  expect(isUndone()).toEqual([true])
})

test('whoever is moving a region hears that it was split, though it seems to lie elsewhere', async () => {
  const { store, hear, told } = await openSong()
  await store.perform(setSelectedTrackAndRegion('beat', 'notes'))
  // A transient move is not part of the committed project, where the region still covers beats 0
  // to 4 and both parts lie inside. Judged by the moved place, 8 to 12, neither part would fit and
  // the split would pass for a removal.
  await store.perform(
    new SetRegionStartBeat({ trackId: 'beat', regionId: 'notes', startBeat: 8 }),
    'transient',
  )
  await hear(removeNotes, addNotes('left', 0, 1), addNotes('right', 1, 3))
  expect(told()).toEqual([['Ben split the region that you worked on.', ['left', 'right']]])
})

test('whoever has edits on their way hears that they are gone', async () => {
  const { store, hear, told } = await openSong()
  // Nothing is selected here. The unsent rename names the region, and that alone makes its loss
  // the user's concern. A name is not notes, so nothing of it is kept.
  await store.perform(rename, 'persist', 'Rename')
  await hear(removeNotes)
  expect(told()).toEqual([[`Ben removed the region that you worked on. ${isGone}`, []]])
})

// Others know notes at 0 and 1. Adding one at 2 is news that can be carried over; leaving only 0
// adds nothing, so that edit counts as lost.
test.each<[string, readonly number[], string]>([
  ['written', [0, 1, 2], 'Your latest notes there are kept.'],
  ['erased', [0], isGone],
])('notes that somebody has just %s have their own fate', async (_, beats, fate) => {
  const { store, hear, told } = await openSong()
  const place = { trackId: 'beat', regionId: 'notes' }
  const known = contentOf(0, 1)
  await hear(new SetRegionData({ ...place, data: known, ignoreOnClientIdMismatch: false }))
  const data = contentOf(...beats)
  await store.perform(
    new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false }),
    'persist',
    'Write',
  )
  // The removal comes in one entry with the notes that it took away. Only with these named can
  // notes written meanwhile be told apart and promised to come back.
  await hear(new SetRegionData({ ...place, data: known, ignoreOnClientIdMismatch: true }), removeNotes)
  expect(told()).toEqual([[`Ben removed the region that you worked on. ${fate}`, []]])
})

test('nobody hears of what they remove themselves, nor of what they have nothing to do with', async () => {
  const { store, hear, told } = await openSong()
  await hear(addNotes('other', 8, 4))
  // Neither selected nor touched by an unsent edit, so its removal is none of the user's business.
  await hear(new RemoveNoteRegion({ regionId: 'other' }))
  await store.perform(addNotes('own', 8, 4), 'persist', 'Add')
  await store.perform(setSelectedTrackAndRegion('beat', 'own'))
  // The region is selected, but an own undo has no number from the service yet, so
  // lastSequenceNumber stands still and findRemoval stops early.
  await store.perform(new Undo(), 'persist', 'Undo')
  expect(told()).toEqual([])
})

test.each<[string, boolean, string[]]>([
  ['the user', true, ['Ben was working on the region that you removed, so it is back.']],
  ['somebody else', false, []],
])('whoever has removed a region hears why it is back: %s', async (_, isOwn, messages) => {
  const { store, hear, send } = await openSong()
  // Differs from Ben's id 2. It is set before any edit of the user's, because tellOfReturn
  // compares it with the originator of the removal.
  await store.perform(new SetUser({ id: 7 } as User))
  const told: (string | undefined)[] = []
  store.rootStateStream.pipe(pairwise()).subscribe((change) => told.push(tellOfReturn(...change)))
  const place = { trackId: 'beat', regionId: 'notes' }
  const data = contentOf(0, 1)
  if (isOwn) await store.perform(removeNotes, 'persist', 'Remove')
  else await hear(removeNotes)
  await send()
  // Ben writes into a region that is already gone, which alone tells nothing. The next entry makes
  // the region again with the same notes, and only then is there a return to explain.
  await hear(new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false }))
  await hear(addNotes('notes', 0, 4), new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: true }))
  // The stream yields undefined for changes that need no message; these are dropped, and what
  // remains shows that the message comes once.
  expect(told.filter(Boolean)).toEqual(messages)
})

test('whoever has undone a region hears why it is back', async () => {
  const { store, hearEdit, send } = await openSong()
  await store.perform(new SetUser({ id: 7 } as User))
  const told: (string | undefined)[] = []
  store.rootStateStream.pipe(pairwise()).subscribe((change) => told.push(tellOfReturn(...change)))
  await store.perform(addNotes('own', 8, 4), 'persist', 'Add')
  // No command removes the region here: the undo turns off the entry that added it, and
  // tellOfReturn has to recognise that as the user's removal.
  await store.perform(new Undo(), 'persist', 'Undo')
  await send()
  const place = { trackId: 'beat', regionId: 'own' }
  await hearEdit(
    'Write',
    new SetRegionData({ ...place, data: contentOf(0), ignoreOnClientIdMismatch: false }),
  )
  expect(told.filter(Boolean)).toEqual(['Ben was working on the region that you removed, so it is back.'])
})
