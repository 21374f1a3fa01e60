/**
 * Tells the browser that the page itself follows the finger. Chromium would take a quick drag for a fling, also where
 * nothing scrolls, and the next tap, wherever that is, for one that stops it.
 */
export function takeDrags(element: HTMLElement, isDragged: () => boolean, signal: AbortSignal): void {
  const take = (event: TouchEvent) => {
    if (event.cancelable && isDragged()) event.preventDefault()
  }
  element.addEventListener('touchmove', take, { signal, passive: false })
}
