import type { ITempo } from '@quavella/qtime/ITempo'
import type { AudioState } from '../state/AudioState.ts'

/** The second to seek to; none when the seek is to be dropped because it leaves the cycle that is playing. */
export function constrainSeekPosition(
  { transportState, cycleState }: AudioState,
  tempo: ITempo,
  seconds: number,
  ignoreIfOutsideCycle: boolean,
): number | undefined {
  const { start, end } = cycleState.rangeBeats
  const isOutside = seconds < tempo.beatToPosition(start) || seconds >= tempo.beatToPosition(end)
  const isDropped = ignoreIfOutsideCycle && transportState.playing && cycleState.enabled && isOutside
  return isDropped ? undefined : Math.max(0, seconds)
}
