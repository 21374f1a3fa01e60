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

/**
 * An edit sends all notes of its region. Before it stands the content that it was made from, as a command that
 * changes nothing. So everybody sees what it has written over without knowing it.
 */
export function nameBases(ops: readonly Command<unknown>[], before: Project): readonly Command<unknown>[] {
  const named = new Set<string>()
  return ops.flatMap((op) => {
    if (!setsNotes(op) || op.ignoreOnClientIdMismatch || named.has(op.regionId)) return [op]
    named.add(op.regionId)
    const data = notesOf(before, op)?.shown
    return data ? [new SetRegionData({ ...op, data, ignoreOnClientIdMismatch: true }), op] : [op]
  })
}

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
    if (op.ignoreOnClientIdMismatch) bases.set(regionId, data)
    else {
      const { base } = changes.get(regionId) ?? { base: bases.get(regionId) }
      changes.set(regionId, { trackId, regionId, base, data })
    }
  }
  return changes.values()
}
