import { findDisabled } from '@quavella/acp/history/fates'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { findSwitches, SetJournalEntryEnabled } from '@quavella/acp/history/historyCommands'
import { committedProject, projectBefore } from '@quavella/acp/history/projectsOfHistory'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion, RemoveAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { type Command, program } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Project } from '@quavella/qproject/project/Project'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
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
  projectId: string,
  store: BaseStore,
): Promise<boolean> {
  const root = store.rootStateStream.value
  const { entries } = root.get(HistoryState)
  const adds = addsTake(take.id)
  const isThere = findTake(committedProject(root), take.id).length > 0
  const index = entries.findIndex(({ ops }) => ops.some(adds))
  const entry = entries[index]
  if (!entry) return isThere
  // Its singer has taken it back.
  if (findDisabled(entries).has(entry.id)) return true

  const presets = root.get(PresetsState)
  const redone = entries.findLastIndex(({ ops }) => ops.some(bringsBack(entry.id)))
  const lanes = findTake(projectBefore(root, Math.max(index, redone) + 1), take.id)
  const [added] = entry.ops.filter(adds)
  if (lanes.length === 0 && !isThere && added) {
    const edit = placeTake(added.data, take, presets)
    await store.perform(onlyIn(projectId, edit), 'persist', t.contributor.addRecording)
  } else if (lanes.some(isCovered)) {
    const own = entry.ops.filter((op) => op instanceof AddAudioRegion).map(({ regionId }) => regionId)
    await store.perform(onlyIn(projectId, makeWay(take.id, new Set(own), presets)), 'persist')
  }
  return true
}

/** A take that was undone comes back when others may have sung in its place. Answers how to stop looking after these. */
export function followRedoneTakes(store: BaseStore): () => void {
  const histories = store.stateStream(HistoryState).pipe(pairwise())
  const subscription = histories.subscribe(([{ unacknowledged: before }, { entries, unacknowledged }]) => {
    if (before === unacknowledged) return
    const waiting = new Set(unacknowledged.map(({ id }) => id))
    const root = store.rootStateStream.value
    for (const { journalEntryId } of findSwitches(before.filter(({ id }) => !waiting.has(id)))) {
      const index = entries.findIndex(({ id }) => id === journalEntryId)
      const known = new Set(projectBefore(root, index).audioRegions.map(({ audioData }) => audioData.id))
      for (const op of entries[index]?.ops ?? []) {
        if (!(op instanceof AddAudioRegion) || known.has(op.data.id)) continue
        const { trackId, startBeat, dataStart: latency, data } = op
        const take = { id: data.id, trackId, startBeat, startPosition: 0, latency }
        void settleTake(take, projectBefore(root, index).id, store)
      }
    }
  })
  return () => subscription.unsubscribe()
}

export const addsTake =
  (takeId: string) =>
  (op: Command<unknown>): op is AddAudioRegion =>
    op instanceof AddAudioRegion && op.data.id === takeId

const bringsBack = (entryId: string) => (op: Command<unknown>) =>
  op instanceof SetJournalEntryEnabled && op.enabled && op.journalEntryId === entryId

/** A track, and what it has of one take. */
interface Lane {
  readonly track: Track
  readonly sung: readonly Region[]
}

const findTake = (project: Project, takeId: string): readonly Lane[] =>
  project.tracks.values
    .map((track) => ({ track, sung: track.regions.filter(({ data }) => data.id === takeId) }))
    .filter(({ sung }) => sung.length > 0)

const isCovered = ({ track, sung }: Lane): boolean =>
  sung.some((region) => track.regionsBetweenBeats(region.startBeat, region.endBeat).length > 1)

/** `own` are the regions that came with the take: itself, and what it has left of those in its place. */
const makeWay = (takeId: string, own: ReadonlySet<string>, presets: PresetsState): Command =>
  program(function* () {
    for (const lane of findTake(yield* new GetProject(), takeId).filter(isCovered)) {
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
