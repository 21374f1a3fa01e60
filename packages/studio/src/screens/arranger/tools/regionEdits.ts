import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { SetRegionStartBeat } from '@quavella/acp/project_management/commands/regionCommands'
import type { RegionRef } from '@quavella/acp/project_management/editing'
import { type Command, empty, pure } from '@quavella/freedux/Command'
import { AttemptCommand, Raise } from '@quavella/freedux/meta_commands'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { t } from '../../../i18n/strings.ts'
import { repeatRegion, trimRegion } from '../../../song/edit/region_util.ts'
import { clearTrackSpace } from '../../../song/edit/track_util.ts'
import type { RegionTool } from '../timeline/TimelineActions.ts'

interface EditOptions {
  /** Also makes room for the region: only with the edit that stays. */
  readonly clearsSpace?: boolean
  readonly minLengthBeats?: number | undefined
}

/** What one tool does to a region while the timeline scrolls below the playhead. */
interface RegionEdit {
  readonly undoName: () => string
  /** The beat of the region that follows the playhead. */
  readonly edgeOf: (region: Region) => number
  /** Takes that edge to `seconds`. */
  readonly edit: (place: RegionRef, seconds: number, options: EditOptions) => Command
}

const moveRegion = (
  { trackId, regionId }: RegionRef,
  seconds: number,
  { clearsSpace }: EditOptions,
): Command =>
  new GetProject().bind((project) => {
    const region = project.getTrack(trackId)?.getRegion(regionId)
    if (!region) return empty
    const startBeat = project.tempo.positionToBeat(seconds)
    const moved = new SetRegionStartBeat({ trackId, regionId, startBeat })
    if (!clearsSpace) return moved
    const endBeat = startBeat + region.length
    return clearTrackSpace(new Set([regionId]), trackId, endBeat, startBeat).andThen(moved)
  })

const trim =
  (isStart: boolean): RegionEdit['edit'] =>
  ({ trackId, regionId }, seconds, { clearsSpace = false, ...options }) =>
    trimRegion(isStart, regionId, trackId, seconds, { ...options, shouldClearTrackSpace: clearsSpace })

export const regionEdits: Readonly<Record<RegionTool, RegionEdit>> = {
  moveTool: {
    undoName: () => t.studio.moveRegion,
    edgeOf: ({ startBeat }) => startBeat,
    edit: moveRegion,
  },
  trimStartTool: {
    undoName: () => t.studio.trimRegion,
    edgeOf: ({ startBeat }) => startBeat,
    edit: trim(true),
  },
  trimEndTool: {
    undoName: () => t.studio.trimRegion,
    edgeOf: ({ firstPassEnd }) => firstPassEnd,
    edit: trim(false),
  },
  repeatTool: {
    undoName: () => t.studio.repeatRegion,
    edgeOf: ({ endBeat }) => endBeat,
    edit: ({ trackId, regionId }, seconds, { clearsSpace = false }) =>
      repeatRegion(regionId, clearsSpace, trackId, seconds),
  },
}

/** In beats: positions are rounded on their way through the engine. */
const tolerance = 1e-3

/** Whether two regions take up the same place on their track. */
export const liesLike = (a: Region, b: Region): boolean =>
  Math.abs(a.startBeat - b.startBeat) < tolerance && Math.abs(a.length - b.length) < tolerance

class Idle extends Error {}
class Covering extends Error {}

/**
 * Drops an edit after which the region lies as before: there is nothing to undo, and what can be redone stays so. Also
 * one that would cover what somebody else has put beside the region since its track was `found`: then it yields false.
 */
export const unlessIdleOrCovering = (
  { trackId, regionId }: RegionRef,
  found: Track,
  edit: Command,
): Command<boolean> => {
  const look = new GetProject().map((project) => project.getTrack(trackId))
  const checked = look.bind((before) =>
    edit.andThen(look).bind((after) => {
      const stays = (region: Region | undefined) => {
        const present = region && after?.getRegion(region.id)
        return region && present ? liesLike(region, present) : false
      }
      const added = before?.regions.filter(({ id }) => !found.getRegion(id)) ?? []
      if (stays(before?.getRegion(regionId))) return new Raise(new Idle())
      return added.every(stays) ? pure(true) : new Raise(new Covering())
    }),
  )
  return new AttemptCommand(checked, (error) =>
    error instanceof Idle || error instanceof Covering ? pure(error instanceof Idle) : new Raise(error),
  )
}
