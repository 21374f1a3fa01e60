import { TrackRoutingState } from '@quavella/acp/audio/routing/TrackRoutingState'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { committedProject } from '@quavella/acp/history/projectsOfHistory'
import { findNews } from '@quavella/acp/note_merging/carryNotes'
import { RemoveAudioRegion, RemoveNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { RemoveTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { findBases, findNoteChanges } from '@quavella/acp/project_management/noteEdits'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { Command } from '@quavella/freedux/Command'
import type { RootState } from '@quavella/freedux/RootState'
import type { Project } from '@quavella/qproject/project/Project'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { t } from '../../i18n/strings.ts'
import { findJam } from '../note_entry/saveJam.ts'
import { CompositionAreaState } from '../workspace/CompositionAreaState.ts'
import { entriesBetween, whoDid } from './whoDid.ts'

interface Loss {
  readonly track: Track
  /** None when the whole track is gone. */
  readonly region?: Region
}

/** Somebody else has taken out of the song what the user was at work on. */
export interface Removal extends Loss {
  /** What the region was split into, in order. */
  readonly parts: readonly Region[]
  /** Notes that the user has just written there come back by themselves. */
  readonly keepsNotes: boolean
  /** Says who did what, and what became of the user's work. */
  readonly message: string
}

/** Looks at one change of the state, which may bring many edits of others at once. */
export function findRemoval(before: RootState, after: RootState): Removal | undefined {
  const [old, { project }] = [committedProject(before), after.get(ProjectState)]
  if (project === old || project.id !== old.id || project.version === 0) return undefined
  const [{ lastSequenceNumber, unacknowledged }, news] = [before.get(HistoryState), after.get(HistoryState)]
  if (news.lastSequenceNumber <= lastSequenceNumber) return undefined

  const { selectedTrackId: trackId, selectedRegionId: regionId } = before.get(CompositionAreaState)
  const unsent = unacknowledged.flatMap(({ ops }) => ops as readonly Place[])
  for (const place of [{ trackId, regionId }, ...unsent]) {
    const loss = findLoss(place, old, project)
    if (loss) return judge(loss, unsent, before, after)
  }
  return undefined
}

/** Finds out what becomes of the user's work, a part of which is still `unsent`. */
function judge(loss: Loss, unsent: readonly Place[], before: RootState, after: RootState): Removal {
  const { track, region } = loss
  const [old, { project }] = [committedProject(before), after.get(ProjectState)]
  const person = whoDid((op) => removes(op, (region ?? track).id), before, after)
  const parts = region ? partsOf(region, old, project.getTrack(track.id)) : []
  const keepsNotes = region !== undefined && hasWritten(region, before) && isNamed(region, before, after)
  const isWorkGone = region !== undefined && !keepsNotes && unsent.some((edit) => edit.regionId === region.id)
  const fates = [
    keepsNotes && t.collaborator.notesKept,
    isWorkGone && t.collaborator.workGone,
    !region && (isSungOn(track, before) || findJam(before, track)) && t.collaborator.takeKept,
  ]
  const message = [tellOf(loss, person, parts.length > 0), ...fates].filter(Boolean).join(' ')
  return { ...loss, parts, keepsNotes, message }
}

/** Whether the song has it again, as when the removal was undone. */
export function isBack({ track, region }: Removal, project: Project): boolean {
  return region ? project.maybeGetRegion(region.id) !== undefined : project.tracks.has(track.id)
}

/** Most edits name one. */
interface Place {
  readonly trackId?: string | undefined
  readonly regionId?: string | undefined
}

function findLoss({ trackId, regionId }: Place, old: Project, project: Project): Loss | undefined {
  const track = trackId === undefined ? undefined : old.tracks.get(trackId)
  if (!track) return undefined
  if (!project.tracks.has(track.id)) return { track }
  const region = regionId === undefined ? undefined : track.getRegion(regionId)
  return region && !project.maybeGetRegion(region.id) ? { track, region } : undefined
}

function tellOf({ track, region }: Loss, person: string, isSplit: boolean): string {
  if (!region) return t.collaborator.removedTrack({ person, name: track.name.trim() })
  return isSplit ? t.collaborator.splitRegion({ person }) : t.collaborator.removedRegion({ person })
}

/** New regions that together fill the place of one that is gone. */
function partsOf({ startBeat, endBeat, length }: Region, old: Project, track: Track | undefined): Region[] {
  const parts = (track?.regions ?? [])
    .filter((region) => region.startBeat >= startBeat - tolerance && region.endBeat <= endBeat + tolerance)
    .filter(({ id }) => !old.maybeGetRegion(id))
    .sort((a, b) => a.startBeat - b.startBeat)
  const filled = parts.reduce((sum, part) => sum + part.length, 0)
  return parts.length > 1 && Math.abs(filled - length) < tolerance ? parts : []
}

/** In beats: those of parts are rounded. */
const tolerance = 1e-6

/** Whether notes that the user has added are still on their way to the others. */
function hasWritten(region: Region, root: RootState): boolean {
  const ops = root.get(HistoryState).unacknowledged.flatMap((entry) => entry.ops)
  const change = Array.from(findNoteChanges(ops)).find(({ regionId }) => regionId === region.id)
  if (!change?.base || !(region instanceof NoteRegion)) return false
  return findNews({ from: change.base, to: region.noteData, onto: change.base }).length > 0
}

/** Whether whoever removed the region said which notes went with it: others are then brought back. */
const isNamed = ({ id }: Region, before: RootState, after: RootState): boolean =>
  entriesBetween(before, after).some(
    ({ ops }) => ops.some((op) => removes(op, id)) && findBases(ops).some(({ regionId }) => regionId === id),
  )

/** The editor closes, which ends the take. */
function isSungOn({ id }: Track, root: RootState): boolean {
  const isRecording = root.get(AudioState).recordingState.status === 'recording'
  return isRecording && root.get(TrackRoutingState).getArmedTracks('record').includes(id)
}

export const removes = (op: Command<unknown>, id: string): boolean =>
  op instanceof RemoveTrack
    ? op.trackId === id
    : (op instanceof RemoveNoteRegion || op instanceof RemoveAudioRegion) && op.regionId === id
