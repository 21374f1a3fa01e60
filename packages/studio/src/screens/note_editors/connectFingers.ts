import type { Point } from '../../ui/gestures/Gestures.ts'

export interface Finger extends Point {
  readonly id: number
  /** Only such a finger can scroll; a mouse can't. */
  readonly isTouch: boolean
  /** When it did this, in milliseconds since the epoch. A busy page hears of it later. */
  readonly time: number
}

/** What any number of fingers do on a surface that has places for them, such as keys or steps. */
export interface Fingers<Place> {
  down(finger: Finger, place: Place): void
  /** `findPlace` tells what lies under the finger by now. */
  move(finger: Finger, findPlace: () => Place | undefined): void
  up(id: number): void
  /** The finger goes without a tap: it scrolls, or the system takes it away. */
  leave(id: number): void
  leaveAll(): void
}

/** How long after its last movement a scrolling surface is caught by a finger, and not played, in milliseconds. */
const catching = 80

/** Lets fingers play a surface, which may scroll by itself. Answers how to stop. */
export function connectFingers<Place>(
  surface: HTMLElement,
  fingers: Fingers<Place>,
  placeOf: (event: PointerEvent) => Place | undefined,
): () => void {
  const connection = new AbortController()
  const { signal } = connection
  const read = ({ pointerId, pointerType, clientX, clientY, timeStamp }: PointerEvent): Finger => ({
    id: pointerId,
    x: clientX,
    y: clientY,
    isTouch: pointerType === 'touch',
    time: Date.now() - (performance.now() - timeStamp),
  })
  // A finger that scrolls is taken away by the browser, and the surface may move on without it.
  let isFlung = false
  let lastScroll = 0
  surface.addEventListener('scroll', ({ timeStamp }) => (lastScroll = timeStamp), { signal, passive: true })
  surface.addEventListener(
    'pointerdown',
    (event) => {
      if (event.button !== 0) return
      const finger = read(event)
      // The first finger on the screen: whatever the others did, they are gone.
      if (finger.isTouch && event.isPrimary) fingers.leaveAll()
      const isCaught = isFlung && event.timeStamp - lastScroll < catching
      isFlung = false
      const place = isCaught ? undefined : placeOf(event)
      if (place !== undefined) fingers.down(finger, place)
    },
    { signal },
  )
  // On the window: what a finger came down on may go, and a mouse may leave the surface.
  window.addEventListener('pointermove', (event) => fingers.move(read(event), () => placeOf(event)), {
    signal,
  })
  window.addEventListener('pointerup', ({ pointerId }) => fingers.up(pointerId), { signal })
  window.addEventListener(
    'pointercancel',
    ({ pointerId }) => {
      fingers.leave(pointerId)
      isFlung = true
    },
    { signal },
  )
  // A long press is a long note.
  surface.addEventListener('contextmenu', (event) => event.preventDefault(), { signal })
  document.addEventListener('visibilitychange', () => document.hidden && fingers.leaveAll(), { signal })
  // A mouse may be let go in another window.
  window.addEventListener('blur', () => fingers.leaveAll(), { signal })
  return () => {
    connection.abort()
    fingers.leaveAll()
  }
}
