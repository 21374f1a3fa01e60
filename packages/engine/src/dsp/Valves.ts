import type { Curve } from './curves.ts'
import { Drive } from './Drive.ts'
import type { Stock } from './Stock.ts'

/** Seconds in which loud sound wears valves out, and in which they recover. */
const wearing = 0.02
const recovering = 0.16
/** How much of their supply's voltage is lost at the most. */
const mostSag = 0.2

/**
 * Valves that live with what they play: driven hard, they charge what feeds them, which moves them to another part of their
 * curve, and their supply gives way. So a loud note blooms while it decays. After J. Pakarinen and D. Yeh, "A Review of
 * Digital Techniques for Modeling Vacuum-Tube Guitar Amplifiers", 2009.
 */
export class Valves extends Drive {
  private readonly sampleRate: number
  private readonly mostShift: number
  /** From 0 for fresh ones to 1. */
  private wear = 0
  private freshGain = 1

  /** `mostShift` is how far their bias moves at the most. */
  constructor(sampleRate: number, stock: Stock, curve: Curve, mostShift: number) {
    super(stock, curve)
    this.sampleRate = sampleRate
    this.mostShift = mostShift
  }

  override tune(decibels: number): void {
    super.tune(decibels)
    this.freshGain = this.bent
  }

  override process(left: Float32Array, right: Float32Array, frames: number): void {
    const load = meanSize(left, right, frames) * this.drive
    const way = load / (1 + load) - this.wear
    this.wear += way * (1 - Math.exp(-frames / ((way > 0 ? wearing : recovering) * this.sampleRate)))
    this.bias = -this.mostShift * this.wear
    this.bent = this.freshGain * (1 - mostSag * this.wear)
    super.process(left, right, frames)
  }

  override reset(): void {
    super.reset()
    this.wear = 0
  }
}

function meanSize(left: Float32Array, right: Float32Array, frames: number): number {
  let sum = 0
  for (let i = 0; i < frames; i++) sum += Math.abs(left[i] as number) + Math.abs(right[i] as number)
  return sum / (2 * frames)
}
