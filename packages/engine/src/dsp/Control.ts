import { SmoothedValue } from './SmoothedValue.ts'

/** Lowest, highest and first value of a control, and how long it takes to a new one. */
export type Range = readonly [min: number, max: number, value: number, glideSeconds?: number]

/** Over so wide a range it is ratios that are heard, not differences. */
const wideRange = 40

/** One control of an effect. Its `value` glides, for all that would click; switches and choices read `goal`. */
export class Control {
  /** The value as it was set, within its range. */
  goal: number
  /** The value at the end of this block. */
  value: number
  /** Where the value stood at the beginning of the block; in between it goes straight. */
  before: number
  private readonly first: number
  private readonly min: number
  private readonly max: number
  private readonly inRatios: boolean
  private readonly glide: SmoothedValue

  /** Taken apart in the usual way, the range would leave more waste behind than the control takes. */
  constructor(sampleRate: number, range: Range) {
    const min = range[0]
    const max = range[1]
    const value = range[2]
    this.first = value
    this.min = min
    this.max = max
    this.goal = value
    this.value = value
    this.before = value
    this.inRatios = min > 0 && max / min >= wideRange
    this.glide = new SmoothedValue(sampleRate, this.scaled(value), range[3] ?? 0.025)
  }

  set(value: number): void {
    if (Number.isNaN(value)) return
    this.goal = Math.min(Math.max(value, this.min), this.max)
    this.glide.glideTo(this.scaled(this.goal))
  }

  /** Goes back to its first value. */
  restore(): void {
    this.set(this.first)
  }

  /** Goes on to the end of a block. Tells whether the value moves. */
  advance(frames: number): boolean {
    this.before = this.value
    if (this.glide.still) return false
    const place = this.glide.skip(frames)
    this.value = this.glide.still ? this.goal : this.inRatios ? Math.exp(place) : place
    return true
  }

  /** Takes over at once what was set. */
  settle(): void {
    this.glide.settle()
    this.value = this.goal
    this.before = this.goal
  }

  /** By how much the value moves with each frame of the block. */
  stepOver(frames: number): number {
    return (this.value - this.before) / frames
  }

  get on(): boolean {
    return this.goal >= 0.5
  }

  /** The index of a choice. */
  get choice(): number {
    return Math.round(this.goal)
  }

  private scaled(value: number): number {
    return this.inRatios ? Math.log(value) : value
  }
}
