import { type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useDragDown } from '../gestures/useDragDown.ts'
import { type AnimationStatus, AnimationValue } from '../motion/AnimationValue.ts'
import { easeInQuad, easeOutQuad } from '../motion/curves.ts'
import styles from './BottomSheet.module.css'

interface Props<Sheet> {
  /** Which sheet is open. None closes it; another one takes its place, also while it closes. */
  sheet: Sheet | undefined
  /** In pixels, without what the system covers. Large texts make it higher. */
  heightOf: (sheet: Sheet) => number
  /** A finger or `sheet` has closed it, and no other one has come meanwhile. */
  onClosed: () => void
  /** What it is for, as screen readers say when it opens. */
  label?: string | undefined
  /** It is there for something beside it, which takes the focus itself. */
  leavesFocus?: boolean
  children: (sheet: Sheet) => ReactNode
}

/** A sheet at the bottom of the page that leaves the rest of it in use. Its content stays until it is out of sight. */
export function BottomSheet<Sheet>({
  sheet,
  heightOf,
  onClosed,
  label,
  leavesFocus,
  children,
}: Props<Sheet>) {
  // One that was left open stands there when the page comes back.
  const [animation] = useState(() => new AnimationValue({ value: sheet === undefined ? 0 : 1 }))
  const [isInSight, setInSight] = useState(sheet !== undefined)
  const [last, setLast] = useState(sheet)
  if (sheet !== undefined && sheet !== last) setLast(() => sheet)
  const panel = useRef<HTMLElement>(null)
  const drag = useDragDown(animation, panel, sheet !== undefined)

  const follow = useEffectEvent((status: AnimationStatus) => {
    setInSight(status !== 'dismissed')
    if (status === 'dismissed') onClosed()
  })
  useLayoutEffect(() => animation.onStatus(follow), [animation])
  useLayoutEffect(() => {
    if (sheet === undefined) void animation.backTo(0, easeInQuad)
    else void animation.forwardTo(1, easeOutQuad)
  }, [animation, sheet])

  useLayoutEffect(() => {
    if (!isInSight) return
    const slide = () => panel.current?.style.setProperty('translate', `0 ${(1 - animation.value) * 100}%`)
    slide()
    return animation.onTick(slide)
  }, [animation, isInSight])

  // What has opened it may lie below it now, or be gone with the sheet before it.
  useLayoutEffect(() => {
    if (!isInSight || sheet === undefined || leavesFocus) return
    if (!panel.current?.contains(document.activeElement)) panel.current?.focus({ preventScroll: true })
  }, [isInSight, sheet, leavesFocus])

  return (
    isInSight &&
    last !== undefined && (
      <div ref={drag} className={styles.place}>
        <section
          ref={panel}
          className={styles.sheet}
          aria-label={label}
          tabIndex={-1}
          inert={sheet === undefined}
        >
          <div className={styles.content} style={{ minHeight: heightOf(last) }}>
            {children(last)}
          </div>
        </section>
      </div>
    )
  )
}
