import { Biquad } from '../filters/Biquad.ts'
import { Oversampler } from '../filters/Oversampler.ts'
import { areAlike, copy } from '../sound.ts'
import type { Bend } from './Bend.ts'
import { GlidingShape } from './GlidingShape.ts'
import { type Shape, Shaper } from './Shaper.ts'

/** Any will do for a filter so far below all sound. */
const relativeRate = 8000
/** By then two channels that are alike are so in every respect. */
const joinFrames = 4800

/** Sends sound through a curve, without the false tones that its harmonics would fold back to. */
export class Distortion extends GlidingShape {
  private readonly left: Side
  private readonly right: Side
  /** An uneven curve leaves a constant behind, which this takes away. */
  private readonly leveller = new Biquad(relativeRate)
  /** How long both channels have been the same: then one is work enough. */
  private alikeFrames = joinFrames

  /** Without a curve the sound only goes the same way, so that it stays in phase with a distorted one. */
  constructor(bend?: Bend) {
    super()
    this.left = new Side(bend)
    this.right = new Side(bend)
    this.leveller.highpass(1.5, 0.5)
  }

  /** How many times as fast the sound runs here: 2 will do for a gentle curve. Comes before all sound. */
  set times(times: 2 | 4) {
    this.left.oversampler.times = times
    this.right.oversampler.times = times
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { former } = this
    const joined = this.alikeFrames >= joinFrames
    this.alikeFrames = areAlike(left, right, frames) ? this.alikeFrames + frames : 0
    if (joined && this.alikeFrames === 0) this.right.follow(this.left)
    this.left.process(left, frames, former, this)
    if (joined && this.alikeFrames > 0) copy(left, right, frames)
    else this.right.process(right, frames, former, this)
    this.arrive()
    this.leveller.process(left, right, frames)
  }

  override reset(): void {
    super.reset()
    this.left.reset()
    this.right.reset()
    this.leveller.reset()
    this.alikeFrames = joinFrames
  }
}

class Side {
  readonly oversampler = new Oversampler()
  private readonly shaper: Shaper

  constructor(bend?: Bend) {
    this.shaper = new Shaper(bend)
  }

  process(samples: Float32Array, frames: number, from: Shape, to: Shape): void {
    const { oversampler } = this
    this.shaper.process(oversampler.up(samples, frames), frames * oversampler.times, from, to)
    oversampler.down(samples, frames)
    oversampler.dropDenormals()
  }

  /** Goes on as the other one would. */
  follow({ oversampler, shaper }: Side): void {
    this.oversampler.follow(oversampler)
    this.shaper.follow(shaper)
  }

  reset(): void {
    this.oversampler.reset()
    this.shaper.reset()
  }
}
