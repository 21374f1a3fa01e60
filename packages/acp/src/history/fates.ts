import type { Command } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { AddTrackRaw, RemoveTrack } from '../project_management/commands/trackCommands.ts'
import { setsNotes } from '../project_management/noteEdits.ts'
import { addsRegion, addsTo, contentOf, findMade } from './additions.ts'
import { SetJournalEntryEnabled } from './historyCommands.ts'

type Entries = readonly JournalEntry[]

/** What becomes of entries through later ones. */
interface Fates {
  /** Those that are undone. */
  readonly disabled: ReadonlySet<string>
  /** Removals that leave their track there: somebody has put something on it without knowing of them. */
  readonly spared: ReadonlySet<Command<unknown>>
}

/** Most edits change only what is there. */
const decidesFates = (op: Command<unknown>) =>
  op instanceof SetJournalEntryEnabled ||
  op instanceof AddTrackRaw ||
  op instanceof RemoveTrack ||
  addsRegion(op) ||
  setsNotes(op)

const findRelevant = (entries: Entries): Entries => entries.filter(({ ops }) => ops.some(decidesFates))

const found = new WeakMap<Entries, Fates>()

export function findFates(entries: Entries): Fates {
  const present = found.get(entries)
  if (present) return present
  const relevant = findRelevant(entries)
  const disabled = followSwitches(relevant)
  const fates = { disabled, spared: findSpared(relevant, disabled) }
  found.set(entries, fates)
  return fates
}

/** The entries that are undone. */
export const findDisabled = (entries: Entries): ReadonlySet<string> => findFates(entries).disabled

/** From which entry on a history has to be played once it has become another one. */
export function findChange(before: Entries, after: Entries): number {
  let start = 0
  while (start < after.length && before[start]?.id === after[start]?.id) start++
  const [gone, come] = [before, after].map((entries) => findRelevant(entries.slice(start)))
  if (gone?.map(({ id }) => id).join() === come?.map(({ id }) => id).join()) return start
  const [old, news] = [findFates(before), findFates(after)]
  const isSpared = (op: Command<unknown>) => old.spared.has(op) !== news.spared.has(op)
  const mayBeSpared = old.spared.size + news.spared.size > 0
  const change = after
    .slice(0, start)
    .findIndex(
      ({ id, ops }) => old.disabled.has(id) !== news.disabled.has(id) || (mayBeSpared && ops.some(isSpared)),
    )
  return change === -1 ? start : change
}

/**
 * The entries that the last word on them says are undone. One that has made a track or a region can't be undone any more
 * once somebody has put something into it: that would go too. And it comes back with its track when somebody has put
 * something there who didn't know that it was undone, or undoes having removed the track. It is the order of the entries
 * that decides, so all end with the same project, whatever each of them knew.
 */
function followSwitches(entries: Entries): ReadonlySet<string> {
  const disabled = new Set<string>()
  /** Where the entries stand. */
  const places = new Map<string, number>()
  /** By the track or region: the entry that has made it last. */
  const makers = new Map<string, JournalEntry>()

  const bringPlacesBack = ({ name, ops }: JournalEntry) => {
    // Without a name it is the app's own work.
    if (disabled.size === 0 || !name) return
    for (const op of ops) {
      if (!addsRegion(op) && !setsNotes(op)) continue
      for (const place of [op.trackId, op.regionId]) {
        const maker = makers.get(place)
        if (maker && disabled.has(maker.id) && addsTo(findMade(maker.ops), ops)) disabled.delete(maker.id)
      }
    }
  }

  const findMakersOfRemoved = ({ ops }: JournalEntry) =>
    ops.flatMap((op) => (op instanceof RemoveTrack ? (makers.get(op.trackId) ?? []) : []))

  for (const [index, entry] of entries.entries()) {
    places.set(entry.id, index)
    for (const op of entry.ops) {
      if (op instanceof AddTrackRaw) makers.set(op.trackId, entry)
      if (addsRegion(op)) makers.set(op.regionId, entry)
      if (!(op instanceof SetJournalEntryEnabled)) continue
      const { enabled, journalEntryId } = op
      const place = places.get(journalEntryId) ?? index
      const switched = entries[place] as JournalEntry
      if (enabled) {
        disabled.delete(journalEntryId)
        bringPlacesBack(switched)
        // Whoever undoes something has undone their own later edits before.
      } else if (!isBuiltUpon(entries, place, index, disabled)) {
        for (const maker of findMakersOfRemoved(switched)) disabled.delete(maker.id)
        disabled.add(journalEntryId)
      }
    }
    bringPlacesBack(entry)
  }
  return disabled
}

/** Whether somebody has put something into what the entry at the place has made, before the one at `end`. */
function isBuiltUpon(entries: Entries, place: number, end: number, disabled: ReadonlySet<string>): boolean {
  const made = findMade(entries[place]?.ops ?? [])
  if (made.size === 0) return false
  for (let index = place + 1; index < end; index++) {
    const { id, name, ops } = entries[index] as JournalEntry
    if (name && !disabled.has(id) && addsTo(made, ops)) return true
  }
  return false
}

function findSpared(entries: Entries, disabled: ReadonlySet<string>): ReadonlySet<Command<unknown>> {
  const spared = new Set<Command<unknown>>()
  /** By the track: what was put there later, while nobody has made it anew. */
  const additions = new Map<string, string[]>()
  for (let index = entries.length - 1; index >= 0; index--) {
    const { id, name, ops } = entries[index] as JournalEntry
    if (disabled.has(id)) continue
    for (const op of ops.toReversed()) {
      if (op instanceof AddTrackRaw) additions.delete(op.trackId)
      else if (op instanceof RemoveTrack) {
        const { known, trackId } = op
        if (known && additions.get(trackId)?.some((contentId) => !known.has(contentId))) spared.add(op)
      } else if (name && addsRegion(op)) {
        const ofTrack = additions.get(op.trackId) ?? []
        ofTrack.push(contentOf(op).id)
        additions.set(op.trackId, ofTrack)
      }
    }
  }
  return spared
}
