import type { RootState } from '@quavella/freedux/RootState'
import type { Note } from '@quavella/qproject/content/Note'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import { uuidOf } from '@quavella/qutils/uuidOf'
import { HistoryState } from '../history/HistoryState.ts'
import { committedProject } from '../history/projectsOfHistory.ts'
import type { RegionRef } from '../project_management/editing.ts'
import { findSettled, notesOf } from '../project_management/noteEdits.ts'
import { carryNotes, findNews, hasNote } from './carryNotes.ts'
import type { Edit, NoteHistory, Step } from './NoteHistory.ts'

/** A region whose latest edit wrote over notes that its author didn't know. */
export interface Overwritten {
  readonly place: RegionRef
  readonly present: NoteData
  /** What the region would have had each edit been made to what lay there. */
  readonly wanted: NoteData
  /** The entry with the latest edit. */
  readonly entryId: string
  /** It was made by a person, or the service has numbered it: see `isOverruled`. */
  readonly isComplete: boolean
}

/** Where the notes of a region's contents are to be had. */
export interface NoteSource {
  /** Gives them with their notes, or as lost; none while some are still to come. */
  load(contents: readonly NoteData[], place: RegionRef): readonly NoteData[] | undefined
  /** Fetches nothing: it may still be loading. */
  find(content: NoteData, place: RegionRef): NoteData
}

export function findOverwritten(
  root: RootState,
  { edits, switches }: NoteHistory,
  source: NoteSource,
): readonly Overwritten[] {
  const project = committedProject(root)
  const unnumbered = new Set(root.get(HistoryState).unacknowledged.map(({ id }) => id))
  return [...edits.unsettled].flatMap((regionId) => {
    const ofRegion = edits.get(regionId) ?? []
    const last = ofRegion.at(-1)
    const wanted = follow(ofRegion, source)
    if (!last || wanted?.id === last.after.id) {
      edits.unsettled.delete(regionId)
      return []
    }
    if (!wanted) loadRest(ofRegion, source)
    if (!wanted || isOverruled(wanted, ofRegion, switches.get(regionId))) return []
    const { trackId, entry, after: present } = last
    const place = { trackId, regionId }
    const isThere = notesOf(project, place)?.id === present.id
    const isComplete = !isCorrection(last) || !unnumbered.has(entry.id)
    return isThere ? [{ place, present, wanted, entryId: entry.id, isComplete }] : []
  })
}

/**
 * What people see of regions in which somebody has written over notes, until that is merged: all that is here. By the
 * region, with the id of what it really has.
 */
export function findShown(
  { edits, switches }: NoteHistory,
  source: NoteSource,
): ReadonlyMap<string, { readonly presentId: string; readonly shown: NoteData }> {
  const found = [...edits.unsettled].flatMap((regionId) => {
    const ofRegion = edits.get(regionId) ?? []
    const presentId = ofRegion.at(-1)?.after.id
    if (presentId === undefined || follow(ofRegion, source)?.id === presentId) return []
    const shown = followKnown(ofRegion, source)
    if (!shown || shown.id === presentId || isOverruled(shown, ofRegion, switches.get(regionId))) return []
    return [[regionId, { presentId, shown }] as const]
  })
  return new Map(found)
}

/** What a region would have after an edit. */
interface Outcome {
  readonly wanted: NoteData
  /** The id of what it really has. */
  readonly presentId: string
  /** What it would have had before. */
  readonly earlier: Outcome | undefined
}

/** An edit is judged once: what was done before it stays as it is. */
const outcomes = new WeakMap<Edit, Outcome>()

/** What the notes of a region would be after these edits; none while content is missing. */
export function follow(edits: readonly Edit[], source: NoteSource): NoteData | undefined {
  const judged = edits.findLastIndex((edit) => outcomes.has(edit)) + 1
  let last = outcomes.get(edits[judged - 1] as Edit)
  for (const edit of edits.slice(judged)) {
    last = judge(edit, last, source)
    if (!last) return undefined
    outcomes.set(edit, last)
  }
  return last?.wanted
}

/** What is missing holds up all later edits. What they need takes one journey together, not one each. */
export function loadRest(edits: readonly Edit[], source: NoteSource): void {
  const judged = edits.findLastIndex((edit) => outcomes.has(edit)) + 1
  for (const edit of edits.slice(judged)) source.load([edit.base ?? edit.before, edit.data], edit)
}

/** Of edits behind some whose notes are missing, by what they were made to. */
const provisional = new WeakMap<Edit, { readonly key: string; readonly outcome: Outcome }>()

/** The same with the notes that are here: an edit counts once its own have come. */
function followKnown(edits: readonly Edit[], source: NoteSource): NoteData | undefined {
  const load = ({ wanted }: Outcome, edit: Edit) => source.load([wanted], edit)?.[0]
  const [first] = edits
  if (!first) return undefined
  let last = outcomeOf(first.before)
  const judged = edits.findLastIndex((edit) => {
    const outcome = outcomes.get(edit)
    if (!outcome || !load(outcome, edit)) return false
    last = outcome
    return true
  })
  for (const edit of edits.slice(judged + 1)) {
    const key = `${last.wanted.id} ${last.presentId}`
    const known = provisional.get(edit)
    const outcome = known?.key === key ? known.outcome : judge(edit, last, source)
    const isHere = outcome && load(outcome, edit)
    if (isHere) provisional.set(edit, { key, outcome })
    last = isHere ? outcome : { ...last, presentId: edit.after.id }
  }
  return load(last, first)
}

const outcomeOf = (wanted: NoteData): Outcome => ({ wanted, presentId: wanted.id, earlier: undefined })

function judge(edit: Edit, last: Outcome | undefined, source: NoteSource): Outcome | undefined {
  const { before, after, base = before, followsSwitch } = edit
  const presentId = after.id
  // Something else may have changed them since, such as a stretch: that holds.
  const known = last?.presentId === before.id ? last : undefined
  const previous = known ?? outcomeOf(before)
  const earlier = known && followsSwitch ? undefined : previous
  const { wanted: onto } = previous
  if (after.id === before.id) return { wanted: onto, presentId, earlier }
  const from = known && isCorrection(edit) ? after : base
  if (onto.id === from.id) return { wanted: after, presentId, earlier }
  const wanted = bringTogether(edit, [from, after, onto], earlier, source)
  return wanted && { wanted, presentId, earlier }
}

function bringTogether(
  edit: Edit,
  contents: readonly [from: NoteData, to: NoteData, onto: NoteData],
  earlier: Outcome | undefined,
  source: NoteSource,
): NoteData | undefined {
  const [from, to, onto] = source.load(contents, edit) ?? []
  if (!from || !to || !onto) return undefined
  // Of content that is lost nothing can be kept.
  if (![from, to, onto].every(({ isLoaded }) => isLoaded)) return edit.after
  const change = { from, to, onto }
  // Without a name it brings notes here from a region that is gone. Whoever has removed one since meant it.
  const wasThere = (note: Note) => hadNote(earlier, note, (content) => source.find(content, edit))
  const removed = edit.entry.name ? [] : findNews(change).filter(wasThere)
  const merged = carryNotes(change, to, removed)
  if (merged === to || merged === onto) return merged
  // Whoever merges the same calls it the same, and need not fetch it from others.
  const parts = [from.id, to.id, onto.id, ...removed.map((note) => note.toJson())]
  return merged.copy({ id: uuidOf(parts.join()) })
}

/**
 * The app makes it by itself, from the same history that is followed here. So it changes nothing, and what its author
 * didn't know yet stays. The notes of a jam have no name either while one plays, and concern this device alone: they
 * don't say what they were made from.
 */
const isCorrection = ({ entry, base }: Edit) =>
  !entry.name && base !== undefined && findSettled(entry).length === 0

/**
 * Whether one correction has put these notes there, and another one others in their place. No app corrects a correction
 * before it has its number, so whoever did that knew all that came before. Two apps that differ, since one of them lacks
 * notes, would otherwise go on for ever.
 */
function isOverruled(wanted: NoteData, edits: readonly Edit[], switches: readonly Step[] = []): boolean {
  const lastSwitch = switches.at(-1)?.index ?? -1
  const lastWork = edits.findLastIndex((edit) => edit.index < lastSwitch || !isCorrection(edit))
  const corrections = edits.slice(lastWork + 1)
  return corrections.some(
    ({ base }, index) => base?.id === wanted.id && corrections[index - 1]?.after.id === wanted.id,
  )
}

/** As far as the notes of that time are here: whoever has written and removed one has them, and mends what others miss. */
function hadNote(outcome: Outcome | undefined, note: Note, find: (content: NoteData) => NoteData): boolean {
  for (let each = outcome; each; each = each.earlier) {
    const content = find(each.wanted)
    // Until its own notes have come it shows earlier ones.
    if (!content.isLoading && hasNote(content, note)) return true
  }
  return false
}
