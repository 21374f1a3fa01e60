import type { CycleState } from '@quavella/acp/audio/state/CycleState'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'

/** In beats. Without a length the loop sounds once. */
export interface LoopSpan {
  readonly startBeat: number
  readonly length?: number
}

/** A loop fills the cycle, if there is one; what sounds once only never does. */
export function resolveLoopCycleFill(
  { enabled, rangeBeats }: CycleState,
  startBeat: number,
  { isOneShot, lengthInBeats }: Pick<Loop1, 'isOneShot' | 'lengthInBeats'>,
): LoopSpan {
  const { start, end } = rangeBeats
  const fills = enabled && !isOneShot && lengthInBeats >= 1 && end - start > 0
  return fills ? { startBeat: start, length: end - start } : { startBeat }
}

export const regionFillsCycle = (
  { startBeat, length }: Pick<Region, 'startBeat' | 'length'>,
  cycle: { readonly start: number; readonly end: number } | undefined,
): boolean => cycle !== undefined && startBeat === cycle.start && length === cycle.end - cycle.start
