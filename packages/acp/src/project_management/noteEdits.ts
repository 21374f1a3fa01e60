import type { Command } from '@quavella/freedux/Command'
import { NoteData } from '@quavella/qproject/content/NoteData'
import type { Project } from '@quavella/qproject/project/Project'
import { SetRegionData } from './commands/regionCommands.ts'
import type { RegionRef } from './editing.ts'

/** The notes of a region. */
export const notesOf = (project: Project, { trackId, regionId }: RegionRef): NoteData | undefined =>
  project.tracks.get(trackId)?.noteRegions.get(regionId)?.noteData

const setsNotes = (op: Command<unknown>): op is SetRegionData & { readonly data: NoteData } =>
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
): readonly Command<unknown>[] {
  const named = new Set<string>()
  const nameBase = ({ trackId, regionId }: RegionRef) => {
    const data = named.has(regionId) ? undefined : notesOf(before, { trackId, regionId })?.shown
    named.add(regionId)
    return data ? [new SetRegionData({ trackId, regionId, data, ignoreOnClientIdMismatch: true })] : []
  }
  const gone = findRemoved(before, after).flatMap(nameBase)
  return [...gone, ...ops.flatMap((op) => (setsNotes(op) && !isBase(op) ? [...nameBase(op), op] : [op]))]
}

function findRemoved(before: Project, after: Project): readonly RegionRef[] {
  if (before.tracks === after.tracks) return []
  return before.tracks.values.flatMap(({ id: trackId, noteRegions }) => {
    const left = after.tracks.get(trackId)?.noteRegions
    if (left === noteRegions) return []
    return noteRegions.keys.filter((id) => !left?.has(id)).map((regionId) => ({ trackId, regionId }))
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
