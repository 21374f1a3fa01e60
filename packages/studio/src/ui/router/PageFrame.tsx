import { breathe } from '@quavella/qutils/breathe'
import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { coverPlace } from '../gestures/coverPlace.ts'
import { keepFocus } from './keepFocus.ts'
import styles from './PageFrame.module.css'
import { OnTopContext } from './useRouter.ts'

const appName = document.title

/** Milliseconds in which nobody can have found a control on a page that they have just begun to see. */
const glance = 250

/**
 * Names the window after the page's heading, whatever that says just now. Until there is one the page holds the focus,
 * which then goes on to the heading: so screen readers say where one is.
 */
function followHeading(page: HTMLElement): () => void {
  const follow = () => {
    const heading = page.querySelector('h1')
    if (!heading) return
    const title = `${heading.textContent} – ${appName}`
    if (document.title !== title) document.title = title
    if (document.activeElement !== page) return
    heading.tabIndex = -1
    heading.focus({ preventScroll: true })
  }
  document.title = appName
  follow()
  const changes = new MutationObserver(follow)
  changes.observe(page, { characterData: true, childList: true, subtree: true })
  return () => changes.disconnect()
}

function takeFocus(page: HTMLElement, lastFocused: HTMLElement | null): void {
  const hasFocus = () => page.contains(document.activeElement)
  // In a text field it would bring up the keyboard of a phone.
  if (!hasFocus() && !lastFocused?.matches('input, textarea')) lastFocused?.focus({ preventScroll: true })
  if (!hasFocus()) page.focus({ preventScroll: true })
}

/** The next one of quick taps is still meant for the page that goes. */
function coverNextPage(): void {
  if (!navigator.userActivation.isActive) return
  const place = new DOMRect(0, 0, innerWidth, innerHeight)
  void coverPlace(place, new Promise(requestAnimationFrame), glance)
}

/** Holds one of the open pages. Whoever comes back to it finds the focus where they left it. */
export function PageFrame({ isOnTop, children }: { isOnTop: boolean; children: ReactNode }) {
  const frame = useRef<HTMLDivElement>(null)
  const lastFocused = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    const page = frame.current
    if (!isOnTop || !page) return
    let stops: (() => void)[] | undefined
    let isLeft = false
    // For the focus all of a new page is laid out, which took a while to make.
    void breathe().then(() => {
      if (isLeft) return
      takeFocus(page, lastFocused.current)
      stops = [followHeading(page), keepFocus(page)]
    })
    return () => {
      isLeft = true
      coverNextPage()
      if (!stops) return
      for (const stop of stops) stop()
      lastFocused.current = page.contains(document.activeElement)
        ? (document.activeElement as HTMLElement)
        : null
    }
  }, [isOnTop])
  return (
    <div ref={frame} className={styles.page} hidden={!isOnTop} tabIndex={-1}>
      <OnTopContext value={isOnTop}>{children}</OnTopContext>
    </div>
  )
}
