// Regions on their tracks: split, copied, pasted, removed, and with room made for them.

import { HistoryState } from '@quavella/acp/history/HistoryState'
import { hadRegion } from '@quavella/acp/history/projectsOfHistory'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { RemoveAudioRegion, RemoveNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { requireTrack } from '@quavella/acp/project_management/editing'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { type Command, empty, program, pure, traverseCommand } from '@quavella/freedux/Command'
import { GetRootState } from '@quavella/freedux/meta_commands'
import type { RootState } from '@quavella/freedux/RootState'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { VideoRegion } from '@quavella/qproject/regions/VideoRegion'
import type { Track } from '@quavella/qproject/tracks/Track'
import { minute } from '@quavella/qutils/durations'
import { encodeJson } from '@quavella/qutils/json'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { uuidOf } from '@quavella/qutils/uuidOf'
import { addRegionByExample } from './region_editing.ts'

/** Videos can't be cut, nor can what a drummer plays. */
const canCut = (region: Region, beat: number) => !(region instanceof VideoRegion) && region.canSplit(beat)

const removeFrom = (trackId: string, region: Region): Command =>
  region instanceof NoteRegion
    ? new RemoveNoteRegion({ regionId: region.id })
    : new RemoveAudioRegion({ trackId, regionId: region.id })

/** Adds regions, and yields them. Videos are left out. */
export const addRegionsCommands = (regions: readonly Region[], trackId: string): Command<readonly Region[]> =>
  traverseCommand(
    regions.filter((region) => !(region instanceof VideoRegion)),
    (region) => addRegionByExample(region, trackId, region.id),
  )

/**
 * People who do the same within a minute may not have heard of each other. Whoever has opened the song in this very minute
 * doesn't know what was done in it before, and shares the moment only with those who know as little.
 */
function findMoment({ lastUnknown, openedAt }: HistoryState): string {
  const [now, opened] = [Date.now(), openedAt].map((time) => Math.floor(time / minute))
  return lastUnknown > 0 && opened === now ? `after ${lastUnknown}` : `${now}`
}

/**
 * New ids for what is cut or copied from a region at a beat. Others who do the same at the same moment give the same
 * ones, so that it doesn't lie there twice.
 */
function createIds(region: Region, beat: number, root: RootState): () => string {
  const { project } = root.get(ProjectState)
  const source = `${encodeJson(region.toJson())} ${findMoment(root.get(HistoryState))}`
  let number = 0
  const createId = (): string => {
    const id = uuidOf(`${source} ${beat} ${number++}`)
    return project.maybeGetRegion(id) || hadRegion(root, id) ? createId() : id
  }
  return createId
}

/** Makes room on a track: what reaches into the span is cut off, what lies inside it goes. */
export const clearTrackSpace = (
  exceptions: ReadonlySet<string>,
  trackId: string,
  endBeat: number,
  startBeat: number,
): Command =>
  program(function* () {
    const root = yield* new GetRootState()
    const track = requireTrack(root.get(ProjectState).project, trackId)
    const cut = (region: Region, beat: number) =>
      canCut(region, beat) ? region.split(createIds(region, beat, root), beat) : []
    for (const region of regionsAround(track, exceptions, startBeat, endBeat)) {
      if (region.endBeat <= startBeat || region.startBeat >= endBeat) continue
      const pieces = [
        ...cut(region, startBeat).filter((piece) => piece.startBeat < startBeat),
        ...cut(region, endBeat).filter((piece) => piece.startBeat >= endBeat),
      ]
      yield* removeFrom(trackId, region)
      yield* addRegionsCommands(pieces, trackId)
    }
  })

/** What starts inside the span, and what starts last before it. */
function regionsAround(
  track: Track,
  exceptions: ReadonlySet<string>,
  startBeat: number,
  endBeat: number,
): Region[] {
  const others = track.regions.filter(({ id }) => !exceptions.has(id))
  const before = others.map((region) => region.startBeat).filter((beat) => beat < startBeat)
  const first = before.length > 0 ? Math.max(...before) : startBeat
  return others.filter((region) => first <= region.startBeat && region.startBeat < endBeat)
}

/** Removes a region from whichever track has it. */
export const removeRegion = (regionId: string): Command =>
  new GetProject().bind((project) => {
    const region = project.getRegion(regionId)
    const track = region && project.trackForRegion(regionId)
    return track ? removeFrom(track.id, region) : empty
  })

/** Puts a copy of the region at the beat, in place of what is there. */
export const buildPasteRegionCommand = (region: Region, trackId: string, beat: number): Command<Region> => {
  const moved = region.set({ startBeat: beat })
  const cleared = clearTrackSpace(new Set(), trackId, beat + region.length, beat)
  const added = moved instanceof VideoRegion ? pure(moved) : addRegionByExample(moved, trackId, createUuid())
  return cleared.andThen(added)
}

/** Cuts the regions at the beat, and yields the pieces by their start. */
export const splitRegions = (regionIds: readonly string[], beat: number): Command<readonly Region[]> =>
  traverseCommand(regionIds, (regionId) =>
    new GetRootState().bind((root) => {
      const [region, track] = requireRegion(root, regionId)
      if (!canCut(region, beat)) return pure([])
      const pieces = region.split(createIds(region, beat, root), beat)
      return removeFrom(track.id, region).andThen(addRegionsCommands(pieces, track.id))
    }),
  ).map((pieces) => pieces.flat().sort((a, b) => a.startBeat - b.startBeat))

/** Copies each region on its own track, so many beats further on, and yields the copies. */
export const copyRegions = (regionIds: readonly string[], offsetBeats: number): Command<readonly Region[]> =>
  traverseCommand(regionIds, (regionId) =>
    new GetRootState().bind((root) => {
      const [region, track] = requireRegion(root, regionId)
      const startBeat = region.startBeat + offsetBeats
      const id = createIds(region, startBeat, root)()
      return addRegionsCommands([region.copy({ id, startBeat })], track.id)
    }),
  ).map((copies) => copies.flat())

function requireRegion(root: RootState, regionId: string): readonly [Region, Track] {
  const track = root.get(ProjectState).project.trackForRegion(regionId)
  const region = track?.getRegion(regionId)
  if (!track || !region) throw new TypeError(`No region ${regionId}`)
  return [region, track]
}
