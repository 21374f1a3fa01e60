import type { Command } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { isObject, type JsonObject } from '@quavella/qutils/json'
import {
  AddAudioRegion,
  AddNoteRegion,
  AddVideoRegion,
} from '../project_management/commands/regionCommands.ts'
import { AddTrackRaw, RemoveTrack } from '../project_management/commands/trackCommands.ts'
import { findNoteChanges, setsNotes } from '../project_management/noteEdits.ts'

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

/** Whether these commands put something new on such a track or into such a region. To cut what lies there is nothing new. */
export const addsTo = (made: ReadonlySet<string>, ops: Commands): boolean =>
  ops.some((op) => addsRegion(op) && made.has(op.trackId) && !made.has(contentOf(op).id)) ||
  (ops.some(setsNotes) &&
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

/** Whether the track came or went with the entry. */
export const concernsTrack = ({ ops }: JournalEntry, trackId: string): boolean =>
  ops.some((op) => (op instanceof AddTrackRaw || op instanceof RemoveTrack) && op.trackId === trackId)
