import type { Command } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { LongList } from '@quavella/qutils/LongList'
import { AddTrackRaw, RemoveTrack } from '../project_management/commands/trackCommands.ts'
import { setsNotes } from '../project_management/noteEdits.ts'
import { addsRegion, addsTo, contentOf, findMade } from './additions.ts'
import { SetJournalEntryEnabled } from './historyCommands.ts'

type Entries = LongList<JournalEntry>

/** A command of the entry with this index. */
interface Step {
  readonly index: number
  readonly op: Command<unknown>
}

/** In order, by what they are about. */
class Lists<Item> extends Map<string, Item[]> {
  add(key: string, item: Item): void {
    const list = this.get(key)
    if (list) list.push(item)
    else this.set(key, [item])
  }
}

/**
 * What becomes of entries through later ones. It grows with the history, and is cut back to where that has become another
 * one: of tens of thousands of entries few are new.
 */
class Fates {
  /** The ids of the entries that the last word on them says are undone. */
  readonly disabled = new Set<string>()
  /** Removals that leave their track there: somebody has put something on it without knowing of them. */
  readonly spared = new Set<RemoveTrack>()
  /** Where the entries stand, by their ids. */
  readonly indexes = new Map<string, number>()
  private entries: Entries = LongList.empty
  /** By the track or region: the entries that have made it. */
  private readonly makers = new Lists<JournalEntry>()
  /** By the track: what makes it, removes it or puts something on it. */
  private readonly steps = new Lists<Step>()
  /** The tracks that somebody has removed at some time. */
  private readonly removed = new Set<string>()
  /** By the entry that has done so: the ids of those that it has undone or brought back. */
  private readonly switches = new Lists<string>()
  /** The ids of those that are undone since the latest change of the history, or no longer. */
  private readonly switched = new Set<string>()

  /** Takes in a history that is another one from `start` on, and says from where it has to be played. */
  follow(entries: Entries, start: number): number {
    const [gone, news] = [this.entries.slice(start), entries.slice(start)]
    this.switched.clear()
    for (const entry of gone.toReversed()) this.takeOut(entry)
    this.entries = entries
    for (const [offset, entry] of news.entries()) this.takeIn(entry, start + offset)
    const indexes = Array.from(this.switched, (id) => this.indexes.get(id) ?? start)
    const changed = [...gone, ...news, ...indexes.flatMap((index) => entries.get(index) ?? [])]
    const tracks = new Set(changed.flatMap(({ ops }) => ops.flatMap((op) => findTrack(op) ?? [])))
    const removed = [...tracks].filter((trackId) => this.removed.has(trackId))
    const removals = removed.flatMap((trackId) => this.judgeRemovals(trackId))
    return [...indexes, ...removals].reduce((first, index) => Math.min(first, index), start)
  }

  hasMade(place: string): boolean {
    return (this.makers.get(place)?.length ?? 0) > 0
  }

  private takeIn(entry: JournalEntry, index: number): void {
    this.indexes.set(entry.id, index)
    for (const op of entry.ops) {
      const [place, trackId] = [findPlace(op), findTrack(op)]
      if (place !== undefined) this.makers.add(place, entry)
      if (trackId !== undefined) this.steps.add(trackId, { index, op })
      if (op instanceof RemoveTrack) this.removed.add(op.trackId)
      if (op instanceof SetJournalEntryEnabled) this.followSwitch(op, entry, index)
    }
    this.bringPlacesBack(entry, entry)
  }

  private takeOut({ id, ops }: JournalEntry): void {
    this.indexes.delete(id)
    for (const other of this.switches.get(id) ?? []) this.switch(other)
    this.switches.delete(id)
    for (const op of ops) {
      this.makers.get(findPlace(op) ?? '')?.pop()
      this.steps.get(findTrack(op) ?? '')?.pop()
    }
  }

  private switch(id: string): void {
    for (const ids of [this.disabled, this.switched]) if (!ids.delete(id)) ids.add(id)
  }

  private set(id: string, isDisabled: boolean, by: JournalEntry): void {
    if (this.disabled.has(id) === isDisabled) return
    this.switch(id)
    this.switches.add(by.id, id)
  }

  /**
   * An entry that has made a track or a region can't be undone any more once somebody has put something into it: that would
   * go too. And it comes back with its track when somebody has put something there who didn't know that it was undone, or
   * undoes having removed the track. It is the order of the entries that decides, so all end with the same project,
   * whatever each of them knew.
   */
  private followSwitch(
    { enabled, journalEntryId }: SetJournalEntryEnabled,
    by: JournalEntry,
    index: number,
  ): void {
    const place = this.indexes.get(journalEntryId) ?? index
    const switched = this.entries.get(place) as JournalEntry
    if (enabled) {
      this.set(journalEntryId, false, by)
      this.bringPlacesBack(switched, by)
      // Whoever undoes something has undone their own later edits before.
    } else if (!this.isBuiltUpon(place, index)) {
      for (const op of switched.ops) {
        const maker = op instanceof RemoveTrack && this.makers.get(op.trackId)?.at(-1)
        if (maker) this.set(maker.id, false, by)
      }
      this.set(journalEntryId, true, by)
    }
  }

  /** Whether somebody has put something into what the entry at `place` has made, before the one at `end`. */
  private isBuiltUpon(place: number, end: number): boolean {
    const made = findMade(this.entries.get(place)?.ops ?? [])
    if (made.size === 0) return false
    for (let index = place + 1; index < end; index++) {
      const { id, name, ops } = this.entries.get(index) as JournalEntry
      if (name && !this.disabled.has(id) && addsTo(made, ops)) return true
    }
    return false
  }

  private bringPlacesBack({ name, ops }: JournalEntry, by: JournalEntry): void {
    // Without a name it is the app's own work.
    if (this.disabled.size === 0 || !name) return
    for (const op of ops) {
      if (!addsRegion(op) && !setsNotes(op)) continue
      for (const place of [op.trackId, op.regionId]) {
        const maker = this.makers.get(place)?.at(-1)
        if (maker && this.disabled.has(maker.id) && addsTo(findMade(maker.ops), ops))
          this.set(maker.id, false, by)
      }
    }
  }

  /** Gives where the removals stand that now spare the track and did not before, or the other way round. */
  private judgeRemovals(trackId: string): readonly number[] {
    /** What was put there later, while nobody has made the track anew. */
    let additions: string[] = []
    return (this.steps.get(trackId) ?? []).toReversed().flatMap(({ index, op }) => {
      const { id, name } = this.entries.get(index) as JournalEntry
      const isDone = !this.disabled.has(id)
      if (op instanceof RemoveTrack) {
        const { known } = op
        const isSpared = isDone && known !== undefined && additions.some((contentId) => !known.has(contentId))
        if (isSpared === this.spared.has(op)) return []
        if (!this.spared.delete(op)) this.spared.add(op)
        return index
      }
      if (isDone && op instanceof AddTrackRaw) additions = []
      if (isDone && name && addsRegion(op)) additions.push(contentOf(op).id)
      return []
    })
  }
}

/** The track or region that a command makes. */
const findPlace = (op: Command<unknown>): string | undefined =>
  op instanceof AddTrackRaw ? op.trackId : addsRegion(op) ? op.regionId : undefined

/** The track that a command makes, removes or puts something on. */
const findTrack = (op: Command<unknown>): string | undefined =>
  op instanceof AddTrackRaw || op instanceof RemoveTrack || addsRegion(op) ? op.trackId : undefined

const found = new WeakMap<Entries, Fates>()

/** What it says holds until the history goes on. */
export function findFates(entries: Entries): Fates {
  const known = found.get(entries)
  if (known) return known
  const fates = new Fates()
  fates.follow(entries, 0)
  found.set(entries, fates)
  return fates
}

/** The entries that are undone. */
export const findDisabled = (entries: Entries): ReadonlySet<string> => findFates(entries).disabled

/** Where the entry with this id stands; -1 when it isn't there. */
export const indexOfEntry = (entries: Entries, id: string): number => findFates(entries).indexes.get(id) ?? -1

/** From which entry on a history has to be played once it has become another one, which differs from `start` on. */
export function findChange(before: Entries, after: Entries, start: number): number {
  const fates = findFates(before)
  found.delete(before)
  found.set(after, fates)
  return fates.follow(after, start)
}
