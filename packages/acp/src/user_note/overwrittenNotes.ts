import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import type { RootState } from '@quavella/freedux/RootState'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import { HistoryState } from '../history/HistoryState.ts'
import { findSwitches } from '../history/historyCommands.ts'
import { committedProject, projectBefore } from '../history/projectsOfHistory.ts'
import type { RegionRef } from '../project_management/editing.ts'
import { findNoteChanges, type NoteChange, notesOf } from '../project_management/noteEdits.ts'
import type { Change } from './carryNotes.ts'

/** A region whose latest edit wrote over notes that its author didn't know. */
export interface Overwritten {
  readonly place: RegionRef
  readonly present: NoteData
  /** What the region would have had each edit been made to what lay there. */
  readonly wanted: NoteData
  /** The entry with the latest edit. */
  readonly entryId: string
}

/** Brings a change to where `onto` lies; none while content is still to come. */
export type Merge = (change: Change, place: RegionRef) => NoteData | undefined

export interface Edit extends NoteChange {
  readonly entry: JournalEntry
  /** That of the entry in the history. */
  readonly index: number
  /** The notes of the region right before and after the entry. */
  readonly before: NoteData
  readonly after: NoteData
  /** Somebody has just undone or brought back an earlier edit of these notes, and meant it. */
  readonly followsSwitch?: boolean
}

/** By the region, in order. */
export type Edits = ReadonlyMap<string, readonly Edit[]>

export function findOverwritten(root: RootState, edits: Edits, merge: Merge): readonly Overwritten[] {
  return [...edits.values()].flatMap((ofRegion) => {
    const { trackId, regionId, entry, after: present } = ofRegion.at(-1) as Edit
    const place = { trackId, regionId }
    const wanted = follow(ofRegion, merge)
    const isThere = notesOf(committedProject(root), place)?.id === present.id
    return wanted && wanted.id !== present.id && isThere
      ? [{ place, present, wanted, entryId: entry.id }]
      : []
  })
}

/** Whoever brings notes together knows all but the latest edits. */
const latest = 50

/** None while content is missing. */
export function follow(edits: readonly Edit[], merge: Merge): NoteData | undefined {
  let [wanted, last]: (NoteData | undefined)[] = []
  let earlier: readonly NoteData[] = []
  for (const edit of edits) {
    const { before, after, base = before, entry, followsSwitch } = edit
    if (followsSwitch) earlier = []
    if (last?.id !== before.id) {
      // Something else has changed them since, such as a stretch: that holds.
      wanted = before
      earlier = [before]
    }
    const onto: NoteData = wanted ?? before
    if (after.id === before.id) wanted = onto
    else if (onto.id === base.id) wanted = after
    // Without a name it is no work of a person, but brings together what lay there.
    else wanted = merge({ from: base, to: after, onto, earlier: entry.name ? [] : earlier }, edit)
    if (!wanted) return undefined
    earlier = [...earlier.slice(1 - latest), wanted]
    last = after
  }
  return wanted
}

export const findEdits = (root: RootState): Edits => Map.groupBy(listEdits(root), ({ regionId }) => regionId)

/** Those whose region is there. What was undone changes nothing. */
function* listEdits(root: RootState): Generator<Edit> {
  const { entries } = root.get(HistoryState)
  const byId = new Map(entries.map((entry) => [entry.id, entry]))
  const switched = new Set<string>()
  for (const [index, entry] of entries.entries()) {
    for (const { journalEntryId } of findSwitches([entry])) {
      const { ops = [] } = byId.get(journalEntryId) ?? {}
      for (const { regionId } of findNoteChanges(ops)) switched.add(regionId)
    }
    for (const change of findNoteChanges(entry.ops)) {
      const [old, after] = [index, index + 1].map((place) => notesOf(projectBefore(root, place), change))
      if (!old || !after) continue
      yield { ...change, entry, index, before: old, after, followsSwitch: switched.delete(change.regionId) }
    }
  }
}
