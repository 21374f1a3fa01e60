/*
 * Draws the engine's current step into the body: an optional dark barrier with a round hole, and a
 * tooltip with a caret. React renders only when the step changes. In between, a loop on the
 * display clock measures the target and writes positions straight to the elements, so the overlay
 * follows scrolling without rendering. The same loop keeps the hole up to date for catchDrags,
 * which stops drags that begin over it.
 */
import { useLayoutEffect, useRef, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { displayClock } from '../motion/FrameClock.ts'
import { catchDrags, type Hole } from './catchDrags.ts'
import styles from './TutorialOverlay.module.css'
import { measureTarget, type TutorialOverlayEngine } from './TutorialOverlayEngine.ts'
import type { TutorialStep } from './TutorialStep.ts'
import { caretWidth, tooltipLayout } from './tooltipLayout.ts'

/** Draws the step of an engine over the whole screen. */
export function TutorialOverlay({ engine }: { engine: TutorialOverlayEngine }) {
  const step = useSyncExternalStore(engine.subscribe, engine.read)
  return createPortal(
    // Always there, since screen readers speak only what changes in a region they know.
    <div role="status" className={styles.overlay} data-replaces={step?.replaces}>
      {step && <Step step={step} />}
    </div>,
    document.body,
  )
}

/**
 * Without an earlier rectangle the first comparison fails, so the first measurement is always
 * placed.
 */
const sameRect = (a: DOMRect | undefined, b: DOMRect) =>
  a?.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height

/** The rectangle without a circle. */
const holePath = (width: number, height: number, { x, y, radius }: Hole) =>
  `path(evenodd, "M0 0H${width}V${height}H0ZM${x - radius} ${y}a${radius} ${radius} 0 1 0 ${2 * radius} 0a${radius} ${radius} 0 1 0 ${-2 * radius} 0Z")`

/**
 * The longer side sets the radius: a target of 80 by 40 at (100, 200) gets a circle of radius 40
 * around (140, 220).
 */
const holeOver = ({ x, y, width, height }: DOMRect): Hole => ({
  x: x + width / 2,
  y: y + height / 2,
  radius: Math.max(width, height) / 2,
})

function Step({ step }: { step: TutorialStep }) {
  const { message, placement, showBarrier } = step
  const barrier = useRef<HTMLDivElement>(null)
  const tooltip = useRef<HTMLDivElement>(null)
  const caret = useRef<SVGSVGElement>(null)
  const pill = useRef<HTMLDivElement>(null)
  const text = useRef<HTMLSpanElement>(null)

  // A layout effect places everything before the browser paints, so the tooltip never flashes at
  // an unplaced position.
  useLayoutEffect(() => {
    // Measured before `place` first sets the pill's width, and once per step, since a new step
    // runs the effect again.
    const textWidth = text.current?.offsetWidth ?? 0
    let hole: Hole | undefined
    let last: DOMRect | undefined
    let lastWidth = 0

    const place = (target: DOMRect) => {
      const { innerWidth, innerHeight } = window
      const { width, left, caretCentre, edge } = tooltipLayout(target, placement, textWidth, innerWidth)
      // The edge is where the tooltip meets the target's side; above it, the tooltip is lifted by
      // its own height, so that its bottom lies there.
      const shift = placement === 'above' ? 'translateY(-100%)' : ''
      tooltip.current?.style.setProperty('transform', `translateY(${edge}px) ${shift}`)
      caret.current?.style.setProperty('transform', `translateX(${caretCentre - caretWidth / 2}px)`)
      pill.current?.style.setProperty('transform', `translateX(${left}px)`)
      pill.current?.style.setProperty('width', `${width}px`)
      hole = holeOver(target)
      // The even-odd rule cuts the circle out of the rectangle. What is clipped away takes no
      // pointer events, so taps in the hole reach the target.
      barrier.current?.style.setProperty('clip-path', holePath(innerWidth, innerHeight, hole))
    }
    const follow = () => {
      // A target that is gone for a moment leaves the overlay where it is.
      const target = measureTarget(step) ?? last
      // The window's width counts as well, because the tooltip's layout depends on it even when
      // the target has not moved.
      if (target && !(sameRect(last, target) && lastWidth === innerWidth)) place(target)
      last = target
      lastWidth = innerWidth
      // Each frame books the next, so `callOff` has to be replaced every time for the cleanup to
      // cancel the booking still pending.
      callOff = displayClock.onNextFrame(follow)
    }
    // Must stand before the first `follow()`, which assigns it.
    let callOff = () => {}
    follow()
    // Handed over as a function, since `place` puts a new hole in the variable whenever the target
    // moves.
    const release = showBarrier ? catchDrags(() => hole) : undefined
    // Kept for the cleanup, which must remove the listener from this very element even if the ref
    // has changed by then. It is null without a barrier.
    const darkness = barrier.current
    const leave = () => step.onTapBarrier?.()
    darkness?.addEventListener('click', leave)
    // Escape does the same as a tap on the barrier, and nothing when there is none.
    const press = ({ key }: KeyboardEvent) => showBarrier && key === 'Escape' && leave()
    window.addEventListener('keydown', press)
    return () => {
      callOff()
      release?.()
      darkness?.removeEventListener('click', leave)
      window.removeEventListener('keydown', press)
    }
  }, [step, placement, showBarrier])

  return (
    <>
      {showBarrier && <div ref={barrier} className={styles.barrier} />}
      <div ref={tooltip} className={styles.tooltip} data-placement={placement} data-theme-set="inverted">
        <svg ref={caret} className={styles.caret} viewBox="0 0 14 7" aria-hidden="true">
          <path d={placement === 'above' ? 'M0 0H14L7 7Z' : 'M0 7H14L7 0Z'} />
        </svg>
        <div ref={pill} className={styles.pill}>
          <span ref={text}>{message}</span>
        </div>
      </div>
    </>
  )
}
