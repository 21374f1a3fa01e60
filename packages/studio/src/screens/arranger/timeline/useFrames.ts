import { useEffectEvent, useLayoutEffect } from 'react'
import { afterMovements } from '../../../ui/motion/FrameClock.ts'
import type { Timeline } from './Timeline.ts'

/** Calls `place` in every frame in which the timeline is painted, to move what lies above it. */
export function useFrames(timeline: Timeline, place: () => void): void {
  const placeNow = useEffectEvent(place)
  useLayoutEffect(() => {
    let callOff: (() => void) | undefined
    const stop = timeline.changes.add(() => {
      callOff ??= afterMovements(() => {
        callOff = undefined
        placeNow()
      })
    })
    return () => {
      stop()
      callOff?.()
    }
  }, [timeline])
  useLayoutEffect(() => placeNow())
}
