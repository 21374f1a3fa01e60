import type { Run } from '@quavella/freedux/Interpreter'
import type { Project } from '@quavella/qproject/project/Project'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'

type ProjectRun = Run<Project>

/** A handler that replaces the project by what `change` makes of it. */
export const edit =
  <Command>(change: (project: Project, command: Command) => Project) =>
  (command: Command, run: ProjectRun): void =>
    run.modifySlice((project) => change(project, command))

export function requireTrack(project: Project, trackId: string): Track {
  const track = project.getTrack(trackId)
  if (!track) throw new Error(`No track with id: ${trackId}`)
  return track
}

/** A handler that replaces the command's track; without that track it fails. */
export const editTrack = <Command extends { readonly trackId: string }>(
  change: (track: Track, command: Command) => Track,
) =>
  edit<Command>((project, command) =>
    project.modifyTrack(change(requireTrack(project, command.trackId), command)),
  )

/** Names one region, and the track that holds it. */
export interface RegionRef {
  readonly trackId: string
  readonly regionId: string
}

/** A handler that replaces the command's region; without that region on that track it fails. */
export const editRegion = <Command extends RegionRef>(change: (region: Region, command: Command) => Region) =>
  edit<Command>((project, command) => {
    const { trackId, regionId } = command
    const region = project.getTrack(trackId)?.getRegion(regionId)
    if (!region) throw new Error(`No region ${regionId} found on track ${trackId}`)
    return project.modifyRegion(change(region, command))
  })

/** The regions with these ids, on whatever track; ids that name none are passed over. */
export const selectRegions = (project: Project, regionIds: Iterable<string>): Region[] =>
  [...regionIds].flatMap((id) => project.getRegion(id) ?? [])

/** A handler that replaces the regions that the command selects. */
export const editSelection = <Command extends { readonly regionIds: ReadonlySet<string> }>(
  change: (regions: readonly Region[], command: Command) => readonly Region[],
) =>
  edit<Command>((project, command) =>
    project.modifyRegions(change(selectRegions(project, command.regionIds), command)),
  )

/** What every region can take of a change; `limit` says what one region makes of it. */
export function narrow(delta: number, regions: readonly Region[], limit: (region: Region) => number): number {
  const [low, high] = [Math.min(delta, 0), Math.max(delta, 0)]
  const limits = regions.map((region) => Math.max(low, Math.min(limit(region), high)))
  return delta > 0 ? Math.min(high, ...limits) : Math.max(low, ...limits)
}
