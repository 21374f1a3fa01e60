/*
 * Carries out the transport's buttons for going to the start, cycling, undo and redo. Each press
 * reads the current state from the store, decides, and then acts through the functions handed in
 * as `Parts` or through the store. Playhead positions are in seconds while cycles and regions are
 * in beats, so the project's tempo converts between them.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import { INumRange } from '@quavella/qparam/INumRange'
import { roundHalfAway } from '@quavella/qutils/numbers'
import { redoLastEdit, undoLastEdit } from '../../../song/edit/undoing.ts'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { selectedRegion } from '../../../song/workspace/selection.ts'
import { visibleBeats } from '../../../song/workspace/viewport.ts'

interface Parts {
  readonly store: BaseStore
  readonly audioController: Pick<AudioController, 'setCycleState'>
  readonly showMessage: (message: string) => void
  /** Where the playhead is, in seconds. */
  readonly position: () => number
  readonly moveTo: (seconds: number) => Promise<void>
}

/** Positions are rounded on their way through the engine. */
const tolerance = 1e-5

const barsOfNewCycle = 4

/** What the buttons below the timeline do, besides playing. */
export class TransportActions {
  private readonly parts: Parts

  constructor(parts: Parts) {
    this.parts = parts
  }

  private get root() {
    return this.parts.store.rootStateStream.value
  }

  /** To the start of the cycle, and from there to the start of the song. */
  async goToStart(): Promise<void> {
    const { cycleState } = this.root.get(AudioState)
    const cycleStart = this.tempo.beatToPosition(cycleState.rangeBeats.start)
    // Without the tolerance, a position rounded slightly up would count as behind the start, and a
    // second press would never get to 0. With a cycle from 8 s, a playhead at 10 s goes to 8,
    // while one at 8.000004 s or at 5 s goes to 0.
    const isBehind = this.parts.position() > cycleStart + tolerance
    await this.parts.moveTo(cycleState.enabled && isBehind ? cycleStart : 0)
  }

  /** A new cycle lies where one can see it: the one before, the selected region, or the next four bars. */
  async toggleCycle(): Promise<void> {
    const { cycleState } = this.root.get(AudioState)
    // Switching off keeps the range, so that `newRange` can offer it again the next time.
    const cycle = cycleState.enabled
      ? cycleState.setEnabled(false)
      : new CycleState({ enabled: true, rangeBeats: this.newRange(cycleState.rangeBeats) })
    await this.parts.audioController.setCycleState(cycle)
  }

  undo(): Promise<void> {
    return this.tell(undoLastEdit)
  }

  redo(): Promise<void> {
    return this.tell(redoLastEdit)
  }

  private async tell(change: typeof undoLastEdit): Promise<void> {
    const message = await change(this.parts.store)
    // Undefined means that there is nothing to tell.
    if (message !== undefined) this.parts.showMessage(message)
  }

  private get tempo() {
    return this.root.get(ProjectState).project.tempo
  }

  private newRange(before: INumRange): INumRange {
    const area = this.root.get(CompositionAreaState)
    const position = this.parts.position()
    const visible = visibleBeats(area, this.tempo, position)
    // A partial overlap is enough to keep the old range. Only when it is wholly out of view do the
    // selected region and then the playhead decide.
    if (before.overlaps(new INumRange(visible.start, visible.end))) return before
    const region = selectedRegion(area, this.root.get(ProjectState).project)
    if (region) return new INumRange(region.startBeat, region.endBeat)
    const { beatsPerBar } = this.tempo.timeSignature
    // The nearest bar line, which may lie before or after the playhead, and never one before the
    // song. With three beats to a bar, beat 7 is bar 2.33, so the cycle runs from beat 6 to 18.
    const bar = Math.max(0, roundHalfAway(this.tempo.positionToBeat(position) / beatsPerBar))
    return new INumRange(bar * beatsPerBar, (bar + barsOfNewCycle) * beatsPerBar)
  }
}
