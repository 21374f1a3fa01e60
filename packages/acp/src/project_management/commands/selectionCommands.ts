/*
 * Defines commands that act on a whole selection of regions: moving, trimming, looping, fading,
 * and stretching a single one. The handlers turn the requested change into one that the regions
 * allow and then return changed copies. Where a change is shared, one common delta is worked out
 * first and applied to all, so that the regions keep their distances and differences. Moving
 * between tracks comes after moving in time, and works on the regions that the first step
 * returned.
 */
import { Interpreter } from '@quavella/freedux/Interpreter'
import { journaled, yields } from '@quavella/freedux/journaled'
import { Logger } from '@quavella/qlogger/Logger'
import type { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import type { Region, RegionData } from '@quavella/qproject/regions/Region'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { flag, number, optional, text } from '@quavella/qutils/codecs'
import { edit, editSelection, narrow, selectRegions } from '../editing.ts'
import { ids } from '../journalCodecs.ts'
import { ProjectState } from '../ProjectState.ts'

const logger = new Logger('MoveRegions', { scope: 'ACP' })

/** A new value for all regions, or a change of each one's own, which then counts alone. */
const change = { regionIds: ids, value: optional(number), deltaValue: optional(number) }

/** Moves regions in time, and up or down by so many tracks. */
export class MoveRegions extends journaled('MoveRegions', { ...change, trackDelta: number }) {}
/**
 * A missing `deltaValue` counts as zero and leaves the regions as they are.
 */
export class TrimRegionStarts extends journaled('TrimRegionStarts', {
  regionIds: ids,
  deltaValue: optional(number),
  minLength: number,
  /** Regions may then begin before the project does. */
  gapEdit: flag,
}) {}
export class TrimRegionEnds extends journaled('TrimRegionEnds', {
  regionIds: ids,
  /** One change for all regions: what each of them allows. */
  deltaValue: optional(number),
  /** A change that each region takes as far as it can; it then counts alone. */
  clampedDeltaValue: optional(number),
  minLength: number,
  gapEdit: flag,
}) {}
export class TrimRegionLoops extends journaled('TrimRegionLoops', change) {}
export class ModifyRegionFadeIns extends journaled('ModifyRegionFadeIns', change) {}
export class ModifyRegionFadeOuts extends journaled('ModifyRegionFadeOuts', change) {}

/** Changes a region's length and its content with it; yields the content that the region then has. */
export class StretchRegions extends journaled(
  'StretchRegions',
  { regionId: text, deltaValue: number, gapEdit: flag, newDataUuid: text },
  yields<RegionData | undefined>(),
) {}

/**
 * `MoveRegions` needs the whole project, because it must find tracks; trims and fades see just the
 * selected regions. `StretchRegions` works on the run itself, as it has content to yield.
 */
export const selectionInterpreter = new Interpreter(ProjectState.projectLens)
  .on(MoveRegions, edit(moveRegions))
  .on(TrimRegionStarts, editSelection(trimStarts))
  .on(TrimRegionEnds, editSelection(trimEnds))
  .on(TrimRegionLoops, editSelection(trimLoops))
  .on(
    ModifyRegionFadeIns,
    editSelection((regions, command) =>
      modifyFades(regions, command, 'fadeInBeats', (region, delta) => region.clampFadeInBeats(delta)),
    ),
  )
  .on(
    ModifyRegionFadeOuts,
    editSelection((regions, command) =>
      modifyFades(regions, command, 'fadeOutBeats', (region, delta) => region.clampFadeOutBeats(delta)),
    ),
  )
  .on(StretchRegions, ({ regionId, deltaValue, newDataUuid }, run) => {
    // This comes before the lookup, so a stretch by nothing yields undefined even for a region
    // that does not exist.
    if (deltaValue === 0) return undefined
    const region = run.getSlice().getRegion(regionId)
    if (!region) throw new Error(`No region ${regionId} to stretch`)
    // The id for new content arrives with the command instead of being made here, so running the
    // same entry again passes the same id.
    const stretched = region.stretch(deltaValue, newDataUuid)
    run.modifySlice((project) => project.modifyRegion(stretched))
    return stretched.data
  })

function moveRegions(project: Project, command: MoveRegions): Project {
  const { regionIds, trackDelta } = command
  const moved = moveInTime(selectRegions(project, regionIds), command, project.tempo.startBeat)
  // When the tracks don't fit, `moveBetweenTracks` returns undefined and the regions still get
  // their move in time, on the tracks where they are.
  return (trackDelta !== 0 && moveBetweenTracks(project, moved, trackDelta)) || project.modifyRegions(moved)
}

/** No region may begin before the project does. */
function moveInTime(
  regions: readonly Region[],
  { value, deltaValue }: MoveRegions,
  projectStart: number,
): readonly Region[] {
  if (deltaValue !== undefined) {
    // The region nearest to the project's start limits all. With a start of 0, regions at 4 and 10
    // and a delta of -6, the candidates are -6, -4 and -10; the greatest is -4, so the regions
    // land at 0 and 6 and stay 6 beats apart.
    const delta = Math.max(deltaValue, ...regions.map(({ startBeat }) => projectStart - startBeat))
    return regions.map((region) => region.modify({ startBeat: region.startBeat + delta }))
  }
  if (value === undefined) return regions
  // A plain value puts all regions at the same beat, and no earlier than the project's start.
  return regions.map((region) => region.modify({ startBeat: Math.max(value, projectStart) }))
}

/** All regions go, or none. */
function moveBetweenTracks(
  project: Project,
  regions: readonly Region[],
  trackDelta: number,
): Project | undefined {
  // Regions are grouped by the track that holds them, and each group goes to the track
  // `trackDelta` places on: from tracks 1 and 3 with a delta of 2, to 3 and 5.
  const moves = [...Map.groupBy(regions, ({ id }) => project.trackForRegion(id) as Track)].map(
    ([source, moved]) => ({ source, moved, destination: project.trackForIndex(source.index + trackDelta) }),
  )
  if (!moves.every(({ source, destination }) => destination && canExchange(source, destination))) {
    logger.warn("Can't move region(s): incompatible destination track type(s)")
    return undefined
  }
  return moves.reduce((edited, { source, moved, destination }) => {
    // The tracks are taken anew from the edited project. When tracks 1 and 2 both move down by
    // one, track 2 has already received regions from track 1; using the old track 2 would lose
    // them.
    const left = edited.getTrack(source.id) as Track
    const without = edited.modifyTrack(left.removeRegions(new Set(moved.map(({ id }) => id))))
    const target = without.getTrack((destination as Track).id) as Track
    return without.modifyTrack(target.updateRegions(moved))
  }, project)
}

/**
 * Besides sharing a data type, both tracks must be drummer tracks, or neither.
 */
const canExchange = (a: Track, b: Track) =>
  a.type.dataType === b.type.dataType && (a.type === TrackType.drummer) === (b.type === TrackType.drummer)

function trimStarts(
  regions: readonly Region[],
  { deltaValue = 0, minLength, gapEdit }: TrimRegionStarts,
): readonly Region[] {
  // Every region is asked how much of the change it allows, and `narrow` makes one delta of the
  // answers for the whole selection.
  const delta = narrow(deltaValue, regions, (region) =>
    region.clampTrimStart(deltaValue, !gapEdit, minLength),
  )
  // Notes that begin before the project does would be moved to its start.
  return delta === 0 ? regions : regions.map((region) => region.trimStart(delta))
}

function trimEnds(
  regions: readonly Region[],
  { deltaValue = 0, clampedDeltaValue, minLength }: TrimRegionEnds,
): readonly Region[] {
  if (clampedDeltaValue !== undefined) {
    // Here each region has a limit of its own. With a change of -6 and a `minLength` of 1, data 4
    // beats long takes -3, while data 10 beats long takes the full -6.
    return regions.map((region) => region.trimEnd(Math.max(clampedDeltaValue, minLength - region.dataLength)))
  }
  const delta = narrow(deltaValue, regions, (region) => region.clampTrimEnd(deltaValue, minLength))
  if (delta === 0) return regions
  return regions.map((region) =>
    region.trimEnd(region instanceof AudioRegion ? region.clampTrimEnd(delta) : delta),
  )
}

/** No region gets shorter than one pass of its data. */
function trimLoops(regions: readonly Region[], { value, deltaValue }: TrimRegionLoops): readonly Region[] {
  if (deltaValue !== undefined) {
    // The region with the least looped length to give limits all. Data of 4 beats in regions of 10
    // and 6 beats, with a delta of -5, gives the candidates -5, -6 and -2; by -2 the lengths
    // become 8 and 4.
    const delta = Math.max(deltaValue, ...regions.map(({ dataLength, length }) => dataLength - length))
    return regions.map((region) => region.modify({ length: region.length + delta }))
  }
  if (value === undefined) return regions
  // All regions get one length, at least that of the longest data: a value of 3 for data of 4 and
  // 8 beats becomes 8.
  const length = Math.max(value, ...regions.map(({ dataLength }) => dataLength))
  return regions.map((region) => region.modify({ length }))
}

/**
 * Serves both fades: `fade` names the property to change and `clampDelta` asks a region for its
 * limit on that side.
 */
function modifyFades(
  regions: readonly Region[],
  { value, deltaValue }: ModifyRegionFadeIns | ModifyRegionFadeOuts,
  fade: 'fadeInBeats' | 'fadeOutBeats',
  clampDelta: (region: Region, delta: number) => number,
): readonly Region[] {
  if (deltaValue !== undefined) {
    const delta = narrow(deltaValue, regions, (region) => clampDelta(region, deltaValue))
    return regions.map((region) => region.modify({ [fade]: region[fade] + delta }))
  }
  // Only a delta is narrowed here; a plain value is handed to each region as given.
  return value === undefined ? regions : regions.map((region) => region.modify({ [fade]: value }))
}
