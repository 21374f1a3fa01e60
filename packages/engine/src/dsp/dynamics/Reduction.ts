import { decibelsToGain } from '../decibels.ts'

/** Seconds until a reduction counts as lasting, until it may end after its latest cause, and until it has ended. */
const settling = 0.15
const patience = 0.03
const recovery = 0.3
/** Decibels. */
const inaudible = 1e-3

/**
 * A limiter's gain. It turns down at once, and up again as fast as the release says after a single peak. What lasts is held
 * down steadily, so that low tones keep their shape. After D. Giannoulis, M. Massberg and J. Reiss, "Digital Dynamic Range
 * Compressor Design", 2012.
 */
export class Reduction {
  private readonly stepsPerSecond: number
  private readonly settlingShare: number
  private readonly recoveryShare: number
  private releaseShare = 1
  /** Decibels: the whole reduction, and how much of it lasts. */
  private whole = 0
  private lasting = 0
  private stepsSinceCause = 0

  constructor(stepsPerSecond: number) {
    this.stepsPerSecond = stepsPerSecond
    this.settlingShare = this.shareOf(settling)
    this.recoveryShare = this.shareOf(recovery)
  }

  release(seconds: number): void {
    this.releaseShare = this.shareOf(seconds)
  }

  /** The gain after another step in which at least so many decibels have to go. */
  next(decibels: number): number {
    this.stepsSinceCause = decibels > this.lasting ? 0 : this.stepsSinceCause + 1
    if (this.stepsSinceCause > patience * this.stepsPerSecond)
      this.lasting -= this.lasting * this.recoveryShare
    const rest = this.lasting + (this.whole - this.lasting) * (1 - this.releaseShare)
    this.whole = Math.max(decibels, rest < inaudible ? 0 : rest)
    this.lasting += (this.whole - this.lasting) * this.settlingShare
    return this.whole === 0 ? 1 : decibelsToGain(-this.whole)
  }

  reset(): void {
    this.whole = 0
    this.lasting = 0
    this.stepsSinceCause = 0
  }

  /** Of a way that takes so many seconds for the most part, the share that a step goes. */
  private shareOf(seconds: number): number {
    return 1 - Math.exp(-1 / (seconds * this.stepsPerSecond))
  }
}
