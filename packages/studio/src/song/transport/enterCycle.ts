import { AudioState } from '@quavella/acp/audio/state/AudioState'
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'

interface Parts {
  readonly store: BaseStore
  readonly audioController: Pick<AudioController, 'setTimelinePosition'>
}

/**
 * Brings a playhead that stands outside the cycle to its start. With a cycle the song only plays that, so whoever
 * begins something new would not hear it anywhere else.
 */
export async function enterCycle({ store, audioController }: Parts): Promise<void> {
  const root = store.rootStateStream.value
  const { cycleState, transportState } = root.get(AudioState)
  const { enabled, rangeBeats } = cycleState
  const { tempo } = root.get(ProjectState).project
  if (!enabled || transportState.playing) return
  const beat = tempo.positionToBeat(transportState.lastKnownPosition)
  if (beat >= rangeBeats.start && beat < rangeBeats.end) return
  await audioController.setTimelinePosition(tempo.beatToPosition(rangeBeats.start))
}
