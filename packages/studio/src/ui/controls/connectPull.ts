import { clamp } from '@quavella/qutils/numbers'
import { heavyImpact } from '../gestures/haptics.ts'

/** How far a finger pulls until letting go counts, in pixels. */
const armedDistance = 75

const isAtTop = (touched: EventTarget | null, frame: Element) => {
  for (
    let element = touched as Element | null;
    element && element !== frame;
    element = element.parentElement
  ) {
    if (element.scrollTop > 0) return false
  }
  return true
}

/**
 * Lets a finger pull down a list that stands at its beginning. `show` gets the progress, 1 when armed,
 * and the milliseconds to take for it. Answers how to stop.
 */
export function connectPull(
  frame: HTMLElement,
  show: (progress: number, duration: number) => void,
  onRefresh: () => Promise<unknown>,
): () => void {
  let start: Touch | undefined
  let progress = 0
  let isRefreshing = false

  const move = (next: number, duration: number) => {
    progress = next
    show(next, duration)
  }

  const pull = (event: TouchEvent) => {
    const [touch] = event.touches
    if (!start || !touch) return
    const distance = touch.clientY - start.clientY
    // The first move decides whether the browser scrolls or the finger pulls.
    if (progress === 0 && distance <= Math.abs(touch.clientX - start.clientX)) {
      start = undefined
      return
    }
    event.preventDefault()
    const next = clamp(distance / armedDistance, 0.01, 1.5)
    if (progress < 1 && next >= 1) heavyImpact()
    move(next, 0)
  }

  const cancel = () => {
    if (start) move(0, 300)
    start = undefined
  }

  const begin = ({ touches, target }: TouchEvent) => {
    // A second finger ends the pull of the first.
    cancel()
    if (!isRefreshing && touches.length === 1 && isAtTop(target, frame)) start = touches[0]
  }

  const letGo = async () => {
    if (progress < 1 || !start) return cancel()
    start = undefined
    isRefreshing = true
    move(1, 150)
    try {
      await onRefresh()
    } finally {
      isRefreshing = false
      move(0, 100)
    }
  }

  const listening = new AbortController()
  const { signal } = listening
  frame.addEventListener('touchstart', begin, { signal, passive: true })
  frame.addEventListener('touchmove', pull, { signal, passive: false })
  frame.addEventListener('touchend', letGo, { signal })
  frame.addEventListener('touchcancel', cancel, { signal })
  return () => listening.abort()
}
