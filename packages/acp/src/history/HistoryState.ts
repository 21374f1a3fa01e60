import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { SubState, type UndoableSubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import { LongList } from '@quavella/qutils/LongList'

/** What has been done to the open project since it was opened. */
export class HistoryState extends data<{
  /**
   * In the order in which the entries act: by the service's numbers, then those that it has not numbered yet.
   * Entries that stay on this device stand where they were made.
   */
  entries: LongList<JournalEntry>
  /** The user's own entries that can be undone, the latest first. */
  undoStack: readonly JournalEntry[]
  redoStack: readonly JournalEntry[]
  /** Entries for which the service has not given a number yet, in order. */
  unacknowledged: readonly JournalEntry[]
  /** Of the latest entry that the service has numbered. */
  lastSequenceNumber: number
  /** How often entries of others had to be put before the user's own. */
  rewinds: number
  /** When the song was opened, in milliseconds. */
  openedAt: number
  /** The history takes nothing in while it is frozen at a number. */
  freezePoint?: number | undefined
}>(SubState) {
  static readonly empty = new HistoryState({
    entries: LongList.empty,
    undoStack: [],
    redoStack: [],
    unacknowledged: [],
    lastSequenceNumber: 0,
    rewinds: 0,
    openedAt: 0,
  })

  /** The number of the latest entry that the song had in it already when it was opened; 0 when all are here. */
  get lastUnknown(): number {
    const first = this.entries.find(({ sequenceNumber }) => sequenceNumber !== undefined)
    return first?.sequenceNumber === undefined ? this.lastSequenceNumber : first.sequenceNumber - 1
  }
}

type UndoableStates = readonly UndoableSubState[]

/** For each entry of the history the committed state before it. */
export class HistorySnapshots extends data<{ before: LongList<UndoableStates> }>(SubState) {
  static readonly empty = new HistorySnapshots({ before: LongList.empty })
}

/** The undoable part of the state as the last commit left it: what every command starts from. */
export class LastCommittedUndoableState extends data<{ states: UndoableStates }>(SubState) {
  /** Before the first commit nothing is put back. */
  static readonly empty = new LastCommittedUndoableState({ states: [] })
}
