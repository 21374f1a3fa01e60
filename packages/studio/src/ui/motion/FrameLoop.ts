import type { FrameClock } from './FrameClock.ts'

/** The longest time that the first frame of a motion counts for: slow work before it must not swallow the start. */
const firstFrame = 1000 / 60

/** Runs one motion at a time, frame by frame. */
export class FrameLoop {
  private readonly clock: FrameClock
  private callOff = () => {}

  constructor(clock: FrameClock) {
    this.clock = clock
  }

  /** Calls `step` in every frame with the milliseconds since the start, until it answers false. */
  run(step: (elapsed: number) => boolean): void {
    this.stop()
    let start = this.clock.now
    let isFirst = true
    let isOver = false
    let callOffFrame = () => {}
    const draw = (time: number) => {
      if (isFirst) start = Math.max(start, time - firstFrame)
      isFirst = false
      // A frame bears the time of its beginning, which can lie before the call that started the motion.
      if (step(Math.max(0, time - start)) && !isOver) callOffFrame = this.clock.onNextFrame(draw)
    }
    callOffFrame = this.clock.onNextFrame(draw)
    this.callOff = () => {
      isOver = true
      callOffFrame()
    }
  }

  stop(): void {
    this.callOff()
  }
}
