import { Program, program } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { GetRootState } from '@quavella/freedux/meta_commands'
import { ProjectState } from '../project_management/ProjectState.ts'
import { findChange } from './fates.ts'
import { HistorySnapshots, HistoryState } from './HistoryState.ts'
import { SetHistory } from './historyCommands.ts'
import { replay } from './replay.ts'

/**
 * Takes in entries as the service has numbered them: the user's own get their number, those of others are
 * played. The entries must follow upon the last ones without a gap. Another project than the open one is left
 * alone. Perform it at the level "transient": these entries are in the journal already.
 */
export class AcknowledgeEntries extends Program {
  constructor(projectId: string, entries: readonly JournalEntry[]) {
    super(
      program(function* () {
        const root = yield* new GetRootState()
        if (root.get(ProjectState).project.id !== projectId) return
        const history = root.get(HistoryState)
        const snapshots = root.get(HistorySnapshots)
        const { merged, changedFrom } = merge(history, entries)
        if (changedFrom === merged.entries.length) yield* new SetHistory({ history: merged, snapshots })
        else yield* replay(merged, snapshots, changedFrom)
      }),
    )
  }
}

/** Says from which entry on the history has to be played; its length when nothing has. */
function merge(history: HistoryState, arrived: readonly JournalEntry[]) {
  const { entries: before } = history
  const own = new Map(history.unacknowledged.map((entry) => [entry.id, entry]))
  const findOwn = (entries: Pick<typeof before, 'findLastIndex' | 'length'>) => {
    const [firstOwn] = own.keys()
    return firstOwn === undefined ? entries.length : entries.findLastIndex(({ id }) => id === firstOwn)
  }
  // Whatever comes has its place behind all that has a number.
  const first = findOwn(before)
  const latest = [...before.slice(first)]
  let start = before.length
  let { lastSequenceNumber } = history

  for (const entry of arrived) {
    const { sequenceNumber = 0 } = entry
    if (sequenceNumber <= lastSequenceNumber) continue
    lastSequenceNumber = sequenceNumber
    if (own.delete(entry.id)) {
      const place = latest.findLastIndex(({ id }) => id === entry.id)
      latest[place] = (latest[place] as JournalEntry).copy({ sequenceNumber })
      continue
    }
    const place = findOwn(latest)
    latest.splice(place, 0, entry)
    start = Math.min(start, first + place)
  }

  const entries = before.endWith(latest, first)
  const changedFrom = findChange(before, entries, start)
  const isRewind = changedFrom < before.length
  const merged = history.copy({
    entries,
    unacknowledged: [...own.values()],
    lastSequenceNumber,
    rewinds: history.rewinds + Number(isRewind),
  })
  return { merged, changedFrom }
}
