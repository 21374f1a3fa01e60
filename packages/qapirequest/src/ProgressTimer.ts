/** A plausible progress for a step that reports none: half when the expected time has passed, never quite done. */
export class ProgressTimer {
  private readonly onProgress: (ratio: number) => void
  private readonly timer: ReturnType<typeof setInterval>

  /** `expected` is in milliseconds. */
  constructor(expected: number, onProgress: (ratio: number) => void) {
    this.onProgress = onProgress
    const start = performance.now()
    this.timer = setInterval(() => {
      const elapsed = performance.now() - start
      const ratio = elapsed / (elapsed + expected)
      onProgress(ratio)
      if (ratio >= 0.99) clearInterval(this.timer)
    }, 1000)
  }

  /** The step is done when the work is, however it ends. */
  follow(work: Promise<unknown>): void {
    const finish = () => {
      clearInterval(this.timer)
      this.onProgress(1)
    }
    work.then(finish, finish)
  }
}
