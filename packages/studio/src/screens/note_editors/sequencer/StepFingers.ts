import type { Pitch } from '@quavella/qpitch/Pitch'
import type { Point, PointerInput } from '../../../ui/gestures/Gestures.ts'

/** What a finger finds on the step sequencer, and what it can do there. */
export interface StepPlace {
  /** Sounds while the finger rests. */
  readonly pitch: Pitch
  readonly tap?: () => void
  /** Follows a finger that goes sideways, to `x`. */
  readonly drag?: (x: number) => void
  readonly endDrag?: () => void
}

/** Lets a pitch be heard. Answers how to end it. */
export type StartSound = (pitch: Pitch) => () => void

interface Finger extends Point {
  readonly place: StepPlace
  phase: 'waiting' | 'resting' | 'dragging'
  patience?: ReturnType<typeof setTimeout>
  stopSound?: (() => void) | undefined
}

/** So long a finger may begin to scroll, in milliseconds. Nothing sounds before that is clear. */
const patience = 100
/** How far a finger strays without going anywhere, in pixels. */
const slop = 8

/** Any number of fingers that tap what they find or drag it sideways. */
export class StepFingers {
  private readonly startSound: StartSound
  private readonly fingers = new Map<number, Finger>()

  constructor(startSound: StartSound) {
    this.startSound = startSound
  }

  down({ id, x, y }: PointerInput, place: StepPlace, canScroll: boolean): void {
    this.leave(id)
    const finger: Finger = { place, x, y, phase: 'waiting' }
    this.fingers.set(id, finger)
    if (canScroll) finger.patience = setTimeout(() => this.rest(finger), patience)
    else this.rest(finger)
  }

  move({ id, x, y }: PointerInput): void {
    const finger = this.fingers.get(id)
    if (!finger) return
    const { place, phase } = finger
    if (phase !== 'dragging') {
      const [sideways, upright] = [Math.abs(x - finger.x), Math.abs(y - finger.y)]
      if (Math.hypot(sideways, upright) <= slop) return
      if (!place.drag || upright > sideways) {
        this.leave(id)
        return
      }
      this.silence(finger)
      finger.phase = 'dragging'
    }
    place.drag?.(x)
  }

  up(id: number): void {
    const finger = this.fingers.get(id)
    if (!finger) return
    if (finger.phase === 'waiting') this.rest(finger)
    if (finger.phase === 'resting') finger.place.tap?.()
    this.leave(id)
  }

  /** The finger goes without a tap: it scrolls, or the system takes it away. */
  leave(id: number): void {
    const finger = this.fingers.get(id)
    if (!finger) return
    this.fingers.delete(id)
    this.silence(finger)
    if (finger.phase === 'dragging') finger.place.endDrag?.()
  }

  leaveAll(): void {
    for (const id of this.fingers.keys()) this.leave(id)
  }

  private rest(finger: Finger): void {
    clearTimeout(finger.patience)
    finger.phase = 'resting'
    finger.stopSound = this.startSound(finger.place.pitch)
  }

  private silence(finger: Finger): void {
    clearTimeout(finger.patience)
    finger.stopSound?.()
    finger.stopSound = undefined
  }
}

/** How long after its last movement a scrolling grid is caught by a finger, and not tapped, in milliseconds. */
const catching = 80

/** Lets fingers play and write on a grid, which scrolls by itself. Answers how to stop. */
export function connectStepFingers(
  grid: HTMLElement,
  fingers: StepFingers,
  placeOf: (event: PointerEvent) => StepPlace | undefined,
): () => void {
  const connection = new AbortController()
  const { signal } = connection
  const read = ({ pointerId, clientX, clientY, timeStamp }: PointerEvent): PointerInput => ({
    id: pointerId,
    x: clientX,
    y: clientY,
    time: timeStamp,
  })
  // A finger that scrolls is taken away by the browser, and the grid may move on without it.
  let isFlung = false
  let lastScroll = 0
  grid.addEventListener('scroll', ({ timeStamp }) => (lastScroll = timeStamp), { signal, passive: true })
  grid.addEventListener(
    'pointerdown',
    (event) => {
      const isTouch = event.pointerType === 'touch'
      const place = event.button === 0 ? placeOf(event) : undefined
      const isCaught = isFlung && event.timeStamp - lastScroll < catching
      isFlung = false
      if (!place || isCaught) return
      // A key plays at once; what writes first waits whether the finger scrolls.
      fingers.down(read(event), place, isTouch && place.tap !== undefined)
    },
    { signal },
  )
  // On the window: what a finger came down on may go, and a mouse may leave the grid.
  window.addEventListener('pointermove', (event) => fingers.move(read(event)), { signal })
  window.addEventListener('pointerup', ({ pointerId }) => fingers.up(pointerId), { signal })
  window.addEventListener(
    'pointercancel',
    ({ pointerId }) => {
      fingers.leave(pointerId)
      isFlung = true
    },
    { signal },
  )
  grid.addEventListener('contextmenu', (event) => event.preventDefault(), { signal })
  document.addEventListener('visibilitychange', () => document.hidden && fingers.leaveAll(), { signal })
  // A mouse may be let go in another window.
  window.addEventListener('blur', () => fingers.leaveAll(), { signal })
  return () => {
    connection.abort()
    fingers.leaveAll()
  }
}
