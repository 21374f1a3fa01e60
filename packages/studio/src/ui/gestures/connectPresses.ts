import { displayClock, type FrameClock } from '../motion/FrameClock.ts'
import { BlindPresses } from './BlindPresses.ts'

/** What answers a press, also where a library makes a control of some other element. */
const pressable = [
  ...['a[href]', 'button', 'input', 'label', 'summary', 'textarea'],
  ...['button', 'checkbox', 'option', 'radio', 'switch', 'tab'].map((role) => `[role=${role}]`),
  '[role^=menuitem]',
].join()

const controlAt = (target: EventTarget | null) =>
  (target instanceof Element && target.closest<HTMLElement>(pressable)) || undefined

/** How far a finger may stray and still press, in pixels. */
const slop = 16
/** A longer press may be something else to the browser, in milliseconds. */
const quickPress = 300

interface Finger {
  readonly control: HTMLElement
  readonly x: number
  readonly y: number
  readonly time: number
}

/** Does what the browser does for a single quick finger. */
function press(control: HTMLElement, { clientX, clientY }: Touch): void {
  const about = { bubbles: true, cancelable: true, composed: true, detail: 1, pointerType: 'touch' }
  const fire = (type: string) =>
    control.dispatchEvent(new PointerEvent(type, { ...about, clientX, clientY, view: window }))
  if (fire('mousedown')) control.focus({ preventScroll: true, focusVisible: false })
  fire('mouseup')
  fire('click')
}

/**
 * Lets every finger press what it lands on: browsers make a click only of a finger that is alone and quick.
 * What a finger presses has `data-pressed`, from the frame of the touch on. Whoever wants a finger for something
 * else stops its `touchstart`, sends a `pointercancel` to where it is, or prevents the default of its `touchend`.
 * Answers how to stop.
 */
export function connectPresses(clock: FrameClock = displayClock): () => void {
  const connection = new AbortController()
  const { signal } = connection
  const blindPresses = new BlindPresses(controlAt, clock)
  blindPresses.connect(signal)
  const fingers = new Map<number, Finger>()
  let isAlone = true

  const forget = (id: number) => {
    const finger = fingers.get(id)
    fingers.delete(id)
    delete finger?.control.dataset.pressed
    return finger
  }

  const land = ({ touches, changedTouches, timeStamp: time }: TouchEvent) => {
    isAlone = touches.length === 1
    // A finger that lifts from an element that is gone does so unheard.
    const present = Array.from(touches, (touch) => touch.identifier)
    for (const id of fingers.keys()) if (!present.includes(id)) forget(id)

    for (const { identifier, target, clientX: x, clientY: y } of changedTouches) {
      const control = controlAt(target)
      // Two fingers on one control press it once.
      if (!control || control.matches(':disabled, [data-pressed]') || blindPresses.has(control)) continue
      control.dataset.pressed = ''
      fingers.set(identifier, { control, x, y, time })
    }
  }

  const move = ({ changedTouches }: TouchEvent) => {
    for (const { identifier, clientX, clientY } of changedTouches) {
      const finger = fingers.get(identifier)
      if (finger && Math.hypot(clientX - finger.x, clientY - finger.y) > slop) forget(identifier)
    }
  }

  const lift = (event: TouchEvent) => {
    const isPrevented = event.defaultPrevented
    for (const touch of event.changedTouches) {
      const finger = forget(touch.identifier)
      if (!finger || isPrevented) continue
      const { control, time } = finger
      // A long press on a text belongs to the text.
      const isQuick = event.timeStamp - time < quickPress || control.matches('input, textarea')
      if (isAlone && isQuick) continue
      if (event.cancelable) event.preventDefault()
      if (control.contains(document.elementFromPoint(touch.clientX, touch.clientY))) press(control, touch)
    }
  }

  const cancel = ({ target }: Event) => {
    for (const [id, { control }] of fingers) if (control.contains(target as Element)) forget(id)
  }

  window.addEventListener('touchstart', land, { signal, passive: true })
  window.addEventListener('touchmove', move, { signal, capture: true, passive: true })
  window.addEventListener('touchend', lift, { signal })
  window.addEventListener('touchcancel', cancel, { signal })
  window.addEventListener('pointercancel', cancel, { signal })
  return () => connection.abort()
}
