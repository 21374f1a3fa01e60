import type { Gestures, PointerInput } from './Gestures.ts'
import { takeDrags } from './takeDrags.ts'

const touchActions = { x: 'pan-y', y: 'pan-x', both: 'none' }

const read = ({ pointerId, clientX, clientY, timeStamp }: PointerEvent): PointerInput => ({
  id: pointerId,
  x: clientX,
  y: clientY,
  time: timeStamp,
})

/** The end of a drag or a long press also counts as a click on whatever lies there by now. */
function swallowClick(): void {
  const events = new AbortController()
  const options = { capture: true, once: true, signal: events.signal }
  // The click of a finger comes later, but not after this.
  const swallow = (event: TouchEvent) => {
    // A finger that scrolled makes no click.
    if (event.cancelable) event.preventDefault()
  }
  window.addEventListener('touchend', swallow, { ...options, passive: false })
  window.addEventListener(
    'click',
    (event) => {
      event.preventDefault()
      event.stopPropagation()
    },
    options,
  )
  setTimeout(() => events.abort())
}

/** Feeds an element's pointers to its gestures. Answers how to stop. */
export function connectGestures(element: HTMLElement, gestures: Gestures): () => void {
  const connection = new AbortController()
  let following = new AbortController()
  const { style } = element
  const touchAction = touchActions[gestures.axis]
  // Other gestures on the same element may want the other axis.
  style.touchAction = style.touchAction && style.touchAction !== touchAction ? 'none' : touchAction

  const follow = (pointer: number) => {
    following.abort()
    following = new AbortController()
    const { signal } = following
    // On the window, since a mouse can leave the element before it counts as dragging.
    window.addEventListener(
      'pointermove',
      (event) => {
        const wasDragging = gestures.isDragging
        gestures.move(read(event))
        if (gestures.isDragging && !wasDragging) element.setPointerCapture(pointer)
      },
      { signal },
    )
    window.addEventListener(
      'pointerup',
      (event) => {
        if (event.pointerId !== pointer) return
        following.abort()
        if (gestures.hasActed) swallowClick()
        gestures.up(read(event))
      },
      { signal },
    )
    window.addEventListener(
      'pointercancel',
      (event) => {
        if (event.pointerId !== pointer) return
        following.abort()
        gestures.cancel(pointer)
      },
      { signal },
    )
  }

  element.addEventListener(
    'pointerdown',
    (event) => {
      if (event.button !== 0 || gestures.isDown) return
      follow(event.pointerId)
      gestures.down(read(event))
    },
    { signal: connection.signal },
  )
  takeDrags(element, () => gestures.isDragging, connection.signal)
  return () => {
    connection.abort()
    following.abort()
    gestures.leave()
  }
}
