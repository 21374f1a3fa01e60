/*
 * Moves one edge of the cycle to the playhead while the timeline scrolls. `follow` and `commit`
 * both go through `moveTo`, which hands the new range to the audio controller; as the range is
 * already in force, confirming merely takes the last place and can be awaited. `cancel` sends back
 * the edge that the constructor kept.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import type { CycleState } from '@quavella/acp/audio/state/CycleState'
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Playhead } from './Playhead.ts'
import type { SheetTool } from './SheetTools.ts'

interface Parts {
  readonly store: BaseStore
  readonly playhead: Playhead
  readonly audioController: Pick<AudioController, 'setCycleState'>
}

/** Lets one end of the cycle follow the playhead, at once and outside the history. */
export class CycleScrollTool implements SheetTool {
  private readonly parts: Parts
  private readonly edge: 'start' | 'end'
  private readonly original: CycleState

  constructor(parts: Parts, edge: 'start' | 'end') {
    this.parts = parts
    this.edge = edge
    // Needs `parts` to be set, since the getter reads the store through it.
    this.original = this.cycle
  }

  async open(): Promise<void> {}

  follow(): void {
    void this.moveTo(this.parts.playhead.beat)
  }

  commit(): Promise<void> {
    return this.moveTo(this.parts.playhead.beat)
  }

  cancel(): Promise<void> {
    return this.moveTo(this.original.rangeBeats[this.edge])
  }

  private get cycle(): CycleState {
    return this.parts.store.get(AudioState).cycleState
  }

  private async moveTo(beat: number): Promise<void> {
    const { cycle } = this
    const moved = this.edge === 'start' ? cycle.setStartBeat(beat) : cycle.setEndBeat(beat)
    // Several reports within one step of the grid give the same range, and cost no call.
    if (!moved.equals(cycle)) await this.parts.audioController.setCycleState(moved)
  }
}
