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

/** Keys that press what has the focus. Each is a finger of its own. */
const pressingKeys: Record<string, number> = { ' ': -1, Enter: -2 }
/** How long a screen reader presses, in milliseconds. */
const spokenPress = 250

/** How long after its last movement a scrolling surface is caught by a finger, and not played, in milliseconds. */
const catching = 80

type PlaceOf<Place> = (event: MouseEvent | KeyboardEvent) => Place | undefined

/**
 * Lets fingers play a surface, which may scroll by itself, and keyboards and screen readers what has the focus on it.
 * Answers how to stop.
 */
export function connectFingers<Place>(
  surface: HTMLElement,
  fingers: Fingers<Place>,
  placeOf: PlaceOf<Place>,
): () => void {
  const connection = new AbortController()
  const { signal } = connection
  connectPointers(surface, fingers, placeOf, signal)
  const press = (id: number, event: MouseEvent | KeyboardEvent) => {
    const place = placeOf(event)
    if (place === undefined) return false
    fingers.down({ id, x: 0, y: 0, isTouch: false, time: timeOf(event) }, place)
    return true
  }
  const lift = (id: number) => fingers.up(id)
  connectKeyboard(surface, press, lift, signal)
  connectScreenReader(surface, press, lift, signal)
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

const timeOf = ({ timeStamp }: Event): number => Date.now() - (performance.now() - timeStamp)

const read = (event: PointerEvent): Finger => ({
  id: event.pointerId,
  x: event.clientX,
  y: event.clientY,
  isTouch: event.pointerType === 'touch',
  time: timeOf(event),
})

function connectPointers<Place>(
  surface: HTMLElement,
  fingers: Fingers<Place>,
  placeOf: PlaceOf<Place>,
  signal: AbortSignal,
): void {
  // A finger that scrolls is taken away by the browser, and the surface may move on without it.
  let isFlung = false
  let lastScroll = 0
  surface.addEventListener('scroll', ({ timeStamp }) => (lastScroll = timeStamp), { signal, passive: true })
  const down = (event: PointerEvent) => {
    if (event.button !== 0) return
    const finger = read(event)
    // The first finger on the screen: whatever the others did, they are gone.
    if (finger.isTouch && event.isPrimary) fingers.leaveAll()
    const isCaught = isFlung && event.timeStamp - lastScroll < catching
    isFlung = false
    const place = isCaught ? undefined : placeOf(event)
    if (place !== undefined) fingers.down(finger, place)
  }
  const move = (event: PointerEvent) => fingers.move(read(event), () => placeOf(event))
  const cancel = ({ pointerId }: PointerEvent) => {
    fingers.leave(pointerId)
    isFlung = true
  }
  surface.addEventListener('pointerdown', down, { signal })
  // On the window: what a finger came down on may go, and a mouse may leave the surface.
  window.addEventListener('pointermove', move, { signal })
  window.addEventListener('pointerup', ({ pointerId }) => fingers.up(pointerId), { signal })
  window.addEventListener('pointercancel', cancel, { signal })
}

/** Plays what has the focus, as a finger with this id. Answers whether there is anything to play. */
type PressFocused = (id: number, event: MouseEvent | KeyboardEvent) => boolean
type Lift = (id: number) => void

function connectKeyboard(surface: HTMLElement, press: PressFocused, lift: Lift, signal: AbortSignal): void {
  const pressed = new Set<number>()
  const keyDown = (event: KeyboardEvent) => {
    const id = pressingKeys[event.key]
    if (id === undefined) return
    if (!event.repeat) {
      pressed.delete(id)
      if (press(id, event)) pressed.add(id)
    }
    if (pressed.has(id)) event.preventDefault()
  }
  const keyUp = (event: KeyboardEvent) => {
    const id = pressingKeys[event.key]
    if (id === undefined || !pressed.delete(id)) return
    event.preventDefault()
    lift(id)
  }
  surface.addEventListener('keydown', keyDown, { signal })
  // On the window: the focus may have gone on.
  window.addEventListener('keyup', keyUp, { signal })
}

/** They click, and never say how long. */
function connectScreenReader(
  surface: HTMLElement,
  press: PressFocused,
  lift: Lift,
  signal: AbortSignal,
): void {
  let lastId = Math.min(...Object.values(pressingKeys))
  const click = (event: MouseEvent) => {
    // Fingers and mice have played already.
    if (event.detail > 0) return
    const id = --lastId
    if (press(id, event)) setTimeout(() => lift(id), spokenPress)
  }
  surface.addEventListener('click', click, { signal })
}
