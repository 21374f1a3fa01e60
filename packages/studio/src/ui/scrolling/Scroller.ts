import { Listeners } from '@quavella/qutils/Listeners'
import { clamp } from '@quavella/qutils/numbers'
import type { Curve } from '../motion/curves.ts'
import { displayClock, type FrameClock } from '../motion/FrameClock.ts'
import { FrameLoop } from '../motion/FrameLoop.ts'
import { bounce, friction, projectedEnd, restSpeed, type Simulation, spring } from '../motion/simulations.ts'

/** Where to rest instead of at `end`, where a movement from `start` with that velocity would end by itself. */
export type SnapTarget = (end: number, velocity: number, start: number) => number

interface Dimensions {
  min?: number
  max: number
  viewport: number
}

/**
 * One axis of scrolling, in pixels and without native scrolling, whose range is too short for a long song
 * and which does not let a pinch take over.
 */
export class Scroller {
  private readonly clock: FrameClock
  private readonly loop: FrameLoop
  private readonly starts = new Listeners<{ isDrag: boolean }>()
  private readonly changes = new Listeners<number>()
  private readonly ends = new Listeners()
  private place = 0
  private scrolling = false
  private dragged = false
  private finish: ((hasArrived: boolean) => void) | undefined
  private target: number | undefined
  min = 0
  max = 0
  viewport = 0
  /** An element takes the user's input for this scroller. */
  isAttached = false
  /** Where released movements come to rest; without it they rest anywhere. */
  snapTarget: SnapTarget | undefined

  constructor({ clock = displayClock }: { clock?: FrameClock } = {}) {
    this.clock = clock
    this.loop = new FrameLoop(clock)
  }

  get offset(): number {
    return this.place
  }

  /** Where it comes to rest by itself. */
  get destination(): number {
    return this.target ?? this.place
  }

  /** True during drags, flings and animations, false for a jump. */
  get isScrolling(): boolean {
    return this.scrolling
  }

  /** Calls back when scrolling begins, and again when a finger takes over from an animation. */
  onStart(listener: (start: { isDrag: boolean }) => void): () => void {
    return this.starts.add(listener)
  }

  /** Calls back with every new offset, also after a jump. */
  onChange(listener: (offset: number) => void): () => void {
    return this.changes.add(listener)
  }

  onEnd(listener: () => void): () => void {
    return this.ends.add(listener)
  }

  /** The offset stays as it is, even outside the new range. */
  resize({ min = 0, max, viewport }: Dimensions): void {
    this.min = min
    this.max = max
    this.viewport = viewport
  }

  /** Puts the offset exactly there, without a scrolling state. */
  jumpTo(offset: number): void {
    this.halt()
    this.scrollTo(offset)
    this.end()
  }

  /** Answers true on arrival, false when something else took over on the way. */
  animateTo(offset: number, duration: number, curve: Curve): Promise<boolean> {
    const start = this.place
    const isDone = (seconds: number) =>
      offset === start || this.clock.reducesMotion || seconds * 1000 >= duration
    const position = (seconds: number) => start + (offset - start) * curve((seconds * 1000) / duration)
    return this.run({ position, isDone }, offset)
  }

  /** Catches a moving scroller, which goes on only with a drag or `settle`. */
  hold(): void {
    this.halt()
  }

  get isHeld(): boolean {
    return this.scrolling && !this.dragged && !this.finish
  }

  beginDrag(): void {
    this.halt()
    this.dragged = true
    this.begin(true)
  }

  /** Follows a finger, the heavier the further beyond the range. A drag that something took over does nothing. */
  dragBy(distance: number): void {
    if (!this.dragged) return
    const beyond = this.place - clamp(this.place, this.min, this.max)
    const share = beyond * distance > 0 ? Math.min(Math.abs(beyond) / this.viewport, 1) : undefined
    this.scrollTo(this.place + distance * (share === undefined ? 1 : 0.52 * (1 - share) ** 2))
  }

  /** Lets go of a drag at a velocity in pixels per second. */
  endDrag(velocity: number): void {
    if (this.dragged) void this.settle(velocity)
  }

  /** Flings on, snaps, or springs back into the range. */
  settle(velocity = 0): Promise<boolean> {
    const from = this.place
    const edge = clamp(from, this.min, this.max)
    if (edge !== from) return this.run(spring(from, edge, velocity), edge)

    const isFling = Math.abs(velocity) > restSpeed
    const end = isFling ? projectedEnd(from, velocity) : from
    const limit = clamp(end, this.min, this.max)
    if (isFling && (limit === this.min || limit === this.max)) {
      return this.run(limit === from ? spring(from, limit, velocity) : bounce(from, limit, velocity), limit)
    }
    const target = clamp(this.snapTarget?.(end, velocity, from) ?? end, this.min, this.max)
    const isAhead = (target - from) * velocity > 0
    return this.run(isFling && isAhead ? friction(from, target, velocity) : spring(from, target, 0), target)
  }

  private run(motion: Simulation, target: number): Promise<boolean> {
    this.halt()
    if (target !== this.place || !motion.isDone(0)) this.begin(false)
    if (motion.isDone(0)) {
      this.scrollTo(target)
      this.end()
      return Promise.resolve(true)
    }
    const { promise, resolve } = Promise.withResolvers<boolean>()
    this.finish = resolve
    this.target = target
    this.loop.run((elapsed) => {
      const isDone = motion.isDone(elapsed / 1000)
      if (isDone) this.finish = this.target = undefined
      this.scrollTo(isDone ? target : motion.position(elapsed / 1000))
      if (!isDone) return true
      this.end()
      resolve(true)
      return false
    })
    return promise
  }

  private halt(): void {
    this.dragged = false
    this.loop.stop()
    const { finish } = this
    this.finish = this.target = undefined
    finish?.(false)
  }

  private begin(isDrag: boolean): void {
    if (this.scrolling && !isDrag) return
    this.scrolling = true
    this.starts.call({ isDrag })
  }

  private end(): void {
    if (!this.scrolling) return
    this.scrolling = false
    this.ends.call()
  }

  private scrollTo(offset: number): void {
    if (offset === this.place) return
    this.place = offset
    this.changes.call(offset)
  }
}
