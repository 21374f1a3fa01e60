import type { FrameClock } from '../ui/motion/FrameClock.ts'

/** Whatever moves has arrived with the next frame, which comes at once. */
export const hurriedClock: FrameClock = {
  now: 0,
  reducesMotion: true,
  onNextFrame(callback) {
    queueMicrotask(() => callback(0))
    return () => {}
  },
}
