import { MovingDelay } from './MovingDelay.ts'
import type { Stock } from './Stock.ts'
import { Swing } from './Swing.ts'

/** Bends the pitch of both channels up and down with a delay that swings. */
export class StereoVibrato {
  /** Between -1 and 1. */
  feedback = 0
  private readonly leftSwing: Swing
  private readonly rightSwing: Swing
  private readonly left: MovingDelay
  private readonly right: MovingDelay
  private readonly seconds = new Float32Array(128)

  /** `phase` is by how much of a swing the right channel is ahead. */
  constructor(stock: Stock, sampleRate: number, maxSeconds: number, phase = 0) {
    this.leftSwing = new Swing(sampleRate)
    this.rightSwing = new Swing(sampleRate, phase)
    this.left = new MovingDelay(stock, sampleRate, maxSeconds)
    this.right = new MovingDelay(stock, sampleRate, maxSeconds)
  }

  /** Swings a second, and the seconds of the middle delay and from there to either end. */
  tune(rate: number, centre: number, depth: number): void {
    this.leftSwing.rate = rate
    this.leftSwing.centre = centre
    this.leftSwing.depth = depth
    this.rightSwing.rate = rate
    this.rightSwing.centre = centre
    this.rightSwing.depth = depth
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { seconds, feedback } = this
    this.leftSwing.fill(seconds, frames)
    this.left.process(left, seconds, frames, feedback)
    this.rightSwing.fill(seconds, frames)
    this.right.process(right, seconds, frames, feedback)
  }

  reset(): void {
    for (const part of [this.leftSwing, this.rightSwing, this.left, this.right]) part.reset()
  }
}
