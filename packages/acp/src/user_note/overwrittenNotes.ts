import type { RootState } from '@quavella/freedux/RootState'
import type { Note } from '@quavella/qproject/content/Note'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import { committedProject } from '../history/projectsOfHistory.ts'
import type { RegionRef } from '../project_management/editing.ts'
import { notesOf } from '../project_management/noteEdits.ts'
import { carryNotes, findNews, hasNote } from './carryNotes.ts'
import type { Edit, NoteHistory } from './NoteHistory.ts'

/** A region whose latest edit wrote over notes that its author didn't know. */
export interface Overwritten {
  readonly place: RegionRef
  readonly present: NoteData
  /** What the region would have had each edit been made to what lay there. */
  readonly wanted: NoteData
  /** The entry with the latest edit. */
  readonly entryId: string
}

/** Gives contents of one region with their notes, or as lost; none while some are still to come. */
export type Load = (contents: readonly NoteData[], place: RegionRef) => readonly NoteData[] | undefined

export function findOverwritten(root: RootState, { edits }: NoteHistory, load: Load): readonly Overwritten[] {
  const project = committedProject(root)
  return [...edits.values()].flatMap((ofRegion) => {
    const last = ofRegion.at(-1)
    const wanted = follow(ofRegion, load)
    if (!last || !wanted || wanted.id === last.after.id) return []
    const { trackId, regionId, entry, after: present } = last
    const place = { trackId, regionId }
    const isThere = notesOf(project, place)?.id === present.id
    return isThere ? [{ place, present, wanted, entryId: entry.id }] : []
  })
}

/** What a region would have after an edit. */
interface Outcome {
  readonly wanted: NoteData
  /** What it would have had before. */
  readonly earlier: Outcome | undefined
}

/** An edit is judged once: what was done before it stays as it is. */
const outcomes = new WeakMap<Edit, Outcome>()

/** What the notes of a region would be after these edits; none while content is missing. */
export function follow(edits: readonly Edit[], load: Load): NoteData | undefined {
  const judged = edits.findLastIndex((edit) => outcomes.has(edit)) + 1
  for (let index = judged; index < edits.length; index++) {
    const edit = edits[index] as Edit
    const outcome = judge(edit, edits[index - 1], load)
    if (!outcome) {
      // It holds up all later ones. What they need takes one journey together, not one each.
      for (const later of edits.slice(index)) load([later.base ?? later.before, later.data], later)
      return undefined
    }
    outcomes.set(edit, outcome)
  }
  const last = edits.at(-1)
  return last && outcomes.get(last)?.wanted
}

function judge(edit: Edit, last: Edit | undefined, load: Load): Outcome | undefined {
  const { before, after, base = before, followsSwitch } = edit
  // Something else may have changed them since, such as a stretch: that holds.
  const known = last?.after.id === before.id ? outcomes.get(last) : undefined
  const previous: Outcome = known ?? { wanted: before, earlier: undefined }
  const earlier = known && followsSwitch ? undefined : previous
  const { wanted: onto } = previous
  if (after.id === before.id) return { wanted: onto, earlier }
  if (onto.id === base.id) return { wanted: after, earlier }
  const wanted = bringTogether(edit, [base, after, onto], earlier, load)
  return wanted && { wanted, earlier }
}

function bringTogether(
  edit: Edit,
  contents: readonly [from: NoteData, to: NoteData, onto: NoteData],
  earlier: Outcome | undefined,
  load: Load,
): NoteData | undefined {
  const [from, to, onto] = load(contents, edit) ?? []
  if (!from || !to || !onto) return undefined
  // Of content that is lost nothing can be kept.
  if (![from, to, onto].every(({ isLoaded }) => isLoaded)) return edit.after
  const change = { from, to, onto }
  // Without a name it is no work of a person, but brings together what lay there. A note that comes back with it is no
  // news: whoever has removed that since meant it.
  const removed = edit.entry.name ? [] : findNews(change).filter((note) => wasThere(note, earlier))
  return carryNotes(change, to, removed)
}

/** As far as the notes of that time are here: whoever has written and removed one has them, and mends what others miss. */
function wasThere(note: Note, outcome: Outcome | undefined): boolean {
  for (let each = outcome; each; each = each.earlier) if (hasNote(each.wanted, note)) return true
  return false
}
