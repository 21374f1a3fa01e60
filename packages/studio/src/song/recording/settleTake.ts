import { findDisabled, indexOfEntry } from '@quavella/acp/history/fates'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { findSwitches, SetJournalEntryEnabled } from '@quavella/acp/history/historyCommands'
import { committedProject, projectBefore } from '@quavella/acp/history/projectsOfHistory'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import {
  AddAudioRegion,
  RemoveAudioRegion,
  SetRegionData,
} from '@quavella/acp/project_management/commands/regionCommands'
import { RemoveTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { type Command, program } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Project } from '@quavella/qproject/project/Project'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { uuidOf } from '@quavella/qutils/uuidOf'
import { pairwise } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import { onlyIn } from '../edit/onlyIn.ts'
import { addRegionByExample } from '../edit/region_editing.ts'
import { addTrackByExample } from '../edit/track_copies.ts'
import { clearTrackSpace } from '../edit/track_util.ts'
import { placeTake } from './placeTake.ts'
import type { TakePlace } from './Take.ts'

/**
 * Looks after a take that the service has put behind edits of others: they may have sung on its track at the same time,
 * or removed it. Then the take gets a track of its own. Answers false when nobody knows what has become of it.
 */
export async function settleTake(
  take: TakePlace & { readonly id: string },
  store: BaseStore,
): Promise<boolean> {
  const root = store.rootStateStream.value
  const { entries, undoStack } = root.get(HistoryState)
  const present = committedProject(root)
  const adds = addsTake(take.id)
  const entry = entries.find(({ ops }) => ops.some(adds))
  const added = entry?.ops.find(adds)
  if (!entry || !added) return present.audioRegions.some(isOfTake(take.id))
  const isSung = isOfTake(take.id, added.regionId)
  const removesIt = (op: Command<unknown>) => op instanceof RemoveTrack && op.known?.has(added.regionId)
  // Its singer has taken it back, or removed it with its track.
  if (findDisabled(entries).has(entry.id) || undoStack.some(({ ops }) => ops.some(removesIt))) return true

  const presets = root.get(PresetsState)
  const last = entries.findLastIndex(({ id, ops }) => id === entry.id || ops.some(bringsBack(entry.id)))
  const project = projectBefore(root, last + 1)
  if (!project.tracks.has(added.trackId) && !present.audioRegions.some(isSung)) {
    const edit = placeTake(added.data, take, presets)
    await store.perform(onlyIn(present.id, edit), 'persist', t.contributor.addRecording)
  } else if (findLanes(project, isSung).some(isCovered)) {
    const own = entry.ops.filter((op) => op instanceof AddAudioRegion).map(({ regionId }) => regionId)
    await store.perform(onlyIn(present.id, makeWay(isSung, new Set(own), presets)), 'persist')
  }
  return true
}

/** A take that was undone comes back when others may have sung in its place. Answers how to stop looking after these. */
export function followRedoneTakes(store: BaseStore): () => void {
  const histories = store.stateStream(HistoryState).pipe(pairwise())
  const subscription = histories.subscribe(([{ unacknowledged: before }, { entries, unacknowledged }]) => {
    if (before === unacknowledged) return
    const waiting = new Set(unacknowledged.map(({ id }) => id))
    const atFirst = projectBefore(store.rootStateStream.value, 0)
    for (const { enabled, journalEntryId } of findSwitches(before.filter(({ id }) => !waiting.has(id)))) {
      if (!enabled) continue
      const index = indexOfEntry(entries, journalEntryId)
      const earlier = entries.slice(0, index).flatMap(({ ops }) => ops)
      for (const op of entries.get(index)?.ops ?? []) {
        if (!(op instanceof AddAudioRegion)) continue
        const { trackId, startBeat, dataStart: latency, data } = op
        // What is left of a region that had to make way is no take.
        if (atFirst.audioRegions.some(isOfTake(data.id)) || earlier.some(bringsAudio(data.id))) continue
        void settleTake({ id: data.id, trackId, startBeat, startPosition: 0, latency }, store)
      }
    }
  })
  return () => subscription.unsubscribe()
}

/** Others may have cut it, which gives it other regions, or fitted it to another tempo, which gives it other audio. */
export const isOfTake =
  (takeId: string, regionId = uuidOf(takeId)) =>
  ({ id, data }: Region): boolean =>
    data.id === takeId || id === regionId

export const addsTake =
  (takeId: string) =>
  (op: Command<unknown>): op is AddAudioRegion =>
    op instanceof AddAudioRegion && op.data.id === takeId

const bringsAudio = (audioId: string) => (op: Command<unknown>) =>
  (op instanceof AddAudioRegion || op instanceof SetRegionData) && op.data.id === audioId

const bringsBack = (entryId: string) => (op: Command<unknown>) =>
  op instanceof SetJournalEntryEnabled && op.enabled && op.journalEntryId === entryId

/** A track, and what it has of one take. */
interface Lane {
  readonly track: Track
  readonly sung: readonly Region[]
}

const findLanes = (project: Project, isSung: (region: Region) => boolean): readonly Lane[] =>
  project.tracks.values
    .map((track) => ({ track, sung: track.regions.filter(isSung) }))
    .filter(({ sung }) => sung.length > 0)

const isCovered = ({ track, sung }: Lane): boolean =>
  sung.some((region) => track.regionsBetweenBeats(region.startBeat, region.endBeat).length > 1)

/** `own` are the regions that came with the take: itself, and what it has left of those in its place. */
const makeWay = (
  isSung: (region: Region) => boolean,
  own: ReadonlySet<string>,
  presets: PresetsState,
): Command =>
  program(function* () {
    for (const lane of findLanes(yield* new GetProject(), isSung).filter(isCovered)) {
      const { track, sung } = lane
      const { id: trackId } = yield* addTrackByExample(presets, track)
      for (const region of sung) {
        yield* new RemoveAudioRegion({ trackId: track.id, regionId: region.id })
        yield* addRegionByExample(region, trackId, createUuid())
      }
      // Others have cut the same regions in their own way, and that holds.
      const others = track.regions.filter(({ id }) => !own.has(id))
      const ids = new Set(others.map(({ id }) => id))
      for (const { startBeat, endBeat } of others) yield* clearTrackSpace(ids, track.id, endBeat, startBeat)
    }
  })
