import { Biquad } from './Biquad.ts'
import type { GainStage } from './GainStage.ts'
import { Oversampler } from './Oversampler.ts'
import { copy } from './sound.ts'

/** Any will do for a filter so far below all sound. */
const relativeRate = 8000
/** By then two channels that are alike are so in every respect. */
const joinFrames = 4800

/** Sends sound through curves, without the false tones that its harmonics would fold back to. */
export class Distortion {
  private readonly stages: readonly GainStage[]
  private readonly oversamplers = [new Oversampler(), new Oversampler()] as const
  /** An uneven curve leaves a constant behind, which this takes away. */
  private readonly leveller = new Biquad(relativeRate)
  /** How long both channels have been the same, as those of a voice or a guitar mostly are: then one is work enough. */
  private alikeFrames = joinFrames

  constructor(...stages: readonly GainStage[]) {
    this.stages = stages
    this.leveller.highpass(1.5, 0.5)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { stages } = this
    const joined = this.alikeFrames >= joinFrames
    this.alikeFrames = areAlike(left, right, frames) ? this.alikeFrames + frames : 0
    if (joined && this.alikeFrames === 0) this.part()
    this.distort(left, frames, 0)
    if (joined && this.alikeFrames > 0) copy(left, right, frames)
    else this.distort(right, frames, 1)
    for (let i = 0; i < stages.length; i++) stages[i]?.arrive()
    this.leveller.process(left, right, frames)
  }

  reset(): void {
    for (const part of [...this.stages, ...this.oversamplers, this.leveller]) part.reset()
    this.alikeFrames = joinFrames
  }

  private distort(samples: Float32Array, frames: number, side: 0 | 1): void {
    const { stages } = this
    const oversampler = this.oversamplers[side]
    const fast = oversampler.up(samples, frames)
    for (let i = 0; i < stages.length; i++) stages[i]?.process(fast, frames * oversampler.times, side)
    oversampler.down(samples, frames)
    oversampler.dropDenormals()
  }

  /** The right channel goes its own way from here on. */
  private part(): void {
    this.oversamplers[1].follow(this.oversamplers[0])
    for (let i = 0; i < this.stages.length; i++) this.stages[i]?.part()
  }
}

function areAlike(left: Float32Array, right: Float32Array, frames: number): boolean {
  for (let i = 0; i < frames; i++) if (left[i] !== right[i]) return false
  return true
}
