import type { FrameClock } from '../ui/motion/FrameClock.ts'

const frameLength = 10

/** A clock for tests that moves only when told to, in frames of 10 ms. */
export class ManualClock implements FrameClock {
  now = 0
  reducesMotion = false
  private readonly waiting = new Set<(time: number) => void>()

  onNextFrame(callback: (time: number) => void): () => void {
    this.waiting.add(callback)
    return () => this.waiting.delete(callback)
  }

  /** Whether anything still asks for frames. */
  get isBusy(): boolean {
    return this.waiting.size > 0
  }

  advance(milliseconds: number): void {
    for (const end = this.now + milliseconds; this.now < end; ) {
      this.now += frameLength
      const callbacks = [...this.waiting]
      this.waiting.clear()
      for (const callback of callbacks) callback(this.now)
    }
  }
}
