import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import { distinctUntilChanged, map } from 'rxjs'
import {
  SetSheetSnapToGrid,
  SetStudioSheet,
  type StudioSheet,
  StudioState,
} from '../../studio/state/StudioState.ts'
import { CompositionAreaState } from '../state/CompositionAreaState.ts'
import type { Timeline } from '../timeline/Timeline.ts'
import { CycleScrollTool } from './CycleScrollTool.ts'
import { Playhead } from './Playhead.ts'
import { RegionScrollTool } from './RegionScrollTool.ts'

/** A tool that edits by scrolling the timeline below the playhead. */
export interface ScrollTool {
  open(): Promise<void>
  /** The timeline has scrolled, or snaps otherwise. */
  follow(): void
  commit(): Promise<void>
  cancel(): Promise<void>
}

interface Parts {
  readonly store: BaseStore
  readonly timeline: Timeline
  readonly audioController: Pick<AudioController, 'setTimelinePosition' | 'setCycleState'>
}

/** What the sheet asks for: another tool as soon as any of it changes. */
interface Task {
  readonly sheet: StudioSheet | undefined
  readonly trackId?: string | undefined
  readonly regionId?: string | undefined
}

const regionTools: readonly unknown[] = ['moveTool', 'trimStartTool', 'trimEndTool', 'repeatTool']

function taskOf(root: RootState): Task {
  const sheet = root.get(StudioState).studioSheet
  if (!regionTools.includes(sheet)) return { sheet }
  const { selectedTrackId, selectedRegionId } = root.get(CompositionAreaState)
  return { sheet, trackId: selectedTrackId, regionId: selectedRegionId }
}

/**
 * Runs the tool that the open sheet stands for, from its opening to its end. However the sheet closes, unless by
 * `cancel`, what the tool has done stays.
 */
export class ScrollTools {
  private readonly parts: Parts
  private readonly playhead: Playhead
  private current: ScrollTool | undefined

  constructor(parts: Parts) {
    this.parts = parts
    this.playhead = new Playhead(parts.store, parts.timeline)
  }

  /** Follows the sheet, the selection and the timeline. Answers how to stop, which ends a running tool. */
  connect(): () => void {
    const tasks = this.parts.store.rootStateStream
      .pipe(map(taskOf), distinctUntilChanged(isSameTask))
      .subscribe((task) => this.take(task))
    const stopFollowing = this.parts.timeline.horizontal.onChange(() => this.current?.follow())
    return () => {
      tasks.unsubscribe()
      stopFollowing()
      void this.end()
    }
  }

  /** Commits what the running tool has done. */
  async end(): Promise<void> {
    const { current } = this
    this.current = undefined
    await current?.commit()
  }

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
    this.current?.follow()
  }

  private get sheetAfter(): StudioSheet | undefined {
    const { selectedRegionId } = this.parts.store.rootStateStream.value.get(CompositionAreaState)
    return selectedRegionId === undefined ? undefined : 'regionInspector'
  }

  private take(task: Task): void {
    void this.end()
    this.current = this.toolFor(task)
    void this.current?.open()
  }

  private toolFor({ sheet, trackId, regionId }: Task): ScrollTool | undefined {
    const parts = { ...this.parts, playhead: this.playhead }
    switch (sheet) {
      case 'cycleStartTool':
        return new CycleScrollTool(parts, 'start')
      case 'cycleEndTool':
        return new CycleScrollTool(parts, 'end')
      case 'moveTool':
      case 'trimStartTool':
      case 'trimEndTool':
      case 'repeatTool':
        return trackId !== undefined && regionId !== undefined
          ? new RegionScrollTool(parts, sheet, { trackId, regionId })
          : undefined
      default:
        return undefined
    }
  }
}

const isSameTask = (a: Task, b: Task) =>
  a.sheet === b.sheet && a.trackId === b.trackId && a.regionId === b.regionId
