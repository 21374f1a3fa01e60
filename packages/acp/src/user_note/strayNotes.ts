import type { RootState } from '@quavella/freedux/RootState'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Track } from '@quavella/qproject/tracks/Track'
import { HistoryState } from '../history/HistoryState.ts'
import { committedProject, projectBefore } from '../history/projectsOfHistory.ts'
import { findDisabled } from '../history/replay.ts'
import { findBases, findNoteChanges, findSettled, notesOf } from '../project_management/noteEdits.ts'
import { type Edit, type Edits, follow, type Merge } from './overwrittenNotes.ts'

/** What somebody wrote into a region that others split, replaced or removed without knowing of it. */
export interface StrayNotes {
  /** As they were right before. */
  readonly region: NoteRegion
  readonly track: Track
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

/** A region that went. */
interface Removal extends Pick<StrayNotes, 'region' | 'track'> {
  readonly index: number
  /** The notes that somebody knew who removed the region. */
  readonly known: NoteData
  /** What was done to its notes before and after, as if it were still there. */
  readonly edits: Edit[]
}

/** An entry has brought notes back, up to this content, and names it at this region. */
interface Settlement {
  readonly index: number
  readonly regionId: string
  readonly dataId: string
}

export function findStrayNotes(root: RootState, edits: Edits, merge: Merge): readonly StrayNotes[] {
  const project = committedProject(root)
  const { removals, settlements } = followRemovals(root, edits)
  return [...removals.values()].flatMap(({ region, track, index, known, edits }) => {
    const settling = edits.map(
      ({ after }) => settlements.get(after.id)?.filter((settlement) => settlement.index > index) ?? [],
    )
    const isBack = settling.flat().some(({ regionId }) => regionId === region.id)
    // Somebody else has put it there again, with the notes that they meant.
    if (!isBack && notesOf(project, { trackId: track.id, regionId: region.id })) return []
    const settled = settling.findLastIndex(({ length }) => length > 0) + 1
    const from = settled > 0 ? follow(edits.slice(0, settled), merge) : known
    const to = follow(edits, merge)
    // None while content is missing.
    if (!from || !to || from.id === to.id) return []
    const { after: latest, entry } = edits.at(-1) as Edit
    const isComplete = edits.every(({ entry }) => entry.sequenceNumber !== undefined)
    return [{ region, track, from, to, latest, entryId: entry.id, isBack, isComplete }]
  })
}

/** The last removal of each region, and the settlements by their content: a long history has thousands of each. */
function followRemovals(root: RootState, edits: Edits) {
  const { entries } = root.get(HistoryState)
  const disabled = findDisabled(entries)
  const removals = new Map<string, Removal>()
  const settlements: Settlement[] = []
  for (const [index, entry] of entries.entries()) {
    if (disabled.has(entry.id)) continue
    const [before, after] = [projectBefore(root, index), projectBefore(root, index + 1)]
    for (const { trackId, regionId, data } of findBases(entry.ops)) {
      const track = before.tracks.get(trackId)
      const region = track?.noteRegions.get(regionId)
      if (!track || !region || notesOf(after, { trackId, regionId })) continue
      const { noteData } = region
      const earlier = edits.get(regionId)?.filter((edit) => edit.index < index) ?? []
      const last = { trackId, regionId, entry, index, base: noteData, data: noteData }
      const removed = [...earlier, { ...last, before: noteData, after: noteData }]
      removals.set(regionId, { region, track, index, known: data, edits: removed })
    }
    for (const { trackId, regionId, data } of findSettled(entry)) {
      if (notesOf(after, { trackId, regionId })) settlements.push({ index, regionId, dataId: data.id })
    }
    for (const change of findNoteChanges(entry.ops)) {
      const ofRegion = notesOf(after, change) ? undefined : removals.get(change.regionId)?.edits
      const last = ofRegion?.at(-1)
      if (last) ofRegion?.push({ ...change, entry, index, before: last.after, after: change.data })
    }
  }
  return { removals, settlements: Map.groupBy(settlements, ({ dataId }) => dataId) }
}
