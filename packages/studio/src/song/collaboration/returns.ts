/*
 * Compares two successive states and looks among newly numbered entries for written notes whose
 * region was missing before and is there now. For such a region it searches the history backwards
 * for the entry that made it, the one that took it away and the one that wrote the notes. A
 * message results only if the user took it away and somebody else wrote; the first such region
 * ends the search.
 */
import { addsRegion } from '@quavella/acp/history/additions'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { SetJournalEntryEnabled } from '@quavella/acp/history/historyCommands'
import { findNoteChanges, findSettled } from '@quavella/acp/project_management/noteEdits'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { UserState } from '@quavella/acp/user/UserState'
import type { Command } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import type { RootState } from '@quavella/freedux/RootState'
import { t } from '../../i18n/strings.ts'
import { removes } from './removals.ts'
import { entriesBetween, nameOfAuthor } from './whoDid.ts'

/** Says why a region is back that the user has removed or undone: somebody else has written notes there meanwhile. */
export function tellOfReturn(before: RootState, after: RootState): string | undefined {
  const [{ project: old }, { project }] = [before.get(ProjectState), after.get(ProjectState)]
  if (project === old || project.id !== old.id || project.version === 0) return undefined
  const { entries, lastSequenceNumber } = after.get(HistoryState)
  if (lastSequenceNumber <= before.get(HistoryState).lastSequenceNumber) return undefined

  const userId = after.get(UserState).user?.id
  const news = entriesBetween(before, after)
  const written = news.flatMap((entry) => [...findSettled(entry), ...findNoteChanges(entry.ops)])
  for (const { trackId, regionId, data } of written) {
    if (old.maybeGetRegion(regionId) || !project.maybeGetRegion(regionId)) continue
    // An undo names a journal entry and not a region, so the entry that added the region must be
    // known first.
    const maker = entries.findLast(({ ops }) => ops.some((op) => addsRegion(op) && op.regionId === regionId))
    // Removing the whole track counts as removing the region too.
    const removal = entries.findLast((entry) =>
      entry.ops.some((op) => removes(op, regionId) || removes(op, trackId) || undoes(op, maker)),
    )
    // Matched by the id of the notes, since the entry that brings the region back need not be the
    // one in which they were first written.
    const writing = entries.findLast(({ ops }) =>
      Array.from(findNoteChanges(ops)).some((change) => change.data.id === data.id),
    )
    if (!removal || removal.originator.userId !== userId || writing?.originator.userId === userId) continue
    return t.collaborator.regionBack({ person: nameOfAuthor(writing, after) })
  }
  return undefined
}

/**
 * Turning an entry on again is no undo, hence the check of enabled.
 */
const undoes = (op: Command<unknown>, entry: JournalEntry | undefined): boolean =>
  op instanceof SetJournalEntryEnabled && !op.enabled && op.journalEntryId === entry?.id
