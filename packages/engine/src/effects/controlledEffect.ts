import { Control, type Range } from '../dsp/Control.ts'
import type { GlidingGain } from '../dsp/GlidingGain.ts'
import { RingOut } from '../dsp/RingOut.ts'
import type { Outlet } from '../dsp/reverbs/Outlet.ts'
import type { Stock } from '../dsp/Stock.ts'
import { clear, isSilent } from '../dsp/sound.ts'
import type { Clock } from '../time/Clock.ts'
import type { ControlValues, Effect, EffectType } from './Effect.ts'

export type Controls<Name extends string> = Readonly<Record<Name, Control>>

/** What an effect does with its sound; the controls are looked after by `controlledEffect`. */
export interface Processor {
  readonly latency?: number
  /** How many seconds the effect may be silent before it sounds again. */
  readonly longestPause?: number
  readonly outlet?: Outlet
  readonly level?: GlidingGain
  /** Takes the controls over: before the first sound, then before each block in which one of them moves. */
  tune?(): void
  process(left: Float32Array, right: Float32Array, frames: number): void
  reset(): void
}

export interface ControlledEffectType extends EffectType {
  readonly ranges: Readonly<Record<string, Range>>
}

class ControlledEffect implements Effect {
  readonly latency: number
  readonly outlet: Outlet | undefined
  readonly level: GlidingGain | undefined
  private readonly controls: Readonly<Record<string, Control>>
  private readonly list: readonly Control[]
  private readonly processor: Processor
  private readonly ringOut: RingOut
  private fresh = true

  constructor(controls: Readonly<Record<string, Control>>, processor: Processor, sampleRate: number) {
    this.controls = controls
    this.list = Object.values(controls)
    this.processor = processor
    this.latency = processor.latency ?? 0
    this.outlet = processor.outlet
    this.level = processor.level
    this.ringOut = new RingOut(sampleRate, processor.longestPause)
  }

  setParam(name: string, value: number): void {
    if (!Object.hasOwn(this.controls, name)) return
    this.controls[name]?.set(value)
  }

  /** An effect that has rung out sleeps until something comes in. */
  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { ringOut, processor } = this
    const fed = !isSilent(left, right, frames)
    if (!fed && ringOut.isOver) {
      clear(left, right, frames)
      return
    }
    if (this.moveControls(frames)) processor.tune?.()
    processor.process(left, right, frames)
    ringOut.listen(left, right, frames, fed)
    if (ringOut.isOver) this.reset()
  }

  reset(): void {
    this.processor.reset()
    this.fresh = true
  }

  renew(values: ControlValues): void {
    for (const control of this.list) control.restore()
    for (const name in values) this.setParam(name, values[name] as number)
    this.reset()
  }

  private moveControls(frames: number): boolean {
    const { list, fresh } = this
    let moved = fresh
    for (let i = 0; i < list.length; i++) {
      const control = list[i] as Control
      if (fresh) control.settle()
      else if (control.advance(frames)) moved = true
    }
    this.fresh = false
    return moved
  }
}

/**
 * An effect with smoothed controls, which sleeps while nothing comes in. `build` takes long memory and tables from the
 * stock. Those among the `choices` have their values already, and keep them.
 */
export const controlledEffect = <Name extends string>(
  name: string,
  ranges: Readonly<Record<Name, Range>>,
  build: (controls: Controls<Name>, clock: Clock, stock: Stock) => Processor,
  choices: readonly NoInfer<Name>[] = [],
): ControlledEffectType => ({
  name,
  ranges,
  choices,
  kindOf(values) {
    let kind = name
    for (const choice of choices) kind += ` ${Math.round(values[choice] ?? ranges[choice][2])}`
    return kind
  },
  create(clock, stock, values) {
    const controls = {} as Record<Name, Control>
    for (const control in ranges) controls[control] = new Control(clock.sampleRate, ranges[control])
    for (const name of choices) controls[name].set(values[name] ?? Number.NaN)
    const effect = new ControlledEffect(controls, build(controls, clock, stock), clock.sampleRate)
    for (const name in values) effect.setParam(name, values[name] as number)
    return effect
  },
})
