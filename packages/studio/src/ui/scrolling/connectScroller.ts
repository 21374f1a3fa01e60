import { clamp } from '@quavella/qutils/numbers'
import { connectGestures } from '../gestures/connectGestures.ts'
import { Gestures, type Point } from '../gestures/Gestures.ts'
import type { Scroller } from './Scroller.ts'

interface ScrollerInput {
  axis?: 'x' | 'y'
  /** The mouse wheel has one axis on most mice: take either, where nothing else scrolls. */
  takesEveryWheel?: boolean
  /** Not for a tap that stops a moving scroller. */
  onTap?: (point: Point) => void
  onDoubleTap?: (point: Point) => void
}

/** A wheel or trackpad says nothing when it stops. */
const wheelPause = 150
const wheelLine = 16

/** Lets fingers, pens, mice, wheels and trackpads move a scroller. Answers how to stop. */
export function connectScroller(
  element: HTMLElement,
  scroller: Scroller,
  { axis = 'x', takesEveryWheel = false, onTap, onDoubleTap }: ScrollerInput = {},
): () => void {
  const letGo = () => {
    if (scroller.isHeld) void scroller.settle()
  }
  let quiet: ReturnType<typeof setTimeout> | undefined
  const forgetWheel = () => {
    clearTimeout(quiet)
    quiet = undefined
  }
  const gestures = new Gestures(
    {
      onDown() {
        forgetWheel()
        scroller.hold()
      },
      onNothing: letGo,
      onTap(point) {
        if (scroller.isHeld) letGo()
        else onTap?.(point)
      },
      onDoubleTap(point) {
        onDoubleTap?.(point)
        letGo()
      },
      onDragStart: () => scroller.beginDrag(),
      onDrag: (movement) => scroller.dragBy(-movement[axis]),
      onDragEnd: (velocity) => scroller.endDrag(-velocity[axis]),
    },
    axis,
  )
  const disconnect = connectGestures(element, gestures)

  const turn = (event: WheelEvent) => {
    const { deltaX, deltaY, deltaMode, ctrlKey } = event
    const isAlong = Math.abs(deltaX) > Math.abs(deltaY) === (axis === 'x')
    // With the control key it is a pinch.
    if (ctrlKey || !(isAlong || takesEveryWheel)) return
    event.preventDefault()
    // A finger that holds the content has it to itself.
    if (gestures.isDown) return
    const delta = Math.abs(deltaX) > Math.abs(deltaY) ? deltaX : deltaY
    if (quiet === undefined) scroller.beginDrag()
    forgetWheel()
    quiet = setTimeout(() => {
      quiet = undefined
      scroller.endDrag(0)
    }, wheelPause)
    const target = scroller.offset + delta * (deltaMode === WheelEvent.DOM_DELTA_PIXEL ? 1 : wheelLine)
    scroller.dragBy(clamp(target, scroller.min, scroller.max) - scroller.offset)
  }
  element.addEventListener('wheel', turn, { passive: false })
  scroller.isAttached = true

  return () => {
    scroller.isAttached = false
    element.removeEventListener('wheel', turn)
    forgetWheel()
    disconnect()
    // Ends a movement that nobody can end any more.
    scroller.jumpTo(scroller.offset)
  }
}
