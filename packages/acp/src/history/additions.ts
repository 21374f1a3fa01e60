import type { Command } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { encodeJson, isObject, type JsonObject } from '@quavella/qutils/json'
import { SetKey } from '../project_management/commands/projectCommands.ts'
import {
  AddAudioRegion,
  AddNoteRegion,
  AddVideoRegion,
} from '../project_management/commands/regionCommands.ts'
import { AddTrackRaw, RemoveTrack } from '../project_management/commands/trackCommands.ts'
import { findBases, findNoteChanges, setsNotes } from '../project_management/noteEdits.ts'

type Commands = readonly Command<unknown>[]

export const addsRegion = (op: Command<unknown>) =>
  op instanceof AddAudioRegion || op instanceof AddNoteRegion || op instanceof AddVideoRegion

export const contentOf = (op: AddAudioRegion | AddNoteRegion | AddVideoRegion) =>
  op instanceof AddAudioRegion ? op.data : op instanceof AddNoteRegion ? op.noteData : op.videoData

/** The ids of the tracks and regions that these commands make, and of what the regions hold. */
export const findMade = (ops: Commands): ReadonlySet<string> =>
  new Set(
    ops.flatMap((op) => {
      if (op instanceof AddTrackRaw) return [op.trackId]
      return addsRegion(op) ? [op.regionId, contentOf(op).id] : []
    }),
  )

/**
 * Whether these commands put something new on such a track or into such a region. To cut what lies there is nothing new,
 * and neither are notes that follow a new key of the song.
 */
export const addsTo = (made: ReadonlySet<string>, ops: Commands): boolean =>
  ops.some((op) => addsRegion(op) && made.has(op.trackId) && !made.has(contentOf(op).id)) ||
  (ops.some(setsNotes) &&
    !ops.some((op) => op instanceof SetKey) &&
    Array.from(findNoteChanges(ops)).some(({ trackId, regionId }) => made.has(trackId) || made.has(regionId)))

const worksOnTrack = (op: Command<unknown>) => addsRegion(op) || setsNotes(op) || op instanceof RemoveTrack

/** The tracks that people have removed, put something new on or written notes on, other than those that these entries make. */
export function findTracksWorkedOn(entries: readonly JournalEntry[]): ReadonlySet<string> {
  const made = new Set<string>()
  const workedOn = new Set<string>()
  for (const { name, ops } of entries) {
    for (const op of ops) {
      if (op instanceof AddTrackRaw) made.add(op.trackId)
      else if (name && worksOnTrack(op) && !made.has(op.trackId)) workedOn.add(op.trackId)
    }
  }
  return workedOn
}

/**
 * Whether a stored project has no longer what the entries after it work on. Somebody who didn't know has put something on
 * a track that was gone, or removed it and undone that, which brings it back: that can only be seen from where it still
 * was there.
 */
export function lacksTracks({ tracks }: JsonObject, later: readonly JournalEntry[]): boolean {
  const stored = new Set(isObject(tracks) ? Object.keys(tracks) : [])
  return [...findTracksWorkedOn(later)].some((trackId) => !stored.has(trackId))
}

/** The regions that these entries write notes into, and don't add. */
export function findRegionsWrittenTo(entries: readonly JournalEntry[]): ReadonlySet<string> {
  const ops = entries.flatMap((entry) => entry.ops)
  const written = new Set(Array.from(findNoteChanges(ops), ({ regionId }) => regionId))
  for (const op of ops) if (addsRegion(op)) written.delete(op.regionId)
  return written
}

/** The regions that a stored project has no longer, though entries after it write notes into them. */
export function findGoneRegions(stored: JsonObject, later: readonly JournalEntry[]): ReadonlySet<string> {
  const written = findRegionsWrittenTo(later)
  if (written.size === 0) return written
  const text = encodeJson(stored)
  return new Set([...written].filter((regionId) => !text.includes(regionId)))
}

/** Whether a project has to be played from before it was stored: what was written later may bring back what was gone. */
export const lacksPlaces = (stored: JsonObject, later: readonly JournalEntry[]): boolean =>
  lacksTracks(stored, later) || findGoneRegions(stored, later).size > 0

/** Whether the region came or went with the entry, or had notes written into it. */
export const concernsRegion = ({ ops }: JournalEntry, regionId: string): boolean =>
  ops.some((op) => addsRegion(op) && op.regionId === regionId) ||
  findBases(ops).some((base) => base.regionId === regionId)

/** Whether the track came or went with the entry. */
export const concernsTrack = ({ ops }: JournalEntry, trackId: string): boolean =>
  ops.some((op) => (op instanceof AddTrackRaw || op instanceof RemoveTrack) && op.trackId === trackId)
