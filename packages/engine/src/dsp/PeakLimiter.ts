const stepFrames = 16
const steps = 8

/**
 * Lets no sample above its ceiling. It sees each peak `latency` frames ahead and turns the gain down on a straight
 * line towards it, so that nothing is cut off.
 */
export class PeakLimiter {
  readonly latency = steps * stepFrames
  ceiling = 1
  private readonly sampleRate: number
  private readonly left = new Float32Array(steps * stepFrames)
  private readonly right = new Float32Array(steps * stepFrames)
  /** The gain that each waiting step needs. */
  private readonly needs = new Float64Array(steps).fill(1)
  private place = 0
  private peak = 0
  private gain = 1
  private slope = 0
  private releaseShare = 1

  constructor(sampleRate: number) {
    this.sampleRate = sampleRate
  }

  release(seconds: number): void {
    this.releaseShare = 1 - Math.exp(-stepFrames / (seconds * this.sampleRate))
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { left: waitingLeft, right: waitingRight } = this
    for (let i = 0; i < frames; i++) {
      const { place } = this
      const l = left[i] as number
      const r = right[i] as number
      this.peak = Math.max(this.peak, Math.abs(l), Math.abs(r))
      this.gain += this.slope
      left[i] = (waitingLeft[place] as number) * this.gain
      right[i] = (waitingRight[place] as number) * this.gain
      waitingLeft[place] = l
      waitingRight[place] = r
      this.place = (place + 1) % this.latency
      if (this.place % stepFrames === 0) this.finishStep()
    }
  }

  reset(): void {
    this.left.fill(0)
    this.right.fill(0)
    this.needs.fill(1)
    this.place = 0
    this.peak = 0
    this.gain = 1
    this.slope = 0
  }

  /** Finds where the gain has to be at the end of the step that comes out next. */
  private finishStep(): void {
    const { needs, gain } = this
    const next = this.place / stepFrames
    needs[(next + steps - 1) % steps] = this.peak > this.ceiling ? this.ceiling / this.peak : 1
    this.peak = 0
    let goal = Math.min(gain + (1 - gain) * this.releaseShare, needs[next] as number)
    for (let ahead = 1; ahead < steps; ahead++) {
      const need = needs[(next + ahead) % steps] as number
      if (need < gain) goal = Math.min(goal, gain + (need - gain) / ahead)
      else if (need < goal) goal = need
    }
    this.slope = (goal - gain) / stepFrames
  }
}
