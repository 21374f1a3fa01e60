/** Passes a fast stream of values on at most once per interval, and always the last one. */
export class ThrottledTrailing<Value> {
  private readonly interval: number
  private readonly callback: (value: Value) => void
  private timer: ReturnType<typeof setTimeout> | undefined
  private lastPass = Number.NEGATIVE_INFINITY

  /** The interval is in milliseconds. */
  constructor(interval: number, callback: (value: Value) => void) {
    this.interval = interval
    this.callback = callback
  }

  /** An arrow function, so that it can be handed on as a callback. */
  readonly update = (value: Value): void => {
    clearTimeout(this.timer)
    if (performance.now() - this.lastPass >= this.interval) this.pass(value)
    else this.timer = setTimeout(() => this.pass(value), this.interval)
  }

  /** A value that still waits is never passed. */
  dispose(): void {
    clearTimeout(this.timer)
  }

  private pass(value: Value): void {
    this.lastPass = performance.now()
    this.callback(value)
  }
}
