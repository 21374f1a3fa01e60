/*
 * Checks that fates carried along from one history to the next equal those worked out afresh. Each
 * of 800 steps puts a pseudo-random entry close to the end of the history, lets findChange follow,
 * and compares the outcome with findFates on copied lists. The generator starts from a fixed
 * number, so a failing step fails again in the next run.
 */
import type { Command } from '@quavella/freedux/Command'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { LongList } from '@quavella/qutils/LongList'
import { expect, test } from 'vitest'
import { AddNoteRegion, SetRegionData } from '../project_management/commands/regionCommands.ts'
import { AddTrackRaw, RemoveTrack } from '../project_management/commands/trackCommands.ts'
import { findChange, findFates } from './fates.ts'
import { SetJournalEntryEnabled } from './historyCommands.ts'

let state = 1
/**
 * The products stay below 2 to the power of 53, so they are exact. The first call makes the state
 * 48,271, and random(4) then gives 3.
 */
const random = (end: number) => {
  state = (state * 48_271) % 2_147_483_647
  return state % end
}
const window = { startBeat: 0, length: 4, dataStartBeat: 0, dataEndBeat: 4 }
const plainTrack = { name: '', color: undefined, index: undefined, newType: TrackType.keyboard }

let count = 0
/** Mostly about what was done last, on few tracks, so that everybody gets into the way of everybody. */
function edit(): Command<unknown> {
  const trackId = `track ${random(4)}`
  // One of the latest twelve numbers, the entry being made included, because its id is counted up
  // first. Entries and regions draw on the same numbers. 0 belongs to no entry, so some switches
  // point at nothing.
  const recent = () => `${Math.max(0, count - random(12))}`
  const data = NoteData.create(recent())
  switch (random(6)) {
    case 0:
      return new AddTrackRaw({ ...plainTrack, trackId, userInitiated: true, transcriptVisible: false })
    case 1:
      return new RemoveTrack({ trackId, known: new Set([recent(), recent()]) })
    case 2:
      return new AddNoteRegion({ ...plainRegion, ...window, trackId, regionId: recent(), noteData: data })
    case 3:
      return new SetRegionData({ trackId, regionId: recent(), data, ignoreOnClientIdMismatch: false })
    // Takes both 4 and 5, so about a third of the commands are switches, and a third of those
    // bring an entry back.
    default:
      return new SetJournalEntryEnabled({ journalEntryId: recent(), enabled: random(3) === 0 })
  }
}

const newEntry = () =>
  new JournalEntry({
    id: `${++count}`,
    originator: Originator.empty,
    name: random(8) === 0 ? '' : 'Edit',
    ops: random(4) === 0 ? [edit(), edit()] : [edit()],
    sequenceNumber: undefined,
    locallyCreated: new Date(0),
  })

test('what becomes of entries is the same whether they come one by one or all at once', () => {
  let history: LongList<JournalEntry> = LongList.empty
  const outcomes = { rewinds: 0, undone: 0, spared: 0 }
  for (let step = 0; step < 800; step++) {
    // Those of others have their place before the last ones of the user, one of which may be refused.
    const start = Math.max(0, history.length - random(4))
    // Once in twenty times the first of the entries behind the insertion is dropped, as if
    // refused.
    const own = history.slice(start + Number(random(20) === 0))
    const next = history.endWith([newEntry(), ...own], start)
    // Fates are cached by list object, so copying the lists forces a full computation for each.
    const [before, after] = [history, next].map((entries) => findFates(LongList.of([...entries])))
    const isOther = ({ id, ops }: JournalEntry) =>
      before?.disabled.has(id) !== after?.disabled.has(id) ||
      ops.some((op) => op instanceof RemoveTrack && before?.spared.has(op) !== after?.spared.has(op))
    // The first entry before the insertion whose fate differs; -1 means that playing may begin at
    // the insertion itself.
    const first = next.slice(0, start).findIndex(isOther)

    const change = findChange(history, next, start)
    // Returns the fates that findChange has just carried over to this list, not new ones. The
    // order of these two lines matters for what is tested.
    const { disabled, spared } = findFates(next)
    const removals = next.slice().flatMap(({ ops }) => ops.filter((op) => op instanceof RemoveTrack))
    expect([step, change]).toEqual([step, first < 0 ? start : first])
    expect(next.slice().filter(({ id }) => disabled.has(id) !== after?.disabled.has(id))).toEqual([])
    expect(removals.filter((op) => spared.has(op) !== after?.spared.has(op))).toEqual([])
    outcomes.rewinds += Number(change < start)
    outcomes.undone = disabled.size
    outcomes.spared = spared.size
    history = next
  }
  // Rewinds are added up, while the other two are the sizes at the end. Each must exceed 20, or
  // the random history would have exercised too little.
  expect(Math.min(...Object.values(outcomes)), JSON.stringify(outcomes)).toBeGreaterThan(20)
})
