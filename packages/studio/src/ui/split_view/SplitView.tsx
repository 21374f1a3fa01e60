import { type ReactNode, useLayoutEffect, useRef } from 'react'
import type { AnimationValue } from '../motion/AnimationValue.ts'
import styles from './SplitView.module.css'
import { keptHeight } from './splitHeights.ts'

interface Props {
  top: ReactNode
  /** Keeps its height while it slides; what does not fit is cut off below the screen. */
  bottom: ReactNode
  /** From 0, all for the top, to 1, all but the kept height for the bottom. */
  controller: AnimationValue
}

/** The top runs on under the bottom's rounded corners. */
const overlap = 12

/** Two halves, the bottom one of which slides up over the top one. */
export function SplitView({ top, bottom, controller }: Props) {
  const topHalf = useRef<HTMLDivElement>(null)
  const bottomHalf = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    const [upper, lower] = [topHalf.current, bottomHalf.current] as HTMLElement[]
    if (!upper || !lower) return
    // By whole pixels: texts would stay blurred at rest.
    const slide = () => {
      lower.style.transform = `translateY(round(${100 * (1 - controller.value)}%, 1px))`
    }
    // Only at rest: a new height lays out the whole top half, which the moving bottom covers anyway.
    const layOut = () => {
      upper.style.height = controller.status === 'completed' ? `${keptHeight + overlap}px` : ''
      lower.style.visibility = controller.status === 'dismissed' ? 'hidden' : 'visible'
    }
    slide()
    layOut()
    const stopSliding = controller.onTick(slide)
    const stopLayingOut = controller.onStatus(layOut)
    return () => {
      stopSliding()
      stopLayingOut()
    }
  }, [controller])

  return (
    <div className={styles.view}>
      <div ref={topHalf} className={styles.top}>
        {top}
      </div>
      <div ref={bottomHalf} className={styles.bottom} style={{ top: keptHeight }}>
        {bottom}
      </div>
    </div>
  )
}
