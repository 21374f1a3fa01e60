import type { Stock } from '../Stock.ts'
import { Swing } from '../Swing.ts'
import { MovingDelay } from './MovingDelay.ts'

/** Bends the pitch of both channels up and down with a delay that swings. */
export class StereoVibrato {
  /** Between -1 and 1. */
  feedback = 0
  private readonly swings: readonly [Swing, Swing]
  private readonly left: MovingDelay
  private readonly right: MovingDelay
  private readonly delays = new Float32Array(128)
  private readonly sampleRate: number

  /** `phase` is by how much of a swing the right channel is ahead. */
  constructor(stock: Stock, sampleRate: number, maxSeconds: number, phase = 0) {
    this.swings = [new Swing(sampleRate), new Swing(sampleRate, phase)]
    this.left = new MovingDelay(stock, maxSeconds * sampleRate)
    this.right = new MovingDelay(stock, maxSeconds * sampleRate)
    this.sampleRate = sampleRate
  }

  /** Swings a second, and the seconds of the middle delay and from there to either end. */
  tune(rate: number, centre: number, depth: number): void {
    for (const swing of this.swings) {
      swing.rate = rate
      swing.centre = centre * this.sampleRate
      swing.depth = depth * this.sampleRate
    }
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { delays, feedback, swings } = this
    swings[0].fill(delays, frames)
    this.left.process(left, delays, frames, feedback)
    swings[1].fill(delays, frames)
    this.right.process(right, delays, frames, feedback)
  }

  reset(): void {
    for (const part of [...this.swings, this.left, this.right]) part.reset()
  }
}
