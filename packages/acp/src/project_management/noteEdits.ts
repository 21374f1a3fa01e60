import type { Command } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { NoteData } from '@quavella/qproject/content/NoteData'
import type { Project } from '@quavella/qproject/project/Project'
import { AddNoteRegion, SetRegionData } from './commands/regionCommands.ts'
import type { RegionRef } from './editing.ts'

/** The notes of a region. */
export const notesOf = (project: Project, { trackId, regionId }: RegionRef): NoteData | undefined =>
  project.tracks.get(trackId)?.noteRegions.get(regionId)?.noteData

export const setsNotes = (op: Command<unknown>): op is SetRegionData & { readonly data: NoteData } =>
  op instanceof SetRegionData && op.data instanceof NoteData

/** Says what somebody knew of a region's notes, and changes nothing. */
const isBase = (op: Command<unknown>): op is SetRegionData & { readonly data: NoteData } =>
  setsNotes(op) && op.ignoreOnClientIdMismatch

/**
 * An edit sends all notes of its region. Before it stands the content that it was made from, as a command that
 * changes nothing. So everybody sees what it has written over without knowing it, and what went with a region.
 */
export function nameBases(
  ops: readonly Command<unknown>[],
  before: Project,
  after: Project,
  isWork: boolean,
): readonly Command<unknown>[] {
  const named = new Set<string>()
  const name = ({ trackId, regionId }: RegionRef, ...contents: readonly NoteData[]) => {
    const news = named.has(regionId) ? [] : contents
    named.add(regionId)
    return news.map((data) => new SetRegionData({ trackId, regionId, data, ignoreOnClientIdMismatch: true }))
  }
  const gone = findRemoved(before, after).flatMap(({ trackId, region: { id: regionId, noteData } }) => {
    // Whoever splits a region whose latest notes are still to come gives these to its parts, and not those they see.
    const isPassedOn =
      noteData.shown !== noteData && after.noteRegions.some((other) => other.noteData.id === noteData.id)
    return name({ trackId, regionId }, isPassedOn ? noteData : noteData.shown)
  })
  const changes = ops.flatMap((op) =>
    setsNotes(op) && !isBase(op) ? [...name(op, ...knownOf(notesOf(before, op), isWork)), op] : [op],
  )
  return [...gone, ...changes]
}

/**
 * Somebody may have seen what lies there together with what others had written over. The last content is the one that
 * they have changed; the app itself goes by what lies there.
 */
function knownOf(present: NoteData | undefined, isWork: boolean): readonly NoteData[] {
  if (!present) return []
  const { own, shown } = present
  if (own === shown || !own.isLoaded) return [shown]
  return isWork ? [own, shown] : [own]
}

function findRemoved(before: Project, after: Project) {
  if (before.tracks === after.tracks) return []
  return before.tracks.values.flatMap(({ id: trackId, noteRegions }) => {
    const left = after.tracks.get(trackId)?.noteRegions
    if (left === noteRegions) return []
    return noteRegions.values.filter(({ id }) => !left?.has(id)).map((region) => ({ trackId, region }))
  })
}

/** What the author of an entry knew of the notes that it concerns. */
export const findBases = (ops: readonly Command<unknown>[]) => ops.filter(isBase)

/** What an entry makes of the notes of one region. */
export interface NoteChange extends RegionRef {
  /** What it was made from; older versions don't say. */
  readonly base: NoteData | undefined
  readonly data: NoteData
}

export function findNoteChanges(ops: readonly Command<unknown>[]): Iterable<NoteChange> {
  const bases = new Map<string, NoteData>()
  const changes = new Map<string, NoteChange>()
  for (const op of ops) {
    if (!setsNotes(op)) continue
    const { trackId, regionId, data } = op
    if (isBase(op)) bases.set(regionId, data)
    else {
      const { base } = changes.get(regionId) ?? { base: bases.get(regionId) }
      changes.set(regionId, { trackId, regionId, base, data })
    }
  }
  return changes.values()
}

/**
 * The last contents up to which an entry has brought notes back. The app makes it by itself, so it has no name. Neither
 * has one that only tells where the service keeps the content of regions: that settles nothing.
 */
export function findSettled({ name, ops }: JournalEntry) {
  if (name) return []
  const bases = new Set(Array.from(findNoteChanges(ops), ({ base }) => base))
  const bringsNotes = ops.some((op) => op instanceof AddNoteRegion || (setsNotes(op) && !isBase(op)))
  return findBases(ops).filter(({ data }) => !bases.has(data) && (bringsNotes || data.serverId === undefined))
}
