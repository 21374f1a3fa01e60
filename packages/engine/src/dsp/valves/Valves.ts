import type { Stock } from '../Stock.ts'
import type { Curve } from './curves.ts'
import { Drive } from './Drive.ts'

/** Seconds in which loud sound charges what feeds the valves, and in which that charge leaks away. */
const charging = 0.025
const leaking = 0.16
/** Seconds in which their supply gives way, after the attack of a chord, and in which it recovers. */
const sagging = 0.06
const recovering = 0.17
/** How much of the supply's voltage is lost at the most. */
const mostSag = 0.5
/** Mean size of a usual sound. Valves that are worn by it are as loud as the others. */
const usualSize = 0.035

/**
 * Valves that live with what they play: driven hard, they charge what feeds them, which moves them to another part of their
 * curve, and their supply gives way. So a chord that is dug in bites, sinks back and blooms while it decays. After
 * J. Pakarinen and D. Yeh, "A Review of Digital Techniques for Modeling Vacuum-Tube Guitar Amplifiers", 2009.
 */
export class Valves extends Drive {
  private readonly sampleRate: number
  private readonly mostShift: number
  /** From 0 for fresh valves to 1. */
  private charge = 0
  private sag = 0
  private freshGain = 1

  /** `mostShift` is how far their bias moves at the most. */
  constructor(sampleRate: number, stock: Stock, curve: Curve, mostShift: number) {
    super(stock, curve)
    this.sampleRate = sampleRate
    this.mostShift = mostShift
  }

  override tune(decibels: number): void {
    super.tune(decibels)
    this.freshGain = this.bent / (1 - mostSag * wearOf(usualSize * this.drive))
  }

  override process(left: Float32Array, right: Float32Array, frames: number): void {
    const wear = wearOf(meanSize(left, right, frames) * this.drive)
    const seconds = frames / this.sampleRate
    this.charge = follow(this.charge, wear, seconds / (wear > this.charge ? charging : leaking))
    this.sag = follow(this.sag, wear, seconds / (wear > this.sag ? sagging : recovering))
    this.bias = -this.mostShift * this.charge
    this.bent = this.freshGain * (1 - mostSag * this.sag)
    super.process(left, right, frames)
  }

  override reset(): void {
    super.reset()
    this.charge = 0
    this.sag = 0
  }
}

const wearOf = (load: number): number => load / (1 + load)
const follow = (value: number, goal: number, time: number): number =>
  value + (goal - value) * (1 - Math.exp(-time))

function meanSize(left: Float32Array, right: Float32Array, frames: number): number {
  let sum = 0
  for (let i = 0; i < frames; i++) sum += Math.abs(left[i] as number) + Math.abs(right[i] as number)
  return sum / (2 * frames)
}
