import { Control, type Range } from '../dsp/Control.ts'
import type { Stock } from '../dsp/Stock.ts'
import { clear, peak } from '../dsp/sound.ts'
import type { Clock } from '../time/Clock.ts'
import type { Effect, EffectType } from './Effect.ts'

export type Controls<Name extends string> = Readonly<Record<Name, Control>>

/** What an effect does with its sound; the controls are looked after by `controlledEffect`. */
export interface Processor {
  readonly latency?: number
  /** How many seconds the effect may be silent before it sounds again. */
  readonly longestPause?: number
  /** Takes the controls over: before the first sound, then before each block in which one of them moves. */
  tune?(): void
  process(left: Float32Array, right: Float32Array, frames: number): void
  reset(): void
}

export interface ControlledEffectType extends EffectType {
  /** @public For tests that try every control of every effect. */
  readonly ranges: Readonly<Record<string, Range>>
}

const inaudible = 1e-6
/** Seconds that the slowest gains take to come to rest. */
const shortestWait = 2

class ControlledEffect implements Effect {
  readonly latency: number
  private readonly controls: Readonly<Record<string, Control>>
  private readonly list: readonly Control[]
  private readonly processor: Processor
  private readonly longestPause: number
  private fresh = true
  private asleep = false
  private quietFrames = 0

  constructor(controls: Readonly<Record<string, Control>>, processor: Processor, sampleRate: number) {
    this.controls = controls
    this.list = Object.values(controls)
    this.processor = processor
    this.latency = processor.latency ?? 0
    this.longestPause = Math.max(shortestWait, processor.longestPause ?? 0) * sampleRate
  }

  setParam(name: string, value: number): void {
    if (!Object.hasOwn(this.controls, name)) return
    this.controls[name]?.set(value)
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const silent = isSilent(left, right, frames)
    if (silent && this.asleep) {
      clear(left, right, frames)
      return
    }
    this.asleep = false
    if (this.moveControls(frames)) this.processor.tune?.()
    this.processor.process(left, right, frames)
    if (silent) this.tire(left, right, frames)
    else this.quietFrames = 0
  }

  reset(): void {
    this.processor.reset()
    this.fresh = true
    this.quietFrames = 0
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

  /** An effect that has rung out sleeps until something comes in. */
  private tire(left: Float32Array, right: Float32Array, frames: number): void {
    this.quietFrames = peak(left, right, frames) < inaudible ? this.quietFrames + frames : 0
    if (this.quietFrames < this.longestPause) return
    this.reset()
    this.asleep = true
  }
}

/** Costs nothing for a block that sounds: its first samples tell. */
function isSilent(left: Float32Array, right: Float32Array, frames: number): boolean {
  for (let i = 0; i < frames; i++)
    if (Math.abs(left[i] as number) > 1e-9 || Math.abs(right[i] as number) > 1e-9) return false
  return true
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
  create(clock, stock, values) {
    const controls = Object.fromEntries(
      Object.entries<Range>(ranges).map(([control, range]) => [
        control,
        new Control(clock.sampleRate, range),
      ]),
    ) as Controls<Name>
    for (const name of choices) controls[name].set(values[name] ?? Number.NaN)
    const effect = new ControlledEffect(controls, build(controls, clock, stock), clock.sampleRate)
    for (const name in values) effect.setParam(name, values[name] as number)
    return effect
  },
})
