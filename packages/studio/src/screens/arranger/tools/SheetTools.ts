import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { distinctUntilChanged, map } from 'rxjs'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { SetSheetSnapToGrid, SetStudioSheet, StudioState } from '../../../song/workspace/StudioState.ts'
import { inspectorForSelection } from '../../../song/workspace/selection.ts'
import { isTool, type StudioSheet, traitsOf } from '../../../song/workspace/sheets.ts'
import type { SnackBarService } from '../../../ui/snack_bar/SnackBarService.tsx'
import type { Timeline } from '../timeline/Timeline.ts'
import type { RegionTool } from '../timeline/TimelineActions.ts'
import { CycleScrollTool } from './CycleScrollTool.ts'
import { Playhead } from './Playhead.ts'
import { RegionScrollTool } from './RegionScrollTool.ts'
import { createFadeTool, createRenameTool, createVolumeTool } from './valueTools.ts'

/** A tool of the studio's sheet, from its opening until it is confirmed or cancelled. */
export interface SheetTool {
  open?(): Promise<void>
  /** The timeline has scrolled, or snaps otherwise. */
  follow?(): void
  /** The user has chosen another value. */
  change?(value: unknown): void
  commit(): Promise<void>
  cancel(): Promise<void>
}

interface Parts {
  readonly store: BaseStore
  readonly timeline: Timeline
  readonly audioController: Pick<AudioController, 'setCycleState'>
  readonly snackBarService: Pick<SnackBarService, 'showSnackBar'>
}

/** What the sheet asks for: another tool as soon as any of it changes. */
interface Task {
  readonly sheet: StudioSheet | undefined
  readonly trackId?: string | undefined
  readonly regionId?: string | undefined
}

function taskOf(root: RootState): Task {
  const sheet = root.get(StudioState).studioSheet
  if (!isTool(sheet)) return { sheet: undefined }
  if (traitsOf(sheet).ignoresSelection) return { sheet }
  const { selectedTrackId, selectedRegionId } = root.get(CompositionAreaState)
  return { sheet, trackId: selectedTrackId, regionId: selectedRegionId }
}

/**
 * Runs the tool that the open sheet stands for, from its opening to its end. However the sheet closes, unless by
 * `cancel`, what the tool has done stays.
 */
export class SheetTools {
  private readonly parts: Parts
  private readonly playhead: Playhead
  private current: SheetTool | undefined

  constructor(parts: Parts) {
    this.parts = parts
    this.playhead = new Playhead(parts.store, parts.timeline)
  }

  /** Follows the sheet, the selection and the timeline. Answers how to stop, which ends a running tool. */
  connect(): () => void {
    const tasks = this.parts.store.rootStateStream
      .pipe(map(taskOf), distinctUntilChanged(isSameTask))
      .subscribe((task) => this.take(task))
    const stopFollowing = this.parts.timeline.horizontal.onChange(() => this.current?.follow?.())
    return () => {
      tasks.unsubscribe()
      stopFollowing()
      void this.end()
      // Else it would begin again when the song is opened the next time.
      if (isTool(this.root.get(StudioState).studioSheet)) void this.confirm()
    }
  }

  /** Commits what the running tool has done. */
  async end(): Promise<void> {
    const { current } = this
    this.current = undefined
    await current?.commit()
  }

  readonly change = (value: unknown): void => this.current?.change?.(value)

  async confirm(): Promise<void> {
    await this.parts.store.perform(new SetStudioSheet(this.sheetAfter))
  }

  async cancel(): Promise<void> {
    const { current } = this
    this.current = undefined
    await this.parts.store.perform(new SetStudioSheet(this.sheetAfter))
    await current?.cancel()
  }

  async setSnapToGrid(snaps: boolean): Promise<void> {
    await this.parts.store.perform(new SetSheetSnapToGrid(snaps))
    this.current?.follow?.()
  }

  private get root() {
    return this.parts.store.rootStateStream.value
  }

  /** The inspector that the tool was opened from. */
  private get sheetAfter(): StudioSheet | undefined {
    if (traitsOf(this.root.get(StudioState).studioSheet).endsSelection) return undefined
    return inspectorForSelection(this.root.get(CompositionAreaState))
  }

  private take(task: Task): void {
    void this.end()
    this.current = this.toolFor(task)
    void this.current?.open?.()
  }

  private toolFor({ sheet, trackId, regionId }: Task): SheetTool | undefined {
    if (!sheet) return undefined
    const track = trackId === undefined ? undefined : this.root.get(ProjectState).project.getTrack(trackId)
    const region = regionId === undefined ? undefined : track?.getRegion(regionId)
    const close = () => void this.confirm()
    return tools[sheet]({ ...this.parts, playhead: this.playhead, close, track, region })
  }
}

/** What a tool works with, and what is selected. */
interface Work extends Parts {
  readonly playhead: Playhead
  readonly close: () => void
  readonly track: Track | undefined
  readonly region: Region | undefined
}
type StartTool = (work: Work) => SheetTool | undefined

const none: StartTool = () => undefined

const scroll =
  (tool: RegionTool): StartTool =>
  ({ track, region, ...parts }) =>
    track && region && new RegionScrollTool(parts, tool, { trackId: track.id, regionId: region.id })

const fade =
  (isFadeIn: boolean): StartTool =>
  ({ store, track, region }) =>
    track && region && createFadeTool(store, track.id, region, isFadeIn)

const tools: Readonly<Record<StudioSheet, StartTool>> = {
  trackInspector: none,
  regionInspector: none,
  moveTool: scroll('moveTool'),
  changeVolumeTool: ({ store, track }) => track && createVolumeTool(store, track),
  fadeInTool: fade(true),
  fadeOutTool: fade(false),
  repeatTool: scroll('repeatTool'),
  trimStartTool: scroll('trimStartTool'),
  trimEndTool: scroll('trimEndTool'),
  cycleStartTool: (parts) => new CycleScrollTool(parts, 'start'),
  cycleEndTool: (parts) => new CycleScrollTool(parts, 'end'),
  renameTrackTool: ({ store, track }) => track && createRenameTool(store, track),
}

const isSameTask = (a: Task, b: Task) =>
  a.sheet === b.sheet && a.trackId === b.trackId && a.regionId === b.regionId
