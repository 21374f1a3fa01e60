import { clamp } from '@quavella/qutils/numbers'
import type { FrameClock } from './FrameClock.ts'

/** The longest time that the first frame of a motion counts for, and each later one: slow work must not swallow it. */
const [firstFrame, laterFrame] = [1000 / 60, 50]
/** By so many milliseconds it comes later for that at the most: where all frames are slow, it must not crawl. */
const longestLag = 1000

/** Runs one motion at a time, frame by frame. */
export class FrameLoop {
  private readonly clock: FrameClock
  private callOff = () => {}

  constructor(clock: FrameClock) {
    this.clock = clock
  }

  /** Calls `step` in every frame with the milliseconds of motion since the start, until it answers false. */
  run(step: (elapsed: number) => boolean, longestDelay = longestLag): void {
    this.stop()
    let last = this.clock.now
    let longest = firstFrame
    let elapsed = 0
    let delay = 0
    let isOver = false
    let callOffFrame = () => {}
    const draw = (time: number) => {
      // A frame bears the time of its beginning, which can lie before the call that started the motion.
      const passed = Math.max(0, time - last)
      const lost = clamp(passed - longest, 0, longestDelay - delay)
      elapsed += passed - lost
      delay += lost
      last += passed
      longest = laterFrame
      if (step(elapsed) && !isOver) callOffFrame = this.clock.onNextFrame(draw)
    }
    callOffFrame = this.clock.onNextFrame(draw)
    this.callOff = () => {
      isOver = true
      callOffFrame()
    }
  }

  /** Calls back once people have seen the page for so long: while it hangs, they see what was there before. */
  wait(milliseconds: number, end: () => void): void {
    this.run((elapsed) => {
      if (elapsed < milliseconds) return true
      end()
      return false
    }, Number.POSITIVE_INFINITY)
  }

  stop(): void {
    this.callOff()
  }
}
