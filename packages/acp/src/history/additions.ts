import type { Command } from '@quavella/freedux/Command'
import {
  AddAudioRegion,
  AddNoteRegion,
  AddVideoRegion,
} from '../project_management/commands/regionCommands.ts'
import { AddTrackRaw } from '../project_management/commands/trackCommands.ts'
import { findNoteChanges } from '../project_management/noteEdits.ts'

type Commands = readonly Command<unknown>[]

export const addsRegion = (op: Command<unknown>) =>
  op instanceof AddAudioRegion || op instanceof AddNoteRegion || op instanceof AddVideoRegion

const contentOf = (op: AddAudioRegion | AddNoteRegion | AddVideoRegion) =>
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
export function addsTo(made: ReadonlySet<string>, ops: Commands): boolean {
  const isNew = (op: Command<unknown>) =>
    addsRegion(op) && made.has(op.trackId) && !made.has(contentOf(op).id)
  return (
    ops.some(isNew) ||
    Array.from(findNoteChanges(ops)).some(({ trackId, regionId }) => made.has(trackId) || made.has(regionId))
  )
}
