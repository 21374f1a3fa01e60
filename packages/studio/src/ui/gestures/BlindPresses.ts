import type { FrameClock } from '../motion/FrameClock.ts'
import { FrameLoop } from '../motion/FrameLoop.ts'

/** Milliseconds in which nobody can have seen what has just come under their finger. */
export const reaction = 400

interface Press {
  readonly pointerType: string
  readonly control: HTMLElement | undefined
  readonly x: number
  readonly y: number
}

type ControlAt = (target: EventTarget | null) => HTMLElement | undefined

/**
 * Of quick taps, all are meant for what the first one has taken away. The others must not press what has come
 * in its place: a control that lies where another press ended a moment ago. Nor may a tap on something else: its click
 * looks for a target only after the finger has lifted, and may find one that the tap has brought there, or that slides by.
 */
export class BlindPresses {
  private readonly controlAt: ControlAt
  private readonly fingers = new Map<number, HTMLElement | undefined>()
  private readonly unseen = new WeakSet<HTMLElement>()
  private readonly frames: FrameLoop
  /** Until people have seen what came of it. */
  private last: Press | undefined

  constructor(controlAt: ControlAt, clock: FrameClock) {
    this.controlAt = controlAt
    this.frames = new FrameLoop(clock)
  }

  /** Before anything else hears of the presses. */
  connect(signal: AbortSignal): void {
    const options = { signal, capture: true }
    window.addEventListener('pointerdown', (event) => this.begin(event), options)
    window.addEventListener('pointerup', (event) => this.end(event), options)
    window.addEventListener('pointercancel', ({ pointerId }) => this.fingers.delete(pointerId), options)
    for (const type of ['mousedown', 'mouseup', 'click'] as const) {
      window.addEventListener(type, (event) => this.stop(event), options)
    }
  }

  /** Whether the finger on the control can't have seen it. */
  has(control: HTMLElement): boolean {
    return this.unseen.has(control)
  }

  private begin({ target, pointerId }: PointerEvent): void {
    const control = this.controlAt(target)
    this.fingers.set(pointerId, control)
    if (!control) return
    if (this.hasJustCome(control)) this.unseen.add(control)
    else this.unseen.delete(control)
  }

  private end({ pointerId, pointerType, clientX: x, clientY: y }: PointerEvent): void {
    const control = this.fingers.get(pointerId)
    this.fingers.delete(pointerId)
    // Who taps on and on has still not seen what the first tap brought.
    if (control && this.has(control)) return
    this.last = { pointerType, control, x, y }
    this.frames.wait(reaction, () => {
      this.last = undefined
    })
  }

  private hasJustCome(control: HTMLElement): boolean {
    const { last } = this
    if (!last || last.control === control) return false
    const { left, right, top, bottom } = control.getBoundingClientRect()
    return last.x >= left && last.x <= right && last.y >= top && last.y <= bottom
  }

  /** A mouse clicks only what it has also pressed. */
  private isStray(control: HTMLElement): boolean {
    const { control: pressed, pointerType } = this.last ?? {}
    // A label presses what belongs to it.
    const isMeant = pressed?.contains(control) || pressed instanceof HTMLLabelElement
    return !isMeant && pointerType !== 'mouse' && this.hasJustCome(control)
  }

  private stop(event: MouseEvent): void {
    const control = this.controlAt(event.target)
    const isOfKeyboard = event.detail === 0
    if (!control || isOfKeyboard) return
    if (!this.has(control) && !this.isStray(control)) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
}
