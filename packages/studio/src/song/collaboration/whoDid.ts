import { HistoryState } from '@quavella/acp/history/HistoryState'
import { findSwitches } from '@quavella/acp/history/historyCommands'
import type { Command } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import type { RootState } from '@quavella/freedux/RootState'
import { t } from '../../i18n/strings.ts'
import { CollaboratorState, nameOf } from './CollaboratorState.ts'

/** What a song has heard of between two states of it. A long one has thousands of entries, and few of them are new. */
export function entriesBetween(before: RootState, after: RootState): readonly JournalEntry[] {
  const { lastSequenceNumber, unacknowledged } = before.get(HistoryState)
  const { entries } = after.get(HistoryState)
  const isOld = ({ sequenceNumber = Infinity }: JournalEntry) => sequenceNumber <= lastSequenceNumber
  const known = new Set(unacknowledged.map(({ id }) => id))
  return entries.slice(entries.findLastIndex(isOld) + 1).filter(({ id }) => !known.has(id))
}

/** The name of whoever has made such an edit between two states of a song. */
export function whoDid(
  isSuch: (edit: Command<unknown>) => boolean,
  before: RootState,
  after: RootState,
): string {
  const news = entriesBetween(before, after)
  // Whoever undoes an edit can do the same.
  const entry =
    news.findLast(({ ops }) => ops.some(isSuch)) ?? news.findLast((each) => findSwitches([each]).length > 0)
  return nameOfAuthor(entry, after)
}

export function nameOfAuthor(entry: JournalEntry | undefined, root: RootState): string {
  const { userId, name } = entry?.originator ?? {}
  const { collaborators } = root.get(CollaboratorState)
  const person = collaborators.find(({ user }) => user && user.id === userId)
  return (person && nameOf(person)) || name || t.collaborator.somebody
}
