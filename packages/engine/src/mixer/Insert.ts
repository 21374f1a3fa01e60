import type { FlatInsert } from '@quavella/korvane_flat/FlatProject'
import { Delay } from '../dsp/delays/Delay.ts'
import type { Outlet } from '../dsp/reverbs/Outlet.ts'
import { SmoothedValue } from '../dsp/SmoothedValue.ts'
import { blend, clear, copy, scale } from '../dsp/sound.ts'
import type { ControlValues, Effect } from '../effects/Effect.ts'
import { effectTypes } from '../effects/effectTypes.ts'
import { isBroken } from '../kernels/kernels.ts'
import type { MadeEffect } from '../workshop/MadeEffect.ts'

type State =
  /** Its effect is still being made, and sound passes through. */
  | 'awaited'
  /** The effect rests, and sound passes through as late as it would come out of it. */
  | 'off'
  /** The effect runs unheard until it has something to give. */
  | 'warming up'
  /** The effect is heard, from its fade-in to the end of its fade-out. */
  | 'on'

/** An echo of a sound that sets in at once would click. */
const entranceSeconds = 0.01

/** What comes in, while one insert after the other works on it. */
const dryLeft = new Float32Array(128)
const dryRight = new Float32Array(128)

/** One effect of a channel with its switch. Switched off it costs nothing, but keeps its delay. */
export class Insert {
  readonly id: number
  readonly name: string
  private state: State = 'awaited'
  private effect: Effect | undefined
  /** The effect with all that it takes. */
  made: MadeEffect | undefined
  private readonly share: SmoothedValue
  /** How much of the sound comes in. */
  private readonly entrance: SmoothedValue
  private dryDelay = new Delay(0)
  /** As the project has them. */
  controls: ControlValues
  /** As they stand, with what automations have made of them. */
  readonly values: Record<string, number>
  private readonly choices: readonly string[]
  private readonly sampleRate: number
  private bypassed: boolean
  private warmUp = 0

  constructor({ id, name, controls }: FlatInsert, sampleRate: number, bypassed: boolean) {
    this.id = id
    this.name = name
    this.controls = controls
    this.values = { ...controls }
    this.choices = effectTypes.get(name)?.choices ?? []
    this.sampleRate = sampleRate
    this.bypassed = bypassed
    this.share = new SmoothedValue(sampleRate, 1)
    this.entrance = new SmoothedValue(sampleRate, 1, entranceSeconds)
  }

  /** Takes the effect for which it was waiting; without one, sound passes through for good. */
  complete(effect: Effect | undefined, made?: MadeEffect): void {
    this.effect = effect
    this.made = made
    this.dryDelay = new Delay(this.latency)
    this.state = this.effect && this.wanted ? 'on' : 'off'
    this.share.jumpTo(this.wanted ? 1 : 0)
  }

  get awaited(): boolean {
    return this.state === 'awaited'
  }

  /** By how many frames the sound comes later than the project. */
  set lateness(frames: number) {
    if (this.made) this.made.lateness = frames
  }

  get latency(): number {
    return this.effect?.latency ?? 0
  }

  /** Of a reverb that is heard in full. */
  get outlet(): Outlet | undefined {
    return this.isHeard ? this.effect?.outlet : undefined
  }

  /** By how much the sound changes, if only its level does. */
  get gain(): number | undefined {
    if (this.state === 'off' && this.latency === 0) return 1
    return this.isHeard ? this.effect?.level?.gain : undefined
  }

  /** Whether it can be what the project wants by changing its controls. */
  serves({ id, name, controls }: FlatInsert): boolean {
    return id === this.id && name === this.name && this.hasChoicesOf(controls)
  }

  /** False when another value of this control takes another effect. */
  isMadeFor(name: string, value: number): boolean {
    return !this.choices.includes(name) || Math.round(value) === Math.round(this.values[name] ?? Number.NaN)
  }

  /** The same with another choice. */
  remake(name: string, value: number): Insert {
    const remade = new Insert(this, this.sampleRate, this.bypassed)
    Object.assign(remade.values, this.values, { [name]: value })
    return remade
  }

  setControls(controls: ControlValues): void {
    for (const [name, value] of Object.entries(controls))
      if (value !== this.controls[name]) this.setControl(name, value)
    this.controls = controls
  }

  ownControl(name: string): number | undefined {
    return this.controls[name]
  }

  setControl(name: string, value: number): void {
    this.values[name] = value
    if (name === 'on') this.switch()
    else this.effect?.setParam(name, value)
  }

  bypass(bypassed: boolean): void {
    this.bypassed = bypassed
    this.switch()
  }

  /** Comes into a sound that is under way. */
  enter(): void {
    this.entrance.jumpTo(0)
    this.entrance.glideTo(1)
  }

  /** Begins anew without a fade, before the first sound. */
  settle(): void {
    this.entrance.settle()
    if (!this.effect) return
    this.state = this.wanted ? 'on' : 'off'
    this.share.jumpTo(this.wanted ? 1 : 0)
  }

  reset(): void {
    this.effect?.reset()
    this.dryDelay.reset()
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { effect, share, dryDelay } = this
    if (!effect || this.state === 'off') {
      this.letIn(left, right, frames)
      dryDelay.process(left, right, frames)
      return
    }
    const from = share.value
    const to = share.skip(frames)
    const blends = from < 1 || to < 1
    if (blends || dryDelay.latency > 0) {
      copy(left, dryLeft, frames)
      copy(right, dryRight, frames)
      dryDelay.process(dryLeft, dryRight, frames)
    }
    this.letIn(left, right, frames)
    effect.process(left, right, frames)
    if (isBroken(left, right, frames)) {
      effect.reset()
      clear(left, right, frames)
    }
    if (!blends) return
    blend(dryLeft, left, frames, 1 - from, 1 - to)
    blend(dryRight, right, frames, 1 - from, 1 - to)
    if (this.state === 'warming up') this.warm(frames)
    else if (to === 0) this.state = 'off'
  }

  private letIn(left: Float32Array, right: Float32Array, frames: number): void {
    const { entrance } = this
    if (entrance.still) return
    const from = entrance.value
    const to = entrance.skip(frames)
    scale(left, frames, from, to)
    scale(right, frames, from, to)
  }

  private switch(): void {
    const { effect, wanted, share } = this
    if (!effect) return
    if (this.state === 'on') share.glideTo(wanted ? 1 : 0)
    else if (!wanted) {
      this.state = 'off'
      this.entrance.settle()
    } else if (this.state === 'off') {
      effect.reset()
      this.enter()
      this.state = 'warming up'
      this.warmUp = effect.latency + entranceSeconds * this.sampleRate
    }
  }

  private warm(frames: number): void {
    this.warmUp -= frames
    if (this.warmUp > 0) return
    this.state = 'on'
    this.share.glideTo(1)
  }

  /** On its own, since what it hands to `every` would leave waste behind for each insert that `serves` looks at. */
  private hasChoicesOf(controls: ControlValues): boolean {
    return this.choices.every((choice) => controls[choice] === this.controls[choice])
  }

  private get isHeard(): boolean {
    return this.state === 'on' && this.share.value === 1 && this.share.still && this.entrance.still
  }

  private get wanted(): boolean {
    const { on = 1 } = this.values
    return on >= 0.5 && !this.bypassed
  }
}
