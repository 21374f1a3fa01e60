/** A circle on the screen, in pixels. */
export interface Hole {
  readonly x: number
  readonly y: number
  readonly radius: number
}

const isInSquare = (hole: Hole | undefined, { clientX, clientY }: { clientX: number; clientY: number }) =>
  hole !== undefined && Math.max(Math.abs(clientX - hole.x), Math.abs(clientY - hole.y)) <= hole.radius

/** Keeps what lies under a hole from scrolling, while taps still reach it. Answers how to let go. */
export function catchDrags(holeNow: () => Hole | undefined): () => void {
  const caught = new Set<number>()
  const connection = new AbortController()
  // First on the window, before any control sees the movement.
  const options = { capture: true, passive: false, signal: connection.signal }
  let isTouchCaught = false

  window.addEventListener(
    'pointerdown',
    (event) => {
      if (isInSquare(holeNow(), event)) caught.add(event.pointerId)
      else caught.delete(event.pointerId)
    },
    options,
  )
  window.addEventListener(
    'pointermove',
    (event) => {
      if (event.buttons && caught.has(event.pointerId)) event.stopImmediatePropagation()
    },
    options,
  )
  window.addEventListener(
    'touchstart',
    ({ touches: [first] }) => {
      isTouchCaught = first !== undefined && isInSquare(holeNow(), first)
    },
    options,
  )
  window.addEventListener(
    'touchmove',
    (event) => {
      if (isTouchCaught && event.cancelable) event.preventDefault()
    },
    options,
  )
  window.addEventListener(
    'wheel',
    (event) => {
      if (!isInSquare(holeNow(), event)) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    options,
  )
  return () => connection.abort()
}
