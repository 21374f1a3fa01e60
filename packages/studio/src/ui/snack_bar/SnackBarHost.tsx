import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { useGestures } from '../gestures/useGestures.ts'
import { isModalOpen } from '../modal/showModal.ts'
import styles from './SnackBarHost.module.css'
import type { ShownSnackBar, SnackBarMessenger } from './SnackBarMessenger.ts'

/** Draws the snack bar of a messenger. The app has one, at its root. */
export function SnackBarHost({ messenger }: { messenger: SnackBarMessenger }) {
  const current = useSyncExternalStore(messenger.subscribe, messenger.read)
  // The last one stays drawn while it leaves.
  const [drawn, setDrawn] = useState<ShownSnackBar>()
  if (current && current !== drawn) setDrawn(current)

  return createPortal(
    // Always there, since screen readers speak only what changes in a region they know. Modals silence all others.
    <div role="status" aria-live="polite">
      {drawn && (
        <Bar
          key={drawn.id}
          snackBar={drawn}
          isLeaving={!current}
          onHide={messenger.hide}
          onGone={() => setDrawn(undefined)}
        />
      )}
    </div>,
    document.body,
  )
}

interface BarProps {
  snackBar: ShownSnackBar
  isLeaving: boolean
  onHide: () => void
  onGone: () => void
}

/** In pixels, with what parts it from its surroundings. */
const barHeight = 72

/** The margin above the sheet that the message would cover, where there is room for that. */
function clearOfSheet(bottomMargin: number): number {
  const sheet = [...document.querySelectorAll('[role="dialog"]')].at(-1)?.getBoundingClientRect()
  const isCovered = sheet && sheet.bottom > innerHeight - bottomMargin - barHeight
  return isCovered && sheet.top > barHeight ? innerHeight - sheet.top + 12 : bottomMargin
}

/** How far down a finger drags a bar to be rid of it, in pixels. */
const dismissDistance = 16

function Bar({
  snackBar: { content, bottomMargin, duration, themeSet },
  isLeaving,
  onHide,
  onGone,
}: BarProps) {
  const frame = useRef<HTMLDivElement>(null)
  // What came of something in a modal shows above that; a modal that opens later lies over the bar.
  const [isAboveModals] = useState(isModalOpen)
  const [margin] = useState(() => (isAboveModals ? clearOfSheet(bottomMargin) : bottomMargin))
  useEffect(() => {
    const leave = () => {
      // Whoever is about to press its button by keyboard has all the time.
      if (frame.current?.matches(':has(:focus-visible)')) timer = setTimeout(leave, 1000)
      else onHide()
    }
    let timer = setTimeout(leave, duration)
    return () => clearTimeout(timer)
  }, [duration, onHide])

  const dragged = useRef(0)
  const drag = useGestures(
    {
      onDrag({ y }) {
        dragged.current = Math.max(dragged.current + y, 0)
        frame.current?.style.setProperty('translate', `0 ${dragged.current}px`)
      },
      onDragEnd() {
        if (dragged.current > dismissDistance) return onHide()
        dragged.current = 0
        frame.current?.style.removeProperty('translate')
      },
    },
    'y',
  )

  return (
    <div
      className={styles.bar}
      style={{
        bottom: `calc(${margin}px + env(safe-area-inset-bottom))`,
        zIndex: isAboveModals ? 1 : undefined,
      }}
      data-leaving={isLeaving || undefined}
      onAnimationEnd={isLeaving ? onGone : undefined}
      ref={drag}
    >
      <div ref={frame} className={styles.frame} data-theme-set={themeSet}>
        {content}
      </div>
    </div>
  )
}
