import { equals } from '@quavella/qutils/equals'
import { Listeners } from '@quavella/qutils/Listeners'
import { selectionClick } from '../gestures/haptics.ts'
import { linear } from '../motion/curves.ts'
import { displayClock, type FrameClock } from '../motion/FrameClock.ts'
import { Scroller } from '../scrolling/Scroller.ts'

/** Which value lies at which offset of a wheel. */
export interface WheelScale<Value> {
  /** The offset of the last value; the first has 0. */
  readonly extent: number
  offsetOf(value: Value): number
  valueAt(offset: number): Value
  /** The value so many steps further on, at most the last one. */
  step(value: Value, steps: number): Value
  /** Whether the device clicks when one value follows the other. */
  clicks(from: Value, to: Value): boolean
  /** Rests only on values, not between them. */
  readonly snaps: boolean
  /** Reports the value a last time when it comes to rest. */
  readonly reportsRest: boolean
}

export interface WheelOwner<Value> {
  /** Hears of every value that passes the middle. */
  onChanged: (value: Value) => void
  /** Hears of the value that a gesture of the user ended with. */
  onChangeEnd?: ((value: Value) => void) | undefined
}

const turnDuration = 200

/** The value under the middle of a strip that the user turns. */
export class Wheel<Value> {
  readonly scroller: Scroller
  scale: WheelScale<Value>
  owner: WheelOwner<Value>
  private readonly changes = new Listeners<Value>()
  private current: Value
  private given: Value
  private isUsers = false
  /** The wheel moves to a value that the owner gave, so there is nothing to tell the owner. */
  private obeys = false

  constructor(
    value: Value,
    scale: WheelScale<Value>,
    owner: WheelOwner<Value>,
    clock: FrameClock = displayClock,
  ) {
    this.scale = scale
    this.owner = owner
    this.current = this.given = value
    this.scroller = new Scroller({ clock })
    this.scroller.snapTarget = (end) => (this.scale.snaps ? this.offsetNear(end) : end)
    this.scroller.jumpTo(scale.offsetOf(value))
    this.scroller.onStart(({ isDrag }) => {
      if (!isDrag) return
      this.isUsers = true
      this.obeys = false
    })
    this.scroller.onChange((offset) => this.report(this.scale.valueAt(offset)))
    this.scroller.onEnd(() => this.rest())
  }

  get value(): Value {
    return this.current
  }

  /** Calls back for every new value, whoever chose it. Answers how to stop. */
  onValue(listener: (value: Value) => void): () => void {
    return this.changes.add(listener)
  }

  /** Another range or list of values: the present one keeps its place under the middle. */
  rescale(scale: WheelScale<Value>): void {
    const isMoved = scale.offsetOf(this.current) !== this.scale.offsetOf(this.current)
    this.scale = scale
    if (isMoved && !this.scroller.isScrolling) this.place(this.current)
  }

  /** Turns to a new value of the owner, unless the user is turning the wheel. */
  follow(value: Value): void {
    const isNew = !equals(value, this.given) && !equals(value, this.current)
    this.given = value
    if (!isNew || (this.scroller.isScrolling && !this.obeys)) return
    this.choose(value)
    this.obeys = true
    this.turnTo(value)
    this.obeys = this.scroller.isScrolling
  }

  /** Turns to a value that the user tapped. */
  tap(value: Value): void {
    this.isUsers = true
    this.turnTo(value)
    this.isUsers &&= this.scroller.isScrolling
  }

  reset(value: Value): void {
    this.obeys = false
    this.choose(value)
    this.turnTo(value)
    this.isUsers = false
    this.owner.onChangeEnd?.(value)
  }

  /** Takes the value that it is turning to, without waiting until it is there. */
  takeDestination(): void {
    const { destination, offset } = this.scroller
    if (destination === offset) return
    this.report(this.scale.valueAt(destination))
    this.obeys = true
    if (this.isUsers) this.owner.onChangeEnd?.(this.current)
    this.isUsers = false
  }

  /** Moves on by keyboard: each press is a whole gesture. */
  step(steps: number): void {
    const value = this.scale.step(this.current, steps)
    if (equals(value, this.current)) return
    this.place(value)
    this.owner.onChanged(value)
    this.owner.onChangeEnd?.(value)
  }

  private offsetNear = (offset: number) => this.scale.offsetOf(this.scale.valueAt(offset))

  private turnTo(value: Value): void {
    void this.scroller.animateTo(this.scale.offsetOf(value), turnDuration, linear)
  }

  private place(value: Value): void {
    this.choose(value)
    this.obeys = true
    this.scroller.jumpTo(this.scale.offsetOf(value))
    this.obeys = false
    this.isUsers = false
  }

  private report(value: Value): void {
    if (this.obeys || equals(value, this.current)) return
    const clicks = this.scale.clicks(this.current, value)
    this.choose(value)
    if (clicks) selectionClick()
    this.owner.onChanged(value)
  }

  private choose(value: Value): void {
    if (equals(value, this.current)) return
    this.current = value
    this.changes.call(value)
  }

  private rest(): void {
    const { current, scale, scroller, owner } = this
    const isInPlace = Math.abs(scale.offsetOf(current) - scroller.offset) < 0.01
    if (!isInPlace && (scale.snaps || this.obeys)) {
      this.turnTo(current)
      return
    }
    if (this.obeys) {
      this.obeys = false
      return
    }
    if (scale.reportsRest) owner.onChanged(current)
    if (!this.isUsers) return
    this.isUsers = false
    owner.onChangeEnd?.(current)
  }
}
