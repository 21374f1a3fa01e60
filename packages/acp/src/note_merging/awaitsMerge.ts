import type { RootState } from '@quavella/freedux/RootState'
import { findDisabled } from '../history/fates.ts'
import { HistoryState } from '../history/HistoryState.ts'
import { projectBefore } from '../history/projectsOfHistory.ts'
import { findBases, findNoteChanges, findSettled, notesOf } from '../project_management/noteEdits.ts'

/** Of longer histories the rest counts as settled: now and then there is nothing to bring together. */
const latest = 1000

/** Whether notes of several people have yet to be brought together. It tells without having the notes. */
export function awaitsMerge(root: RootState): boolean {
  const { entries } = root.get(HistoryState)
  const disabled = findDisabled(entries)
  /** The last content of each region in which somebody has written over what they didn't know. */
  const waiting = new Map<string, string>()
  const first = Math.max(0, entries.length - latest)
  for (const [offset, entry] of entries.slice(first).entries()) {
    if (disabled.has(entry.id)) continue
    const settled = new Set(findSettled(entry).map(({ data }) => data.id))
    for (const [regionId, dataId] of waiting) if (settled.has(dataId)) waiting.delete(regionId)
    const project = projectBefore(root, first + offset)
    for (const change of findNoteChanges(entry.ops)) {
      const { base, data, regionId } = change
      const present = notesOf(project, change)?.id
      const known = findBases(entry.ops).filter((named) => named.regionId === regionId)
      const isKnown = !base || known.some((named) => named.data.id === present)
      // Without a name it is no work of a person, but brings together what lay there. Others may have seen that already.
      const isMerged = !entry.name || (base && base.id !== present)
      if (isKnown && isMerged) waiting.delete(regionId)
      else if (!isKnown || waiting.has(regionId)) waiting.set(regionId, data.id)
    }
  }
  return waiting.size > 0
}
