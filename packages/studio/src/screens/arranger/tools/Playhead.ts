import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { ITempo } from '@quavella/qtime/ITempo'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { StudioState } from '../../../song/workspace/StudioState.ts'
import { snapBeatToGrid, toolSnapResolution } from '../../../song/workspace/viewport.ts'
import type { Timeline } from '../timeline/Timeline.ts'

/** The place on the timeline below the playhead, as the tools see it: on the grid while they snap to it. */
export class Playhead {
  private readonly store: BaseStore
  readonly timeline: Timeline

  constructor(store: BaseStore, timeline: Timeline) {
    this.store = store
    this.timeline = timeline
  }

  get snaps(): boolean {
    return this.store.get(StudioState).sheetSnapToGrid
  }

  get tempo(): ITempo {
    return this.store.get(ProjectState).project.tempo
  }

  /** The steps in which it moves, in beats. */
  get step(): number {
    return toolSnapResolution(this.store.get(CompositionAreaState), this.tempo)
  }

  get beat(): number {
    const area = this.store.get(CompositionAreaState)
    const beat = this.tempo.positionToBeat(Math.max(0, this.timeline.seconds))
    return this.snaps ? snapBeatToGrid(area, this.tempo, beat) : beat
  }

  get seconds(): number {
    return this.tempo.beatToPosition(this.beat)
  }
}
