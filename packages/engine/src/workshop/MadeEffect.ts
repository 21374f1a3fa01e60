import type { Stock } from '../dsp/Stock.ts'
import type { ControlValues, Effect, EffectType } from '../effects/Effect.ts'
import type { Clock } from '../time/Clock.ts'
import { LateClock } from '../time/LateClock.ts'

/** An effect with all that it takes. Once nobody hears it any more, it may begin anew in another place. */
export class MadeEffect {
  /** Those of one kind can take each other's place. */
  readonly kind: string
  private readonly type: EffectType
  private readonly stock: Stock
  private clock: LateClock | undefined
  private effect: Effect | undefined

  constructor(type: EffectType, stock: Stock, values: ControlValues) {
    this.kind = type.kindOf(values)
    this.type = type
    this.stock = stock
  }

  begin(clock: Clock, values: ControlValues): Effect {
    if (this.clock && this.effect) {
      this.clock.follow(clock)
      this.effect.renew(values)
      return this.effect
    }
    this.clock = new LateClock(clock)
    this.effect = this.type.create(this.clock, this.stock, values)
    return this.effect
  }

  /** By how many frames its sound comes later than the project. */
  set lateness(frames: number) {
    if (this.clock) this.clock.lateness = frames
  }

  /** How long its memory is. */
  get length(): number {
    return this.stock.length ?? 0
  }

  /** Frees its memory. */
  release(): void {
    this.stock.release?.()
  }
}
