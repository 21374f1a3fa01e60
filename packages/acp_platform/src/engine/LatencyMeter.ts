const valuesKept = 5
/** In seconds: a step that nobody hears, and larger than what estimates of one device differ by. */
const step = 0.002

/** Finds the lasting value among estimates that waver. */
export class LatencyMeter {
  /** In seconds. */
  latency = 0
  private estimates: readonly number[] = []

  /** Tells whether the latency has changed. */
  add(estimate: number): boolean {
    this.estimates = [...this.estimates.slice(1 - valuesKept), estimate]
    const median = this.estimates.toSorted((one, other) => one - other)[this.estimates.length >> 1] ?? 0
    if (Math.abs(median - this.latency) < step) return false
    this.latency = median
    return true
  }
}
