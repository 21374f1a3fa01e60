import { useEffectEvent, useLayoutEffect } from 'react'
import type { Timeline } from './Timeline.ts'

/** Calls `place` in every frame in which the timeline is painted, to move what lies above it. */
export function useFrames(timeline: Timeline, place: () => void): void {
  const placeNow = useEffectEvent(place)
  useLayoutEffect(() => timeline.frames.add(() => placeNow()), [timeline])
  useLayoutEffect(() => placeNow())
}
