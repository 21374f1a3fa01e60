import { roundHalfAway } from '@quavella/qutils/numbers'
import { restSpeed } from '../motion/simulations.ts'
import type { SnapTarget } from './Scroller.ts'

/** Rests on multiples of an interval in pixels: of a fling on the one ahead, else on the nearest. */
export const gridSnap =
  (interval: number): SnapTarget =>
  (end, velocity, start) => {
    if (interval <= 0) return start
    const step = end / interval
    if (velocity > restSpeed) return Math.ceil(step) * interval
    if (velocity < -restSpeed) return Math.floor(step) * interval
    return roundHalfAway(step) * interval
  }
