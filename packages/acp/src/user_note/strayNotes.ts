import type { RootState } from '@quavella/freedux/RootState'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import type { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Track } from '@quavella/qproject/tracks/Track'
import { HistoryState } from '../history/HistoryState.ts'
import { projectBefore } from '../history/projectsOfHistory.ts'
import { findDisabled } from '../history/replay.ts'
import { findBases, findNoteChanges, type NoteChange, notesOf } from '../project_management/noteEdits.ts'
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
}

export function findStrayNotes(root: RootState, edits: Edits, merge: Merge): readonly StrayNotes[] {
  const { entries } = root.get(HistoryState)
  const disabled = findDisabled(entries)
  const removals = new Map<string, Removal>()
  for (const [index, entry] of entries.entries()) {
    if (disabled.has(entry.id)) continue
    const [before, after] = [projectBefore(root, index), projectBefore(root, index + 1)]
    for (const base of findBases(entry.ops)) {
      const { trackId, regionId, data } = base
      const track = before.tracks.get(trackId)
      const region = track?.noteRegions.get(regionId)
      if (notesOf(after, base)) for (const removal of removals.values()) removal.settle(base)
      else if (track && region) {
        const earlier = edits.get(regionId)?.filter((edit) => edit.index < index) ?? []
        removals.set(regionId, new Removal({ region, track, known: data, earlier, entry, index }))
      }
    }
    for (const change of findNoteChanges(entry.ops)) {
      if (!notesOf(after, change)) removals.get(change.regionId)?.add({ ...change, entry, index })
    }
    for (const [regionId, { track, isBack }] of removals) {
      if (!isBack && notesOf(after, { trackId: track.id, regionId })) removals.delete(regionId)
    }
  }
  return [...removals.values()].flatMap((removal) => removal.findStray(merge) ?? [])
}

type Place = Pick<Edit, 'entry' | 'index'>

interface RemovalFields extends Pick<StrayNotes, 'region' | 'track'>, Place {
  /** The notes that somebody knew who removed the region. */
  readonly known: NoteData
  readonly earlier: readonly Edit[]
}

/** A region that went, and what became of its notes as if it were still there. */
class Removal {
  readonly region: NoteRegion
  readonly track: Track
  isBack = false
  private readonly known: NoteData
  private readonly edits: Edit[]
  private last: Edit
  /** So many of the edits have been looked after. */
  private settled = 0

  constructor({ region, track, known, earlier, entry, index }: RemovalFields) {
    this.region = region
    this.track = track
    this.known = known
    const { noteData: data } = region
    const ref = { trackId: track.id, regionId: region.id }
    this.last = { ...ref, entry, index, base: data, data, before: data, after: data, followsSwitch: false }
    this.edits = [...earlier, this.last]
  }

  add(change: NoteChange & Place): void {
    this.last = { ...change, before: this.last.after, after: change.data, followsSwitch: false }
    this.edits.push(this.last)
  }

  /** Whoever brings notes back names the last content that they have looked after. */
  settle({ regionId, data }: { readonly regionId: string; readonly data: NoteData }): void {
    const count = this.edits.findLastIndex(({ after }) => after.id === data.id) + 1
    this.settled = Math.max(this.settled, count)
    if (count > 0 && regionId === this.region.id) this.isBack = true
  }

  /** None while content is missing. */
  findStray(merge: Merge): StrayNotes | undefined {
    const { region, track, known, edits, last, settled, isBack } = this
    if (settled === edits.length) return undefined
    const from = settled > 0 ? follow(edits.slice(0, settled), merge) : known
    const to = follow(edits, merge)
    if (!from || !to || from.id === to.id) return undefined
    return { region, track, from, to, latest: last.after, entryId: last.entry.id, isBack }
  }
}
