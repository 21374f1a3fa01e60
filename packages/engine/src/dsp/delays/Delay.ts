/**
 * Keeps each channel in a ring as long as the delay, where every new sample takes the place of the
 * oldest, which goes out. Both rings share one position, which carries over between blocks of any
 * length.
 */
const nothing = new Float32Array(0)

/** Delays a pair of channels by whole frames. */
export class Delay {
  readonly latency: number
  private readonly left: Float32Array
  private readonly right: Float32Array
  private place = 0

  constructor(frames: number) {
    this.latency = frames
    this.left = frames > 0 ? new Float32Array(frames) : nothing
    this.right = frames > 0 ? new Float32Array(frames) : nothing
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { latency, left: waitingLeft, right: waitingRight } = this
    // An empty ring would yield undefined, hence NaN.
    if (latency === 0) return
    let { place } = this
    for (let i = 0; i < frames; i++) {
      const l = waitingLeft[place] as number
      const r = waitingRight[place] as number
      waitingLeft[place] = left[i] as number
      waitingRight[place] = right[i] as number
      left[i] = l
      right[i] = r
      if (++place === latency) place = 0
    }
    this.place = place
  }

  /**
   * The position may stay: every place is silent.
   */
  reset(): void {
    this.left.fill(0)
    this.right.fill(0)
  }
}
