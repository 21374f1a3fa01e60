import { type ReactNode, type RefObject, useLayoutEffect } from 'react'
import type { AnimationValue } from '../../../ui/motion/AnimationValue.ts'
import styles from './StudioEditorStack.module.css'

interface Panel {
  readonly key: string
  readonly name: string
  readonly screen: ReactNode
}

interface Props {
  /** Holds the panels, the top one last. */
  frame: RefObject<HTMLDivElement | null>
  /** The top one first. */
  panels: readonly Panel[]
  /** Moves the top one. */
  animation: AnimationValue
}

/** How much of each panel shows above the one that lies on it, in pixels. */
const edge = 12

/** Where a panel stands, counted from the lowest one, while the top one is on its way. */
function placeOf(index: number, count: number, value: number, height: number) {
  const isTop = index === count - 1
  const isAlone = count === 1
  const scale = Math.max(0, 1 - (count - 1) * 0.05) + index * 0.05 + (1 - value) * 0.05
  const slide = isTop && !isAlone ? (height - edge * index) * (1 - value) : 0
  const gap = isAlone ? edge : isTop ? 0 : (1 - value) * edge
  return { top: edge * index + slide + gap, height: Math.max(0, height - edge * index - gap), scale }
}

/** The open editors, each on the one that it was opened from. */
export function StudioEditorStack({ frame, panels, animation }: Props) {
  useLayoutEffect(() => {
    const view = frame.current as HTMLDivElement
    const place = () => {
      const { clientHeight } = view
      const elements = [...view.children] as HTMLElement[]
      for (const [index, { style }] of elements.entries()) {
        const { top, height, scale } = placeOf(index, elements.length, animation.value, clientHeight)
        style.height = `${height}px`
        style.transform = `translateY(${top}px) scale(${scale})`
      }
    }
    // Calls back before anything shows.
    const size = new ResizeObserver(place)
    size.observe(view)
    const stop = animation.onTick(place)
    return () => {
      size.disconnect()
      stop()
    }
  })
  return (
    <div ref={frame} className={styles.stack}>
      {panels.toReversed().map(({ key, name, screen }, index) => (
        <section
          key={key}
          className={styles.panel}
          aria-label={name}
          tabIndex={-1}
          inert={index < panels.length - 1}
        >
          {screen}
        </section>
      ))}
    </div>
  )
}
