import type { RootState } from '@quavella/freedux/RootState'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import { HistoryState } from '../history/HistoryState.ts'
import { committedProject } from '../history/projectsOfHistory.ts'
import { notesOf } from '../project_management/noteEdits.ts'
import type { Edit, NoteHistory, Removal } from './NoteHistory.ts'
import { follow, type NoteSource } from './overwrittenNotes.ts'

/** What somebody wrote into a region that others split, replaced or removed without knowing of it. */
export interface StrayNotes extends Pick<Removal, 'region' | 'track'> {
  /** The notes that went with the region, and what they should have become. */
  readonly from: NoteData
  readonly to: NoteData
  /** The last content that anybody gave to the region. Whoever brings the notes back names it. */
  readonly latest: NoteData
  /** The entry with which they went astray. */
  readonly entryId: string
  /** The region has been brought back since, with some of its notes. */
  readonly isBack: boolean
  /** The service has numbered all that was done to the region: nothing that is still unknown comes before any of it. */
  readonly isComplete: boolean
}

export function findStrayNotes(
  root: RootState,
  { removals, settlements }: NoteHistory,
  source: NoteSource,
): readonly StrayNotes[] {
  const project = committedProject(root)
  const unnumbered = new Set(root.get(HistoryState).unacknowledged.map(({ id }) => id))
  const lastRemovals = [...removals.values()].flatMap((ofRegion) => ofRegion.at(-1) ?? [])
  return lastRemovals.flatMap(({ region, track, index, known, edits }) => {
    const last = edits.at(-1) as Edit
    // Most often whoever removed a region knew its notes, and nobody has written any since.
    if (last.index === index && follow(edits, source)?.id === known.id) return []
    const settling = edits.map(
      ({ after }) => settlements.get(after.id)?.filter((settlement) => settlement.index > index) ?? [],
    )
    const isBack = settling.flat().some(({ regionId }) => regionId === region.id)
    // Somebody else has put it there again, with the notes that they meant.
    if (!isBack && notesOf(project, { trackId: track.id, regionId: region.id })) return []
    const settled = settling.findLastIndex(({ length }) => length > 0) + 1
    const from = settled > 0 ? follow(edits.slice(0, settled), source) : known
    const to = follow(edits, source)
    // None while content is missing.
    if (!from || !to || from.id === to.id) return []
    const isComplete = edits.every(({ entry }) => !unnumbered.has(entry.id))
    return [{ region, track, from, to, latest: last.after, entryId: last.entry.id, isBack, isComplete }]
  })
}
