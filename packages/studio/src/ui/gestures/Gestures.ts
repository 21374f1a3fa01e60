import { displayClock, type FrameClock } from '../motion/FrameClock.ts'
import { FrameLoop } from '../motion/FrameLoop.ts'
import { VelocityTracker } from './VelocityTracker.ts'

export interface Point {
  readonly x: number
  readonly y: number
}

/** A pointer event, as far as gestures need it: `time` in milliseconds. */
export interface PointerInput extends Point {
  readonly id: number
  readonly time: number
}

export interface GestureHandlers {
  /** The finger lands; nothing is decided yet. */
  onDown?: ((point: Point) => void) | undefined
  /** The finger leaves without a drag, tap or long press having come of it. */
  onNothing?: (() => void) | undefined
  onTap?: ((point: Point) => void) | undefined
  /** The second of two quick taps, in place of `onTap`. */
  onDoubleTap?: ((point: Point) => void) | undefined
  /** The finger has rested for a moment. Answers whether it has pressed something by that: it may still drag. */
  onRest?: ((point: Point) => boolean) | undefined
  /** Answers whether anything has come of it: else the finger may still tap or drag. */
  onLongPress?: ((point: Point) => boolean) | undefined
  onDragStart?: ((point: Point) => void) | undefined
  /** What the finger has moved since the last call. */
  onDrag?: ((movement: Point, point: Point) => void) | undefined
  /** In pixels per second; a drag that the system cancels ends with 0. */
  onDragEnd?: ((velocity: Point) => void) | undefined
}

/** A drag along one axis leaves movements across it to others. */
export type DragAxis = 'x' | 'y' | 'both'

/** How far a finger moves before it counts as dragging, in pixels. */
const slop = 8
const restDelay = 100
const longPressDelay = 500
const doubleTapTime = 300
const doubleTapDistance = 40

const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)

type Phase = 'idle' | 'undecided' | 'pressed' | 'dragging' | 'pressedLong' | 'over'

/** Tells what one finger does: a tap, a double tap, a long press or a drag. Further fingers are ignored. */
export class Gestures {
  handlers: GestureHandlers
  readonly axis: DragAxis
  private phase: Phase = 'idle'
  private pointer: number | undefined
  private start: Point = { x: 0, y: 0 }
  private last: Point = this.start
  private lastTap: PointerInput | undefined
  private velocityX = new VelocityTracker()
  private velocityY = new VelocityTracker()
  /** With each frame, the page has heard of all that the finger did before. */
  private readonly rest: FrameLoop
  private longPress: ReturnType<typeof setTimeout> | undefined

  constructor(handlers: GestureHandlers, axis: DragAxis = 'both', clock: FrameClock = displayClock) {
    this.handlers = handlers
    this.axis = axis
    this.rest = new FrameLoop(clock)
  }

  get isDown(): boolean {
    return this.pointer !== undefined
  }

  get isDragging(): boolean {
    return this.phase === 'dragging'
  }

  /** Whether something has come of the finger, so that it presses nothing when it leaves. */
  get hasActed(): boolean {
    return this.isDragging || this.phase === 'pressed' || this.phase === 'pressedLong'
  }

  down(input: PointerInput): void {
    if (this.isDown) return
    this.pointer = input.id
    this.phase = 'undecided'
    this.start = this.last = input
    this.velocityX = new VelocityTracker()
    this.velocityY = new VelocityTracker()
    this.track(input)
    this.handlers.onDown?.(input)
    if (this.handlers.onRest) this.rest.wait(restDelay, () => this.press())
    if (this.handlers.onLongPress) this.longPress = setTimeout(() => this.pressLong(), longPressDelay)
  }

  move(input: PointerInput): void {
    if (input.id !== this.pointer) return
    this.track(input)
    if (this.phase === 'undecided' || this.phase === 'pressed') this.decide(input)
    if (this.phase !== 'dragging') return
    const movement = { x: input.x - this.last.x, y: input.y - this.last.y }
    this.last = input
    this.handlers.onDrag?.(movement, input)
  }

  up(input: PointerInput): void {
    if (input.id !== this.pointer) return
    const phase = this.leave()
    if (phase === 'dragging') {
      const { time } = input
      this.handlers.onDragEnd?.({ x: this.velocityX.velocityAt(time), y: this.velocityY.velocityAt(time) })
    } else if (phase === 'undecided' && distance(input, this.start) <= slop) this.tap(input)
    else this.handlers.onNothing?.()
  }

  /** The system, or another gesture, takes the pointer away. */
  cancel(id: number): void {
    if (id !== this.pointer) return
    if (this.leave() === 'dragging') this.handlers.onDragEnd?.({ x: 0, y: 0 })
    else this.handlers.onNothing?.()
  }

  private decide(input: PointerInput): void {
    const [x, y] = [input.x - this.start.x, input.y - this.start.y]
    const way = Math.hypot(x, y)
    if (way <= slop) return
    this.stopWaiting()
    const isAlong =
      this.axis === 'both' || (this.axis === 'x' ? Math.abs(x) >= Math.abs(y) : Math.abs(y) >= Math.abs(x))
    this.phase = isAlong && this.handlers.onDrag ? 'dragging' : 'over'
    if (this.phase !== 'dragging') return
    // Content follows from where the drag was decided, without a jump.
    this.last = { x: this.start.x + (x * slop) / way, y: this.start.y + (y * slop) / way }
    this.handlers.onDragStart?.(input)
  }

  private tap(input: PointerInput): void {
    const { lastTap } = this
    const { onTap, onDoubleTap } = this.handlers
    const isDouble =
      onDoubleTap &&
      lastTap &&
      input.time - lastTap.time < doubleTapTime &&
      distance(input, lastTap) < doubleTapDistance
    this.lastTap = isDouble ? undefined : input
    if (isDouble) onDoubleTap(input)
    else onTap?.(input)
  }

  private press(): void {
    if (this.handlers.onRest?.(this.start)) this.phase = 'pressed'
  }

  private pressLong(): void {
    if (this.handlers.onLongPress?.(this.start)) this.phase = 'pressedLong'
  }

  /** Forgets the finger without a word to the handlers. */
  leave(): Phase {
    this.stopWaiting()
    const { phase } = this
    this.phase = 'idle'
    this.pointer = undefined
    return phase
  }

  private stopWaiting(): void {
    this.rest.stop()
    clearTimeout(this.longPress)
  }

  private track(input: PointerInput): void {
    this.velocityX.add(input.time, input.x)
    this.velocityY.add(input.time, input.y)
  }
}
