import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { RemoveAudioRegion, RemoveNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { requireTrack } from '@quavella/acp/project_management/editing'
import { type Command, empty, program, pure, traverseCommand } from '@quavella/freedux/Command'
import type { Project } from '@quavella/qproject/project/Project'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { VideoRegion } from '@quavella/qproject/regions/VideoRegion'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { addRegionByExample } from './region_editing.ts'

/** Fails the program when the open project has no such track. */
const lookupTrack = (trackId: string): Command<Track> =>
  new GetProject().map((project) => requireTrack(project, trackId))

/** Videos can't be cut, nor can what a drummer plays. */
const canCut = (region: Region, beat: number) => !(region instanceof VideoRegion) && region.canSplit(beat)

const removeFrom = (trackId: string, region: Region): Command =>
  region instanceof NoteRegion
    ? new RemoveNoteRegion({ regionId: region.id })
    : new RemoveAudioRegion({ trackId, regionId: region.id })

/** Adds copies under new ids, and yields them. Videos are left out. */
export const addRegionsCommands = (regions: readonly Region[], trackId: string): Command<readonly Region[]> =>
  traverseCommand(
    regions.filter((region) => !(region instanceof VideoRegion)),
    (region) => addRegionByExample(region, trackId, createUuid()),
  )

/** Makes room on a track: what reaches into the span is cut off, what lies inside it goes. */
export const clearTrackSpace = (
  exceptions: ReadonlySet<string>,
  trackId: string,
  endBeat: number,
  startBeat: number,
): Command =>
  program(function* () {
    const track = yield* lookupTrack(trackId)
    for (const region of regionsAround(track, exceptions, startBeat, endBeat)) {
      yield* clearFromRegion(region, trackId, startBeat, endBeat)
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

const clearFromRegion = (region: Region, trackId: string, start: number, end: number): Command => {
  if (region.endBeat <= start || region.startBeat >= end) return empty
  const pieces = [
    ...(canCut(region, start)
      ? region.split(createUuid, start).filter((piece) => piece.startBeat < start)
      : []),
    ...(canCut(region, end) ? region.split(createUuid, end).filter((piece) => piece.startBeat >= end) : []),
  ]
  return removeFrom(trackId, region).andThen(addRegionsCommands(pieces, trackId)).replace(undefined)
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
    new GetProject().bind((project) => {
      const [region, track] = requireRegion(project, regionId)
      if (!canCut(region, beat)) return pure([])
      const pieces = region.split(createUuid, beat)
      return removeFrom(track.id, region).andThen(addRegionsCommands(pieces, track.id))
    }),
  ).map((pieces) => pieces.flat().sort((a, b) => a.startBeat - b.startBeat))

/** Copies each region on its own track, so many beats further on, and yields the copies. */
export const copyRegions = (regionIds: readonly string[], offsetBeats: number): Command<readonly Region[]> =>
  traverseCommand(regionIds, (regionId) =>
    new GetProject().bind((project) => {
      const [region, track] = requireRegion(project, regionId)
      const copy = region.set({ startBeat: region.startBeat + offsetBeats })
      return addRegionsCommands([copy], track.id)
    }),
  ).map((copies) => copies.flat())

function requireRegion(project: Project, regionId: string): readonly [Region, Track] {
  const track = project.trackForRegion(regionId)
  const region = track?.getRegion(regionId)
  if (!track || !region) throw new TypeError(`No region ${regionId}`)
  return [region, track]
}
