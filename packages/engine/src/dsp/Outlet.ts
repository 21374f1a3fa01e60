import type { Control } from './Control.ts'
import { Delay } from './Delay.ts'
import { clear } from './sound.ts'

/** A reverb that sounds the same wherever its effect has these values. */
export interface Room {
  readonly key: string
  readonly effect: string
  readonly values: Readonly<Record<string, number>>
}

/** Seconds for which controls must have stood: nobody needs the rooms that they pass. */
const settleSeconds = 0.3

/**
 * Stands before the reverb of an effect. While it is open the sound leaves here, for a room that other effects share, and
 * the own reverb only rings out. Both answer alike, so that nobody hears where one takes over from the other.
 */
export class Outlet {
  readonly left = new Float32Array(128)
  readonly right = new Float32Array(128)
  /** To be opened for one block at a time. */
  isOpen = false
  /** Whether sound has left. */
  isFilled = false
  /** The level at which the effect gives its reverberation. */
  gain = 1
  /** What comes behind the effect makes it louder by this. */
  gainBehind = 1
  private readonly effect: string
  private readonly controls: readonly (readonly [name: string, control: Control])[]
  private readonly settleFrames: number
  private latestRoom: Room | undefined
  private stoodFrames: number
  private formerGain = Number.NaN
  private delay = new Delay(0)

  /** `controls` are those that the room depends on. */
  constructor(effect: string, controls: Readonly<Record<string, Control>>, sampleRate: number) {
    this.effect = effect
    this.controls = Object.entries(controls)
    this.settleFrames = settleSeconds * sampleRate
    this.stoodFrames = this.settleFrames
  }

  /** The room that would answer as the own reverb does; none while that changes. */
  get room(): Room | undefined {
    if (!this.latestRoom && this.stoodFrames >= this.settleFrames) {
      const values = Object.fromEntries(this.controls.map(([name, { goal }]) => [name, goal]))
      this.latestRoom = { key: `${this.effect} ${Object.values(values)}`, effect: this.effect, values }
    }
    return this.latestRoom
  }

  /** What leaves comes so many frames later, as the rest of the channel does. */
  waitFor(frames: number): void {
    if (frames !== this.delay.latency) this.delay = new Delay(frames)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    this.watch(frames)
    if (!this.isOpen) {
      if (!Number.isNaN(this.formerGain)) this.delay.reset()
      this.formerGain = Number.NaN
      return
    }
    const gain = this.gain * this.gainBehind
    const from = Number.isNaN(this.formerGain) ? gain : this.formerGain
    const slope = (gain - from) / frames
    for (let i = 0; i < frames; i++) {
      const level = from + slope * (i + 1)
      this.left[i] = (left[i] as number) * level
      this.right[i] = (right[i] as number) * level
    }
    this.formerGain = gain
    this.delay.process(this.left, this.right, frames)
    clear(left, right, frames)
    this.isOpen = false
    this.isFilled = true
  }

  reset(): void {
    this.latestRoom = undefined
    this.stoodFrames = this.settleFrames
    this.formerGain = Number.NaN
    this.delay.reset()
  }

  private watch(frames: number): void {
    this.stoodFrames += frames
    for (let i = 0; i < this.controls.length; i++) {
      const control = this.controls[i]?.[1]
      if (control?.value === control?.before) continue
      this.latestRoom = undefined
      this.stoodFrames = 0
    }
  }
}
