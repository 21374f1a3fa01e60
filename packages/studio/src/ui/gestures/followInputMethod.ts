const isText = (target: EventTarget | null) =>
  target instanceof Element && target.matches('input, textarea, [contenteditable]')

/**
 * Marks the page as `data-touched` while people work with fingers or a mouse, who need no ring around what has the
 * focus. The browser can't tell when the app moves the focus, or when they have typed a text before. Answers how to stop.
 */
export function followInputMethod(): () => void {
  const connection = new AbortController()
  const options = { capture: true, signal: connection.signal }
  const mark = (isTouched: boolean) => document.documentElement.toggleAttribute('data-touched', isTouched)
  window.addEventListener('pointerdown', () => mark(true), options)
  window.addEventListener(
    'keydown',
    ({ key, target }) => {
      if (key === 'Tab' || !isText(target)) mark(false)
    },
    options,
  )
  return () => connection.abort()
}
