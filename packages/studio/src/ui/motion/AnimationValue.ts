import { Listeners } from '@quavella/qutils/Listeners'
import { clamp } from '@quavella/qutils/numbers'
import type { Curve } from './curves.ts'
import { displayClock, type FrameClock } from './FrameClock.ts'
import { FrameLoop } from './FrameLoop.ts'
import { spring } from './simulations.ts'

/** Resting at 0, on the way up, on the way down, resting at 1. */
export type AnimationStatus = 'dismissed' | 'forward' | 'reverse' | 'completed'

interface AnimationValueOptions {
  value?: number
  /** Milliseconds for the whole way from 0 to 1. */
  expandDuration?: number
  collapseDuration?: number
  clock?: FrameClock
}

/** How close to its end a fling counts as arrived. */
const arrived = 0.01

/**
 * A value from 0 to 1 that fingers and animations move.
 * Screens follow its ticks by writing styles; they render only for a new status.
 */
export class AnimationValue {
  private readonly expandDuration: number
  private readonly collapseDuration: number
  private readonly clock: FrameClock
  private readonly loop: FrameLoop
  private readonly ticks = new Listeners<number>()
  private readonly statuses = new Listeners<AnimationStatus>()
  private current: number
  private currentStatus: AnimationStatus = 'dismissed'
  private finish: ((hasArrived: boolean) => void) | undefined

  constructor({
    value = 0,
    expandDuration = 250,
    collapseDuration = 200,
    clock = displayClock,
  }: AnimationValueOptions = {}) {
    this.expandDuration = expandDuration
    this.collapseDuration = collapseDuration
    this.clock = clock
    this.loop = new FrameLoop(clock)
    this.current = clamp(value, 0, 1)
    this.rest()
  }

  get value(): number {
    return this.current
  }

  get status(): AnimationStatus {
    return this.currentStatus
  }

  /** Calls back with every new value. Answers how to stop. */
  onTick(listener: (value: number) => void): () => void {
    return this.ticks.add(listener)
  }

  /** Calls back when the status changes, never for a status that stays. Answers how to stop. */
  onStatus(listener: (status: AnimationStatus) => void): () => void {
    return this.statuses.add(listener)
  }

  /** Follows a finger. At 0 it is dismissed at once. */
  set(value: number): void {
    this.stop()
    this.move(value)
    this.rest()
  }

  /** Starts over from another value without a word to the status listeners: nobody opened or closed anything. */
  reset(value: 0 | 1): void {
    this.stop()
    this.currentStatus = value === 1 ? 'completed' : 'dismissed'
    this.move(value)
  }

  /** On its way up, it stays where it is until something is ready. Answers false when something else took over. */
  waitFor(ready: Promise<unknown>): Promise<boolean> {
    this.stop()
    if (this.current < 1) this.report('forward')
    const { promise, resolve } = Promise.withResolvers<boolean>()
    this.finish = resolve
    void ready.then(() => resolve(true))
    return promise
  }

  /** Answers true once the target is reached, false when something else took over on the way. */
  forwardTo(target: number, curve: Curve): Promise<boolean> {
    return this.animate('forward', target, curve, this.expandDuration)
  }

  backTo(target: number, curve: Curve): Promise<boolean> {
    return this.animate('reverse', target, curve, this.collapseDuration)
  }

  /** Springs to 1 with a positive velocity, else to 0. The velocity counts in whole ways per second. */
  fling(velocity: number): Promise<boolean> {
    const [status, target] = velocity > 0 ? (['forward', 1] as const) : (['reverse', 0] as const)
    const motion = spring(this.current, target, velocity)
    return this.run(status, target, (elapsed) => {
      const value = motion.position(elapsed / 1000)
      return Math.abs(target - value) < arrived || clamp(value, 0, 1) === target ? undefined : value
    })
  }

  private animate(
    status: 'forward' | 'reverse',
    target: number,
    curve: Curve,
    wholeDuration: number,
  ): Promise<boolean> {
    const start = this.current
    const way = clamp(target, 0, 1) - start
    const duration = Math.abs(way) * wholeDuration
    return this.run(status, clamp(target, 0, 1), (elapsed) =>
      elapsed < duration ? start + way * curve(elapsed / duration) : undefined,
    )
  }

  /** `valueAt` gives undefined once the target is reached. */
  private run(
    status: 'forward' | 'reverse',
    target: number,
    valueAt: (elapsed: number) => number | undefined,
  ): Promise<boolean> {
    this.stop()
    if (this.current === target) {
      this.rest()
      return Promise.resolve(true)
    }
    const { promise, resolve } = Promise.withResolvers<boolean>()
    this.finish = resolve
    this.loop.run((elapsed) => {
      const value = this.clock.reducesMotion ? undefined : valueAt(elapsed)
      if (value === undefined) this.finish = undefined
      this.move(value ?? target)
      if (value !== undefined) return true
      this.rest()
      resolve(true)
      return false
    })
    this.report(status)
    return promise
  }

  private stop(): void {
    this.loop.stop()
    const { finish } = this
    this.finish = undefined
    finish?.(false)
  }

  private move(value: number): void {
    const next = clamp(value, 0, 1)
    if (next === this.current) return
    this.current = next
    this.ticks.call(next)
  }

  private rest(): void {
    if (this.current === 0) this.report('dismissed')
    else if (this.current === 1) this.report('completed')
    else if (this.currentStatus === 'dismissed') this.report('forward')
    else if (this.currentStatus === 'completed') this.report('reverse')
  }

  private report(status: AnimationStatus): void {
    if (status === this.currentStatus) return
    this.currentStatus = status
    this.statuses.call(status)
  }
}
