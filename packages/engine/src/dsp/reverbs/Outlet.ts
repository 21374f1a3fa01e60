import type { Control } from '../Control.ts'
import { Delay } from '../delays/Delay.ts'

/** A reverb that sounds the same wherever its effect has these values. */
export interface Room {
  readonly key: string
  readonly effect: string
  readonly values: Readonly<Record<string, number>>
  /** What the sound loses on its way into the room. */
  readonly cuts: Cutoffs
}

export interface Cutoffs {
  readonly key: string
  readonly low: number
  readonly high: number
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
  private readonly roomControls: readonly (readonly [name: string, control: Control])[]
  private readonly lowCut: Control
  private readonly highCut: Control
  private readonly controls: readonly Control[]
  private readonly settleFrames: number
  private latestRoom: Room | undefined
  private stoodFrames: number
  private formerGain = Number.NaN
  private delay = new Delay(0)

  /** `room` are the controls that the reverberation itself depends on. */
  constructor(
    effect: string,
    room: Readonly<Record<string, Control>>,
    lowCut: Control,
    highCut: Control,
    sampleRate: number,
  ) {
    this.effect = effect
    this.roomControls = Object.entries(room)
    this.lowCut = lowCut
    this.highCut = highCut
    this.controls = [...Object.values(room), lowCut, highCut]
    this.settleFrames = settleSeconds * sampleRate
    this.stoodFrames = this.settleFrames
  }

  /** The room that would answer as the own reverb does; none while that changes. */
  get room(): Room | undefined {
    if (!this.latestRoom && this.stoodFrames >= this.settleFrames) {
      const values = Object.fromEntries(this.roomControls.map(([name, { goal }]) => [name, goal]))
      const key = `${this.effect} ${Object.values(values)}`
      const [low, high] = [this.lowCut.goal, this.highCut.goal]
      this.latestRoom = {
        key,
        effect: this.effect,
        values,
        cuts: { key: `${key} ${low} ${high}`, low, high },
      }
    }
    return this.latestRoom
  }

  /** What leaves comes so many frames later, as the rest of the channel does. */
  waitFor(frames: number): void {
    if (frames !== this.delay.latency) this.delay = new Delay(frames)
  }

  /** Whether the sound leaves here. */
  letOut(left: Float32Array, right: Float32Array, frames: number): boolean {
    this.watch(frames)
    if (!this.isOpen) {
      if (!Number.isNaN(this.formerGain)) this.delay.reset()
      this.formerGain = Number.NaN
      return false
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
    this.isOpen = false
    this.isFilled = true
    return true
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
      const control = this.controls[i]
      if (control?.value === control?.before) continue
      this.latestRoom = undefined
      this.stoodFrames = 0
    }
  }
}
